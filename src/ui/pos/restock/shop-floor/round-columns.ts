/** In pixels: what the list takes beside its warehouses, with every column and with those that it can't do without. */
const WHOLE = 632;
const NARROW = 480;
const SOURCE = 92;

/**
 * What the list shows where there is so much room. Its last columns stay in sight however far it slides, so nothing may
 * have to lie under them: first the waiting goes, then all warehouses stand in one column.
 */
export function roundColumns(room: number, sourceIds: readonly string[]) {
  const widthOf = (others: number, columns: number) => others + columns * SOURCE;
  const isNarrow = room < widthOf(WHOLE, sourceIds.length);
  const isCramped = room < widthOf(NARROW, sourceIds.length);
  /** The warehouses of each column. */
  const sources = isCramped && sourceIds.length > 1 ? [sourceIds] : sourceIds.map((locationId) => [locationId]);
  return { isNarrow, sources, leastWidth: widthOf(isNarrow ? NARROW : WHOLE, sources.length) };
}
