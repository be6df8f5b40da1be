import type { ProductValues } from './product-form';

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Fields that only make sense together: who changes one of them decides about all. */
const TOGETHER: readonly (readonly (keyof ProductValues)[])[] = [
  ['categoryId', 'attributes'],
  ['taxAffectation', 'defaultTaxRate'],
  ['trackingMode', 'esPerecedero'],
  ['detractionRate', 'detractionCode'],
];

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
  if (same(before, theirs) || new Set(mine.map(keyOf)).size < mine.length) return [...mine];
  const find = (rows: readonly Row[], key: string) => rows.find((row) => keyOf(row) === key);
  const isMine = (row: Row) => !same(row, find(before, keyOf(row)));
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
  const merged: ProductValues = {
    ...now,
    extraGtins: mergeWholeRows(before.extraGtins, now.extraGtins, latest.extraGtins, (code) => code.toLowerCase()),
    presentations: mergeWholeRows(before.presentations, now.presentations, latest.presentations, (row) => row.unitCode),
    priceTiers: mergeWholeRows(
      before.priceTiers,
      now.priceTiers,
      latest.priceTiers,
      (row) => `${row.unitCode} ${row.minBaseQuantity}`,
    ),
    attributes: mergeWholeRows(before.attributes, now.attributes, latest.attributes, (row) => row.attributeId),
  };
  const fields = Object.keys(now) as (keyof ProductValues)[];
  const changed = new Set(fields.filter((field) => !same(before[field], now[field])));
  for (const [leading, ...others] of TOGETHER) {
    if (leading && changed.has(leading)) for (const other of others) changed.add(other);
  }
  return Object.fromEntries(fields.filter((field) => changed.has(field)).map((field) => [field, merged[field]]));
}
