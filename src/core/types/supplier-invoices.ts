import type { CommandBase } from './actor';
import type { DocumentTotals, PurchaseDocumentType, PurchaseReadModel, RecordIncompleteReceipt } from './purchases';
import type { FreightAllocation } from './tenant-config';

export type SupplierInvoiceStatus = 'posted' | 'cancelled';

/** Only credit invoices are debts. */
export type PaymentTerms = 'cash' | 'credit';

export interface SupplierInvoiceLine {
  productId: string;
  sku: string;
  name: string;
  /** In base units. */
  quantity: number;
  /** Per base unit, net of IGV. */
  unitPrice: number;
  lineTotal: number;
  /** A fraction; 0 if the business can't recover the IGV. */
  taxRate: number;
  discount?: number;
  freight?: number;
  perception?: number;
}

export interface SupplierInvoiceTotals extends DocumentTotals {
  additionalCost?: number;
  additionalCostTaxRate?: number;
  additionalCostAllocation?: FreightAllocation;
  discountAmount?: number;
  discountAllocation?: FreightAllocation;
  perceptionAmount?: number;
  detractionAmount?: number;
}

/** An administrator's consent to an invoice that doesn't match what was received. */
export interface MatchReview {
  reviewedBy: string;
  reviewedAt: string;
  reason: string;
}

export interface SupplierInvoiceReadModel {
  tenantId: string;
  invoiceId: string;
  supplierId: string;
  supplierName: string;
  documentType: PurchaseDocumentType;
  /** The supplier's own number; empty when the document has none. */
  serie: string;
  correlativo: string;
  /** Only for documents without a number of the supplier's. */
  internalNumber?: string;
  /** "YYYY-MM-DD", like `dueDate`. */
  issueDate: string;
  dueDate?: string;
  paymentTerms: PaymentTerms;
  currency: string;
  purchaseOrderId?: string;
  receiptIds: string[];
  lines?: SupplierInvoiceLine[];
  totals: SupplierInvoiceTotals;
  status: SupplierInvoiceStatus;
  matchReview?: MatchReview;
  createdAt: string;
  createdBy: string;
  terminalId: string;
}

/** An invoice without its lines, as the lists show it. */
export interface SupplierInvoiceHead extends Omit<SupplierInvoiceReadModel, 'lines'> {
  itemCount: number;
}

/** Whether an invoice agrees with what was received. */
export interface InvoiceMatchRow {
  invoiceId: string;
  /** "pending": it doesn't agree; "reviewed": it doesn't, but an administrator accepted that. */
  match: 'no_receipts' | 'matched' | 'pending' | 'reviewed';
  /** How much more is charged than was received; 0 for an invoice without lines. */
  variance: number;
}

export interface CreateSupplierInvoice extends CommandBase {
  supplierId: string;
  /** Absent: a factura. */
  documentType?: PurchaseDocumentType;
  serie?: string;
  correlativo?: string;
  issueDate: string;
  dueDate?: string;
  paymentTerms: PaymentTerms;
  /** Absent: the business's own. */
  currency?: string;
  purchaseOrderId?: string;
  receiptIds?: string[];
  lines?: SupplierInvoiceLine[];
  totals: SupplierInvoiceTotals;
}

/** Puts a reception on an invoice, or takes it off. */
export interface InvoiceReceptionCommand extends CommandBase {
  invoiceId: string;
  purchaseId: string;
}

/** Cancels an invoice, or accepts one that doesn't match what was received. */
export interface InvoiceReasonCommand extends CommandBase {
  invoiceId: string;
  reason: string;
}

/** Goods and their invoice in one step. */
export interface RecordQuickPurchase
  extends CommandBase,
    Pick<RecordIncompleteReceipt, 'terminalSeries' | 'locationId' | 'supplierName' | 'purchaseOrderId' | 'lines'> {
  supplierId: string;
  invoice: Omit<CreateSupplierInvoice, keyof CommandBase | 'supplierId' | 'receiptIds'>;
}

export interface QuickPurchase {
  receipt: PurchaseReadModel;
  invoice: SupplierInvoiceReadModel;
}
