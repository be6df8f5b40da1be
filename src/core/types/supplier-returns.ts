export type SupplierReturnStatus = 'sent' | 'resolved' | 'cancelled';

export type SupplierReturnResolution = 'repaired' | 'replacement' | 'credit_note' | 'rejected' | 'none';

export interface SupplierReturnItem {
  productId: string;
  sku: string;
  name: string;
  unitCode: string;
  quantity: number;
  baseQuantity: number;
  unitCost: number;
  grossUnitCost?: number;
  lotCode?: string;
  serialNumbers?: string[];
  /** "warranty", "defective", "wrong_item", "expired" or "other". */
  reason: string;
}

/** Goods that went back to their supplier, and how the claim ended. */
export interface SupplierReturnView {
  tenantId: string;
  supplierReturnId: string;
  documentNumber: string;
  supplierId: string;
  purchaseId?: string;
  /** The warehouse that they left. */
  locationId: string;
  terminalId: string;
  items: SupplierReturnItem[];
  claimedCost: number;
  status: SupplierReturnStatus;
  note?: string;
  createdAt: string;
  createdBy: string;
  resolution?: {
    kind: SupplierReturnResolution;
    creditAmount?: number;
    creditNoteNumber?: string;
    goodsReturned?: boolean;
    note?: string;
    at: string;
    by: string;
  };
}
