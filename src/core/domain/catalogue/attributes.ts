import type {
  AttributeDataType,
  AttributeDefinitionReadModel,
  AttributeValue,
  DefineAttribute,
  ProductAttributeAssignment,
  ProductAttributeInput,
} from '../../types/attributes';
import type { CategoryReadModel } from '../../types/categories';
import type { UnitCategory } from '../../types/units';
import { DomainError } from '../domain-error';
import { optionalText, requiredText } from '../required-text';
import { indexCategories, pathToRoot } from './categories';
import { catalogUnit, isUnitCategory, UNIT_CATEGORY_LABEL } from './unit-catalog';

const DATA_TYPES: readonly AttributeDataType[] = ['list', 'measure', 'number', 'text'];

type AttributeFields = Omit<DefineAttribute, 'actor' | 'terminalId' | 'operationId' | 'requestSchemaVersion'>;
type NewAttribute = AttributeFields & { tenantId: string; attributeId: string; nowISO: string };
type AttributePatch = Partial<AttributeFields> & { nowISO: string };

/** Shops name their attributes themselves. One with any of these codes is taken as the brand. */
export const BRAND_CODES: readonly string[] = ['marca', 'brand'];

export const isBrand = ({ code }: { code: string }) => BRAND_CODES.includes(code.toLowerCase());

export const normalizeAttributeCode = (code: string) => code.trim().toLowerCase();

export function buildAttributeDefinitionModel(input: NewAttribute): AttributeDefinitionReadModel {
  requiredText(input.code, 'Attribute code');
  const name = requiredText(input.name, 'Attribute name');
  const dataType = knownDataType(input.dataType);
  return {
    tenantId: input.tenantId,
    attributeId: input.attributeId,
    code: validCode(input.code),
    name,
    dataType,
    unitDomain: unitDomainOf(dataType, input.unitDomain),
    ...scopeOf(input),
    required: input.required ?? false,
    values: [],
    active: true,
    createdAt: input.nowISO,
    updatedAt: input.nowISO,
  };
}

/** The scope changes only if the patch says whether the attribute applies to all. */
export function updateAttributeDefinitionModel(
  definition: AttributeDefinitionReadModel,
  patch: AttributePatch,
): AttributeDefinitionReadModel {
  if (!definition.active) throw new DomainError('No se edita un atributo inactivo.');
  const name = requiredText(patch.name ?? definition.name, 'Attribute name');
  const code = patch.code === undefined ? definition.code : validCode(patch.code);
  const dataType = knownDataType(patch.dataType ?? definition.dataType);
  return {
    ...definition,
    name,
    code,
    dataType,
    unitDomain: unitDomainOf(dataType, patch.unitDomain ?? definition.unitDomain),
    ...(patch.appliesToAll !== undefined && scopeOf(patch)),
    values: dataType === 'list' ? definition.values : [],
    required: patch.required ?? definition.required,
    updatedAt: patch.nowISO,
  };
}

export function addAttributeValueToModel(
  definition: AttributeDefinitionReadModel,
  valueId: string,
  text: string,
  nowISO: string,
): AttributeDefinitionReadModel {
  if (!definition.active) throw new DomainError('No se le agregan valores a un atributo inactivo.');
  if (definition.dataType !== 'list') throw new DomainError("Only 'list' attributes have a controlled vocabulary.");
  const value = requiredText(text, 'Attribute value');
  const sameText = (entry: AttributeValue) => entry.value.trim().toLowerCase() === value.toLowerCase();
  if (definition.values.some(sameText)) throw new DomainError(`El valor "${value}" ya existe.`);
  return { ...definition, values: [...definition.values, { valueId, value, active: true }], updatedAt: nowISO };
}

export function deactivateAttributeValueInModel(
  definition: AttributeDefinitionReadModel,
  valueId: string,
  nowISO: string,
): AttributeDefinitionReadModel {
  const entry = definition.values.find((value) => value.valueId === valueId);
  if (!entry) throw new DomainError('No se encontró ese valor del atributo.');
  if (!entry.active) throw new DomainError('Ese valor ya está inactivo.');
  const values = definition.values.map((value) => (value === entry ? { ...entry, active: false } : value));
  return { ...definition, values, updatedAt: nowISO };
}

export function deactivateAttributeDefinitionModel(
  definition: AttributeDefinitionReadModel,
  nowISO: string,
): AttributeDefinitionReadModel {
  if (!definition.active) throw new DomainError('Ese atributo ya está inactivo.');
  return { ...definition, active: false, updatedAt: nowISO };
}

export function activateAttributeDefinitionModel(
  definition: AttributeDefinitionReadModel,
  nowISO: string,
): AttributeDefinitionReadModel {
  if (definition.active) throw new DomainError('Ese atributo ya está activo.');
  return { ...definition, active: true, updatedAt: nowISO };
}

/** The attributes of a product of that category: those for all, and those of the category or of any above it. */
export function resolveApplicableAttributes(
  categoryId: string | undefined,
  definitions: readonly AttributeDefinitionReadModel[],
  categories: readonly CategoryReadModel[],
) {
  const path = new Set(pathToRoot(categoryId, indexCategories(categories)));
  return definitions.filter(
    ({ appliesToAll, appliesToCategoryIds }) => appliesToAll || appliesToCategoryIds.some((id) => path.has(id)),
  );
}

/** Turns what the user chose or typed into what the product keeps; the first fault refuses the whole list. */
export function buildProductAttributeAssignments(
  applicable: readonly AttributeDefinitionReadModel[],
  inputs: readonly ProductAttributeInput[],
): ProductAttributeAssignment[] {
  const assigned = new Set<string>();
  const assignments = inputs.map((input) => {
    const definition = applicable.find(({ attributeId }) => attributeId === input.attributeId);
    if (!definition) {
      throw new DomainError(
        `El atributo "${input.attributeId}" no existe o no aplica a la categoría de este producto.`,
      );
    }
    if (assigned.has(definition.attributeId)) {
      throw new DomainError(`El atributo "${definition.code}" está asignado dos veces.`);
    }
    assigned.add(definition.attributeId);
    return { attributeId: definition.attributeId, code: definition.code, ...productValue(definition, input) };
  });
  const missing = applicable.find(({ required, attributeId }) => required && !assigned.has(attributeId));
  if (missing) throw new DomainError(`Este producto necesita el atributo "${missing.code}".`);
  return assignments;
}

function productValue(
  { code, dataType, unitDomain, values }: AttributeDefinitionReadModel,
  input: ProductAttributeInput,
): Pick<ProductAttributeAssignment, 'valueId' | 'value' | 'unitCode'> {
  switch (dataType) {
    case 'list': {
      if (!input.valueId) throw new DomainError(`El atributo "${code}" necesita que elijas un valor de su lista.`);
      const entry = values.find(({ valueId, active }) => active && valueId === input.valueId);
      if (!entry) throw new DomainError(`El valor "${input.valueId}" no es una opción del atributo "${code}".`);
      return { valueId: entry.valueId, value: entry.value };
    }
    case 'measure':
      return { value: decimalText(input.value, code), unitCode: measureUnit(input.unitCode, code, unitDomain) };
    case 'number':
      return { value: decimalText(input.value, code) };
    case 'text': {
      const value = optionalText(input.value);
      if (!value) throw new DomainError(`El atributo "${code}" necesita un valor.`);
      return { value };
    }
  }
}

/** "1.50" is kept as "1.5"; a comma is no decimal point. */
function decimalText(text: string | undefined, code: string) {
  const typed = String(text ?? '').trim();
  const value = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(typed) ? Number(typed) : Number.NaN;
  if (!Number.isFinite(value)) throw new DomainError(`El atributo "${code}" necesita un número.`);
  return String(value);
}

function measureUnit(text: string | undefined, code: string, unitDomain: UnitCategory | undefined) {
  const unitCode = optionalText(text);
  if (!unitCode) throw new DomainError(`El atributo "${code}" necesita su unidad.`);
  const unit = catalogUnit(unitCode);
  if (!unit) throw new DomainError(`La unidad "${unitCode}" no está en el catálogo de unidades.`);
  if (unitDomain && unit.category !== unitDomain) {
    const label = UNIT_CATEGORY_LABEL[unitDomain];
    throw new DomainError(`"${code}" solo admite unidades de ${label}, y "${unitCode}" no lo es.`);
  }
  return unitCode;
}

function validCode(text: string) {
  const code = normalizeAttributeCode(text);
  if (!/^[a-z0-9_]+$/.test(code)) {
    throw new DomainError('El código del atributo va en minúsculas, sin espacios ni tildes ([a-z0-9_]).');
  }
  return code;
}

function knownDataType(dataType: AttributeDataType) {
  if (!DATA_TYPES.includes(dataType)) throw new DomainError(`Invalid attribute dataType "${dataType}".`);
  return dataType;
}

function unitDomainOf(dataType: AttributeDataType, given: string | undefined) {
  const unitDomain = optionalText(given);
  if (dataType !== 'measure' || !unitDomain) return undefined;
  if (!isUnitCategory(unitDomain)) throw new DomainError(`Invalid unitDomain "${unitDomain}".`);
  return unitDomain;
}

function scopeOf({ appliesToAll, appliesToCategoryIds = [] }: Partial<AttributeFields>) {
  if (appliesToAll) return { appliesToAll, appliesToCategoryIds: [] };
  const categoryIds = [...new Set(appliesToCategoryIds.flatMap((id) => id.trim() || []))];
  if (categoryIds.length === 0) {
    throw new DomainError('Un atributo acotado necesita al menos una categoría (o marcarlo para todas).');
  }
  return { appliesToAll: false, appliesToCategoryIds: categoryIds };
}
