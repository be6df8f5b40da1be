/** Count reasons carry what was counted, the others a signed quantity. */
export type AdjustmentReason =
  'saldo_inicial' | 'conteo_fisico' | 'merma' | 'danado' | 'consumo_interno' | 'ajuste_manual';

/** Stock moves on entering "registered"; sheets of an inventory take are posted by the take. The last three are final. */
export type AdjustmentStatus = 'draft' | 'in_review' | 'registered' | 'rejected' | 'recount_requested';

/** One count of a product, in any of its presentations. */
export interface CountLine {
  lineId: string;
  quantity: number;
  /** Base units per counted unit. */
  conversionFactor: number;
  unitCode?: string;
  /** The spot inside the location. */
  location?: string;
  countedBy: string;
  countedAt: string;
  /** When an inventory take posted it. */
  appliedAt?: string;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
}

export interface AdjustmentItem {
  productId: string;
  sku: string;
  name: string;
  baseUnitCode: string;
  countLines?: CountLine[];
  /** Signed, in base units. */
  deltaBaseQty?: number;
  /** Per base unit, of stock that enters. */
  unitCost?: number;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  /** Owned balance when a count was posted. */
  systemQtyAtApproval?: number;
  /** Signed quantity that reached the stock. */
  postedBaseQty?: number;
}

/** A counted code that is not in the catalogue; pending until it is given to a product or discarded. */
export interface UnidentifiedCountLine {
  lineId: string;
  code: string;
  quantity: number;
  description?: string;
  /** The counter typed the name; otherwise it comes from the master catalogue. */
  describedByCounter?: boolean;
  location?: string;
  countedBy: string;
  resolvedProductId?: string;
  resolvedBy?: string;
  resolvedAt?: string;
  discardedBy?: string;
  discardedAt?: string;
  discardReason?: string;
}

/** An internal stock document, "AJ-…", over owned stock of one location. */
export interface AdjustmentReadModel {
  tenantId: string;
  adjustmentId: string;
  documentNumber: string;
  locationId: string;
  reason: AdjustmentReason;
  status: AdjustmentStatus;
  cutoffDate?: string;
  note?: string;
  /** One per product. */
  items: AdjustmentItem[];
  createdBy: string;
  createdAt: string;
  terminalId: string;
  decidedBy?: string;
  decidedAt?: string;
  rejectReason?: string;
  /** The document that this one counts again. */
  recountOf?: string;
  /** The document that counts this one again. */
  recountedBy?: string;
  /** The inventory take that this count sheet belongs to. */
  takeId?: string;
  unidentified?: UnidentifiedCountLine[];
}
