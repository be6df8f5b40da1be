import { withLateCostsOf, withoutLateCost } from '../../domain/stock/missed-costs';
import type { ReadModelStore } from '../../types/read-model-store';
import type { InventoryLayerReadModel, LateCost } from '../../types/stock';

/**
 * Two tills may tell the price of one delivery, or apply one freight, before they hear of each other. The later of the
 * two holds: the earlier one leaves the layers and the books, or isn't let in. Tells what became of the known one.
 */
export async function otherVersionOf(
  store: ReadModelStore,
  sourceId: string,
  told: readonly InventoryLayerReadModel[],
  known: readonly InventoryLayerReadModel[],
): Promise<'none' | 'replaced' | 'holds'> {
  const toldBy = (layers: readonly InventoryLayerReadModel[]) =>
    layers.flatMap(({ lateCosts = [] }) => lateCosts.filter((cost) => cost.sourceId === sourceId));
  const [news] = toldBy(told);
  const others = toldBy(known).filter(({ createdAt }) => createdAt !== news?.createdAt);
  if (!news || others.length === 0) return 'none';
  if (others.some(({ createdAt }) => createdAt > news.createdAt)) {
    await keepOut(store, sourceId, told);
    return 'holds';
  }
  for (const cost of new Map(others.map((other) => [other.createdAt, other])).values()) {
    await takeBack(store, cost, known);
  }
  return 'replaced';
}

/** Its goods have it at no cost, so that what its till tells of them later doesn't bring it in after all. */
async function keepOut(store: ReadModelStore, sourceId: string, told: readonly InventoryLayerReadModel[]) {
  for (const { layerId, lateCosts = [] } of told) {
    const layer = await store.getInventoryLayerById(layerId);
    const free = lateCosts.filter((cost) => cost.sourceId === sourceId).map((cost) => ({ ...cost, cost: 0, paid: 0 }));
    if (layer) await store.saveInventoryLayer(withLateCostsOf(layer, { lateCosts: free }));
  }
}

async function takeBack(store: ReadModelStore, cost: LateCost, known: readonly InventoryLayerReadModel[]) {
  for (const { layerId } of known) {
    const layer = await store.getInventoryLayerById(layerId);
    if (layer) await store.saveInventoryLayer(withoutLateCost(layer, cost));
  }
  const { sourceId, createdAt } = cost;
  const tenantId = known[0]?.tenantId ?? '';
  const productIds = new Set(known.map(({ productId }) => productId));
  const isBooked = (row: { sourceId: string; createdAt: string; productId: string }) =>
    row.sourceId === sourceId && row.createdAt === createdAt && productIds.has(row.productId);
  for (const movement of await store.listStockMovementsBySource(tenantId, sourceId)) {
    if (movement.type !== 'adjustment' || !isBooked(movement)) continue;
    await store.replaceStockMovement({ ...movement, valueDelta: 0, grossValueDelta: 0 });
  }
  for (const variance of await store.listCostVariancesBetween(tenantId, createdAt, `${createdAt}~`)) {
    if (isBooked(variance)) await store.saveCostVariance({ ...variance, varianceAmount: 0, grossVarianceAmount: 0 });
  }
}
