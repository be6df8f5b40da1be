import type { CommandBase } from './actor';
import type { UnitCategory } from './units';

export type AttributeDataType = 'list' | 'measure' | 'number' | 'text';

/** One of the values to choose from in a "list" attribute. An inactive one keeps its place in the list. */
export interface AttributeValue {
  valueId: string;
  value: string;
  active: boolean;
}

export interface AttributeDefinitionReadModel {
  tenantId: string;
  attributeId: string;
  /** Lower case a–z, 0–9 and "_"; also the token of product-name templates. */
  code: string;
  name: string;
  dataType: AttributeDataType;
  /** "measure" only; absent: any unit of the catalogue. */
  unitDomain?: UnitCategory;
  appliesToAll: boolean;
  /** The categories whose products have it, subcategories included. Empty if it applies to all products. */
  appliesToCategoryIds: string[];
  required: boolean;
  /** "list" only, in order of addition. */
  values: AttributeValue[];
  active: boolean;
  createdAt: string;
  updatedAt: string;
}

/** A product's value as commands receive it: `valueId` for a list, `value` for the rest, `unitCode` with a measure. */
export interface ProductAttributeInput {
  attributeId: string;
  valueId?: string;
  value?: string;
  unitCode?: string;
}

/** A product's value as the product keeps it. */
export interface ProductAttributeAssignment {
  attributeId: string;
  code: string;
  valueId?: string;
  value: string;
  unitCode?: string;
}

interface AttributeFields {
  code: string;
  name: string;
  dataType: AttributeDataType;
  /** Empty text: any unit. */
  unitDomain?: UnitCategory | '';
  appliesToAll?: boolean;
  appliesToCategoryIds?: string[];
  required?: boolean;
}

export interface DefineAttribute extends CommandBase, AttributeFields {}

/** The scope changes only when `appliesToAll` is given. */
export interface UpdateAttribute extends CommandBase, Partial<AttributeFields> {
  attributeId: string;
}

export interface AddAttributeValue extends CommandBase {
  attributeId: string;
  value: string;
}

export interface DeactivateAttributeValue extends CommandBase {
  attributeId: string;
  valueId: string;
}

/** Switches an attribute off or on again. */
export interface SwitchAttribute extends CommandBase {
  attributeId: string;
}
