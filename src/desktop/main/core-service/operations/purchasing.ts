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
  recordLandedCost,
  saveDraftLandedCost,
} from '../../../../core/use-cases/purchasing/landed-costs';
import {
  addPurchaseOrderItem,
  approvePurchaseOrder,
  cancelPurchaseOrder,
  closePurchaseOrderShort,
  createPurchaseOrder,
  listPurchaseOrdersDetailed,
  updatePurchaseOrder,
} from '../../../../core/use-cases/purchasing/purchase-orders';
import {
  listPurchases,
  listPurchasesDetailed,
  recordDirectPurchase,
} from '../../../../core/use-cases/purchasing/purchases';
import { recordQuickPurchase } from '../../../../core/use-cases/purchasing/quick-purchase';
import {
  addIncompleteReceiptItem,
  adjustReceiptLineQuantity,
  updateReceivedPurchaseItemCost,
} from '../../../../core/use-cases/purchasing/reception-corrections';
import {
  approveReceipt,
  completePurchase,
  discardDraftReceipt,
  finalizeDraftReceipt,
  recordIncompleteReceipt,
  saveDraftReceipt,
  updateIncompletePurchaseSupplier,
} from '../../../../core/use-cases/purchasing/receptions';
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
  heavyTenantQuery,
  idCommand,
  own,
  raising,
  type SignedWithSeries,
  signed,
  signedWithSeries,
  storeRead,
  tenantQuery,
} from '../forms';
import { keptAnswer, keptWhileUnchanged, latestPurchase } from '../kept-answer';

export const purchasing = (service: CoreService): Asynchronous<PurchasingOperations> => ({
  listPurchaseOrders: heavyTenantQuery(service, 'listPurchaseOrders'),
  listPurchaseOrdersDetailed: tenantQuery(service, listPurchaseOrdersDetailed),
  createPurchaseOrder: commandWithSeries<CreatePurchaseOrder & SignedWithSeries, PurchaseOrderReadModel>(
    service,
    createPurchaseOrder,
  ),
  updatePurchaseOrder: command(service, updatePurchaseOrder),
  addPurchaseOrderItem: command(service, addPurchaseOrderItem),
  approvePurchaseOrder: idCommand(service, 'purchaseOrderId', approvePurchaseOrder),
  cancelPurchaseOrder: endOrder(service, cancelPurchaseOrder),
  closePurchaseOrderShort: endOrder(service, closePurchaseOrderShort),

  listPurchases: keptWhileUnchanged(
    service,
    ['purchase', 'supplier_invoice'],
    heavyTenantQuery(service, 'listPurchases', (filter) =>
      filter && 'latest' in filter ? listPurchases(service.requireContext(), service.tenantId, filter) : undefined,
    ),
  ),
  listPurchasesDetailed: tenantQuery(service, listPurchasesDetailed),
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

  listSupplierInvoices: keptWhileUnchanged(
    service,
    ['supplier_invoice'],
    heavyTenantQuery(service, 'listSupplierInvoices', (latest) =>
      latest === undefined ? undefined : listSupplierInvoices(service.requireContext(), service.tenantId, latest),
    ),
  ),
  getSupplierInvoice: storeRead(service, (store, tenantId, invoiceId: string) =>
    own(store.getSupplierInvoiceById(invoiceId), tenantId),
  ),
  listInvoiceMatches: keptInvoiceMatches(service),
  listUnbilledReceipts: tenantQuery(service, listUnbilledReceipts),
  createSupplierInvoice: raising(service, command(service, createSupplierInvoice)),
  matchReceiptToInvoice: raising(service, command(service, matchReceiptToInvoice)),
  unmatchReceiptFromInvoice: raising(service, command(service, unmatchReceiptFromInvoice)),
  cancelSupplierInvoice: raising(service, command(service, cancelSupplierInvoice)),
  approveInvoiceDiscrepancy: raising(service, command(service, approveInvoiceDiscrepancy)),

  listLandedCosts: heavyTenantQuery(service, 'listLandedCosts'),
  recordLandedCost: commandWithSeries(service, recordLandedCost),
  saveDraftLandedCost: commandWithSeries(service, saveDraftLandedCost),
  finalizeDraftLandedCost: command(service, finalizeDraftLandedCost),
  discardDraftLandedCost: command(service, discardDraftLandedCost),
});

/**
 * These need years of invoices and receptions, so the packed answer is kept until there is a new event about purchases.
 */
function keptInvoiceMatches(service: CoreService) {
  const matches = heavyTenantQuery(service, 'listInvoiceMatches');
  const kept = keptAnswer<Awaited<ReturnType<typeof matches.packed>>>();
  return Object.assign(async () => matches(), {
    packed: async () => kept([service.tenantId, await latestPurchase(service)], matches.packed),
  });
}

/** A command that creates a reception: it gets a number, and a location where this worker may receive goods. */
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
