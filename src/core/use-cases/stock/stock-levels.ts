import { roundQuantity } from '../../domain/rounding';
import type { CoreContext, TerminalContext } from '../../types/context';
import type { StockLevels, StockLevelsUpdate, StockQuantity } from '../../types/stock';

/**
 * The company's stock, which every till keeps at hand while selling; after the revision of an earlier answer only the
 * products that changed. It waits for the running command: half of a sale must not be seen.
 */
export const listStockLevels = (core: TerminalContext, tenantId: string, since?: number): Promise<StockLevelsUpdate> =>
  core.transactionManager.runInTransaction(async () => {
    const store = core.readModelStore;
    const { revision, productIds } = store.stockChangesSince(since);
    if (!productIds) return { revision, complete: true, ...(await wholeStock(core, tenantId)) };
    const balances = await Promise.all(productIds.map((id) => store.listStockBalancesByProduct(tenantId, id)));
    const nothing: StockLevels = Object.fromEntries(productIds.map((id) => [id, {}]));
    const { levels, consigned } = levelsOf(balances.flat());
    return {
      revision,
      complete: false,
      levels: { ...nothing, ...levels },
      consigned: { ...nothing, ...consigned },
    };
  });

/** What `listStockLevels` gives at first, for whoever reads it beside the till. */
export const wholeStock = async ({ readModelStore: store }: CoreContext, tenantId: string) =>
  levelsOf(await store.listStockBalances(tenantId));

const levelsOf = (balances: readonly StockQuantity[]) => ({
  levels: sumBalances(balances),
  consigned: sumBalances(balances.filter(({ ownership }) => ownership === 'consigned')),
});

function sumBalances(balances: readonly StockQuantity[]) {
  const levels: StockLevels = {};
  for (const { productId, locationId, quantity } of balances) {
    if (quantity === 0) continue;
    levels[productId] ??= {};
    const ofProduct = levels[productId];
    ofProduct[locationId] = roundQuantity((ofProduct[locationId] ?? 0) + quantity);
  }
  return levels;
}
