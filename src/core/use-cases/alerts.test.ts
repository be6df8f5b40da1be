import { expect, it } from 'vitest';
import { enterStock, openTestTill, sell, stockProduct, units } from '../testing/selling';
import { createTestShop } from '../testing/shop';
import { listAlerts } from './alerts';
import { setReorderRule } from './reorder-rules';

it('tells each worker what needs doing, the most urgent first', async () => {
  const shop = await createTestShop({ config: { creditTermDays: 0 } });
  await openTestTill(shop);
  await stockProduct(shop, 'arroz', 3);
  await stockProduct(shop, 'yogur', 0, { esPerecedero: true });
  await enterStock(shop, 'yogur', 2, { expiresAt: '2020-01-01' });
  await setReorderRule(shop, {
    ...shop.as('supervisor'),
    productId: 'arroz',
    locationId: 'tienda',
    minStock: 1,
    reorderPoint: 5,
    targetStock: 10,
  });
  const at = '2020-01-01T10:00:00.000Z';
  await shop.readModelStore.saveCustomer({
    tenantId: 'shop',
    customerId: 'ana',
    code: 'ANA',
    name: 'Ana',
    active: true,
    createdAt: at,
    updatedAt: at,
  });
  const sale = await sell(shop, [units('arroz', 1)], { customerId: 'ana' });
  const payments = sale.payments.map((payment) => ({ ...payment, methodCode: 'credit' }));
  await shop.readModelStore.saveSale({ ...sale, payments, createdAt: at });

  const titles = async (role: 'cashier' | 'supervisor') =>
    (await listAlerts(shop, shop.actor(role))).map(({ title }) => title);
  expect(await titles('supervisor')).toEqual(['Crédito vencido: Ana', 'Vencido: yogur', 'Reponer: arroz']);
  expect(await titles('cashier')).toEqual(['Vencido: yogur', 'Reponer: arroz']);
});
