import type {
  CostVarianceReadModel,
  InventoryLayerReadModel,
  LateCost,
  StockMovementReadModel,
} from '../../types/stock';
import { roundMoney, roundQuantity } from '../rounding';
import { compareText, oldestFirst } from '../text';
import { withLandedShare } from './layer-cost';

/*
 * A till that can't be reached goes on selling at the old cost. What it sold so is missing from the books of the late
 * cost, which took it for goods in stock. Each terminal finds that out by itself, and all find the same.
 */

const same = (one: LateCost, other: LateCost) => one.sourceId === other.sourceId;

const lacking = (known: readonly LateCost[], told: readonly LateCost[]) =>
  told.filter((cost) => !known.some((one) => same(one, cost)));

const inOrder = (lateCosts: LateCost[]) => lateCosts.sort((one, other) => compareText(one.sourceId, other.sourceId));

/**
 * The layer with the late costs that another terminal knew of it: of two prices of one reception the later one. What
 * has left since, each terminal counts itself.
 */
export function withLateCostsOf(
  layer: InventoryLayerReadModel,
  sent: Pick<InventoryLayerReadModel, 'lateCosts'>,
): InventoryLayerReadModel {
  if (!sent.lateCosts) return layer;
  const { lateCosts: known = [] } = layer;
  const told = sent.lateCosts.map((cost) => {
    const own = known.find((one) => same(one, cost));
    return own && own.createdAt >= cost.createdAt
      ? own
      : { ...cost, leftSince: own?.leftSince ?? 0, neverCameSince: own?.neverCameSince };
  });
  return { ...layer, lateCosts: inOrder([...lacking(told, known), ...told]) };
}

const NOTHING_COUNTED = {
  bookedOut: 0,
  leftSince: 0,
  bookedNeverCame: undefined,
  neverCameSince: undefined,
  cameUnbooked: undefined,
};

/** All late costs of one reception line, as goods that are carried elsewhere take them along. */
export function lateCostsOfLine(layers: readonly InventoryLayerReadModel[]): LateCost[] {
  const costs = layers
    .flatMap(({ lateCosts = [] }) => lateCosts)
    .map((cost) => ({ ...cost, ...NOTHING_COUNTED }))
    .sort(oldestFirst('createdAt'));
  return inOrder([...new Map(costs.map((cost) => [cost.sourceId, cost])).values()]);
}

/** The layer with the late costs that weren't known where its goods were carried from. */
export function bearing(layer: InventoryLayerReadModel, lateCosts: readonly LateCost[]): InventoryLayerReadModel {
  let borne = layer;
  for (const cost of lateCosts) {
    const known = borne.lateCosts?.find((one) => same(one, cost));
    if (known && known.createdAt >= cost.createdAt) continue;
    const before = known ? withoutLateCost(borne, known) : borne;
    borne = withLateCostsOf(withCost(before, cost), { lateCosts: [cost] });
  }
  return borne;
}

/** Goods that were carried here while another till told a cost: its books have them where they came from. */
export const carriedInAt = (layer: InventoryLayerReadModel, lateCosts: readonly LateCost[]) =>
  bearing(
    layer,
    lateCosts.map((cost) => ({ ...cost, cameUnbooked: layer.originalQuantity })),
  );

/** Goods of a delivery that were counted in while another till told their price; its freight is spread over the others. */
export const countedInAt = (layer: InventoryLayerReadModel, lateCosts: readonly LateCost[]) =>
  carriedInAt(
    layer,
    lateCosts.filter(({ sourceType }) => sourceType === 'cost_reconciliation'),
  );

/** Takes what was carried on off the value of the place that it had left by then. */
export const leftUnbooked = (layer: InventoryLayerReadModel, locationId: string): StockMovementReadModel[] =>
  (layer.lateCosts ?? []).flatMap(({ sourceType, sourceId, cost, paid, cameUnbooked = 0, createdAt, createdBy }) =>
    cameUnbooked > 0
      ? {
          ...{ tenantId: layer.tenantId, productId: layer.productId, locationId, ownership: layer.ownership },
          ...{ sourceType, sourceId, createdAt, createdBy, effectiveAt: createdAt },
          movementId: `${sourceId}:${layer.layerId}:salida`,
          type: 'adjustment' as const,
          quantity: 0,
          valueDelta: roundMoney(-cost * cameUnbooked),
          grossValueDelta: roundMoney(-paid * cameUnbooked),
        }
      : [],
  );

const withCost = (layer: InventoryLayerReadModel, cost: LateCost) =>
  cost.sourceType === 'revaluation' ? withLandedShare(layer, cost) : withPrice(layer, cost);

/** The layer without a document's cost that another till's version of it replaces; what left since is counted on. */
export function withoutLateCost(layer: InventoryLayerReadModel, late: LateCost): InventoryLayerReadModel {
  const borne = layer.lateCosts?.find((one) => same(one, late) && one.createdAt === late.createdAt);
  if (!borne) return layer;
  const lateCosts = layer.lateCosts?.map((one) => (one === borne ? { ...one, cost: 0, paid: 0 } : one));
  const before = { ...withCost(layer, { ...borne, cost: -borne.cost, paid: -borne.paid }), lateCosts };
  if (borne.sourceType === 'revaluation') return before;
  return { ...before, unitCostProvisional: true, costReconciledAt: undefined };
}

const withPrice = (layer: InventoryLayerReadModel, { cost, paid }: LateCost) => ({
  ...layer,
  unitCost: layer.unitCost + cost,
  grossUnitCost: layer.grossUnitCost === undefined ? undefined : layer.grossUnitCost + paid,
});

/** The layer once the price of its reception line is known: nobody may tell that price again for these goods alone. */
export function settledWith(layer: InventoryLayerReadModel, line: readonly InventoryLayerReadModel[]) {
  const costReconciledAt = line
    .flatMap((one) => one.costReconciledAt ?? [])
    .sort()
    .at(-1);
  if (!layer.unitCostProvisional || !costReconciledAt) return layer;
  return { ...layer, unitCostProvisional: false, costReconciledAt };
}

/** The late costs of a layer at which a terminal sold from it. Earlier versions don't tell, but they had the cost. */
export function costsKnownTo(sent: InventoryLayerReadModel, layer: InventoryLayerReadModel) {
  const hadSome = sent.costReconciledAt !== undefined || sent.landedCostDelta !== undefined;
  return sent.lateCosts ?? (hadSome ? layer.lateCosts : undefined) ?? [];
}

/** Counts units that leave at the costs known to whoever sells them. */
export const leavingAt = (
  lateCosts: readonly LateCost[],
  known: readonly LateCost[],
  quantity: number,
  neverCame: number,
) =>
  lateCosts.map((cost) => {
    if (!known.some((one) => same(one, cost))) return cost;
    const told = { ...cost, leftSince: roundQuantity(cost.leftSince + quantity) };
    return neverCame ? { ...told, neverCameSince: roundQuantity((cost.neverCameSince ?? 0) + neverCame) } : told;
  });

/**
 * What left at the old cost unknown to the till that booked the new one: onto the cost of what was sold, off the stock.
 * What had come unknown to it: onto the stock.
 */
export function missedLateCosts(
  layer: InventoryLayerReadModel,
): { variance: CostVarianceReadModel; revaluation: StockMovementReadModel }[] {
  const { tenantId, layerId, productId, locationId, ownership, costedOutQuantity = 0, lateCosts = [] } = layer;
  return lateCosts.flatMap((late) => {
    const { sourceType, sourceId, cost, paid, bookedOut, leftSince, createdAt, createdBy } = late;
    const { bookedNeverCame = 0, neverCameSince = 0, cameUnbooked = 0 } = late;
    const quantity = Math.max(0, roundQuantity(costedOutQuantity - bookedOut - leftSince));
    if (quantity === 0 && cameUnbooked === 0) return [];
    // Nobody pays the price of what never came; its freight was paid.
    const neverCame = (layer.neverCameQuantity ?? 0) - bookedNeverCame - neverCameSince;
    const costed = sourceType === 'revaluation' ? quantity : roundQuantity(quantity - neverCame);
    const id = `${sourceId}:${layerId}`;
    const signed = { tenantId, productId, locationId, sourceType, sourceId, createdAt, createdBy };
    return {
      variance: {
        ...signed,
        varianceId: id,
        movementId: sourceId,
        quantity: costed,
        standardUnitCost: 0,
        actualUnitCost: roundQuantity(cost),
        varianceAmount: roundMoney(cost * costed),
        grossVarianceAmount: roundMoney(paid * costed),
      },
      revaluation: {
        ...signed,
        movementId: id,
        ownership,
        type: 'adjustment' as const,
        quantity: 0,
        valueDelta: roundMoney(cost * (cameUnbooked - quantity)),
        grossValueDelta: roundMoney(paid * (cameUnbooked - quantity)),
        effectiveAt: createdAt,
      },
    };
  });
}
