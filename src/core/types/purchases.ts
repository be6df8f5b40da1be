export type PurchaseStatus = 'draft' | 'incomplete' | 'approved' | 'received' | 'cancelled';

/** What a received delivery still lacks. */
export type IncompleteReason = 'missing_supplier' | 'cost_provisional' | 'missing_detail';

/** The kind of the supplier's document. */
export type PurchaseDocumentType = 'factura' | 'boleta' | 'nota_venta' | 'sin_documento';

export interface DocumentTotals {
  subtotal: number;
  taxTotal: number;
  total: number;
}

/** What a person enters of a purchased line, in a receipt as in an order. */
export interface PurchaseLineInput {
  productId: string;
  sku: string;
  name: string;
  /** In the line's unit. */
  quantity: number;
  /** Per line unit; 0 while the cost is not known. */
  unitCost: number;
  costIncludesTax?: boolean;
  /** A fraction: 0.18. */
  taxRate: number;
  unitCode: string;
  baseUnitCode?: string;
  /** Base units per line unit. */
  conversionFactor?: number;
}

/** A purchased line as it is stored: cost net of IGV, amounts worked out. */
export interface PricedPurchaseLine extends PurchaseLineInput {
  costIncludesTax: boolean;
  baseUnitCode: string;
  conversionFactor: number;
  baseQuantity: number;
  baseUnitCost: number;
  lineSubtotal: number;
  lineTax: number;
  lineTotal: number;
}

/** How goods are told apart on the shelf, and where they go. */
export interface ReceivedGoods {
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  /** Absent: the receipt's location. */
  locationId?: string;
}

export interface PurchaseItemInput extends PurchaseLineInput, ReceivedGoods {}

export interface PurchaseItem extends PricedPurchaseLine, ReceivedGoods {}

/** A corrected quantity, in the line's unit, with who answers for it. */
export interface ReceiptCorrection {
  lineIndex: number;
  productName: string;
  previousQuantity: number;
  newQuantity: number;
  reason: string;
  correctedBy: string;
  correctedAt: string;
}

/** One delivery of a supplier. */
export interface PurchaseReadModel {
  tenantId: string;
  purchaseId: string;
  internalNumber?: string;
  purchaseOrderId?: string;
  supplierId?: string;
  /** Empty while nobody has said who delivered. */
  supplierName: string;
  documentNumber?: string;
  supplierDispatchGuide?: string;
  createdBy: string;
  terminalId: string;
  locationId: string;
  createdAt: string;
  status: PurchaseStatus;
  items: PurchaseItem[];
  totals: DocumentTotals;
  receivedAt?: string;
  incompleteReason?: IncompleteReason;
  completedAt?: string;
  /** The supplier invoice that covers it. */
  invoiceId?: string;
  corrections?: ReceiptCorrection[];
}

/** A received line as the screens send it. */
export interface ReceivedLineInput extends ReceivedGoods {
  productId: string;
  quantity: number;
  unitCost: number;
  unitCode?: string;
  conversionFactor?: number;
}
