import { roundMoney, roundQuantity } from '../../domain/rounding';
import { lateCostsByPosition, type RecostedLayer } from '../../domain/stock/late-costs';
import { withLateCostsOf } from '../../domain/stock/missed-costs';
import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type {
  BookedLateCosts,
  CostVarianceReadModel,
  StockMovementReadModel,
  StockMovementResult,
} from '../../types/stock';

/** A price, a freight or an invoice that arrives after the goods: nothing of it may get lost, sold or not. */
export function bookLateCosts(
  core: CoreContext,
  actor: Actor,
  source: Pick<StockMovementReadModel, 'sourceType' | 'sourceId'>,
  recosted: readonly RecostedLayer[],
  now = core.clock.nowISO(),
): BookedLateCosts {
  const signed = { tenantId: actor.tenantId, ...source, createdAt: now, createdBy: actor.userId };
  const revaluationMovements: StockMovementReadModel[] = [];
  const variances: CostVarianceReadModel[] = [];
  for (const { productId, locationId, ownership, onHand, sold, before, after } of lateCostsByPosition(recosted)) {
    const valueDelta = roundMoney(onHand.cost);
    if (valueDelta !== 0) {
      revaluationMovements.push({
        ...signed,
        movementId: core.idGenerator.nextId(),
        productId,
        locationId,
        ownership,
        type: 'adjustment',
        quantity: 0,
        valueDelta,
        grossValueDelta: roundMoney(onHand.paid),
        effectiveAt: now,
      });
    }
    const varianceAmount = roundMoney(sold.cost);
    const grossVarianceAmount = roundMoney(sold.paid);
    // The IGV alone may be another one.
    if (varianceAmount !== 0 || grossVarianceAmount !== 0) {
      variances.push({
        ...signed,
        varianceId: core.idGenerator.nextId(),
        movementId: source.sourceId,
        productId,
        locationId,
        quantity: sold.quantity,
        standardUnitCost: roundQuantity(before),
        actualUnitCost: roundQuantity(after),
        varianceAmount,
        grossVarianceAmount,
      });
    }
  }
  const layers = recosted.map(({ layer, before, after, paidDelta: paid }) => {
    const cost = after - before;
    const { costedOutQuantity: bookedOut = 0, neverCameQuantity: bookedNeverCame } = layer;
    const counted = { bookedOut, leftSince: 0, ...(bookedNeverCame && { bookedNeverCame }) };
    const told = { ...source, cost, paid, ...counted, createdAt: now, createdBy: actor.userId };
    return withLateCostsOf(layer, { lateCosts: cost || paid ? [told] : [] });
  });
  return { layers, revaluationMovements, variances };
}

export async function saveLateCosts(core: CoreContext, { layers, revaluationMovements, variances }: BookedLateCosts) {
  const store = core.readModelStore;
  for (const layer of layers) await store.saveInventoryLayer(layer);
  if (revaluationMovements.length > 0) await store.appendStockMovements(revaluationMovements);
  for (const variance of variances) await store.saveCostVariance(variance);
}

type UnitCosts = Pick<StockMovementReadModel, 'unitCost' | 'grossUnitCost'>;

/** Goods whose value in the books differs from the cost at which they move: the difference is booked, so that none is lost. */
export async function bookCostDifference(
  core: CoreContext,
  moved: StockMovementResult,
  expected: UnitCosts,
  actual: UnitCosts,
): Promise<StockMovementResult> {
  const { movement } = moved;
  const { quantity, sourceType, sourceId } = movement;
  const { unitCost: before = 0, grossUnitCost: paidBefore } = expected;
  const { unitCost: after = before, grossUnitCost: paidAfter } = actual;
  const varianceAmount = roundMoney((after - before) * quantity);
  const paid = paidBefore !== undefined && paidAfter !== undefined ? paidAfter - paidBefore : after - before;
  const grossVarianceAmount = roundMoney(paid * quantity);
  if (varianceAmount === 0 && grossVarianceAmount === 0) return moved;
  const costDifference: CostVarianceReadModel = {
    tenantId: movement.tenantId,
    varianceId: core.idGenerator.nextId(),
    movementId: movement.movementId,
    productId: movement.productId,
    locationId: movement.locationId,
    sourceType,
    sourceId,
    quantity,
    standardUnitCost: roundQuantity(before),
    actualUnitCost: roundQuantity(after),
    varianceAmount,
    grossVarianceAmount,
    createdAt: movement.createdAt,
    createdBy: movement.createdBy,
  };
  await core.readModelStore.saveCostVariance(costDifference);
  return { ...moved, costDifference };
}
