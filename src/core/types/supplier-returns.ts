import type { CommandBase } from './actor';

export type SupplierReturnStatus = 'sent' | 'resolved' | 'cancelled';

export type SupplierReturnResolution = 'repaired' | 'replacement' | 'credit_note' | 'rejected' | 'none';

export type SupplierReturnReason = 'warranty' | 'defective' | 'wrong_item' | 'expired' | 'other';

/**
 * The serial numbers that a supplier sent in exchange for those of one line. `lineIndex` is the line's position from 0.
 */
export interface ReplacementSerials {
  lineIndex: number;
  serialNumbers: string[];
}

export interface SupplierReturnItem {
  productId: string;
  sku: string;
  name: string;
  /** The base unit. */
  unitCode: string;
  quantity: number;
  baseQuantity: number;
  /** The cost of a base unit when the goods left the stock. If they come back, they enter at the same cost. */
  unitCost: number;
  grossUnitCost?: number;
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  reason: SupplierReturnReason;
}

/** Goods that went back to their supplier, and how the claim ended. */
export interface SupplierReturnView {
  tenantId: string;
  supplierReturnId: string;
  documentNumber: string;
  supplierId: string;
  /** The reception that they came with, if it is known. */
  purchaseId?: string;
  /** The warehouse that they left. */
  locationId: string;
  terminalId: string;
  items: SupplierReturnItem[];
  /** Net. */
  claimedCost: number;
  status: SupplierReturnStatus;
  note?: string;
  createdAt: string;
  createdBy: string;
  resolution?: {
    kind: SupplierReturnResolution;
    creditAmount?: number;
    creditNoteNumber?: string;
    /** Only for a rejected claim: whether the goods came back. */
    goodsReturned?: boolean;
    replacementSerials?: ReplacementSerials[];
    note?: string;
    at: string;
    by: string;
  };
}

export interface CreateSupplierReturn
  extends CommandBase,
    Pick<SupplierReturnView, 'supplierId' | 'locationId' | 'purchaseId' | 'note'> {
  terminalSeries: string;
  lines: Pick<SupplierReturnItem, 'productId' | 'quantity' | 'lotCode' | 'serialNumbers' | 'reason'>[];
}

export interface ResolveSupplierReturn extends CommandBase {
  supplierReturnId: string;
  kind: SupplierReturnResolution;
  creditAmount?: number;
  creditNoteNumber?: string;
  goodsReturned?: boolean;
  replacementSerials?: ReplacementSerials[];
  note?: string;
}
