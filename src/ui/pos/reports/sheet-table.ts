import type { WorkbookCell, WorkbookRow, WorkbookSheet } from './workbook';

/** A column of a sheet: its title, its cells and, if they are special numbers, what they hold. */
export type SheetColumn<Row> = readonly [
  title: string,
  cell: (row: Row) => WorkbookCell,
  holds?: 'money' | 'percent' | 'date',
];

/** A sheet with one line for each row. `below` are further lines without columns, such as a remark. */
export function sheetTable<Row>(
  nombre: string,
  columns: readonly SheetColumn<Row>[],
  rows: readonly Row[],
  below: readonly WorkbookRow[] = [],
): WorkbookSheet {
  const columnsWith = (content: SheetColumn<Row>[2]) =>
    columns.flatMap(([, , holds], position) => (holds === content ? [position] : []));
  return {
    nombre,
    filas: [columns.map(([title]) => title), ...rows.map((row) => columns.map(([, cell]) => cell(row))), ...below],
    montos: columnsWith('money'),
    porcentajes: columnsWith('percent'),
    fechas: columnsWith('date'),
  };
}
