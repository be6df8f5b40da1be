import type { SaleLine } from '../../types/sales';
import { roundMoney, roundQuantity } from '../rounding';

/*
 * A sale keeps the base units of a line with two decimals: 0.567 kg of cheese leave the stock as 0.57. If a part of a
 * line is handed over or returned, its base units are a share of these. Otherwise the parts wouldn't add up to the
 * whole.
 */

interface InUnits {
  quantity: number;
  /** Base units in one unit. Absent: `quantity` is in base units already. */
  conversionFactor?: number;
}

/** A line's base units as the sale keeps them, with two decimals. Volume prices and combos compare these. */
export const keptUnits = ({ quantity, conversionFactor = 1 }: InUnits) => roundMoney(quantity * conversionFactor);

/**
 * A line's base units as the customer asked for them, with four decimals. The search for stock and promotions with a
 * limited number of units use these.
 */
export const askedUnits = ({ quantity, conversionFactor = 1 }: InUnits) => roundQuantity(quantity * conversionFactor);

type SoldQuantity = Pick<SaleLine, 'quantity' | 'baseQuantity'>;

/** The base units of the next part of a line. `part`, and what was taken `before`, are in the line's own unit. */
export function baseQuantityOf({ quantity, baseQuantity }: SoldQuantity, part: number, before = 0) {
  if (quantity === 0) return roundQuantity(part);
  const upTo = (units: number) => roundQuantity((baseQuantity * units) / quantity);
  return roundQuantity(upTo(roundQuantity(before + part)) - upTo(before));
}

/** Converts base units of a line into the line's own unit. */
export const lineQuantityOf = ({ quantity, baseQuantity }: SoldQuantity, baseUnits: number) =>
  roundQuantity(baseQuantity > 0 ? (baseUnits * quantity) / baseQuantity : 0);
