import type { CommandBase } from './actor';

/**
 * "incomplete": received, waiting for the supplier's invoice; "approved": the same, checked by a supervisor;
 * "received": complete, its costs and quantities final.
 */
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

/** What a person enters of a purchased line, in a reception as in an order. */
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

/** The lot and the serial numbers of received goods, where they are put, and in which unit they were ordered. */
export interface ReceivedGoods {
  lotCode?: string;
  expiresAt?: string;
  serialNumbers?: string[];
  /** Absent: the reception's location. */
  locationId?: string;
  /**
   * The unit in which they were ordered, if they are counted in another one, such as boxes that are counted piece by
   * piece.
   */
  orderedAs?: Required<Pick<PurchaseLineInput, 'unitCode' | 'conversionFactor'>>;
}

export interface PurchaseItemInput extends PurchaseLineInput, ReceivedGoods {}

export interface PurchaseItem extends PricedPurchaseLine, ReceivedGoods {
  /**
   * Set for a line that was added after the goods had come. Two terminals may each have added one at the same position,
   * so the stock movements of such a line name it by this id.
   */
  lineId?: string;
  /** When the present price was entered. */
  costReconciledAt?: string;
}

/** A correction of a received quantity, in the line's unit, and who made it. */
export interface ReceiptCorrection {
  lineIndex: number;
  /** Of a line that has one. */
  lineId?: string;
  productName: string;
  previousQuantity: number;
  newQuantity: number;
  reason: string;
  correctedBy: string;
  correctedAt: string;
}

/**
 * One delivery from a supplier. Its stock movements name it and one of its lines: by the line's id or, without one, by
 * its position from "1".
 */
export interface PurchaseReadModel {
  tenantId: string;
  purchaseId: string;
  internalNumber?: string;
  purchaseOrderId?: string;
  supplierId?: string;
  /** Empty as long as nobody has said who delivered. */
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
  /** Set on a reception whose costs came from its invoice. */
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

/** What is known of the supplier and the document when goods arrive. */
export interface ReceptionOrigin {
  supplierId?: string;
  supplierName?: string;
  documentNumber?: string;
  /** Absent: a factura. */
  documentType?: PurchaseDocumentType;
  purchaseOrderId?: string;
}

/** A purchase with its document in hand: received and complete at once. */
export interface RecordDirectPurchase extends CommandBase, Omit<ReceptionOrigin, 'documentType'> {
  terminalSeries: string;
  locationId: string;
  supplierName: string;
  lines: ReceivedLineInput[];
}

/** Goods that arrive before their invoice. */
export interface RecordIncompleteReceipt extends CommandBase, ReceptionOrigin {
  terminalSeries: string;
  locationId: string;
  /** Absent: now. */
  receivedAt?: string;
  lines: ReceivedLineInput[];
}

/** Replaces the whole draft: a field that is left out is removed from it. */
export interface SaveDraftReceipt extends CommandBase, ReceptionOrigin {
  /** Absent: a new draft. */
  purchaseId?: string;
  terminalSeries: string;
  /** Only for a new draft. A stored draft keeps its location. */
  locationId: string;
  lines: ReceivedLineInput[];
}

export interface FinalizeDraftReceipt extends CommandBase {
  purchaseId: string;
  /** Absent: now. */
  receivedAt?: string;
}

/** Approves a reception or discards a draft. */
export interface ReceptionCommand extends CommandBase {
  purchaseId: string;
}

/** What is left out stays as stored. */
export interface CompletePurchase extends CommandBase {
  purchaseId: string;
  supplierId?: string;
  supplierName?: string;
  documentNumber?: string;
}

export interface UpdateReceptionSupplier extends CommandBase {
  purchaseId: string;
  supplierId?: string;
  supplierName: string;
  documentNumber?: string;
}

export interface UpdateReceivedItemCost extends CommandBase {
  purchaseId: string;
  lineIndex: number;
  /** Net, per line unit. */
  newUnitCost: number;
  newTaxRate: number;
}

export interface AdjustReceiptLineQuantity extends CommandBase {
  purchaseId: string;
  lineIndex: number;
  /** In the line's unit. */
  newQuantity: number;
  reason: string;
}

export interface AddIncompleteReceiptItem extends CommandBase {
  purchaseId: string;
  line: ReceivedLineInput;
}

/** A reception without its lines. Lists cover years of receptions, which would be too much data with lines. */
export interface PurchaseHead extends Omit<PurchaseReadModel, 'items'> {
  itemCount: number;
  /** Every place in which its goods are stored, in the order of its lines. */
  locationIds: string[];
  /** Only for a reception with one line. */
  onlyItem?: Pick<PurchaseItem, 'quantity' | 'unitCode'>;
}

/** A reception as the lists show it. */
export interface PurchaseListRow extends PurchaseHead {
  /** The number by which people know the invoice that covers it. */
  invoiceNumber?: string;
}

/** Which complete receptions a screen needs: those with these ids, or those for these orders. */
export type PurchaseFilter = { purchaseIds: string[] } | { purchaseOrderIds: string[] };

export type PurchaseHeadFilter = { productIds: string[] } | { purchaseOrderIds: string[] } | { latest: number };
