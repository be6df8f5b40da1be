import type { PurchaseOrderLine, PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseItem, PurchaseReadModel } from '../../types/purchases';
import { roundQuantity } from '../rounding';
import { grossUnitCostOf } from './purchase-lines';
import { hasArrived } from './purchase-steps';

/*
 * A product can be ordered as boxes and as loose units, each at its own price. Whatever it is counted in when it comes,
 * the goods fill the order's lines once, and cost together what was agreed.
 */

type CountedGoods = Pick<PurchaseItem, 'productId' | 'unitCode' | 'conversionFactor' | 'orderedAs'>;
type ArrivedGoods = CountedGoods & Pick<PurchaseItem, 'baseQuantity'>;
type Reception = Pick<PurchaseReadModel, 'purchaseOrderId' | 'status' | 'items'>;

/** The product's lines, first those in whose unit the goods were ordered or, failing that, are counted. */
function linesFor({ items }: Pick<PurchaseOrderReadModel, 'items'>, goods: CountedGoods) {
  const { unitCode, conversionFactor } = goods.orderedAs ?? goods;
  const strangeness = (line: PurchaseOrderLine) =>
    line.conversionFactor !== conversionFactor ? 2 : Number(line.unitCode !== unitCode);
  return items
    .filter((line) => line.productId === goods.productId)
    .toSorted((one, other) => strangeness(one) - strangeness(other));
}

export const orderedLineFor = (order: Pick<PurchaseOrderReadModel, 'items'>, goods: CountedGoods) =>
  linesFor(order, goods)[0];

/** The order as its receptions have filled it, to be filled further. */
export function fillingOf(order: PurchaseOrderReadModel, receptions: readonly Reception[]) {
  const left = new Map(order.items.map((line) => [line, line.baseQuantity]));

  /** What each line takes of the goods; none takes what is too much. */
  function fill(goods: ArrivedGoods) {
    let rest = goods.baseQuantity;
    return linesFor(order, goods).map((line) => {
      const open = left.get(line) ?? 0;
      const quantity = Math.min(open, rest);
      left.set(line, roundQuantity(open - quantity));
      rest = roundQuantity(rest - quantity);
      return { line, quantity };
    });
  }
  for (const reception of receptions) {
    if (reception.purchaseOrderId === order.purchaseOrderId && hasArrived(reception)) reception.items.forEach(fill);
  }

  return {
    leftOf: (line: PurchaseOrderLine) => left.get(line) ?? 0,
    /** Takes more goods in, and gives what was agreed for them per base unit: IGV included, or as `costOf` tells it. */
    priceOf(goods: ArrivedGoods, costOf: (line: PurchaseOrderLine) => number | undefined = grossUnitCostOf) {
      const parts = fill(goods).filter(({ quantity }) => quantity > 0);
      const ordered = parts.reduce((sum, { quantity }) => sum + quantity, 0);
      const usual = orderedLineFor(order, goods);
      const price = usual && costOf(usual);
      if (price === undefined || parts.every(({ line }) => line === usual)) return price;
      const agreed = parts.reduce((sum, { line, quantity }) => sum + quantity * (costOf(line) ?? price), 0);
      return (agreed + (goods.baseQuantity - ordered) * price) / goods.baseQuantity;
    },
  };
}
