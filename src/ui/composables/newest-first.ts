/** More than anybody sees at once. */
const FIRST_ROWS = 100;

/**
 * For a list that grows with the shop's history: its newest rows are there at once, and the years behind them follow. A
 * list that stands there already stays until the whole new one has come.
 */
export async function newestFirst<Row>(
  read: (latest?: number) => Promise<readonly Row[]>,
  show: (rows: readonly Row[], isAll: boolean) => unknown,
  isShown: boolean,
) {
  const first = await read(FIRST_ROWS);
  const isAll = first.length < FIRST_ROWS;
  if (isAll || !isShown) await show(first, isAll);
  if (!isAll) await show(await read(), true);
}
