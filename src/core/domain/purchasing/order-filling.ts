import type { PurchaseOrderLine, PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseItem, PurchaseReadModel } from '../../types/purchases';
import { roundQuantity } from '../rounding';
import { grossUnitCostOf } from './purchase-lines';
import { hasArrived } from './purchase-steps';

/*
 * A product can be ordered both in boxes and as loose units, each at its own price. The goods may be counted in another
 * unit when they come. They still fill each line of the order only once, and together they cost what was agreed.
 */

type CountedGoods = Pick<PurchaseItem, 'productId' | 'unitCode' | 'conversionFactor' | 'orderedAs'>;
type ArrivedGoods = CountedGoods & Pick<PurchaseItem, 'baseQuantity'>;
type Reception = Pick<PurchaseReadModel, 'purchaseOrderId' | 'status' | 'items'>;

/**
 * The order's lines for a product. Those in the unit in which the goods were ordered come first; if that unit isn't
 * known, those in the unit in which they are counted.
 */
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

/** How far its receptions have filled an order. More goods can be added. */
export function fillingOf(order: PurchaseOrderReadModel, receptions: readonly Reception[]) {
  const left = new Map(order.items.map((line) => [line, line.baseQuantity]));

  /** How much of the goods each line takes. Goods beyond the ordered quantity belong to no line. */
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
    /** Adds more goods, and answers what was agreed for them per base unit: with IGV, or as `costOf` gives it. */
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
