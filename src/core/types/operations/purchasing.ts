import type { LandedCostCommand, LandedCostReadModel, RecordLandedCost, SaveDraftLandedCost } from '../landed-costs';
import type {
  AddPurchaseOrderItem,
  CreatePurchaseOrder,
  PurchaseOrderFilter,
  PurchaseOrderReadModel,
  PurchaseOrderRow,
  UpdatePurchaseOrder,
} from '../purchase-orders';
import type {
  AddIncompleteReceiptItem,
  AdjustReceiptLineQuantity,
  CompletePurchase,
  FinalizeDraftReceipt,
  PurchaseFilter,
  PurchaseListRow,
  PurchaseReadModel,
  ReceptionCommand,
  RecordDirectPurchase,
  RecordIncompleteReceipt,
  SaveDraftReceipt,
  UpdateReceivedItemCost,
  UpdateReceptionSupplier,
} from '../purchases';
import type {
  CreateSupplierInvoice,
  InvoiceMatchRow,
  InvoiceReasonCommand,
  InvoiceReceptionCommand,
  QuickPurchase,
  RecordQuickPurchase,
  SupplierInvoiceHead,
  SupplierInvoiceReadModel,
} from '../supplier-invoices';
import type { PackingTable, Request } from './form';

/** Goods received at a given location, else at the terminal's own. */
export type ReceivingRequest<Command> = Request<Command, 'locationId'> & { locationId?: string };

/**
 * Orders, receptions, the suppliers' invoices and the costs of bringing the goods. Lists come newest first and without
 * the documents' lines; whole documents are asked for one by one.
 */
export interface PurchasingOperations {
  listPurchaseOrders(): PurchaseOrderRow[];
  listPurchaseOrdersDetailed(filter: PurchaseOrderFilter): PurchaseOrderReadModel[];
  createPurchaseOrder(order: Request<CreatePurchaseOrder>): PurchaseOrderReadModel;
  updatePurchaseOrder(changes: Request<UpdatePurchaseOrder>): PurchaseOrderReadModel;
  addPurchaseOrderItem(added: Request<AddPurchaseOrderItem>): PurchaseOrderReadModel;
  approvePurchaseOrder(purchaseOrderId: string): PurchaseOrderReadModel;
  cancelPurchaseOrder(purchaseOrderId: string, reason: string): PurchaseOrderReadModel;
  closePurchaseOrderShort(purchaseOrderId: string, reason: string): PurchaseOrderReadModel;

  /** All receptions, those that brought some of these products, or only this many of the newest. */
  listPurchases(filter?: { productIds: string[] } | { latest: number }): PurchaseListRow[];
  listPurchasesDetailed(filter: PurchaseFilter): PurchaseReadModel[];
  recordDirectPurchase(purchase: ReceivingRequest<RecordDirectPurchase>): PurchaseReadModel;
  recordQuickPurchase(purchase: ReceivingRequest<RecordQuickPurchase>): QuickPurchase;
  recordIncompleteReceipt(reception: ReceivingRequest<RecordIncompleteReceipt>): PurchaseReadModel;
  saveDraftReceipt(draft: ReceivingRequest<SaveDraftReceipt>): PurchaseReadModel;
  finalizeDraftReceipt(draft: Request<FinalizeDraftReceipt>): PurchaseReadModel;
  discardDraftReceipt(draft: Request<ReceptionCommand>): PurchaseReadModel;
  approveReceipt(purchaseId: string): PurchaseReadModel;
  completePurchase(completion: Request<CompletePurchase>): PurchaseReadModel;
  updateIncompletePurchaseSupplier(supplier: Request<UpdateReceptionSupplier>): PurchaseReadModel;
  updateReceivedPurchaseItemCost(cost: Request<UpdateReceivedItemCost>): PurchaseReadModel;
  adjustReceiptLineQuantity(correction: Request<AdjustReceiptLineQuantity>): PurchaseReadModel;
  addIncompleteReceiptItem(added: Request<AddIncompleteReceiptItem>): PurchaseReadModel;

  /** All invoices, or only this many of the newest. */
  listSupplierInvoices(latest?: number): SupplierInvoiceHead[];
  getSupplierInvoice(invoiceId: string): SupplierInvoiceReadModel | null;
  /** For invoices that weren't cancelled. It takes seconds if there are years of them. */
  listInvoiceMatches(): InvoiceMatchRow[];
  listUnbilledReceipts(): PurchaseReadModel[];
  createSupplierInvoice(invoice: Request<CreateSupplierInvoice>): SupplierInvoiceReadModel;
  matchReceiptToInvoice(match: Request<InvoiceReceptionCommand>): SupplierInvoiceReadModel;
  unmatchReceiptFromInvoice(match: Request<InvoiceReceptionCommand>): SupplierInvoiceReadModel;
  cancelSupplierInvoice(cancellation: Request<InvoiceReasonCommand>): SupplierInvoiceReadModel;
  approveInvoiceDiscrepancy(approval: Request<InvoiceReasonCommand>): SupplierInvoiceReadModel;

  listLandedCosts(): LandedCostReadModel[];
  recordLandedCost(landedCost: Request<RecordLandedCost>): LandedCostReadModel;
  saveDraftLandedCost(draft: Request<SaveDraftLandedCost>): LandedCostReadModel;
  finalizeDraftLandedCost(draft: Request<LandedCostCommand>): LandedCostReadModel;
  discardDraftLandedCost(draft: Request<LandedCostCommand>): { landedCostId: string };
}

export const purchasingOperations: PackingTable<PurchasingOperations> = {
  listPurchaseOrders: 'none',
  listPurchaseOrdersDetailed: 'given',
  createPurchaseOrder: 'given',
  updatePurchaseOrder: 'given',
  addPurchaseOrderItem: 'given',
  approvePurchaseOrder: 'given',
  cancelPurchaseOrder: ['purchaseOrderId', 'reason'],
  closePurchaseOrderShort: ['purchaseOrderId', 'reason'],
  listPurchases: 'given',
  listPurchasesDetailed: 'given',
  recordDirectPurchase: 'given',
  recordQuickPurchase: 'given',
  recordIncompleteReceipt: 'given',
  saveDraftReceipt: 'given',
  finalizeDraftReceipt: 'given',
  discardDraftReceipt: 'given',
  approveReceipt: 'given',
  completePurchase: 'given',
  updateIncompletePurchaseSupplier: 'given',
  updateReceivedPurchaseItemCost: 'given',
  adjustReceiptLineQuantity: 'given',
  addIncompleteReceiptItem: 'given',
  listSupplierInvoices: 'given',
  getSupplierInvoice: 'given',
  listInvoiceMatches: 'none',
  listUnbilledReceipts: 'none',
  createSupplierInvoice: 'given',
  matchReceiptToInvoice: 'given',
  unmatchReceiptFromInvoice: 'given',
  cancelSupplierInvoice: 'given',
  approveInvoiceDiscrepancy: 'given',
  listLandedCosts: 'none',
  recordLandedCost: 'given',
  saveDraftLandedCost: 'given',
  finalizeDraftLandedCost: 'given',
  discardDraftLandedCost: 'given',
};
