import type { Whole } from './event-contents';
import type { LandedCostReadModel } from './landed-costs';
import type { PurchaseOrderLine, PurchaseOrderReadModel } from './purchase-orders';
import type { PurchaseItem, PurchaseReadModel } from './purchases';
import type { BookedLateCosts } from './stock';
import type { SupplierInvoiceReadModel } from './supplier-invoices';

/** What the events of a reception carry. Goods that came in have events of their own. */
export interface PurchaseEvents {
  PurchaseCreated: Pick<
    PurchaseReadModel,
    | 'purchaseId'
    | 'purchaseOrderId'
    | 'supplierId'
    | 'supplierName'
    | 'locationId'
    | 'documentNumber'
    | 'internalNumber'
    | 'supplierDispatchGuide'
  > & { internalSeq: number };
  PurchaseDraftSaved: Whole<{
    purchase: PurchaseReadModel;
    /** Set if the draft got its number with this event. */
    internalSeq?: number;
  }>;
  PurchaseItemAdded: Pick<PurchaseReadModel, 'purchaseId' | 'totals'> & {
    item: PurchaseItem;
    /** Older events lack it. */
    lineIndex?: number;
  };
  PurchaseReceived: Reception;
  PurchaseReceivedIncomplete: Reception & Pick<PurchaseReadModel, 'incompleteReason'>;
  PurchaseApproved: { purchaseId: string; approvedAt: string };
  PurchaseCompleted: Pick<PurchaseReadModel, 'purchaseId' | 'supplierId' | 'supplierName' | 'documentNumber'> & {
    completedAt: string;
  };
  PurchaseCancelled: { purchaseId: string; reason: string };
  PurchaseSupplierUpdated: Pick<
    PurchaseReadModel,
    'purchaseId' | 'supplierId' | 'supplierName' | 'documentNumber' | 'incompleteReason'
  > & {
    /** The reception had got its supplier from an invoice, and that invoice was cancelled before. */
    afterInvoice?: boolean;
  };
  PurchaseItemCostUpdated: Pick<PurchaseReadModel, 'purchaseId' | 'items' | 'totals' | 'incompleteReason'> &
    BookedLateCosts & {
      lineIndex: number;
      sourceLineId: string;
      previousUnitCost: number;
      newUnitCost: number;
      reconciledAt: string;
    };
  PurchaseReceiptQuantityAdjusted: Pick<PurchaseReadModel, 'purchaseId' | 'items' | 'totals'> & {
    lineIndex: number;
    previousQuantity: number;
    newQuantity: number;
    reason: string;
    /** Absent: at the event's time. */
    correctedAt?: string;
  };
}

/** The whole delivery as it was received, since others may still be changing its draft. Older events carry less. */
type Reception = Pick<PurchaseReadModel, 'purchaseId' | 'totals'> &
  Partial<Pick<PurchaseReadModel, 'purchaseOrderId' | 'supplierId' | 'supplierName' | 'documentNumber' | 'items'>> & {
    receivedAt: string;
  };

/** What the events of a purchase order carry. */
export interface PurchaseOrderEvents {
  PurchaseOrderCreated: Pick<
    PurchaseOrderReadModel,
    | 'purchaseOrderId'
    | 'supplierId'
    | 'supplierName'
    | 'internalNumber'
    | 'documentNumber'
    | 'locationId'
    | 'expectedDate'
  >;
  PurchaseOrderUpdated: Pick<
    PurchaseOrderReadModel,
    'purchaseOrderId' | 'supplierId' | 'supplierName' | 'locationId' | 'expectedDate' | 'items' | 'totals'
  >;
  PurchaseOrderItemAdded: Pick<PurchaseOrderReadModel, 'purchaseOrderId' | 'totals'> & { item: PurchaseOrderLine };
  /** Carries the order as it was approved, since others may still be changing it. Older events lack that. */
  PurchaseOrderApproved: Pick<PurchaseOrderReadModel, 'purchaseOrderId' | 'totals'> &
    Partial<Pick<PurchaseOrderReadModel, 'supplierId' | 'supplierName' | 'locationId' | 'expectedDate' | 'items'>> & {
      approvedAt: string;
    };
  PurchaseOrderReceived: Pick<PurchaseOrderReadModel, 'purchaseOrderId' | 'status'> & {
    purchaseId: string;
    receivedAt: string;
  };
  PurchaseOrderCancelled: { purchaseOrderId: string; reason: string };
  PurchaseOrderClosedShort: { purchaseOrderId: string } & Required<Pick<PurchaseOrderReadModel, 'closedShort'>>;
}

/** A reception that was put on an invoice, or taken off it. */
export interface ReceptionUpdate {
  purchaseId: string;
  invoiceId: string | null;
}

interface InvoiceSaved {
  invoice: SupplierInvoiceReadModel;
  receiptUpdates?: ReceptionUpdate[];
  /** Why it was cancelled. */
  reason?: string;
}

/** What the events of a supplier's invoice carry. */
export interface SupplierInvoiceEvents {
  SupplierInvoiceCreated: Whole<InvoiceSaved>;
  SupplierInvoiceMatched: Whole<InvoiceSaved>;
  SupplierInvoiceUnmatched: Whole<InvoiceSaved>;
  SupplierInvoiceCancelled: Whole<InvoiceSaved>;
  SupplierInvoiceDiscrepancyApproved: Whole<InvoiceSaved>;
}

/** What the events of freight and other landed costs carry. */
export interface LandedCostEvents {
  LandedCostDrafted: Whole<{ landedCost: LandedCostReadModel }>;
  LandedCostDraftDiscarded: Whole<{ landedCostId: string; tenantId: string }>;
  LandedCostRecorded: { landedCost: LandedCostReadModel } & BookedLateCosts;
}
