import type { CoreContext } from '../../../../core/types/context';
import type { Asynchronous } from '../../../../core/types/operations/form';
import type { PurchasingOperations } from '../../../../core/types/operations/purchasing';
import type {
  CreatePurchaseOrder,
  EndPurchaseOrder,
  PurchaseOrderReadModel,
} from '../../../../core/types/purchase-orders';
import {
  discardDraftLandedCost,
  finalizeDraftLandedCost,
  listLandedCosts,
  recordLandedCost,
  saveDraftLandedCost,
} from '../../../../core/use-cases/purchasing/landed-costs';
import {
  addPurchaseOrderItem,
  approvePurchaseOrder,
  cancelPurchaseOrder,
  closePurchaseOrderShort,
  createPurchaseOrder,
  listPurchaseOrders,
  updatePurchaseOrder,
} from '../../../../core/use-cases/purchasing/purchase-orders';
import { listPurchases, recordDirectPurchase } from '../../../../core/use-cases/purchasing/purchases';
import { recordQuickPurchase } from '../../../../core/use-cases/purchasing/quick-purchase';
import {
  addIncompleteReceiptItem,
  adjustReceiptLineQuantity,
  updateReceivedPurchaseItemCost,
} from '../../../../core/use-cases/purchasing/receipt-corrections';
import {
  approveReceipt,
  completePurchase,
  discardDraftReceipt,
  finalizeDraftReceipt,
  recordIncompleteReceipt,
  saveDraftReceipt,
  updateIncompletePurchaseSupplier,
} from '../../../../core/use-cases/purchasing/receipts';
import {
  approveInvoiceDiscrepancy,
  cancelSupplierInvoice,
  createSupplierInvoice,
  listSupplierInvoices,
  listUnbilledReceipts,
  matchReceiptToInvoice,
  unmatchReceiptFromInvoice,
} from '../../../../core/use-cases/purchasing/supplier-invoices';
import type { CoreService } from '../core-service';
import {
  command,
  commandWithSeries,
  idCommand,
  raising,
  type SignedWithSeries,
  signed,
  signedWithSeries,
  tenantQuery,
} from '../forms';

export const purchasing = (service: CoreService): Asynchronous<PurchasingOperations> => ({
  async listPurchaseOrders() {
    const orders = await listPurchaseOrders(service.requireContext(), service.tenantId);
    return orders.map((order) => ({ ...order, createdByName: service.operatorName(order.createdBy) }));
  },
  createPurchaseOrder: commandWithSeries<CreatePurchaseOrder & SignedWithSeries, PurchaseOrderReadModel>(
    service,
    createPurchaseOrder,
  ),
  updatePurchaseOrder: command(service, updatePurchaseOrder),
  addPurchaseOrderItem: command(service, addPurchaseOrderItem),
  approvePurchaseOrder: idCommand(service, 'purchaseOrderId', approvePurchaseOrder),
  cancelPurchaseOrder: endOrder(service, cancelPurchaseOrder),
  closePurchaseOrderShort: endOrder(service, closePurchaseOrderShort),

  async listPurchases() {
    const receipts = await listPurchases(service.requireContext(), service.tenantId);
    return receipts.map((receipt) => ({
      purchaseId: receipt.purchaseId,
      supplierName: receipt.supplierName,
      documentNumber: receipt.documentNumber,
      internalNumber: receipt.internalNumber,
      status: receipt.status,
      itemCount: receipt.items.length,
      total: receipt.totals.total,
      createdAt: receipt.createdAt,
      receivedAt: receipt.receivedAt,
      purchaseOrderId: receipt.purchaseOrderId,
      operatorName: service.operatorName(receipt.createdBy),
      invoiceId: receipt.invoiceId,
    }));
  },
  listPurchasesDetailed: tenantQuery(service, listPurchases),
  recordDirectPurchase: receiving(service, recordDirectPurchase),
  recordQuickPurchase: raising(service, receiving(service, recordQuickPurchase)),
  recordIncompleteReceipt: receiving(service, recordIncompleteReceipt),
  saveDraftReceipt: receiving(service, saveDraftReceipt),
  finalizeDraftReceipt: command(service, finalizeDraftReceipt),
  discardDraftReceipt: command(service, discardDraftReceipt),
  approveReceipt: idCommand(service, 'purchaseId', approveReceipt),
  completePurchase: command(service, completePurchase),
  updateIncompletePurchaseSupplier: command(service, updateIncompletePurchaseSupplier),
  updateReceivedPurchaseItemCost: command(service, updateReceivedPurchaseItemCost),
  adjustReceiptLineQuantity: command(service, adjustReceiptLineQuantity),
  addIncompleteReceiptItem: command(service, addIncompleteReceiptItem),

  listSupplierInvoices: tenantQuery(service, listSupplierInvoices),
  listUnbilledReceipts: tenantQuery(service, listUnbilledReceipts),
  createSupplierInvoice: raising(service, command(service, createSupplierInvoice)),
  matchReceiptToInvoice: raising(service, command(service, matchReceiptToInvoice)),
  unmatchReceiptFromInvoice: raising(service, command(service, unmatchReceiptFromInvoice)),
  cancelSupplierInvoice: raising(service, command(service, cancelSupplierInvoice)),
  approveInvoiceDiscrepancy: raising(service, command(service, approveInvoiceDiscrepancy)),

  listLandedCosts: tenantQuery(service, listLandedCosts),
  recordLandedCost: commandWithSeries(service, recordLandedCost),
  saveDraftLandedCost: commandWithSeries(service, saveDraftLandedCost),
  finalizeDraftLandedCost: command(service, finalizeDraftLandedCost),
  discardDraftLandedCost: command(service, discardDraftLandedCost),
});

/** A command that numbers a receipt and puts it where this worker may receive. */
const receiving =
  <Command extends SignedWithSeries & { locationId: string }, Answer>(
    service: CoreService,
    run: (core: CoreContext, command: Command) => Promise<Answer>,
  ) =>
  async (request: Omit<Command, keyof SignedWithSeries | 'locationId'> & { locationId?: string }) => {
    const message = 'No estás habilitado para recibir en ese almacén.';
    const locationId = service.resolveOpLocation(request.locationId, message);
    const complete = await signedWithSeries(service, { ...request, locationId });
    return run(service.requireContext(), complete as Command);
  };

const endOrder =
  (service: CoreService, run: (core: CoreContext, command: EndPurchaseOrder) => Promise<PurchaseOrderReadModel>) =>
  async (purchaseOrderId: string, reason: string) =>
    run(service.requireContext(), await signed(service, { purchaseOrderId, reason }));
