import { expect, test } from 'vitest';
import { createTestShop } from '../testing/shop';
import type { StockBalanceReadModel } from '../types/stock';
import { listStockLevels } from './stock-levels';

test('adds owned and consigned goods by location, of one company only', async () => {
  const shop = await createTestShop();
  const balance = (changes: Partial<StockBalanceReadModel>) =>
    shop.readModelStore.saveStockBalance({
      ...{ tenantId: shop.tenantId, productId: 'rice', locationId: 'tienda', ownership: 'owned' },
      ...{ quantity: 1, updatedAt: shop.clock.nowISO() },
      ...changes,
    });
  await balance({ quantity: 0.1 });
  await balance({ ownership: 'consigned', consignmentAgreementId: 'agreement', quantity: 0.2 });
  await balance({ locationId: 'almacen', quantity: -3 });
  await balance({ productId: 'sugar', quantity: 0 });
  await balance({ tenantId: 'other', quantity: 50 });

  expect(await listStockLevels(shop, shop.tenantId)).toEqual({ rice: { tienda: 0.3, almacen: -3 } });
});
