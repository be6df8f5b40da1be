import { roundMoney } from '../../../core/domain/rounding';
import { supplierKeyOf } from '../../composables/supplier-offers';

interface OrderedLine {
  supplierId?: string;
  supplierName: string;
  quantity: number;
  /** As orders keep it. */
  unitCost: number;
  taxRate: number;
}

/** What is asked of one supplier. */
export interface SupplierOrder<Line> {
  key: string;
  supplierId?: string;
  supplierName: string;
  lines: Line[];
  /** What the supplier is paid. */
  total: number;
}

/** One order per supplier, the largest first. `paidFor` gives what a unit costs at the supplier's till. */
export function ordersBySupplier<Line extends OrderedLine>(
  lines: readonly Line[],
  paidFor: (unitCost: number, taxRate: number) => number,
) {
  const orders = new Map<string, SupplierOrder<Line>>();
  for (const line of lines) {
    const { supplierId, supplierName, quantity, unitCost, taxRate } = line;
    const key = supplierKeyOf(supplierId);
    const order = orders.get(key) ?? { key, supplierId, supplierName, lines: [], total: 0 };
    orders.set(key, order);
    order.lines.push(line);
    order.total += quantity * paidFor(unitCost, taxRate);
  }
  return [...orders.values()].sort((one, other) => other.total - one.total);
}

/** Each order where it stood before, new ones after them: whoever types in one doesn't lose it when it grows. */
export function inPlace<Order extends { key: string }>(orders: readonly Order[], before: readonly Order[] = []) {
  const places = new Map(before.map(({ key }, place) => [key, place]));
  const placeOf = ({ key }: Order) => places.get(key) ?? before.length;
  return orders.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** What an order lacks to reach its supplier's minimum; 0 once it is reached, or where there is none. */
export const missingForMinimum = (total: number, minimum = 0) => Math.max(0, roundMoney(minimum - total));
