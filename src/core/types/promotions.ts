import type { CommandBase } from './actor';

export type PromotionScope = 'all' | 'products' | 'category';
export type PromotionBenefit = 'percent' | 'fixed_price' | 'bundle_price';
/** Every customer, those with a price list, or those without one. */
export type PromotionCustomerScope = 'all' | 'with_list' | 'without_list';

export interface PromotionBundleItem {
  productId: string;
  /** Base units in one set. */
  quantity: number;
}

export interface PromotionReadModel {
  tenantId: string;
  promotionId: string;
  name: string;
  active: boolean;
  /** First and last instant, both included (UTC, 24 characters, comparable as text). */
  startsAt: string;
  endsAt: string;
  /** 0 = Sunday; empty or absent = every day. */
  weekdays?: number[];
  /** Daily window "HH:MM" on the shop's clock, both minutes included. */
  startTime?: string;
  endTime?: string;
  scope: PromotionScope;
  /** Only with scope "products"; a combo's distinct products. */
  productIds: string[];
  /** Only with scope "category". Subcategories are included. */
  categoryIds: string[];
  /** Empty = everywhere. */
  locationIds: string[];
  benefit: PromotionBenefit;
  /** Percentage off, price of `fixedPriceFactor` base units, or price of one complete set. */
  value: number;
  /** Base units that a fixed price buys; absent = 1. */
  fixedPriceFactor?: number;
  bundleItems?: PromotionBundleItem[];
  /** Base units that a line must hold. */
  minQuantity?: number;
  /** Money that the whole order must reach. */
  minOrderTotal?: number;
  /** Base units that may be sold at the promotion's price in its whole life; absent or 0 = no cap. */
  maxUnits?: number;
  /**
   * Base units that this terminal sold at the promotion's price, if their number is limited. Only sales change it, not
   * edits.
   */
  unitsUsed?: number;
  /** The promotion with the higher priority is applied, even if another one gives a lower price; absent = 0. */
  priority?: number;
  customerScope?: PromotionCustomerScope;
  /** Only with "with_list"; empty = any list. */
  priceListIds?: string[];
  createdAt: string;
  updatedAt: string;
}

/** What the editor and the liquidation dialog send. `null` means that a condition is switched off. */
export interface PromotionFields {
  name: string;
  startsAt: string;
  endsAt: string;
  weekdays?: number[];
  startTime?: string | null;
  endTime?: string | null;
  scope: PromotionScope;
  productIds?: string[];
  categoryIds?: string[];
  locationIds?: string[];
  benefit: PromotionBenefit;
  value: number;
  fixedPriceFactor?: number;
  bundleItems?: PromotionBundleItem[];
  minQuantity?: number | null;
  minOrderTotal?: number | null;
  maxUnits?: number | null;
  priority?: number;
  customerScope?: PromotionCustomerScope;
  priceListIds?: string[];
}

export interface CreatePromotionCommand extends CommandBase, PromotionFields {}

/** An absent condition stays as it is; `null` removes it. */
export interface UpdatePromotionCommand extends CommandBase, Partial<PromotionFields> {
  promotionId: string;
}

export interface SetPromotionActiveCommand extends CommandBase {
  promotionId: string;
  active: boolean;
}

/** Both instants included. */
export interface PromotionReportPeriod {
  fromISO: string;
  toISO: string;
}

export interface PromotionReportRow {
  promotionId: string;
  name: string;
  sales: number;
  units: number;
  discountTotal: number;
  revenue: number;
}

/** One line sold under a promotion. Returned goods are a row of their own, with negative figures. */
export interface PromotionSaleRow {
  saleId: string;
  date: string;
  documentNumber?: string;
  quantity: number;
  /** Base units sold at the promotion's price. */
  coveredQuantity: number;
  promoUnitPrice: number;
  promoAmount: number;
  isReturn?: boolean;
}

/** The fields of a sale line from which the used units of a promotion are counted. */
export interface PromotionUsageLine {
  promotionId?: string;
  quantity: number;
  conversionFactor?: number;
  promotionCoveredQuantity?: number;
}
