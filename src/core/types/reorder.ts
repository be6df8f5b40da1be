import type { CommandBase } from './actor';
import type { DemandPlanning } from './tenant-config';

/**
 * When and how much to order of a product for a location, in base units. At a shop floor that is restocked from a
 * warehouse the same record tells how much fits on the shelf.
 */
export interface ReorderRuleReadModel {
  tenantId: string;
  productId: string;
  locationId: string;
  minStock: number;
  reorderPoint: number;
  targetStock: number;
  preferredSupplierId?: string;
  createdAt: string;
  updatedAt: string;
}

export interface ReorderDraftLine {
  productId: string;
  sku: string;
  name: string;
  quantity: number;
  unitCost: number;
  unitCode: string;
  taxRate: number;
}

/** An absent preferred supplier removes the stored one. */
export interface SetReorderRule
  extends CommandBase,
    Pick<
      ReorderRuleReadModel,
      'productId' | 'locationId' | 'minStock' | 'reorderPoint' | 'targetStock' | 'preferredSupplierId'
    > {}

/** An order in the making, kept until it becomes a purchase order. */
export interface ReorderDraftReadModel {
  tenantId: string;
  draftId: string;
  locationId: string;
  supplierId?: string;
  supplierName: string;
  lines: ReorderDraftLine[];
  /**
   * The purchase order that a confirmation had already created when it was interrupted. The next confirmation continues
   * with it.
   */
  purchaseOrderId?: string;
  createdBy: string;
  terminalId: string;
  createdAt: string;
  updatedAt: string;
}

/** Saves the whole draft. Without an id, or with an unknown one, it becomes a new draft. */
export interface SaveReorderDraft
  extends CommandBase,
    Pick<ReorderDraftReadModel, 'locationId' | 'supplierId' | 'supplierName' | 'lines' | 'purchaseOrderId'> {
  draftId?: string;
}

export interface DeleteReorderDraft extends CommandBase {
  draftId: string;
}

/** Numbers of days that are used in place of the business's own. */
export type DemandParams = Partial<DemandPlanning>;

export interface ReorderSuggestionRow {
  productId: string;
  locationId: string;
  onHand: number;
  minStock: number;
  reorderPoint: number;
  targetStock: number;
  suggestedQty: number;
  needsReorder: boolean;
  /** "manual": somebody set a rule; "auto": levels from what sells. */
  source: 'manual' | 'auto';
  /** As the rule names it. */
  preferredSupplierId?: string;
  dailyVelocity: number;
  daysOfCover: number | null;
  /** Perishable goods that will expire unsold. */
  wasteQty?: number;
  wasteValue?: number;
  nextExpiry?: string;
}

export type ReorderUrgency = 'none' | 'urgent' | 'soon' | 'ok';

export interface TransferSuggestion {
  productId: string;
  fromLocationId: string;
  toLocationId: string;
  quantity: number;
}

export interface ReorderPointSuggestion {
  productId: string;
  locationId: string;
  unitsSold: number;
  avgDailyDemand: number;
  minStock: number;
  reorderPoint: number;
  targetStock: number;
}

export interface ReorderPurchaseOrdersResult {
  created: { purchaseOrderId: string; supplierId: string; supplierName: string; lineCount: number }[];
  /** How many products have no preferred supplier who takes orders. */
  skippedNoSupplier: number;
  skippedNoCost: number;
}

export interface ReorderTransfersResult {
  transfersCreated: number;
  linesTotal: number;
}
