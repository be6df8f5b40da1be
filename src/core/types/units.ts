import type { TenantConfig } from './tenant-config';

export type UnitCategory = 'count' | 'weight' | 'volume' | 'length';

/** A unit of measure as the pickers list it. */
export interface CatalogUnit {
  code: string;
  name: string;
  category: UnitCategory;
}

/** Unit, base unit and factor (base units in one unit) with which stock and prices are counted. */
export interface NormalizedUnits {
  unitCode: string;
  baseUnitCode: string;
  conversionFactor: number;
}

export type UnitPolicyItem = Pick<NormalizedUnits, 'unitCode'> & Partial<NormalizedUnits>;

/** How a company measures what it sells, by its `measurementMode`. */
export interface UnitPolicy {
  readonly mode: TenantConfig['measurementMode'];
  normalizeItem(item: UnitPolicyItem): NormalizedUnits;
}
