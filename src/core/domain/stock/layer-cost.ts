import type { ProductReadModel } from '../../types/products';
import type { CostAndPaid, InventoryLayerReadModel, LayerConsumption, StockMovementReadModel } from '../../types/stock';
import type { TenantConfig } from '../../types/tenant-config';
import { roundMoney, roundQuantity } from '../rounding';
import { igvCreditActiveFor, paidFromStored } from '../tax';

/** Net cost per base unit, freight and other landed costs included. */
export const effectiveLayerCost = (layer: Pick<InventoryLayerReadModel, 'unitCost' | 'landedCostDelta'>) =>
  layer.unitCost + (layer.landedCostDelta ?? 0);

/** What the business paid per base unit, tax included. Undefined if the layer doesn't know it. */
export function paidLayerUnitCost(
  layer: Pick<InventoryLayerReadModel, 'grossUnitCost' | 'landedCostDelta' | 'landedCostPaidDelta'>,
) {
  if (layer.grossUnitCost === undefined) return undefined;
  return layer.grossUnitCost + (layer.landedCostPaidDelta ?? layer.landedCostDelta ?? 0);
}

/**
 * Goods that were entered by hand only have a stored cost. People had typed what they paid, so that amount is
 * calculated back from it.
 */
export const withPaidCost = <Goods extends Pick<InventoryLayerReadModel, 'unitCost' | 'grossUnitCost'>>(
  goods: Goods,
  { defaultTaxRate }: Pick<ProductReadModel, 'defaultTaxRate'>,
  { taxRegime }: Pick<TenantConfig, 'taxRegime'>,
): Goods =>
  goods.grossUnitCost === undefined
    ? { ...goods, grossUnitCost: paidFromStored(goods.unitCost, defaultTaxRate, igvCreditActiveFor(taxRegime)) }
    : goods;

/**
 * What goods cost, as people know it: what was paid for them or, if that isn't known, the net cost as the caller shows
 * it.
 */
export const paidAmountOf = (
  goods: Pick<InventoryLayerReadModel, 'unitCost' | 'grossUnitCost'>,
  quantity: number,
  shownNet: (netAmount: number) => number,
) =>
  goods.grossUnitCost === undefined ? shownNet(goods.unitCost * quantity) : roundMoney(goods.grossUnitCost * quantity);

/** The layer after a landed cost added its share to each base unit. */
export const withLandedShare = (
  layer: InventoryLayerReadModel,
  { cost, paid }: CostAndPaid,
): InventoryLayerReadModel => ({
  ...layer,
  landedCostDelta: roundQuantity((layer.landedCostDelta ?? 0) + cost),
  landedCostPaidDelta: roundQuantity((layer.landedCostPaidDelta ?? layer.landedCostDelta ?? 0) + paid),
});

/** The mean cost of goods from several layers or movements. The paid cost is only given if it is known of all. */
export function meanCost(
  goods: readonly Pick<StockMovementReadModel, 'quantity' | 'unitCost' | 'grossUnitCost'>[],
): Partial<Pick<LayerConsumption, 'unitCost' | 'grossUnitCost'>> {
  const quantity = goods.reduce((sum, slice) => sum + slice.quantity, 0);
  if (!(quantity > 0)) return {};
  const mean = (costOf: (slice: (typeof goods)[number]) => number) =>
    roundQuantity(goods.reduce((sum, slice) => sum + slice.quantity * costOf(slice), 0) / quantity);
  const paid = goods.every((slice) => slice.grossUnitCost !== undefined);
  return {
    unitCost: mean((slice) => slice.unitCost ?? 0),
    ...(paid && { grossUnitCost: mean((slice) => slice.grossUnitCost ?? 0) }),
  };
}
