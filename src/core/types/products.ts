import type { CommandBase } from './actor';
import type { ProductAttributeAssignment, ProductAttributeInput } from './attributes';

export type TrackingMode = 'none' | 'lot' | 'serial';

/** How the IGV applies to the product. */
export type TaxAffectation = 'gravado' | 'exonerado' | 'inafecto';

/** One unit in which a product is sold. */
export interface ProductPresentation {
  unitCode: string;
  /** Base units in one such unit. */
  conversionFactor: number;
  /** Price of one such unit, 4 decimals. */
  salePrice: number;
  /** Main barcode; never on the base unit, whose main code is the product's `gtin`. */
  gtin?: string;
  /** Further barcodes. */
  extraGtins?: string[];
}

/** A volume price. */
export interface PriceTier {
  unitCode: string;
  /** The threshold, counted in base units. */
  minBaseQuantity: number;
  /** Price of one `unitCode` once the threshold is reached. */
  salePrice: number;
}

export interface ProductReadModel {
  tenantId: string;
  productId: string;
  categoryId?: string;
  /** Upper case; inactive products keep theirs. */
  sku: string;
  /** Main barcode of the base unit. */
  gtin?: string;
  name: string;
  trackingMode: TrackingMode;
  esPerecedero: boolean;
  /** False marks a final sale. */
  returnable: boolean;
  /** Step by which the till changes a quantity sold in the base unit. */
  saleQuantityStep: number;
  /** Of one base unit, 4 decimals. */
  standardCost: number;
  /** Detracción as a fraction of the amount; absent when none. */
  detractionRate?: number;
  detractionCode?: string;
  /** The unit in which stock is counted; never changes. */
  baseUnitCode: string;
  /** IGV as a fraction: 0.18. */
  defaultTaxRate: number;
  taxAffectation: TaxAffectation;
  active: boolean;
  createdAt: string;
  updatedAt: string;
  /** The first is always the base unit, with factor 1 and the product's sale price. */
  presentations: [ProductPresentation, ...ProductPresentation[]];
  /** By unit, the highest threshold first; absent when none. */
  priceTiers?: PriceTier[];
  attributes: ProductAttributeAssignment[];
}

export interface CatalogueUpdate {
  /** Sent with the next request, to get only what changed after this answer. */
  revision: number;
  /** False: `products` lists only those that changed. */
  complete: boolean;
  products: ProductReadModel[];
}

/** What a create and an update of a product have in common. */
export interface ProductFields {
  /** On update, empty text leaves the product without category. */
  categoryId?: string;
  /** On update, empty text removes the code. */
  gtin?: string;
  /** Further barcodes of the base unit. */
  extraGtins?: string[];
  trackingMode?: TrackingMode;
  esPerecedero?: boolean;
  returnable?: boolean;
  saleQuantityStep?: number;
  standardCost?: number;
  /** On update, 0 removes the rate. */
  detractionRate?: number;
  detractionCode?: string;
  defaultTaxRate?: number;
  /** If it is given, it decides the tax rate, and `defaultTaxRate` is ignored. */
  taxAffectation?: TaxAffectation;
  /** The units besides the base unit; on update the list replaces the stored one. */
  presentations?: ProductPresentation[];
  priceTiers?: PriceTier[];
}

export interface CreateProduct extends CommandBase, ProductFields {
  /** Generated when empty. */
  sku?: string;
  name: string;
  baseUnitCode: string;
  salePrice: number;
  attributes?: ProductAttributeInput[];
}

/** A field left out keeps its value. */
export interface UpdateProduct extends CommandBase, ProductFields {
  productId: string;
  sku?: string;
  name?: string;
  salePrice?: number;
  attributes?: ProductAttributeInput[];
}

/** Switches a product on or off. */
export interface SwitchProduct extends CommandBase {
  productId: string;
}
