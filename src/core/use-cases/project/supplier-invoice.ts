import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import { observeNumber } from './numbers';
import { memberOf, type Projection, type Projector, read, wholeRecord } from './projection';

interface ReceiptUpdate {
  purchaseId: string;
  /** Absent: the receipt is free again. */
  invoiceId?: string;
}

const saved: Projector = async (store, event) => {
  const { tenantId } = event;
  const invoice = wholeRecord<SupplierInvoiceReadModel>(
    memberOf(event, 'invoice'),
    {
      invoiceId: 'text',
      supplierId: 'text',
      status: 'text',
      receiptIds: 'texts',
      totals: 'record',
      createdAt: 'text',
    },
    event,
  );
  const { receiptUpdates = [] } = read<{ receiptUpdates?: unknown[] }>(event.payload, {});
  const updates = receiptUpdates.map((update) => read<ReceiptUpdate>(update, { purchaseId: 'text' }));

  await observeNumber(store, tenantId, 'supplierInvoiceInternal', invoice.internalNumber);
  // Two terminals may have entered the same paper: both stay, and a person cancels one.
  await store.saveIncomingSupplierInvoice({
    ...invoice,
    serie: invoice.serie ?? '',
    correlativo: invoice.correlativo ?? '',
  });
  for (const { purchaseId, invoiceId } of updates) {
    const purchase = await store.getPurchaseById(purchaseId);
    if (purchase?.tenantId === tenantId) await store.savePurchase({ ...purchase, invoiceId });
  }
  return true;
};

export const supplierInvoice: Projection = {
  SupplierInvoiceCreated: saved,
  SupplierInvoiceMatched: saved,
  SupplierInvoiceUnmatched: saved,
  SupplierInvoiceCancelled: saved,
  SupplierInvoiceDiscrepancyApproved: saved,
};
