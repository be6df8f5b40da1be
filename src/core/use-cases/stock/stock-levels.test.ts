import { expect, test } from 'vitest';
import { createTestShop } from '../../testing/shop';
import type { StockBalanceReadModel } from '../../types/stock';
import { listStockLevels } from './stock-levels';

async function shopWithRice() {
  const shop = await createTestShop();
  const save = (changes: Partial<StockBalanceReadModel>) =>
    shop.readModelStore.saveStockBalance({
      tenantId: shop.tenantId,
      productId: 'rice',
      locationId: 'tienda',
      ownership: 'owned',
      quantity: 0.1,
      updatedAt: shop.clock.nowISO(),
      ...changes,
    });
  await save({});
  await save({ ownership: 'consigned', consignmentAgreementId: 'agreement', quantity: 0.2 });
  await save({ locationId: 'almacen', quantity: -3 });
  return { shop, save, read: (since?: number) => listStockLevels(shop, shop.tenantId, since) };
}

test('adds owned and consigned goods by location, of one company only', async () => {
  const { save, read } = await shopWithRice();
  await save({ productId: 'sugar', quantity: 0 });
  await save({ tenantId: 'other', quantity: 50 });
  expect(await read()).toMatchObject({
    complete: true,
    levels: { rice: { tienda: 0.3, almacen: -3 } },
    consigned: { rice: { tienda: 0.2 } },
  });
});

test('gives only what changed since an earlier answer, including products that are sold out', async () => {
  const { save, read } = await shopWithRice();
  await save({ productId: 'sugar', quantity: 1 });
  const { revision } = await read();
  expect(await read(revision)).toEqual({ revision, complete: false, levels: {}, consigned: {} });

  await save({ productId: 'sugar', quantity: 0 });
  await save({ productId: 'salt', quantity: 8 });
  expect(await read(revision)).toMatchObject({
    complete: false,
    levels: { sugar: {}, salt: { tienda: 8 } },
    consigned: { sugar: {}, salt: {} },
  });
  // A revision of another run of the program
  expect((await read(revision + 100)).complete).toBe(true);
});

test('waits for the running command and never shows what it takes back', async () => {
  const { shop, save, read } = await shopWithRice();
  const { revision } = await read();
  const command = shop.transactionManager.runInTransaction(async () => {
    await save({ quantity: 99 });
    await new Promise((resolve) => setTimeout(resolve, 5));
    throw new Error('refused');
  });
  const during = read(revision);
  await expect(command).rejects.toThrow('refused');
  expect((await during).levels).toEqual({ rice: { tienda: 0.3, almacen: -3 } });
});
