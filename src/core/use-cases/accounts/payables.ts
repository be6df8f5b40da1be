import {
  buildSupplierStatement,
  computeSupplierAging,
  computeSupplierBalances,
  type PayableRecords,
} from '../../domain/accounts/payables';
import { utcToZonedDay } from '../../domain/calendar';
import { listOpenPurchaseOrders as openPurchaseOrders, takesAdvances } from '../../domain/purchasing/order-advances';
import type { CoreContext } from '../../types/context';
import type { OpenPurchaseOrder, SupplierPaymentReadModel } from '../../types/payables';

/** The receptions of the orders that were paid in advance. */
const advancedReceptions = (core: CoreContext, tenantId: string, payments: readonly SupplierPaymentReadModel[]) =>
  core.readModelStore.listPurchaseHeads(tenantId, {
    purchaseOrderIds: payments.flatMap(({ purchaseOrderId }) => purchaseOrderId ?? []),
  });

/** All records from which one supplier's account is worked out. */
export async function supplierRecords(
  core: CoreContext,
  tenantId: string,
  supplierId: string,
): Promise<PayableRecords> {
  const store = core.readModelStore;
  const payments = await store.listSupplierPayments(tenantId, supplierId);
  return {
    invoices: await store.listSupplierInvoicesBySupplier(tenantId, supplierId),
    payments,
    creditEntries: await store.listSupplierCreditEntries(tenantId, supplierId),
    returns: await store.listSupplierReturns(tenantId),
    receipts: await advancedReceptions(core, tenantId, payments),
  };
}

/** The orders of all suppliers for which money can still be paid in advance. */
export async function listOpenPurchaseOrders(core: CoreContext, tenantId: string): Promise<OpenPurchaseOrder[]> {
  const store = core.readModelStore;
  const orders = (await store.listPurchaseOrderHeads(tenantId)).filter(takesAdvances);
  const purchaseOrderIds = orders.map(({ purchaseOrderId }) => purchaseOrderId);
  return openPurchaseOrders(
    orders,
    await store.listSupplierInvoiceHeads(tenantId),
    await store.listSupplierPayments(tenantId),
    undefined,
    await store.listPurchaseHeads(tenantId, { purchaseOrderIds }),
  );
}

async function tenantRecords(core: CoreContext, tenantId: string) {
  const store = core.readModelStore;
  const payments = await store.listSupplierPayments(tenantId);
  const records: PayableRecords = {
    invoices: await store.listSupplierInvoiceAmounts(tenantId),
    payments,
    creditEntries: await store.listSupplierCreditEntries(tenantId),
    returns: await store.listSupplierReturns(tenantId),
    receipts: await advancedReceptions(core, tenantId, payments),
  };
  const config = await core.tenantConfigStore.getByTenantId(tenantId);
  return {
    suppliers: await store.listSuppliers(tenantId, true),
    records,
    today: utcToZonedDay(core.clock.nowISO(), config?.timeZone),
  };
}

export async function listSupplierBalances(core: CoreContext, tenantId: string) {
  const { suppliers, records, today } = await tenantRecords(core, tenantId);
  return computeSupplierBalances(suppliers, records, today);
}

export async function listSupplierAging(core: CoreContext, tenantId: string) {
  const { suppliers, records, today } = await tenantRecords(core, tenantId);
  return computeSupplierAging(suppliers, records, today);
}

/** Null for a supplier of another business. */
export async function getSupplierStatement(core: CoreContext, tenantId: string, supplierId: string) {
  const supplier = await core.readModelStore.getSupplierById(supplierId);
  if (supplier?.tenantId !== tenantId) return null;
  return buildSupplierStatement(supplier, await supplierRecords(core, tenantId, supplierId));
}
