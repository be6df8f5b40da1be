import type { ReorderUrgency } from '../../types/reorder';

/** How soon a product runs out; without demand it never does. */
export function reorderUrgency(daysOfCover: number | null): ReorderUrgency {
  if (daysOfCover === null) return 'none';
  if (daysOfCover <= 2) return 'urgent';
  return daysOfCover <= 5 ? 'soon' : 'ok';
}
