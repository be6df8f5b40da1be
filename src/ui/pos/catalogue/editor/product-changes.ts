import { changedFields, isSame } from '../../../composables/changed-fields';
import type { ProductValues } from './product-form';

const TOGETHER = [
  ['categoryId', 'attributes'],
  ['taxAffectation', 'defaultTaxRate'],
  ['trackingMode', 'esPerecedero'],
  ['detractionRate', 'detractionCode'],
] as const;

/**
 * Rows that somebody else added, changed or removed meanwhile are as they left them, except where it was done here. A row
 * is taken whole: what a box costs belongs to what it holds.
 */
export function mergeWholeRows<Row>(
  before: readonly Row[],
  mine: readonly Row[],
  theirs: readonly Row[],
  keyOf: KeyOf<Row>,
) {
  // Two rows of one key are a mistake that the core explains.
  if (isSame(before, theirs) || new Set(mine.map(keyOf)).size < mine.length) return [...mine];
  const find = (rows: readonly Row[], key: string) => rows.find((row) => keyOf(row) === key);
  const isMine = (row: Row) => !isSame(row, find(before, keyOf(row)));
  const kept = theirs.flatMap((row) => {
    const own = find(mine, keyOf(row));
    if (own === undefined) return find(before, keyOf(row)) === undefined ? [row] : [];
    return [isMine(own) ? own : row];
  });
  return [...kept, ...mine.filter((row) => find(theirs, keyOf(row)) === undefined && isMine(row))];
}

type KeyOf<Row> = (row: Row) => string;

/**
 * What was changed in this form, and nothing else: two people may be working on one product. `before` is what the form
 * was filled with, `latest` what is stored by now.
 */
export function changedValues(
  before: ProductValues,
  now: ProductValues,
  latest: ProductValues,
): Partial<ProductValues> {
  const changed = changedFields(before, now, TOGETHER);
  const { extraGtins, presentations, priceTiers, attributes } = changed;
  if (extraGtins) {
    changed.extraGtins = mergeWholeRows(before.extraGtins, extraGtins, latest.extraGtins, (code) => code.toLowerCase());
  }
  if (presentations) {
    changed.presentations = mergeWholeRows(
      before.presentations,
      presentations,
      latest.presentations,
      (row) => row.unitCode,
    );
  }
  if (priceTiers) {
    changed.priceTiers = mergeWholeRows(
      before.priceTiers,
      priceTiers,
      latest.priceTiers,
      (row) => `${row.unitCode} ${row.minBaseQuantity}`,
    );
  }
  if (attributes) {
    changed.attributes = mergeWholeRows(before.attributes, attributes, latest.attributes, (row) => row.attributeId);
  }
  return changed;
}
