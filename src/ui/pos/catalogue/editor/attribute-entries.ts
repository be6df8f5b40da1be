import { isBrand } from '../../../../core/domain/catalogue/attributes';
import { UNIT_CATALOG } from '../../../../core/domain/catalogue/unit-catalog';
import type {
  AttributeDefinitionReadModel,
  ProductAttributeAssignment,
  ProductAttributeInput,
} from '../../../../core/types/attributes';

/** What the fields of one attribute hold: the chosen value of a list, or what was typed, with its unit. */
export interface AttributeEntry {
  valueId: string;
  value: string;
  unitCode: string;
}

export type AttributeEntries = Record<string, AttributeEntry>;

type Definition = AttributeDefinitionReadModel;

/** The units that fit a measure: of its domain, or all. */
export const unitsFor = ({ unitDomain }: Pick<Definition, 'unitDomain'>) =>
  UNIT_CATALOG.filter(({ category }) => !unitDomain || category === unitDomain);

/** One for each attribute that applies; what belonged to others is gone. */
export const entriesFor = (applicable: readonly Definition[], existing: AttributeEntries): AttributeEntries =>
  Object.fromEntries(
    applicable.map((definition) => {
      const { attributeId, dataType } = definition;
      const unitCode = dataType === 'measure' ? (unitsFor(definition)[0]?.code ?? '') : '';
      return [attributeId, existing[attributeId] ?? { valueId: '', value: '', unitCode }];
    }),
  );

/** From a product or from a card's plan. */
export const entriesOf = (
  values: readonly Partial<ProductAttributeInput & ProductAttributeAssignment>[],
): AttributeEntries =>
  Object.fromEntries(
    values.map(({ attributeId, valueId = '', value = '', unitCode = '' }) => [
      attributeId,
      { valueId, value: valueId ? '' : value, unitCode },
    ]),
  );

/** What is filled in, as names and prices by measure read it. A value switched off still has its text. */
export const chosenValues = (applicable: readonly Definition[], entries: AttributeEntries) =>
  applicable.flatMap(({ attributeId, code, dataType, values }): ProductAttributeAssignment[] => {
    const entry = entries[attributeId];
    if (!entry) return [];
    if (dataType === 'list') {
      const chosen = values.find(({ valueId }) => valueId === entry.valueId);
      return chosen ? [{ attributeId, code, valueId: chosen.valueId, value: chosen.value }] : [];
    }
    // Number fields give numbers.
    const value = String(entry.value).trim();
    if (!value) return [];
    return [{ attributeId, code, value, ...(dataType === 'measure' && { unitCode: entry.unitCode }) }];
  });

/** The same as commands take it. */
export const attributeInputs = (applicable: readonly Definition[], entries: AttributeEntries) =>
  applicable.flatMap(({ attributeId, dataType }): ProductAttributeInput[] => {
    const { valueId = '', value = '', unitCode = '' } = entries[attributeId] ?? {};
    if (dataType === 'list') return valueId ? [{ attributeId, valueId }] : [];
    const text = String(value).trim();
    if (!text) return [];
    return [{ attributeId, value: text, ...(dataType === 'measure' && { unitCode }) }];
  });

/** It stands among the product's main data. */
export const brandOf = (applicable: readonly Definition[]) =>
  applicable.find((definition) => definition.dataType === 'list' && isBrand(definition));
