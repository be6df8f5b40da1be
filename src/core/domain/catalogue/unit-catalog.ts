import type { CatalogUnit, UnitCategory } from '../../types/units';

export const UNIT_CATEGORY_LABEL: Readonly<Record<UnitCategory, string>> = {
  count: 'Conteo',
  weight: 'Peso',
  volume: 'Volumen',
  length: 'Longitud',
};

export const isUnitCategory = (text: string): text is UnitCategory => Object.hasOwn(UNIT_CATEGORY_LABEL, text);

/** The units that pickers offer, in their order. Products may carry other codes; those are shown as they are. */
export const UNIT_CATALOG: readonly CatalogUnit[] = [
  { code: 'unit', name: 'Unidad', category: 'count' },
  { code: 'pack', name: 'Paquete', category: 'count' },
  { code: 'box', name: 'Caja', category: 'count' },
  { code: 'dozen', name: 'Docena', category: 'count' },
  { code: 'sixpack', name: 'Six-pack', category: 'count' },
  { code: 'bag', name: 'Bolsa', category: 'count' },
  { code: 'sack', name: 'Saco', category: 'count' },
  { code: 'bottle', name: 'Botella', category: 'count' },
  { code: 'can', name: 'Lata', category: 'count' },
  { code: 'roll', name: 'Rollo', category: 'count' },
  { code: 'blister', name: 'Blíster', category: 'count' },
  { code: 'kg', name: 'Kilogramo', category: 'weight' },
  { code: 'g', name: 'Gramo', category: 'weight' },
  { code: 'lb', name: 'Libra', category: 'weight' },
  { code: 'l', name: 'Litro', category: 'volume' },
  { code: 'ml', name: 'Mililitro', category: 'volume' },
  { code: 'gal', name: 'Galón', category: 'volume' },
  { code: 'm', name: 'Metro', category: 'length' },
  { code: 'cm', name: 'Centímetro', category: 'length' },
];

/** No picker offers them, but lists bring them: tiles are sold by the square metre, sand by the cubic metre. */
export const LISTED_MEASURES = [
  { code: 'm2', name: 'm2' },
  { code: 'm3', name: 'm3' },
] as const;

/** The only units of an invoiced service; their codes are the tax authority's. */
export const UNIDADES_DE_SERVICIO = [
  { code: 'ZZ', name: 'Servicio' },
  { code: 'HUR', name: 'Hora' },
] as const;

export const UNIT_CATALOG_BY_CATEGORY = (['count', 'weight', 'volume', 'length'] as const).map((category) => ({
  category,
  label: UNIT_CATEGORY_LABEL[category],
  units: UNIT_CATALOG.filter((unit) => unit.category === category),
}));

const catalogByCode = new Map(UNIT_CATALOG.map((unit) => [unit.code, unit]));
const nameByCode = new Map<string, string>(
  [...UNIDADES_DE_SERVICIO, ...UNIT_CATALOG].map((unit) => [unit.code, unit.name]),
);

export const catalogUnit = (code: string) => catalogByCode.get(code);

export const unitLabel = (code: string) => nameByCode.get(code) ?? code;

/** The usual step for the quantity of a product: whole units if it is counted, hundredths if it is measured. */
export const usualSaleStep = (baseUnitCode: string) =>
  LISTED_MEASURES.some(({ code }) => code === baseUnitCode) ||
  (catalogUnit(baseUnitCode)?.category ?? 'count') !== 'count'
    ? 0.01
    : 1;

/** The unit's name beside a quantity: "1 caja", "3 blísteres". */
export function unitPhrase(code: string, quantity: number) {
  const singular = unitLabel(code).toLowerCase();
  return Math.abs(quantity - 1) < 1e-9 ? singular : plural(singular);
}

/** "la caja", "la unidad", "el saco" */
export const unitArticle = (code: string) => (/(a|dad)$/.test(unitPhrase(code, 1)) ? 'la' : 'el');

function plural(word: string) {
  if (/\d$/.test(word)) return word; // m2
  if (/[aeiouáéíóú]$/.test(word)) return `${word}s`;
  if (word.endsWith('ón')) return `${word.slice(0, -2)}ones`;
  if (word.endsWith('z')) return `${word.slice(0, -1)}ces`;
  return /[dlnrs]$/.test(word) ? `${word}es` : `${word}s`;
}
