import type { CoreContext } from '../../types/context';
import type { QuickPurchase, RecordQuickPurchase } from '../../types/supplier-invoices';
import { ownRecord, runCommand } from '../frame';
import { recordIncompleteReceipt } from './receptions';
import { assertInvoiceIdentityFree, createSupplierInvoice } from './supplier-invoices';

/** Goods that come with their invoice: one step for the reception, the invoice and the final costs. */
export function recordQuickPurchase(core: CoreContext, command: RecordQuickPurchase): Promise<QuickPurchase> {
  return runCommand(core, 'purchase.quick', command, async () => {
    const { actor, terminalId, terminalSeries, locationId, supplierId, supplierName, purchaseOrderId, lines } = command;
    const { documentType } = command.invoice;
    const serie = command.invoice.serie?.trim() ?? '';
    const correlativo = command.invoice.correlativo?.trim() ?? '';
    const supplier = ownRecord(
      await core.readModelStore.getSupplierById(supplierId),
      actor,
      'Proveedor no encontrado para este negocio.',
    );
    await assertInvoiceIdentityFree(core, { tenantId: actor.tenantId, supplierId, serie, correlativo }, supplier.name);
    const received = await recordIncompleteReceipt(core, {
      actor,
      terminalId,
      terminalSeries,
      locationId,
      supplierId,
      supplierName,
      purchaseOrderId,
      documentType,
      documentNumber: serie && correlativo ? `${serie}-${correlativo}` : undefined,
      lines,
    });
    const { purchaseId } = received;
    const invoice = await createSupplierInvoice(core, {
      ...command.invoice,
      operationId: undefined,
      actor,
      terminalId,
      supplierId,
      receiptIds: [purchaseId],
    });
    return { receipt: (await core.readModelStore.getPurchaseById(purchaseId)) ?? received, invoice };
  });
}
