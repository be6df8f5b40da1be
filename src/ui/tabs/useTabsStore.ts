import type { MasterCard } from '../../core/types/master-cards';
import type { TabKind } from './tab-kinds';
import {
  activate,
  close,
  newDoc,
  openTool,
  reset,
  type SaleTabStatus,
  strip,
  type Tab,
  type TabData,
  type TabFields,
  tabOf,
} from './tab-model';

/** Options that travel to the new tab's screen; the label becomes the tab's title. */
export type DocumentOptions = TabData & { label?: string };

/** One unit, lot, cost layer or product whose history is asked for. */
export interface HistoryRef {
  serialNumber?: string;
  lotCode?: string;
  layerId?: string;
  productId?: string;
  productName?: string;
}

/** Brings the tab of that kind for which `isSame` holds to the front; none when there is no such tab. */
function bringToFront(kind: TabKind, isSame: (data: TabData, tab: Tab) => boolean) {
  const open = strip.tabs.find((tab) => tab.kind === kind && isSame(tab.data ?? {}, tab));
  return open && activate(open);
}

/** The tab of one document: the open one that carries the same identity, else a new one. */
function openDocument(kind: TabKind, identity: TabData, fields: TabFields = {}) {
  const same = (data: TabData) => Object.entries(identity).every(([key, value]) => data[key] === value);
  return bringToFront(kind, same) ?? newDoc(kind, { ...fields, data: { ...fields.data, ...identity } });
}

/** The product is part of the tab itself, not of its data. */
function openOfProduct(kind: TabKind, productId: string, fields: TabFields) {
  return bringToFront(kind, (_, tab) => tab.productId === productId) ?? newDoc(kind, { ...fields, productId });
}

/** What a history is asked of: the most exact thing that is known. */
const subjectOf = ({ serialNumber, lotCode, layerId, productId }: HistoryRef) =>
  serialNumber || lotCode || layerId || productId;

/** One for each document and for the tools that take a filter: its open tab, else a new one. */
export const openers = {
  openCostos(productId?: string) {
    const tab = openTool('costos');
    if (tab && productId) tab.data = { ...tab.data, productId };
    return tab;
  },
  openSeparadas(filter?: TabData) {
    const tab = openTool('separadas');
    if (tab) tab.data = filter && { ...filter };
    return tab;
  },

  openQuotation(quotationId: string, title?: string, editing?: boolean) {
    const open = bringToFront('cotizacion', (data) => data.quotationId === quotationId);
    if (!open) {
      const data = { quotationId, ...(editing && { editing: true }) };
      return newDoc('cotizacion', { title, num: undefined, data });
    }
    if (editing && !open.data?.editing) open.data = { quotationId, editing: true };
    return open;
  },
  openQuotationSale: (quotationId: string, title: string) =>
    openDocument('venta', { fromQuotationId: quotationId }, { title: `Venta · ${title}`, num: undefined }),
  /** A sale that exists already has no number of its own, and its screen tells its status. */
  openCorregirVenta: (saleId: string, extra?: DocumentOptions) =>
    openDocument(
      'venta',
      { corregirSaleId: saleId },
      { title: `Corregir ${extra?.label || 'venta'}`, num: undefined, status: undefined, data: extra },
    ),
  openVentaEdit: (saleId: string, extra?: DocumentOptions) =>
    openDocument(
      'venta',
      { editSaleId: saleId },
      { title: extra?.label || 'Editar venta', num: undefined, status: undefined, data: extra },
    ),

  openProducto(productId?: string, masterCard?: MasterCard, duplicateOf?: string) {
    if (duplicateOf) return newDoc('producto', { title: 'Duplicar producto', data: { duplicarDe: duplicateOf } });
    const data = masterCard && { masterCard };
    return productId
      ? openOfProduct('producto', productId, { data })
      : newDoc('producto', { title: 'Nuevo producto', data });
  },
  openCliente: (customerId?: string, title?: string) =>
    customerId
      ? openDocument('cliente-editor', { customerId }, { title })
      : newDoc('cliente-editor', { title: title || 'Nuevo cliente' }),
  openProveedor: (supplierId?: string, title?: string) =>
    supplierId
      ? openDocument('proveedor-editor', { supplierId }, { title })
      : newDoc('proveedor-editor', { title: title || 'Nuevo proveedor' }),
  openPromocion: (promotionId?: string, title?: string, cloneFrom?: string) =>
    promotionId
      ? openDocument('promocion-editor', { promotionId }, { title })
      : newDoc('promocion-editor', {
          title: title || 'Nueva promoción',
          data: cloneFrom ? { clonarDe: cloneFrom } : undefined,
        }),

  openEstadoCuenta: (customerId: string, name?: string) =>
    openDocument('estado-cuenta', { customerId }, { title: name ? `Cobro · ${name}` : 'Cobro' }),
  openEstadoCuentaProveedor: (supplierId: string, name?: string) =>
    openDocument('estado-cuenta-proveedor', { supplierId }, { title: name && `Pago · ${name}` }),

  openStock(productId: string, title: string, extra?: TabData) {
    const tab = openOfProduct('stock', productId, { title });
    if (tab && extra) tab.data = { ...tab.data, ...extra };
    return tab;
  },
  openKardex: (productId: string, title: string, extra?: TabData) =>
    openOfProduct('kardex', productId, { title, data: extra }),
  openHistoriaUnidad(ref: HistoryRef) {
    // Lot codes repeat between products.
    const same = (data: TabData & HistoryRef) =>
      subjectOf(data) === subjectOf(ref) && (!data.productId || !ref.productId || data.productId === ref.productId);
    const title = `Historia ${ref.serialNumber || ref.lotCode || ref.productName || ''}`.trimEnd();
    return bringToFront('historia-unidad', same) ?? newDoc('historia-unidad', { title, data: { ...ref } });
  },

  openReceipt(receiptKind: 'venta' | 'compra', id: string, data?: DocumentOptions) {
    const rkey = `receipt-${receiptKind}-${id}`;
    const open = bringToFront('receipt', (_, tab) => tab.rkey === rkey);
    return open ?? newDoc('receipt', { rkey, title: data?.label, data });
  },
  /** Tills without a series of their own number alike, so the number alone may be another customer's advance. */
  openAdelanto: (saleId: string, numero: string, extra?: TabData) =>
    openDocument('adelanto', { saleId, numero }, { title: numero, data: extra }),
  openCompensacion: (settlementId: string, numero: string) =>
    openDocument('compensacion', { settlementId }, { title: `Compensación ${numero}`, data: { numero } }),
  openCierreDetalle: (sessionId: string, extra?: DocumentOptions) =>
    openDocument('cierre-detalle', { sessionId }, { title: extra?.label, data: extra }),
  openEntrega: (saleId: string, title: string) => openDocument('entrega-doc', { saleId }, { title }),

  openDevolucion: (saleId: string, extra?: DocumentOptions) =>
    openDocument('devolucion', { saleId }, { title: extra?.label || 'Devolución', data: extra }),
  openDevolucionNueva: () => newDoc('devolucion', { title: 'Nueva devolución', data: { create: true } }),
  openDevolucionHub: () =>
    bringToFront('devolucion', ({ create, saleId, viewReturn }) => !create && !saleId && !viewReturn) ??
    newDoc('devolucion'),
  openDevolucionVer: (returnRow: NonNullable<TabData['viewReturn']>) =>
    bringToFront('devolucion', ({ viewReturn }) => viewReturn?.returnId === returnRow.returnId) ??
    newDoc('devolucion', { title: `Devolución ${returnRow.saleNumber}`, data: { viewReturn: returnRow } }),

  openRecepcion: (transferId?: string, extra?: DocumentOptions) =>
    transferId
      ? openDocument('recepcion', { transferId }, { title: extra?.label || 'Recepción', data: extra })
      : (bringToFront('recepcion', (data) => !data.transferId) ?? newDoc('recepcion')),
  openRecepcionTransfer: (transferId: string, title: string) =>
    openDocument('recepcion-transfer', { transferId }, { title }),
  openRecepcionOrden: (purchaseOrderId: string, title: string) =>
    openDocument('recepcion-proveedor', { purchaseOrderId }, { title }),
  openRecepcionSinDoc: () => newDoc('recepcion-proveedor', { title: 'Nueva recepción', data: {} }),
  openRecepcionEdit: (purchaseId: string, title?: string) =>
    openDocument('recepcion-proveedor', { editPurchaseId: purchaseId }, { title }),
  openRecepcionDraft: (purchaseId: string, title?: string) =>
    openDocument('recepcion-proveedor', { draftPurchaseId: purchaseId }, { title: title || 'Borrador' }),
  openOrdenCompra: (purchaseOrderId: string, title?: string) =>
    openDocument('orden-compra', { purchaseOrderId }, { title: title || 'Orden' }),
  openFactura: (invoiceId: string, title?: string) =>
    openDocument('factura', { invoiceId }, { title: title || 'Factura' }),
  openCostoDestino: (landedCostId?: string, title?: string) =>
    landedCostId
      ? openDocument('costo-nuevo', { landedCostId }, { title: title || 'Costo en destino' })
      : newDoc('costo-nuevo', { title }),
  openDevolucionProveedor: (supplierReturnId: string, extra?: DocumentOptions) =>
    openDocument('devolucion-proveedor-doc', { supplierReturnId }, { title: extra?.label, data: extra }),
  openNotaCreditoProveedor: (supplierId: string, noteKey: string, extra?: DocumentOptions) =>
    openDocument('nota-credito-proveedor-doc', { noteKey }, { title: extra?.label, data: { ...extra, supplierId } }),

  openAjuste: (adjustmentId?: string, extra?: DocumentOptions) =>
    adjustmentId
      ? openDocument('ajuste-doc', { adjustmentId }, { title: extra?.label || 'Ajuste', data: extra })
      : newDoc('ajuste-doc', { title: extra?.label, data: extra && { ...extra } }),
  openToma: (takeId: string, extra?: DocumentOptions) =>
    openDocument('toma-doc', { takeId }, { title: extra?.label, data: extra }),
};

const tabsStore = {
  get tabs(): readonly Tab[] {
    return strip.tabs;
  },
  get activeId() {
    return strip.activeId;
  },
  get activeTab() {
    return tabOf(strip.activeId);
  },

  newDoc,
  openTool,
  close,
  reset,
  ...openers,

  select(id: string) {
    const tab = tabOf(id);
    if (tab) activate(tab);
  },
  setStatus(id: string, status: SaleTabStatus) {
    const tab = tabOf(id);
    if (tab) tab.status = status;
  },
  setDirty(id: string, dirty: boolean) {
    const tab = tabOf(id);
    if (tab) tab.dirty = dirty;
  },
  /** Gives the tab another document or another way to show it; with a title it also gets a name of its own. */
  setTabData(id: string, data: TabData, title?: string) {
    const tab = tabOf(id);
    if (!tab) return;
    tab.data = data;
    if (title) {
      tab.title = title;
      tab.num = undefined;
    }
    if (data.editing !== true) tab.dirty = false;
  },
  /** For a screen that names its own tab, also after the user has moved on to another one. */
  rename(id: string, title: string) {
    const tab = tabOf(id);
    if (tab) tab.title = title;
  },
  renameActive(title: string) {
    if (strip.activeId) tabsStore.rename(strip.activeId, title);
  },
};

/**
 * The open tabs of the window: one list for everybody. Its readings are live, so read them through the store and don't
 * take them out of it. An opener gives no tab when the strip is full.
 */
export const useTabsStore = () => tabsStore;
