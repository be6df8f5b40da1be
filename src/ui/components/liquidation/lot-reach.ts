import { roundQuantity } from '../../../core/domain/rounding';
import type { OpenLayerRow } from '../../../core/types/inventory-views';

/** Goods of one product that expire together in one warehouse. */
export interface LoteElegible {
  expiresAt: string;
  lotCode?: string;
  remainingQuantity: number;
}

/** The lots of a product at these places. One that was carried from one to another lies in both. */
export function lotsAt(locationIds: readonly string[], layers: readonly OpenLayerRow[]): LoteElegible[] {
  const lots = new Map<string, LoteElegible>();
  for (const { locationId, expiresAt, lotCode, remainingQuantity } of layers) {
    if (!expiresAt || !locationIds.includes(locationId)) continue;
    const key = JSON.stringify([expiresAt, lotCode]);
    const before = lots.get(key)?.remainingQuantity ?? 0;
    lots.set(key, { expiresAt, lotCode, remainingQuantity: roundQuantity(before + remainingQuantity) });
  }
  return lotsInOrder([...lots.values()]);
}

/** What is left, the first to expire first: in the order in which the goods leave the shelf. */
export const lotsInOrder = (lots: readonly LoteElegible[]) =>
  lots
    .filter(({ remainingQuantity }) => remainingQuantity > 0)
    .sort((one, other) => (one.expiresAt < other.expiresAt ? -1 : Number(one.expiresAt > other.expiresAt)));

/** Whole units up to and with the lot at that position; −1 is none. */
export const unitsThrough = (lots: readonly LoteElegible[], position: number) =>
  Math.round(lots.slice(0, position + 1).reduce((sum, { remainingQuantity }) => sum + remainingQuantity, 0));

/** Where that many units end; the last lot when there are fewer. */
export function lotWhereUnitsEnd(lots: readonly LoteElegible[], units: number) {
  let sum = 0;
  const position = lots.findIndex(({ remainingQuantity }) => {
    sum += remainingQuantity;
    return sum >= units;
  });
  return position < 0 ? lots.length - 1 : position;
}
