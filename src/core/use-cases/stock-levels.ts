import { roundQuantity } from '../domain/rounding';
import type { CoreContext } from '../types/context';
import type { StockLevels } from '../types/stock';

/** The stock of the whole company in one short answer: every till keeps it at hand while selling. */
export async function listStockLevels(core: CoreContext, tenantId: string): Promise<StockLevels> {
  const levels: StockLevels = {};
  for (const { productId, locationId, quantity } of await core.readModelStore.listStockBalances(tenantId)) {
    if (quantity === 0) continue;
    levels[productId] ??= {};
    const ofProduct = levels[productId];
    ofProduct[locationId] = roundQuantity((ofProduct[locationId] ?? 0) + quantity);
  }
  return levels;
}
