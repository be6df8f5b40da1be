import type { AttributeDefinitionReadModel } from '../../types/attributes';
import type { HeaderMap, ImportCell, ImportColumn, RawRow } from '../../types/product-import';
import { IGV_STANDARD_RATE } from '../tax';
import { fold } from '../text';
import { unitNamed } from './unit-spellings';

/** The spellings under which shops head their columns, folded; tried in this order. */
export const IMPORT_HEADER_SYNONYMS: Readonly<Record<ImportColumn, readonly string[]>> = {
  sku: ['sku', 'codigo', 'cod', 'code'],
  name: ['nombre', 'name', 'descripcion', 'producto'],
  category: ['categoria', 'category', 'rubro', 'linea', 'linea de alimento', 'familia'],
  subcategory: [
    'subcategoria',
    'sub categoria',
    'subrubro',
    'sublinea',
    'sub linea',
    'subcategory',
    'subfamilia',
    'tipo',
  ],
  unit: ['unidad', 'unidad base', 'um', 'unit', 'medida'],
  price: ['precio', 'precio venta', 'pvp', 'price', 'precio publico'],
  cost: ['costo', 'cost', 'precio compra'],
  tax: ['igv', 'iva', 'impuesto', 'tax', 'tasa igv'],
  gtin: ['gtin', 'ean', 'codigo de barras', 'barcode', 'cod barras'],
  factor: ['factor', 'equivale', 'equivalencia', 'unidades base', 'contenido base', 'factor de conversion'],
  tierFrom: ['desde', 'desde cantidad', 'a partir de', 'escala desde', 'volumen desde', 'cantidad minima'],
  storeCapacity: ['capacidad tienda', 'capacidad', 'capacidad gondola', 'capacidad de tienda'],
  storeReorderPoint: ['reponer cuando queden', 'reponer desde', 'punto de reposicion', 'reponer con'],
};

/** The error of every row that needs a price: whoever shows the plan says it once. */
export const WITHOUT_PRICE_COLUMN = 'El archivo no tiene columna de precio';

const columnBySpelling = new Map(
  (Object.keys(IMPORT_HEADER_SYNONYMS) as ImportColumn[]).flatMap((column) =>
    IMPORT_HEADER_SYNONYMS[column].map((spelling) => [spelling, column] as const),
  ),
);

export const cellText = (cell: ImportCell) => String(cell ?? '').trim();

/** The form in which cells, headers and names of the catalogue are compared. */
export const normalizeText = (cell: ImportCell) => fold(cellText(cell)).replace(/\s+/g, ' ');

/** The sign of the sol is also written with a point, which is no decimal one: "S/. 12" isn't 0.12, nor is "S./ 12". */
const SOLES = /s\.?\/\.?/gi;

/** "S/ 4.50 x m2": that 2 is part of a word. */
const SQUARE_OR_CUBIC = /mt?s?[23](?![.,]?\d)/gi;

/** Digits that belong together. A blank or an apostrophe parts thousands, and nothing else. */
const NUMBERS = /(?:(?<![\p{L}\d.,])[.,])?\d+(?:[.,]\d+|['’ \u00a0\u202f]\d{3}(?!\d))*/gu;

/**
 * Reads "S/ 1,234.50", "2,5" and "Precio: 4.50 c/u". A cell without any digit counts as 0; one with two numbers is none:
 * nobody can tell which of "S/ 29, S/ 35" is the price.
 */
export function parseNumber(cell: ImportCell) {
  if (typeof cell !== 'string') return cell ?? 0;
  const text = cellText(cell).replace(SOLES, ' ').replace(SQUARE_OR_CUBIC, 'm');
  const [found, ...others] = text.matchAll(NUMBERS);
  if (!found) return /[.,-]/.test(text) ? Number.NaN : 0;
  if (others.length > 0) return Number.NaN;
  const before = text.slice(0, found.index);
  const after = text.slice(found.index + found[0].length);
  const value = decimalOf(found[0]);
  return hasMinus(before, after) ? -value : value;
}

/** The last point or comma parts the decimals; what stands before it can only part thousands: "1'234,567.50" too. */
function decimalOf(digits: string) {
  const [, whole = '', mark = '.', decimals = ''] = /^(.*?)(?:([.,])(\d+))?$/.exec(digits) ?? [];
  const isInThousands = /^(\d{1,3}['’])?\d{1,3}(\D)\d{3}(\2\d{3})*$/.test(whole) && !whole.includes(mark);
  if (!isInThousands && /\D/.test(whole)) return Number.NaN;
  return Number(`${whole.replace(/\D/g, '')}.${decimals}`);
}

/** Some programs write it behind the number. In "Precio - 4.50" it is a dash. */
const hasMinus = (before: string, after: string) =>
  before.endsWith('-') || /^\P{L}*-\P{L}*$/u.test(before) || after === '-';

/** Digits that make no number: not to be taken for 0, as a dash or a word is. */
export const isUnreadable = (cell: ImportCell) => Number.isNaN(parseNumber(cell)) && /\d/.test(cellText(cell));

/** How shops write whether the IGV applies, folded. */
const TAXED_WORDS = ['gravado', 'gravada', 'afecto', 'afecta', 'si', 'con igv', 'igv'];
const EXEMPT_WORDS = [
  ...['exonerado', 'exonerada', 'inafecto', 'inafecta', 'exento', 'exenta', 'no gravado', 'no gravada'],
  ...['no afecto', 'no afecta', 'no', 'sin igv', 'no aplica'],
];

/**
 * The IGV as a fraction: "18", "18%" and "0.18" are the same, an empty cell is the usual rate. Not a number where
 * nobody can tell what is meant; a bare 1 may be a yes, one percent or the whole price.
 */
export function parseTaxRate(cell: ImportCell) {
  const text = normalizeText(cell);
  if (text === '' || TAXED_WORDS.includes(text)) return IGV_STANDARD_RATE;
  if (EXEMPT_WORDS.includes(text)) return 0;
  const typed = /\d/.test(text) ? parseNumber(cell) : Number.NaN;
  const rate = typed > 1 || (typed === 1 && text.includes('%')) ? typed / 100 : typed;
  return rate >= 0 && rate < 1 ? rate : Number.NaN;
}

/** Several barcodes may share a cell; the first is the main one. */
export function separarCodigos(cell: ImportCell): { gtin?: string; extraGtins?: string[] } {
  const [gtin, ...extraGtins] = cellText(cell)
    .split(/[,;\r\n]+/)
    .flatMap((code) => code.trim() || []);
  return { ...(gtin && { gtin }), ...(extraGtins.length > 0 && { extraGtins }) };
}

/** Codes that a spreadsheet has shortened to "7.75018E+12": their last digits are lost. */
export const shortenedCodes = (codes: readonly string[]) =>
  codes.some((code) => /^[\d.]+e\+\d+$/i.test(code))
    ? ['La hoja recortó el código de barras y perdió sus últimos dígitos: escríbelo completo']
    : [];

/** "Cajas" and "box" are the same unit; an unknown one is left for the catalogue to judge. */
export function parseUnit(cell: ImportCell) {
  const text = normalizeText(cell);
  return unitNamed(text) ?? text;
}

/** The unit under the code that a product has for it: one that came in as "cajas" isn't sold by the box as well. */
export function unitAmong(own: readonly string[], cell: ImportCell) {
  const unitCode = parseUnit(cell);
  const same = own.filter((code) => parseUnit(code) === unitCode);
  return same.find((code) => normalizeText(code) === normalizeText(cell)) ?? same[0] ?? unitCode;
}

/** "650ml" → 650 of "ml"; nothing when the text isn't a number with its unit. */
export function parseMeasure(cell: ImportCell) {
  const [, amount, unit] = /^([\d.,]+)\s*([a-z]+)$/i.exec(cellText(cell)) ?? [];
  const value = parseNumber(amount);
  return amount && !Number.isNaN(value) ? { value: String(value), unitCode: parseUnit(unit) } : undefined;
}

/** Titles that mean the name only where nothing else does: beside a description, "Artículo" is often a number. */
const NAMES_AT_LAST = ['productos', 'articulo'];

/** The first header of a column is the column's; any other may still name an attribute. */
export function mapHeaders(
  headers: readonly string[],
  attributeDefs: readonly AttributeDefinitionReadModel[],
): HeaderMap {
  const definitions = new Map(
    attributeDefs.flatMap((def) => [
      [normalizeText(def.name), def],
      [normalizeText(def.code), def],
    ]),
  );
  const map: HeaderMap = { system: {}, attributes: [], unknown: [] };
  for (const header of headers) {
    const spelling = normalizeText(header);
    const column = columnBySpelling.get(spelling);
    const def = definitions.get(spelling);
    if (column && map.system[column] === undefined) map.system[column] = header;
    else if (def) map.attributes.push({ header, def });
    else map.unknown.push(header);
  }
  const name = map.unknown.find((header) => NAMES_AT_LAST.includes(normalizeText(header)));
  if (name !== undefined && map.system.name === undefined) {
    map.system.name = name;
    map.unknown = map.unknown.filter((header) => header !== name);
  }
  return map;
}

/** A row with its cells at hand by column. */
export interface SheetRow {
  rowNumber: number;
  raw: RawRow;
  cell(column: ImportColumn): string | number | undefined;
  text(column: ImportColumn): string;
  sku: string;
  typedName: string;
  codes: readonly string[];
  /** Base units of a further unit, and the quantity from which a volume price holds: 0 for none, NaN if unreadable. */
  factor: number;
  tierFrom: number;
}

export function sheetRow({ system }: HeaderMap, raw: RawRow, rowNumber: number): SheetRow {
  const cell = (column: ImportColumn) => {
    const header = system[column];
    return header === undefined ? undefined : raw[header];
  };
  const text = (column: ImportColumn) => cellText(cell(column));
  const { gtin, extraGtins = [] } = separarCodigos(cell('gtin'));
  const quantity = (column: ImportColumn) => (isUnreadable(cell(column)) ? Number.NaN : parseNumber(cell(column)) || 0);
  return {
    rowNumber,
    raw,
    cell,
    text,
    sku: text('sku').toUpperCase(),
    typedName: text('name'),
    codes: gtin ? [gtin, ...extraGtins] : [],
    factor: quantity('factor'),
    tierFrom: quantity('tierFrom'),
  };
}
