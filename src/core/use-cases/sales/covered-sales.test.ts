import { beforeEach, expect, it } from 'vitest';
import { openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { devolverVenta } from '../documents/returns';
import { getProfitability } from '../reports/profitability';
import { getProductLedger } from '../stock/inventory-views';
import { recordStockEntry } from '../stock/stock-entries';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop({ config: { saleNegativePolicy: 'allow_provisional' } });
  await openTestTill(shop);
});

const receive = (quantity: number, unitCost: number) =>
  recordStockEntry(shop, { ...shop.as('admin'), productId: 'cola', locationId: 'tienda', quantity, unitCost });

const ledger = () => getProductLedger(shop, 'shop', 'cola');
const soldAgain = async (saleId: string) => shop.readModelStore.getSaleById(saleId);

it('goods sold without stock are estimated at the last known cost, until the goods for them arrive', async () => {
  await stockProduct(shop, 'cola', 2, { standardCost: 0 }, { unitCost: 4 });
  await sell(shop, [units('cola', 2)]);
  const sale = await sell(shop, [units('cola', 4)]);
  expect(sale.items[0]).toMatchObject({ provisionalUnitCost: 4, provisionalBasis: 'last_cost', lineCost: 16 });

  await receive(3, 5);
  expect(await soldAgain(sale.saleId)).toMatchObject({ costOfGoodsSold: 19, items: [{ lineCost: 19 }] });
  await receive(1, 8);
  expect(await soldAgain(sale.saleId)).toMatchObject({ costOfGoodsSold: 23, items: [{ lineCost: 23 }] });
  expect((await getProfitability(shop, 'shop')).summary).toMatchObject({ cost: 8 + 23 });
  expect((await ledger()).rows[0]).toMatchObject({ balanceAfter: 0, balanceValue: 0 });

  const back = { saleId: sale.saleId, lines: [{ saleLineIndex: 0, quantity: 2 }] };
  await devolverVenta(shop, { ...shop.as('supervisor'), terminalSeries: '01', ...back });
  const [layer] = await shop.readModelStore.listInventoryLayersByProduct('shop', 'cola', true);
  expect(layer).toMatchObject({ remainingQuantity: 2, unitCost: 5.75 });
  expect((await ledger()).rows[0]).toMatchObject({ balanceAfter: 2, balanceValue: 11.5 });
});

it('what a sale earned with IGV is known once the last of its goods are here', async () => {
  await stockProduct(shop, 'cola', 2, {}, { unitCost: 4, grossUnitCost: 4.72 });
  const arrive = (quantity: number, unitCost: number) =>
    recordStockEntry(shop, {
      ...shop.as('admin'),
      productId: 'cola',
      locationId: 'tienda',
      quantity,
      unitCost,
      grossUnitCost: unitCost * 1.18,
    });
  const paid = async () => (await getProfitability(shop, 'shop')).summary.costGross;
  await sell(shop, [units('cola', 5)]);
  await arrive(1, 5);
  expect(await paid()).toBeUndefined();
  await arrive(4, 6);
  expect(await paid()).toBe(2 * 4.72 + 5.9 + 2 * 7.08);
});

it('a shop that uses standard costs keeps them', async () => {
  await shop.configure({ costMethod: 'STANDARD' });
  await stockProduct(shop, 'cola', 0, { standardCost: 3 });
  const { saleId } = await sell(shop, [units('cola', 4)]);
  await receive(4, 5);
  expect(await soldAgain(saleId)).toMatchObject({
    costOfGoodsSold: 12,
    items: [{ lineCost: 12, provisionalReconciledQuantity: 4 }],
  });
  expect((await ledger()).rows[0]).toMatchObject({ balanceAfter: 0, balanceValue: 0 });
});
