import { compareText } from '../../domain/text';
import type { ReadModelStore } from '../../types/read-model-store';
import type { StockMovementReadModel, StockMovementRecorded } from '../../types/stock';
import { squareLayers } from './square-layers';

type StockMoved = Omit<StockMovementRecorded, 'balance'>;

/** The same on every terminal, whichever of the two it heard first. */
const byTime = (one: StockMovementReadModel, other: StockMovementReadModel) =>
  compareText(one.createdAt, other.createdAt) || (one.unitCost ?? 0) - (other.unitCost ?? 0);

/**
 * Two terminals moved the same goods while apart: those of a reception that both confirmed, or of a sale that both
 * voided. They count once; when, whence and at what cost, the earlier of the two tells.
 */
export async function keepEarlier(store: ReadModelStore, known: StockMovementReadModel, told: StockMoved) {
  const { movement, layers } = told;
  if (byTime(movement, known) >= 0) return;
  const { tenantId, movementId, createdAt: at } = known;
  await store.replaceStockMovement(movement);
  for (const booked of await store.listCostVariancesBetween(tenantId, at, `${at}~`)) {
    if (booked.movementId !== movementId) continue;
    await store.saveCostVariance({ ...booked, varianceAmount: 0, grossVarianceAmount: 0 });
  }
  if (told.variance) await store.saveCostVariance(told.variance);
  if (told.costDifference) await store.saveCostVariance(told.costDifference);

  const entered = layers.find(({ sourceMovementId }) => sourceMovementId === movementId);
  const layer = entered && (await store.getInventoryLayerById(entered.layerId));
  if (!layer) return;
  const { effectiveAt, createdAt, sourceType, sourceId, sourceLineId } = entered;
  const { unitCost, grossUnitCost, unitCostProvisional } = layer.costReconciledAt ? layer : entered;
  const origin = { effectiveAt, createdAt, sourceType, sourceId, sourceLineId };
  await store.saveInventoryLayer({ ...layer, ...origin, unitCost, grossUnitCost, unitCostProvisional });
  if (movement.serialNumbers) return;
  const { productId, locationId, ownership, consignmentAgreementId } = movement;
  const there = await store.getStockBalance(tenantId, productId, locationId, ownership, consignmentAgreementId);
  await squareLayers(store, movement, there?.quantity ?? 0);
}
