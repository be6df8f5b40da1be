import type { AttributeDefinitionReadModel, ProductAttributeInput } from '../../types/attributes';
import type { CategoryReadModel } from '../../types/categories';
import type { MasterCard } from '../../types/master-cards';
import { fold } from '../text';
import { BRAND_CODES, resolveApplicableAttributes } from './attributes';
import { canonDeCategoria, labelDeRubro, mejorCategoriaPorNombre } from './business-lines';
import { catalogUnit } from './unit-catalog';

export interface PackGuess {
  unitCode: 'sixpack' | 'pack' | 'dozen' | 'box';
  /** Units in the pack, two or more. */
  size: number;
}

export interface MasterPlanContext {
  categories: readonly CategoryReadModel[];
  definitions: readonly AttributeDefinitionReadModel[];
}

/** How a card of the master catalogue becomes a product of this shop. */
export interface MasterProductPlan {
  name: string;
  gtin: string;
  /** At most one of these three: an existing category, one to create, or only the card's own words. */
  categoryId?: string;
  categoryToCreate?: { canon: string; name: string };
  categoryHint?: string;
  attributes: ProductAttributeInput[];
  /** Values that aren't in the shop's lists yet. */
  missingValues: { attributeId: string; attributeName: string; value: string }[];
  /** Card data for which the shop has no attribute, in words. */
  ignored: string[];
  looksLikePack: boolean;
  pack?: PackGuess;
}

type CardFacts = Partial<MasterCard> & Pick<MasterCard, 'name' | 'gtin'>;

const PACK_WORDS: readonly { pattern: RegExp; unitCode: PackGuess['unitCode']; size?: number }[] = [
  { pattern: /\bsix\s?pack\b/i, unitCode: 'sixpack', size: 6 },
  { pattern: /\bfour\s?pack\b/i, unitCode: 'pack', size: 4 },
  { pattern: /\btwo\s?pack\b/i, unitCode: 'pack', size: 2 },
  { pattern: /\btri\s?pack\b/i, unitCode: 'pack', size: 3 },
  { pattern: /\bdocena\b/i, unitCode: 'dozen', size: 12 },
  { pattern: /\b(paquete|pack|display)\b/i, unitCode: 'pack' },
  { pattern: /\bcaja\s+de\b/i, unitCode: 'box' },
];

/** "x 6 un", "pack x 15" (but not "pack 500 ml"), "6 pack". */
const PACK_COUNTS: readonly RegExp[] = [
  /\b(?:x\s*)?(\d{1,3})\s*(?:un|und|unid|unidades)\b/i,
  /\bpack\s*(?:de\s+)?x?\s*(\d{1,3})(?!\d)(?!\s*(?:g|ml|kg|l|oz|cc|cm|mm|%))/i,
  /\b(\d{1,3})\s?pack\b/i,
];

/** Whether a card is a pack, and of how many units. */
export function detectPack({
  name,
  contentValue,
  contentUnit,
}: Pick<CardFacts, 'name' | 'contentValue' | 'contentUnit'>): PackGuess | undefined {
  const counted = PACK_COUNTS.map((pattern) => pattern.exec(name)?.[1]).find((count) => count !== undefined);
  const content = contentUnit?.trim().toLowerCase() === 'un' && contentValue && contentValue > 1 ? contentValue : 0;
  const word = PACK_WORDS.find(({ pattern }) => pattern.test(name));
  const size = counted === undefined ? content || (word?.size ?? 0) : Number(counted);
  return size >= 2 ? { unitCode: word?.unitCode ?? 'pack', size } : undefined;
}

/** Names are compared without case and accents. Hyphens, dots and the like count as blanks. */
const comparable = (text: string | null | undefined, marks = /[-_./]+/g) =>
  fold((text ?? '').replace(marks, ' ')).replace(/\s+/g, ' ');

const COMBINATION = /\s\+\s|\bcombo\b|\bkit\b(?!\s*kat)/i;
const VARIANT =
  /\b(?:(?:con|sin) (?:gas|azucar|sal|gluten|lactosa|tacc)|light|zero|cero|diet|integral|(?:descremad|semidescremad|deslactosad)[a-z0-9]+)\b/g;
const MEASURE = /^x?(\d+(?:[.,]\d+)?)(?:g|gr|ml|kg|l|lt|un|cc|oz|mm|cm)?$/;
const STOP_WORDS = new Set(
  (
    'six sixpack four fourpack pack paquete docena display caja botella lata bolsa sobre frasco unidad unidades und ' +
    'unid sabor con sin para del las los por two twopack tri tripack twelve twelvepack rollo blister'
  ).split(' '),
);

const variantsOf = (name: string) => [...new Set(comparable(name).match(VARIANT))].sort().join();

const sizeOf = (name: string) =>
  /\btalla\s+([a-z0-9]{1,3}(?:\s*\/\s*[a-z0-9]{1,3})?)/.exec(comparable(name, /[-_.]+/g))?.[1]?.replace(/\s/g, '');

const significantWords = (name: string) =>
  comparable(name)
    .split(' ')
    .filter((word) => (word.length >= 3 || /^\d+$/.test(word)) && !STOP_WORDS.has(word));

const measureOf = (word: string) => MEASURE.exec(word)?.[1]?.replace(',', '.');

/** Whether another card is the product of a pack's card, loose or in another pack. */
export function isSameProduct(packName: string, candidateName: string) {
  if (COMBINATION.test(packName) || COMBINATION.test(candidateName)) return false;
  if (comparable(packName) === comparable(candidateName)) return false;
  if (variantsOf(packName) !== variantsOf(candidateName)) return false;
  const candidateWords = significantWords(candidateName);
  if (candidateWords.length < 2) return false;
  if (sizeOf(packName) !== sizeOf(candidateName)) return false;
  const packWords = significantWords(packName);
  const packMeasures = new Set(comparable(packName).split(' ').map(measureOf));
  return (
    candidateWords.every((word) => {
      const measure = measureOf(word);
      return packWords.includes(word) || (measure !== undefined && packMeasures.has(measure));
    }) && packWords.every((word) => candidateWords.includes(word) || measureOf(word) !== undefined)
  );
}

export function planProductFromMaster(card: CardFacts, context: MasterPlanContext): MasterProductPlan {
  const rubro = businessLine(card);
  const category = chooseCategory(card, rubro, context.categories);
  const label = rubro && labelDeRubro(rubro);
  const pack =
    card.baseGtin && card.packSize
      ? { unitCode: detectPack(card)?.unitCode ?? ('pack' as const), size: card.packSize }
      : detectPack(card);
  return {
    name: card.name.trim(),
    gtin: card.gtin.trim(),
    ...(category
      ? { categoryId: category.categoryId }
      : rubro && label
        ? { categoryToCreate: { canon: rubro, name: label } }
        : categoryHint(card)),
    ...planAttributes(card, category, context),
    looksLikePack: pack !== undefined,
    ...(pack && { pack }),
  };
}

function businessLine({ rubro, category, subcategory }: CardFacts) {
  const ofSubcategory = canonDeCategoria(subcategory);
  return rubro || (ofSubcategory === 'papel' ? ofSubcategory : (canonDeCategoria(category) ?? ofSubcategory));
}

function categoryHint({ category, subcategory }: CardFacts) {
  const texts = [category, subcategory].filter((text) => text?.trim());
  return texts.length > 0 ? { categoryHint: texts.join(' / ') } : {};
}

/** The category with the same name as the card's. Without one, the category whose name says most about the product. */
function chooseCategory(
  { name, category, subcategory }: CardFacts,
  rubro: string | null,
  all: readonly CategoryReadModel[],
) {
  const active = all.filter((each) => each.active !== false);
  const ofLine = rubro ? active.filter((each) => canonDeCategoria(each.name) === rubro) : [];
  const named = (text: string | null | undefined) => active.find((each) => comparable(each.name) === comparable(text));
  const telling = active.filter(
    (each) =>
      comparable(each.name)
        .split(' ')
        .filter((word) => word.length >= 4).length >= 2,
  );
  return (
    named(subcategory) ??
    mejorCategoriaPorNombre(ofLine, name, 0) ??
    named(category) ??
    mejorCategoriaPorNombre(telling, name, 1) ??
    ofLine[0]
  );
}

const LISTED_FACTS = [
  { fact: 'brand', codes: BRAND_CODES, label: 'Marca' },
  { fact: 'container', codes: ['envase', 'container', 'packaging'], label: 'Envase' },
] as const;
const CONTENT_CODES = ['contenido', 'contenido_neto', 'net_content', 'content'];

function planAttributes(
  card: CardFacts,
  category: CategoryReadModel | undefined,
  { definitions, categories }: MasterPlanContext,
): Pick<MasterProductPlan, 'attributes' | 'missingValues' | 'ignored'> {
  const applicable = resolveApplicableAttributes(category?.categoryId, definitions, categories);
  const attributeFor = (codes: readonly string[]) =>
    applicable.find(({ active, code }) => active && codes.includes(code.toLowerCase()));
  const plan: Pick<MasterProductPlan, 'attributes' | 'missingValues' | 'ignored'> = {
    attributes: [],
    missingValues: [],
    ignored: [],
  };

  for (const { fact, codes, label } of LISTED_FACTS) {
    const text = card[fact]?.trim();
    if (!text) continue;
    const definition = attributeFor(codes);
    if (definition?.dataType !== 'list') {
      plan.ignored.push(`${label}: ${text}`);
      continue;
    }
    const { attributeId, name: attributeName } = definition;
    const entry = definition.values.find(({ active, value }) => active && comparable(value) === comparable(text));
    if (entry) plan.attributes.push({ attributeId, valueId: entry.valueId });
    else plan.missingValues.push({ attributeId, attributeName, value: text });
  }

  const { contentValue } = card;
  const unitCode = card.contentUnit?.trim().toLowerCase();
  if (contentValue && contentValue > 0 && Number.isFinite(contentValue) && unitCode) {
    const definition = attributeFor(CONTENT_CODES);
    const unit = catalogUnit(unitCode);
    const fits = unit && (!definition?.unitDomain || definition.unitDomain === unit.category);
    if (definition?.dataType === 'measure' && fits) {
      plan.attributes.push({ attributeId: definition.attributeId, value: String(contentValue), unitCode });
    } else {
      plan.ignored.push(`Contenido: ${contentValue} ${card.contentUnit?.trim()}`);
    }
  }
  return plan;
}
