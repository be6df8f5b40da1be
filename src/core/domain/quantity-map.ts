import { roundQuantity } from './rounding';

/** Quantities by product, or by any other key. */
export type QuantityMap = Map<string, number>;

/** The key for the goods of one product in one location: "product|location". */
export const positionKey = (productId: string, locationId: string) => `${productId}|${locationId}`;

export function positionOf(key: string) {
  const cut = key.lastIndexOf('|');
  return { productId: key.slice(0, cut), locationId: key.slice(cut + 1) };
}

export function addQuantity(quantities: QuantityMap, key: string, quantity: number) {
  quantities.set(key, roundQuantity((quantities.get(key) ?? 0) + quantity));
}

export function sumBy<Item>(
  items: Iterable<Item>,
  keyOf: (item: Item) => string,
  quantityOf: (item: Item) => number,
): QuantityMap {
  const sums: QuantityMap = new Map();
  for (const item of items) addQuantity(sums, keyOf(item), quantityOf(item));
  return sums;
}
