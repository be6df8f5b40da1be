import { supplierKeyOf } from '../../composables/supplier-offers';
import type { DraftState } from './draft-saves';

/**
 * Two terminals that start an order for one supplier before they hear of each other leave two drafts of it. Folded, a
 * warehouse has one draft per supplier and one line per product: what the newest draft says holds. Drafts come newest
 * first. `changed` are those that must be stored anew; what went whole into others is left without lines.
 */
export function foldDrafts(stored: readonly DraftState[]) {
  const products = new Set<string>();
  const drafts = new Map<string, DraftState>();
  const changed = new Set<DraftState>();
  for (const draft of stored) {
    const lines = draft.lines.filter(({ productId }) => {
      const product = `${draft.locationId}|${productId}`;
      return !products.has(product) && products.add(product);
    });
    const order = `${draft.locationId}|${supplierKeyOf(draft.supplierId)}`;
    const newest = drafts.get(order);
    const folded = { ...draft, lines: newest ? [] : lines };
    if (folded.lines.length < draft.lines.length) changed.add(folded);
    if (!newest) drafts.set(order, folded);
    else if (lines.length > 0) {
      newest.lines = [...newest.lines, ...lines];
      changed.add(newest);
    }
  }
  return { drafts: [...drafts.values()].filter(({ lines }) => lines.length > 0), changed: [...changed] };
}
