import type { CommandBase } from './actor';

/** An agreed price; it holds for this unit of the product only. */
export interface PriceListItem {
  productId: string;
  unitCode: string;
  /** Up to 4 decimals. */
  salePrice: number;
}

/** What a group of customers pays: agreed prices, and a percentage on everything else. */
export interface PriceListReadModel {
  tenantId: string;
  priceListId: string;
  /** Upper case, unique among the tenant's lists, inactive ones included. */
  code: string;
  name: string;
  /** Negative is a discount, positive a surcharge; applies where no price was agreed. */
  adjustmentPct: number;
  items: PriceListItem[];
  /** An inactive list prices nothing. */
  active: boolean;
  createdAt: string;
  updatedAt: string;
}

/**
 * Who may sell below the list price. "off": nobody; "free": everybody with the permission; "above_pct": the same, but
 * above a certain discount only with a supervisor; "supervisor": always only with a supervisor.
 */
export type PriceOverridePolicy = 'off' | 'free' | 'above_pct' | 'supervisor';

/** The policy as it applies to one worker. */
export interface PriceRule {
  policy: PriceOverridePolicy;
  maxDiscountPct: number;
}

export interface CreatePriceListCommand extends CommandBase {
  code: string;
  name: string;
  adjustmentPct?: number;
  items?: PriceListItem[];
}

/** A field left out keeps its value. */
export interface UpdatePriceListCommand extends CommandBase, Partial<Omit<CreatePriceListCommand, keyof CommandBase>> {
  priceListId: string;
}

export interface SetPriceListActiveCommand extends CommandBase {
  priceListId: string;
  active: boolean;
}
