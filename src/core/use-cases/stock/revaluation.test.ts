import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveSaleWithoutStock, saveTestProduct } from '../../testing/stock';
import { rebuildSaleRevaluation } from './revaluation';
import { recordStockEntry, recordStockExit } from './stock-entries';

let shop: TestShop;
const place = { productId: 'p', locationId: 'tienda' };

beforeEach(async () => {
  shop = await createTestShop();
  await saveTestProduct(shop, { productId: 'p' });
  await recordStockEntry(shop, { ...shop.as('admin'), ...place, quantity: 4, unitCost: 1 });
  await recordStockEntry(shop, { ...shop.as('admin'), ...place, quantity: 4, unitCost: 3 });
});

/** A paid sale whose goods were in stock. */
async function sell(saleId: string, quantity: number, costOfGoodsSold?: number) {
  const sale = await saveSaleWithoutStock(shop, { saleId, ...place, provisionalQuantity: quantity });
  const items = sale.items.map((line) => ({ ...line, provisionalQuantity: undefined }));
  await shop.readModelStore.saveSale({ ...sale, items, costOfGoodsSold });
}
const costOf = async (saleId: string) => (await shop.readModelStore.getSaleById(saleId))?.costOfGoodsSold;
const rebuild = (fromSaleCreatedAt?: string) =>
  rebuildSaleRevaluation(shop, { ...shop.as('supervisor'), fromSaleCreatedAt });

describe('costing sales anew', () => {
  it('uses the layers as they were at each sale', async () => {
    await recordStockExit(shop, { ...shop.as('admin'), ...place, quantity: 2, exitType: 'merma' });
    await sell('a', 3, 5);
    await sell('b', 1, 3);
    await shop.configure({ costMethod: 'FIFO' });
    expect(await rebuild()).toMatchObject({ evaluated: 2, changed: 0 });

    await shop.configure({ costMethod: 'AVG' });
    const run = await rebuild();
    expect(run).toMatchObject({ evaluated: 2, changed: 1 });
    expect([await costOf('a'), await costOf('b')]).toEqual([7, 3]);
    expect(await shop.revaluationAuditStore.listRevaluationSaleDiffs('shop', run.runId)).toMatchObject([
      { saleId: 'a', costDelta: 2, marginDelta: -2, previousMargin: 25, nextMargin: 23 },
    ]);
  });

  it('doesn’t change estimated costs and earlier sales, and changes nothing at all if goods are missing', async () => {
    await saveSaleWithoutStock(shop, { saleId: 'estimate', ...place, provisionalQuantity: 2 });
    await sell('short', 7, 1);
    await expect(rebuild()).rejects.toThrow('Insufficient stock while rebuilding sale short.');
    await expect(rebuild('9999')).rejects.toThrow('Insufficient stock while building baseline for sale short.');
    expect(await shop.revaluationAuditStore.listRevaluationRuns('shop')).toEqual([]);
    expect(await costOf('short')).toBe(1);
  });
});
