import { roundQuantity } from '../../domain/rounding';
import type { CoreContext, TerminalContext } from '../../types/context';
import type { StockLevels, StockLevelsUpdate, StockQuantity } from '../../types/stock';

/**
 * The company's stock. Every till keeps it in memory for selling: with `since`, the revision of an earlier answer, it
 * gets only the products that changed after that. This waits for a running command, so that nobody sees half of a sale.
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

/** The whole stock, as the first answer of `listStockLevels` has it. The reader beside the till gives the same. */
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
