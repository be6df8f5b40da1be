import { type CellObject, read, utils, type WorkSheet, write } from '@e965/xlsx';
import type { ImportCell, RawRow } from '../../../../core/types/product-import';
import { assertReasonableSize } from './sheet-size';

/** The first sheet of a workbook that has rows: its titles, and under them the rows that hold anything. */
export interface ProductSheet {
  /** Only where it isn't the workbook's first. */
  name?: string;
  titles: string[];
  records: RawRow[];
}

/** All texts together. A short text that a file repeats in every cell would otherwise grow with each copy. */
const MOST_LETTERS = 100_000_000;

const XLSX = [0x50, 0x4b, 0x03, 0x04];
const XLS = [0xd0, 0xcf, 0x11, 0xe0];
const begins = (file: Uint8Array, mark: readonly number[]) => mark.every((byte, position) => file[position] === byte);

export async function readProductSheet(file: Uint8Array<ArrayBuffer>): Promise<ProductSheet> {
  // The reader takes anything for a table, also a photo.
  const isXlsx = begins(file, XLSX);
  if (!isXlsx && !begins(file, XLS)) throw new Error('no es una hoja de Excel (.xlsx o .xls)');
  if (isXlsx) await assertReasonableSize(file);
  const [first] = sheetsOf(file, 0);
  const table = tableOf(first);
  if (table.records.length > 0) return table;
  // A cover, or the empty sheet that a program left in front.
  for (const later of sheetsOf(file)) {
    const found = tableOf(later);
    if (found.records.length > 0) return { name: later.name, ...found };
  }
  return table;
}

interface NamedSheet {
  name: string;
  sheet: WorkSheet | undefined;
}

/** All of them, or the one at that position: the others of a large workbook take their time. */
function sheetsOf(file: Uint8Array, position?: number): NamedSheet[] {
  try {
    const { SheetNames, Sheets } = read(file, {
      type: 'array',
      dense: true,
      sheets: position,
      cellFormula: false,
      cellHTML: false,
      cellText: false,
    });
    return SheetNames.map((name) => ({ name, sheet: Sheets[name] }));
  } catch {
    throw new Error('está dañado o protegido con contraseña');
  }
}

function tableOf(named: NamedSheet | undefined): ProductSheet {
  const [titles = [], ...rows] = cellsOf(named?.sheet);
  return recordsOf(titles, rows);
}

type Cells = ImportCell[];

/** Only the cells that exist: a sheet may claim a million empty rows. */
function cellsOf(sheet: WorkSheet | undefined): Cells[] {
  const rows: Cells[] = [];
  let letters = 0;
  const data: (CellObject | undefined)[][] = sheet?.['!data'] ?? [];
  data.forEach((row) => {
    const cells: Cells = [];
    row?.forEach((cell, column) => {
      const value = storedValue(cell);
      if (value === undefined) return;
      if (typeof value === 'string') letters += value.length;
      cells[column] = value;
    });
    if (letters > MOST_LETTERS) throw new Error('es demasiado grande. Divídelo en partes');
    if (cells.length > 0) rows.push(cells);
  });
  return rows;
}

/** As it is stored, not as it looks: a barcode of 13 digits may look like 7.75E+12. A failed formula says nothing. */
function storedValue(cell: CellObject | undefined): ImportCell {
  if (!cell || cell.t === 'e' || cell.v === undefined || cell.v === null) return undefined;
  if (typeof cell.v === 'number') return cell.v;
  const text = String(cell.v);
  return text.trim() === '' ? undefined : text;
}

/** Of two columns with one title the right one counts. A title may be any word, so records inherit nothing. */
function recordsOf(titleCells: Cells, rows: readonly Cells[]): ProductSheet {
  const titles = Array.from(titleCells, (cell) => String(cell ?? '').trim());
  const columns = new Map(titles.map((title, column) => [title, column]));
  columns.delete('');
  const records = rows.map((cells) => {
    const record: RawRow = Object.create(null);
    for (const [title, column] of columns) if (cells[column] !== undefined) record[title] = cells[column];
    return record;
  });
  return { titles: titles.filter(Boolean), records };
}

/** A workbook of one sheet, with columns as wide as their titles. */
export function writeSheet(name: string, rows: readonly (readonly (string | number)[])[]): Uint8Array<ArrayBuffer> {
  const sheet = utils.aoa_to_sheet(rows.map((row) => row.map((cell) => (cell === '' ? null : cell))));
  sheet['!cols'] = rows[0]?.map((title) => ({ wch: Math.max(12, String(title).length + 2) }));
  const book = utils.book_new();
  utils.book_append_sheet(book, sheet, name);
  return new Uint8Array(write(book, { type: 'array', bookType: 'xlsx' }));
}
