import { expect, it } from 'vitest';
import { aSale } from '../../testing/records';
import { createTestShop } from '../../testing/shop';
import type { CartRemovalKind } from '../../types/sales';
import { getControlDeCaja, registrarBorradoDeCarrito } from './cash-control';

it('reports removals as they were recorded, and voids of older sales', async () => {
  const shop = await createTestShop();
  const from = shop.clock.nowISO();
  const line = { productId: 'pan', name: 'Pan', quantity: 3, unitPrice: 0.1, amount: 0.1 };
  const remove = (kind: string) =>
    registrarBorradoDeCarrito(shop, {
      ...shop.as('cashier'),
      kind: kind as CartRemovalKind,
      afterCobro: false,
      lines: [line, { ...line, amount: 0.2 }],
    });
  await remove('line');
  await remove('toString');
  const voided = { reason: 'Error', by: 'supervisor', at: shop.clock.nowISO() };
  await shop.readModelStore.saveSale(aSale('old', { status: 'voided', voided, createdAt: '2020-01-01T00:00:00.000Z' }));

  for (const period of [{ from }, {}]) {
    expect((await getControlDeCaja(shop, { ...shop.as('supervisor'), ...period })).filas).toMatchObject([
      { cashierId: 'supervisor', anulaciones: { n: 1 } },
      { cashierId: 'cashier', borrados: { n: 1, monto: 0.3 } },
    ]);
  }
  await expect(getControlDeCaja(shop, shop.as('cashier'))).rejects.toMatchObject({ code: 'insufficient_permissions' });
});
