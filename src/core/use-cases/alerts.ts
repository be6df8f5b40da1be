import { buildNotifications, type NotificationInputs } from '../domain/alerts';
import { etiquetaAlmacen } from '../domain/location-labels';
import { canSeeNotification } from '../domain/notifications';
import type { Actor } from '../types/actor';
import type { CoreContext } from '../types/context';
import type { AlertNotification } from '../types/notifications';
import { listExpiringLots } from './inventory-views';
import { listCustomerAging } from './receivables';
import { getReorderSuggestions } from './reorder-suggestions';
import { summarizeStoreRestock } from './store-restock';

/** What needs doing now, for the worker who asks. What they may not see isn't worked out. */
export async function listAlerts(core: CoreContext, actor: Actor): Promise<AlertNotification[]> {
  const { tenantId } = actor;
  const store = core.readModelStore;
  const reorder = (await getReorderSuggestions(core, tenantId)).filter(({ needsReorder }) => needsReorder);
  const productIds = [...new Set(reorder.map(({ productId }) => productId))];
  const products = await Promise.all(productIds.map((id) => store.getProductById(id)));
  const locations = await store.listLocations(tenantId);
  return buildNotifications(
    {
      reorder,
      storeRestock: await summarizeStoreRestock(core, actor),
      expiring: await listExpiringLots(core, tenantId),
      ...(await invoicesToApprove(core, actor)),
      aging: canSeeNotification(actor, 'ar_overdue') ? await listCustomerAging(core, tenantId) : [],
      productNameById: new Map(products.flatMap((product) => (product ? [[product.productId, product.name]] : []))),
      locationNameById: new Map(
        locations.map((location) => [location.locationId, etiquetaAlmacen(locations, location) ?? location.name]),
      ),
    },
    actor,
    core.clock.nowISO(),
  );
}

type InvoiceInputs = Pick<
  NotificationInputs,
  'invoices' | 'purchases' | 'orders' | 'taxRegime' | 'tolerancePct' | 'toleranceAmount'
>;

/** Suppliers' invoices that nobody has accepted yet, with the receipts and orders to compare them with. */
async function invoicesToApprove(core: CoreContext, actor: Actor): Promise<InvoiceInputs> {
  if (!canSeeNotification(actor, 'invoice_approval')) return { invoices: [], purchases: [] };
  const { tenantId } = actor;
  const store = core.readModelStore;
  const config = await core.tenantConfigStore.getByTenantId(tenantId);
  const invoices = (await store.listSupplierInvoices(tenantId)).filter(
    ({ status, matchReview }) => status !== 'cancelled' && !matchReview,
  );
  const receiptIds = new Set(invoices.flatMap((invoice) => invoice.receiptIds));
  const purchases = (await Promise.all([...receiptIds].map((id) => store.getPurchaseById(id)))).filter(
    (purchase) => purchase !== null,
  );
  const orderIds = config?.invoiceMatchThreeWay
    ? purchases.flatMap(({ purchaseOrderId }) => purchaseOrderId ?? [])
    : [];
  const orders = await Promise.all([...new Set(orderIds)].map((id) => store.getPurchaseOrderById(id)));
  return {
    invoices,
    purchases,
    orders: orders.filter((order) => order !== null),
    taxRegime: config?.taxRegime,
    tolerancePct: config?.invoiceMatchTolerancePct,
    toleranceAmount: config?.invoiceMatchToleranceAmount,
  };
}
