import { expect, it } from 'vitest';
import { createTestShop } from '../../testing/shop';
import { getEnvasesEnLaCalle } from './containers';

it('containers out are counted over every shift of the business', async () => {
  const shop = await createTestShop();
  const movement = (sessionId: string, type: 'in' | 'out', quantity: number) =>
    shop.readModelStore.saveCashMovement({
      tenantId: shop.tenantId,
      movementId: `${sessionId}-${type}`,
      sessionId,
      terminalId: sessionId,
      type,
      amount: quantity,
      reason: 'Envases',
      concept: 'envases',
      envase: { code: 'cerveza', label: 'Cerveza', quantity, deposit: 1 },
      createdAt: shop.clock.nowISO(),
      createdBy: 'cashier',
    });
  await movement('monday', 'in', 5);
  await movement('tuesday', 'out', 2);
  expect(await getEnvasesEnLaCalle(shop, shop.as('cashier'))).toMatchObject([
    { code: 'cerveza', enLaCalle: 3, garantia: 3 },
  ]);
  await expect(getEnvasesEnLaCalle(shop, shop.as('stocker'))).rejects.toMatchObject({
    code: 'insufficient_permissions',
  });
});
