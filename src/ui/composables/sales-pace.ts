import { reorderUrgency } from '../../core/domain/restock/reorder-urgency';
import type { ReorderUrgency } from '../../core/types/reorder';

/*
 * How fast goods sell and how long they last, in the words of who orders them.
 */

const dias = (days: number) => `${days} ${days === 1 ? 'día' : 'días'}`;

/** How long the stock lasts. The colour tells the exact time, the text whole days: 2.4 read "2 días" and aren't urgent. */
export const urgencyView = (daysOfCover: number | null): { label: string; kind: ReorderUrgency } => ({
  label: daysOfCover === null ? '—' : dias(Math.max(0, Math.floor(daysOfCover))),
  kind: reorderUrgency(daysOfCover),
});

const URGENCY_CHIPS: Record<ReorderUrgency, string> = {
  urgent: 'chip chip--red',
  soon: 'chip chip--amber',
  ok: 'chip chip--green',
  none: 'chip chip--soft',
};

export const chipUrgencia = (kind: ReorderUrgency) => URGENCY_CHIPS[kind];

/** "vende ~3 por día", "vende ~1 cada 4 días" */
export function ritmoVenta(unitsPerDay: number) {
  if (!(unitsPerDay > 0)) return 'sin ventas';
  if (unitsPerDay >= 1) return `vende ~${Math.round(unitsPerDay)} por día`;
  return `vende ~1 cada ${dias(Math.round(1 / unitsPerDay))}`;
}

/** In whole units; a rest of goods sold by weight is still something. */
export const unidades = (quantity: number) => (quantity > 0 && quantity < 0.5 ? '<1' : `${Math.round(quantity)}`);
