import { type CellObject, type ParsingOptions, read, utils, type WorkSheet, write } from '@e965/xlsx';
import { mapHeaders } from '../../../../core/domain/catalogue/import-titles';
import type { ImportCell, RawRow } from '../../../../core/types/product-import';
import { assertReasonableSize } from './sheet-size';

/** The titles of a table, and under them the rows that hold anything. */
interface Table {
  titles: string[];
  records: RawRow[];
}

/** The sheet of a workbook that lists products. */
export interface ProductSheet extends Table {
  /** Only where it isn't the workbook's first. */
  name?: string;
  /** The names of the others that hold anything. */
  otherSheets: string[];
}

/** Above its titles a list may have the shop's name, its address and a date. */
const TITLES_WITHIN = 20;

/** Rows of each sheet that tell which one lists the products: to read all of a large workbook takes its time. */
const GLANCE = 100;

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
  const glances = sheetsOf(file, { sheetRows: GLANCE }).map(({ name, sheet }) => ({ name, rows: cellsOf(sheet) }));
  const position = positionOfList(glances.map(({ rows }) => tableOf(rows)));
  const chosen = sheetsOf(file, { sheets: position })[position];
  return {
    ...(position > 0 && { name: chosen?.name }),
    otherSheets: glances.flatMap(({ name, rows }, at) => (at !== position && rows.length > 0 ? name : [])),
    ...tableOf(cellsOf(chosen?.sheet)),
  };
}

/** In front of the list may lie a cover, or an empty sheet that a program left there. */
function positionOfList(tables: readonly Table[]) {
  const isFilled = ({ records }: Table) => records.length > 0;
  const list = tables.findIndex((table) => isFilled(table) && Object.keys(columnsIn(table.titles)).length > 0);
  return Math.max(list >= 0 ? list : tables.findIndex(isFilled), 0);
}

/** What titles stand for, whatever the shop's own attributes are. */
const columnsIn = (titles: readonly string[]) => mapHeaders(titles, []).system;

interface NamedSheet {
  name: string;
  sheet: WorkSheet | undefined;
}

function sheetsOf(file: Uint8Array, part: Pick<ParsingOptions, 'sheets' | 'sheetRows'>): NamedSheet[] {
  try {
    const { SheetNames, Sheets } = read(file, {
      type: 'array',
      dense: true,
      cellFormula: false,
      cellHTML: false,
      cellText: false,
      ...part,
    });
    return SheetNames.map((name) => ({ name, sheet: Sheets[name] }));
  } catch {
    throw new Error('está dañado o protegido con contraseña');
  }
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

const titlesOf = (cells: Cells) => Array.from(cells, (cell) => String(cell ?? '').trim());

/** The first row that names both a product and a price heads the others; without one it is the very first. */
function tableOf(rows: readonly Cells[]): Table {
  const head = rows.slice(0, TITLES_WITHIN).findIndex((cells) => {
    const { name, sku, gtin, price } = columnsIn(titlesOf(cells));
    return price !== undefined && (name ?? sku ?? gtin) !== undefined;
  });
  const [titles = [], ...others] = rows.slice(Math.max(head, 0));
  return recordsOf(titlesOf(titles), others);
}

/** Of two columns with one title the right one counts. A title may be any word, so records inherit nothing. */
function recordsOf(titles: readonly string[], rows: readonly Cells[]): Table {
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
