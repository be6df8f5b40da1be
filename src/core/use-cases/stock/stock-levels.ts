import { roundQuantity } from '../../domain/rounding';
import type { CoreContext } from '../../types/context';
import type { StockLevels, StockLevelsUpdate } from '../../types/stock';

/**
 * The company's stock, which every till keeps at hand while selling; after the revision of an earlier answer only the
 * products that changed. It waits for the running command: half of a sale must not be seen.
 */
export const listStockLevels = (core: CoreContext, tenantId: string, since?: number): Promise<StockLevelsUpdate> =>
  core.transactionManager.runInTransaction(async () => {
    const store = core.readModelStore;
    const { revision, productIds } = store.stockChangesSince(since);
    if (!productIds) return { revision, complete: true, levels: await wholeStock(core, tenantId) };
    const balances = await Promise.all(productIds.map((id) => store.listStockBalancesByProduct(tenantId, id)));
    const soldOut: StockLevels = Object.fromEntries(productIds.map((id) => [id, {}]));
    return { revision, complete: false, levels: { ...soldOut, ...sumBalances(balances.flat()) } };
  });

/** What `listStockLevels` gives at first, for whoever reads it beside the till. */
export const wholeStock = async ({ readModelStore: store }: CoreContext, tenantId: string) =>
  sumBalances(await store.listStockBalances(tenantId));

function sumBalances(balances: readonly { productId: string; locationId: string; quantity: number }[]) {
  const levels: StockLevels = {};
  for (const { productId, locationId, quantity } of balances) {
    if (quantity === 0) continue;
    levels[productId] ??= {};
    const ofProduct = levels[productId];
    ofProduct[locationId] = roundQuantity((ofProduct[locationId] ?? 0) + quantity);
  }
  return levels;
}
