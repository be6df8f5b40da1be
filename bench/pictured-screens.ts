import type { Page } from 'playwright-core';
import type { CoreOperations } from '../src/core/types/operations';
import { TAB_KINDS, type TabKind } from '../src/ui/tabs/tab-kinds';
import type { Tab, TabData } from '../src/ui/tabs/tab-model';

export interface PicturedScreen extends Pick<Tab, 'kind' | 'type' | 'productId'> {
  /** What its pictures are called. */
  name: string;
  data?: TabData;
  /** Brings it into the state to show: a dialog, a second view. */
  act?: (page: Page) => Promise<unknown>;
}

type Shown = Partial<Omit<PicturedScreen, 'kind' | 'type'>>;

/** Every kind of tab, with a document of the company where it needs one; add a row for a dialog or a second view. */
export async function screensToPicture(core: CoreOperations): Promise<PicturedScreen[]> {
  const { products } = await core.listCatalogue();
  const productId = products.find(({ sku }) => sku === 'P00060')?.productId ?? '';
  const [sales, orders, receipts, invoices, customers, suppliers, transfers, sites, closed] = await Promise.all([
    core.listSales(),
    core.listPurchaseOrders(),
    core.listPurchases(),
    core.listSupplierInvoices(),
    core.listCustomers(),
    core.listSuppliers(),
    core.listTransfers(),
    core.listSites(),
    core.listClosedCashSessions(),
  ]);
  const [landedCosts, takes, adjustments, returns, promotions, quotations] = await Promise.all([
    core.listLandedCosts(),
    core.listInventoryTakes(),
    core.listAdjustments(),
    core.listSupplierReturns(),
    core.listPromotions(),
    core.listQuotations(),
  ]);
  const paid = sales.find(({ status }) => status === 'paid')?.saleId;
  const waiting = sales.find(({ deliverySiteIds }) => deliverySiteIds?.length)?.saleId;
  const customerId = customers[0]?.customerId;
  const supplierId = suppliers[0]?.supplierId;

  const documents: Partial<Record<TabKind, Shown[]>> = {
    producto: [{ name: 'producto-nuevo' }, { productId }],
    stock: [{ productId }],
    kardex: [{ productId }],
    costos: [{ data: { productId } }],
    'historia-unidad': [{ data: { serialNumber: 'SN-1001' } }],
    receipt: [
      { data: { id: paid, kind: 'venta' } },
      { name: 'receipt-compra', data: { id: receipts[0]?.purchaseId, kind: 'compra' } },
    ],
    cotizacion: [{ data: { quotationId: quotations[0]?.quotationId } }],
    devolucion: [{}, { name: 'devolucion-nueva', data: { saleId: paid } }],
    'entrega-doc': [{ data: { saleId: waiting } }],
    'cierre-detalle': [{ data: { sessionId: closed[0]?.sessionId } }],
    'cliente-editor': [{ data: { customerId } }],
    'estado-cuenta': [{ data: { customerId } }],
    'proveedor-editor': [{ data: { supplierId } }],
    'estado-cuenta-proveedor': [{ data: { supplierId } }],
    'promocion-editor': [{ name: 'promocion-nueva' }, { data: { promotionId: promotions[0]?.promotionId } }],
    'orden-compra': [{ name: 'orden-nueva' }, { data: { purchaseOrderId: orders[0]?.purchaseOrderId } }],
    'recepcion-proveedor': [{}, { name: 'recepcion-editar', data: { editPurchaseId: receipts[0]?.purchaseId } }],
    factura: [{ name: 'factura-nueva' }, { data: { invoiceId: invoices[0]?.invoiceId } }],
    'costo-nuevo': [{}, { name: 'costo-aplicado', data: { landedCostId: landedCosts[0]?.landedCostId } }],
    'devolucion-proveedor-doc': [
      {},
      { name: 'devolucion-proveedor-ver', data: { supplierReturnId: returns[0]?.supplierReturnId } },
    ],
    'ajuste-doc': [{}, { name: 'ajuste-ver', data: { adjustmentId: adjustments[0]?.adjustmentId } }],
    'toma-doc': [{ data: { takeId: takes.find(({ status }) => status === 'open')?.takeId } }],
    'recepcion-transfer': [{ data: { transferId: transfers.find(({ status }) => status === 'shipped')?.transferId } }],
    'capacidades-tienda': [{ data: { siteId: sites[0]?.siteId } }],
  };
  return (Object.keys(TAB_KINDS) as TabKind[]).flatMap((kind) =>
    (documents[kind] ?? [{}]).map((shown) => ({ name: kind, kind, type: TAB_KINDS[kind].type, ...shown })),
  );
}
