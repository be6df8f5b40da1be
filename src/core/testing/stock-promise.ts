import { roundQuantity } from '../domain/rounding';
import { awaitedThere } from '../domain/stock/negative-sales';
import type { TestShop } from './shop';

/** All records that a command could change. A refused one must leave them as they were. */
export const stockRecords = async ({ readModelStore: store, adapters }: TestShop) => ({
  balances: await store.listStockBalances('shop'),
  layers: await store.listInventoryLayers('shop'),
  movements: await store.listStockMovements('shop'),
  adjustments: await store.listAdjustments('shop'),
  transfers: await store.listTransfers('shop'),
  news: await adapters.syncOutboxStore.listPending(10_000, 'shop'),
});

/**
 * The layers and balances that break the stock's rules. A balance must be what its open layers hold, less what was sold
 * without stock. No layer may hold less than nothing.
 */
export async function brokenPromises({ readModelStore: store }: TestShop) {
  const layers = await store.listInventoryLayers('shop');
  const broken: object[] = layers.filter((layer) => !(layer.remainingQuantity >= 0));
  for (const balance of await store.listStockBalances('shop')) {
    const { productId, locationId, ownership, quantity } = balance;
    const held = layers
      .filter((one) => one.productId === productId && one.locationId === locationId && one.ownership === ownership)
      .reduce((sum, layer) => sum + layer.remainingQuantity, 0);
    const awaiting = ownership === 'owned' ? await store.listSalesAwaitingStock('shop', productId, locationId) : [];
    const uncovered = awaiting
      .flatMap((sale) => sale.items.map((line) => awaitedThere(sale, line, productId, locationId)))
      .reduce((sum, awaited) => sum + awaited, 0);
    if (quantity !== roundQuantity(held - uncovered)) broken.push({ productId, locationId, quantity, held, uncovered });
  }
  return broken;
}
