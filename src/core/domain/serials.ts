import type { InventoryLayerReadModel } from '../types/stock';

/** People type serials in any case and with stray blanks. */
export const serialKey = (serial: string) => serial.trim().toUpperCase();

/** Which of the serials some layer of the product still holds, at any location, as the caller wrote them. */
export function seriesYaEnStock(
  layers: readonly InventoryLayerReadModel[],
  productId: string,
  serials: readonly string[],
): string[] {
  const asked = new Map(serials.map((serial) => [serialKey(serial), serial]));
  const held = layers
    .filter((layer) => layer.productId === productId && layer.remainingQuantity > 0)
    .flatMap((layer) => layer.serialNumbers ?? [])
    .flatMap((serial) => asked.get(serialKey(serial)) ?? []);
  return [...new Set(held)];
}
