import type { InventoryLayerReadModel } from '../../types/stock';
import { DAY_MS } from '../calendar';
import { roundMoney, roundTo } from '../rounding';
import { oldestFirst } from '../text';

/** Goods that expire together. */
export interface LotSlice {
  remainingQuantity: number;
  expiresAt?: string;
  unitCost?: number;
}

export interface PerishableCover {
  /** Expected to be sold in time, and all that doesn't expire. */
  usable: number;
  /** Expected to expire unsold. */
  waste: number;
  wasteValue: number;
  /** "YYYY-MM-DD". */
  nextExpiry: string | null;
}

const dateOf = (text: string) => text.slice(0, 10);

/** The instant at which an expiry day ends, in milliseconds. The days are those of UTC. */
export const finDelDia = (date: string) => Date.parse(`${dateOf(date)}T00:00:00.000Z`) + DAY_MS;

/** The same instant as text: until then goods of that date may be sold. */
export const finDeVenta = (date: string) => new Date(finDelDia(date)).toISOString();

/**
 * How much of the lots will be sold before it expires, if `dailyVelocity` units are sold a day. Goods that expire first
 * are sold first.
 */
export function coberturaPerecedera(lots: readonly LotSlice[], dailyVelocity: number, nowISO: string): PerishableCover {
  const now = Date.parse(nowISO);
  const inStock = lots.filter((lot) => lot.remainingQuantity > 0);
  let usable = 0;
  let waste = 0;
  let wasteValue = 0;
  let soldAhead = 0;
  const dated = inStock
    .flatMap(({ expiresAt, ...lot }) => (expiresAt ? [{ ...lot, expiresAt }] : []))
    .sort(oldestFirst('expiresAt'));
  for (const { remainingQuantity, expiresAt, unitCost = 0 } of dated) {
    const daysLeft = Math.max(0, (finDelDia(expiresAt) - now) / DAY_MS);
    const sold = Math.min(remainingQuantity, Math.max(0, dailyVelocity * daysLeft - soldAhead));
    const left = remainingQuantity - sold;
    usable += sold;
    soldAhead += sold;
    waste += left;
    wasteValue += left * unitCost;
  }
  for (const lot of inStock) if (!lot.expiresAt) usable += lot.remainingQuantity;

  // Goods that have already expired may still wait to be written off. They must not hide the lot that can still be
  // marked down.
  const next = dated.find((lot) => finDelDia(lot.expiresAt) > now) ?? dated[0];
  return {
    usable: roundTo(usable, 2),
    waste: roundTo(waste, 2),
    wasteValue: roundMoney(wasteValue),
    nextExpiry: next ? dateOf(next.expiresAt) : null,
  };
}

/** The open lots by "product|location". */
export function lotesPorProductoYAlmacen(layers: readonly InventoryLayerReadModel[]): Map<string, LotSlice[]> {
  const lots = new Map<string, LotSlice[]>();
  for (const { productId, locationId, status, remainingQuantity, expiresAt, unitCost } of layers) {
    if (status !== 'open' || remainingQuantity <= 0) continue;
    const key = `${productId}|${locationId}`;
    const slice = { remainingQuantity, ...(expiresAt && { expiresAt }), unitCost };
    const known = lots.get(key);
    if (known) known.push(slice);
    else lots.set(key, [slice]);
  }
  return lots;
}
