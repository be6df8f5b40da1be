import { changedFields } from '../../composables/changed-fields';

/**
 * A list is saved whole, and another till may have changed it while it was being edited: the user's changes of the list
 * as it was (`before`, `after`) go into the list as it is `now`. Rows of both keep the user's order; a row that only one
 * side took away is gone, unless the other one changed it.
 */
export function mergeRows<Row extends object>(
  before: readonly Row[],
  after: readonly Row[],
  now: readonly Row[],
  keyOf: (row: Row) => string | number,
): Row[] {
  const find = (rows: readonly Row[], row: Row) => rows.find((other) => keyOf(other) === keyOf(row));
  const merged = after.flatMap((row) => {
    const former = find(before, row);
    if (!former) return [row];
    const changes = changedFields(former, row);
    const newest = find(now, row);
    if (newest) return [{ ...newest, ...changes }];
    return Object.keys(changes).length > 0 ? [row] : [];
  });
  return [...merged, ...now.filter((row) => !find(before, row))];
}
