import type { AttributeDefinitionReadModel } from '../../types/attributes';
import type { HeaderMap, ImportCell, ImportColumn, RawRow } from '../../types/product-import';
import { IGV_STANDARD_RATE } from '../tax';
import { fold } from '../text';
import { UNIT_CATALOG } from './unit-catalog';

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

/** Reads "S/ 1,234.50" and "2,5"; a cell without any digit counts as 0. */
export function parseNumber(cell: ImportCell) {
  if (typeof cell === 'number') return cell;
  const kept = cellText(cell)
    .replace(SOLES, '')
    .replace(/[^\d.,-]/g, '');
  const plain = kept.includes('.') ? kept.replaceAll(',', '') : kept.replace(',', '.');
  if (plain === '') return 0;
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : Number.NaN;
}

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

const unitBySpelling = new Map(
  UNIT_CATALOG.flatMap(({ code, name }) => [
    [normalizeText(code), code],
    [normalizeText(name), code],
  ]),
);

/** "Caja" and "box" are the same unit; an unknown one is left for the catalogue to judge. */
export const parseUnit = (cell: ImportCell) => unitBySpelling.get(normalizeText(cell)) ?? normalizeText(cell);

/** "650ml" → 650 of "ml"; nothing when the text isn't a number with its unit. */
export function parseMeasure(cell: ImportCell) {
  const [, amount, unit] = /^([\d.,]+)\s*([a-z]+)$/i.exec(cellText(cell)) ?? [];
  const value = parseNumber(amount);
  return amount && !Number.isNaN(value) ? { value: String(value), unitCode: parseUnit(unit) } : undefined;
}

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
  factor: number;
  tierFrom: number;
}

export function sheetRow({ system }: HeaderMap, raw: RawRow, rowNumber: number): SheetRow {
  const cell = (column: ImportColumn) => {
    const header = system[column];
    return header === undefined ? undefined : raw[header];
  };
  const text = (column: ImportColumn) => cellText(cell(column));
  return {
    rowNumber,
    raw,
    cell,
    text,
    sku: text('sku').toUpperCase(),
    typedName: text('name'),
    factor: parseNumber(cell('factor')) || 0,
    tierFrom: parseNumber(cell('tierFrom')) || 0,
  };
}
