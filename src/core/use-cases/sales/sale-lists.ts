import { addDays, zonedDayStartUtc } from '../../domain/calendar';
import { formatFiscalNumber } from '../../domain/document-numbers';
import { notesForReceipt } from '../../domain/documents/credit-notes';
import { damagedCostOf } from '../../domain/reports/returns-report';
import { roundMoney } from '../../domain/rounding';
import { isPendingDelivery } from '../../domain/sales/sale-model';
import { idCorto } from '../../domain/settings/operators';
import { siteOf } from '../../domain/settings/sites';
import { uncoveredQuantity } from '../../domain/stock/negative-sales';
import { newestFirst } from '../../domain/text';
import type { CoreContext } from '../../types/context';
import type { DaysAsked, ReturnableSale, SaleListRow, SaleReturnListRow } from '../../types/sale-lists';
import type { SaleReadModel } from '../../types/sales';
import type { TerminalNames } from '../documents/receipt-detail';

const LISTED_SALES = 100;
const LISTED_FOR_RETURN = 200;

/**
 * All sales of some days. Without days, the newest sales and every older one that somebody still has to finish: held
 * ones, layaways, and paid goods that wait for their customer.
 */
export async function listSales(core: CoreContext, tenantId: string, names: TerminalNames, days?: DaysAsked) {
  const sales = days ? await salesOfDays(core, tenantId, days) : await unfinishedAndNewest(core, tenantId);
  return saleListRows(core, tenantId, names, sales);
}

async function salesOfDays(core: CoreContext, tenantId: string, { from, to }: DaysAsked) {
  const config = await core.tenantConfigStore.getByTenantId(tenantId);
  const startOf = (day: string) => zonedDayStartUtc(day, config?.timeZone);
  return core.readModelStore.listSalesBetween(tenantId, startOf(from), startOf(addDays(to, 1)));
}

async function unfinishedAndNewest({ readModelStore: store }: CoreContext, tenantId: string) {
  const [latest, open, holding] = await Promise.all([
    store.listLatestSales(tenantId, LISTED_SALES),
    store.listOpenSales(tenantId),
    store.findSales(tenantId, { tipo: 'apartan' }),
  ]);
  return [...new Map([...latest, ...open, ...holding].map((sale) => [sale.saleId, sale])).values()];
}

/** Newest first. */
async function saleListRows(
  { readModelStore: store }: CoreContext,
  tenantId: string,
  names: TerminalNames,
  sales: readonly SaleReadModel[],
): Promise<SaleListRow[]> {
  const locations = await store.listLocations(tenantId, true);
  const siteByLocation = new Map(locations.map((location) => [location.locationId, siteOf(location)]));
  const rows = sales.map(async (sale) => {
    const returns = await store.listSaleReturnsByOriginalSale(tenantId, sale.saleId);
    return {
      ...saleListRow(
        sale,
        returns.reduce((sum, { totals }) => sum + totals.total, 0),
        siteByLocation.get(sale.locationId) ?? sale.locationId,
      ),
      terminalName: names.terminalLabel(sale.terminalId),
      operatorName: names.operatorName(sale.cashierId),
    };
  });
  return (await Promise.all(rows)).sort(newestFirst('createdAt'));
}

function saleListRow(sale: SaleReadModel, returned: number, siteId: string): Omit<SaleListRow, 'terminalName'> {
  const { items, totals, payments, advances = [], fiscal, customerSnapshot } = sale;
  // The goods of a voided sale are back, so it waits for no purchase.
  const waiting = sale.status === 'voided' ? [] : items.filter((line) => uncoveredQuantity(line) > 0);
  const deliverySiteIds = isPendingDelivery(sale)
    ? items
        .filter(({ baseQuantity = 0, deliveredQuantity = 0 }) => baseQuantity > deliveredQuantity)
        .map(({ shipFromSiteId }) => shipFromSiteId || siteId)
    : [];
  const givenBack = payments.flatMap(({ refunded, at }) => (refunded && sale.status !== 'voided' ? at : []));
  const paidAhead = advances.filter(({ at }) => !givenBack.includes(at));
  const below = items.map(({ listUnitPrice = 0, unitPrice, quantity }) =>
    listUnitPrice > unitPrice ? (listUnitPrice - unitPrice) * quantity : 0,
  );
  return {
    saleId: sale.saleId,
    terminalId: sale.terminalId,
    locationId: sale.locationId,
    status: sale.status,
    total: totals.total,
    createdAt: sale.createdAt,
    documentNumber: sale.documentNumber,
    orderNumber: sale.orderNumber,
    deliveryStatus: sale.deliveryStatus,
    ...(deliverySiteIds.length > 0 && { deliverySiteIds: [...new Set(deliverySiteIds)] }),
    discountAmount: roundMoney(below.reduce((sum, amount) => sum + amount, 0)),
    negativePending: waiting.length > 0,
    negativeZeroBasis: waiting.some(({ provisionalBasis }) => provisionalBasis === 'zero'),
    // If the lines came back one by one, their sum may be a cent less than the total.
    ...(returned > 0 && { returned: roundMoney(returned) >= roundMoney(totals.total - 0.01) ? 'full' : 'partial' }),
    ...(advances.length > 0 && {
      advancePaid: roundMoney(paidAhead.reduce((sum, { amount }) => sum + amount, 0)),
      advanceAt: advances.at(-1)?.at,
      layawayDays: sale.layawayDays,
      advanceNumbers: advances.map(({ documentNumber }) => documentNumber),
      advanceFiscal: advances.flatMap((advance) =>
        advance.fiscal?.serie && advance.fiscal.numero ? formatFiscalNumber(advance.fiscal) : [],
      ),
    }),
    ...(fiscal && { fiscal: { serie: fiscal.serie, numero: fiscal.numero, status: fiscal.status } }),
    customerName: customerSnapshot?.name,
    customerDoc: customerSnapshot?.docNumber,
  };
}

const saleNumber = ({ saleId, documentNumber }: { saleId: string; documentNumber?: string }) =>
  documentNumber ?? idCorto(saleId);

export async function listReturnableSales(core: CoreContext, tenantId: string): Promise<ReturnableSale[]> {
  const sales = await core.readModelStore.listLatestSales(tenantId, LISTED_FOR_RETURN, 'paid');
  return sales.map((sale) => ({
    saleId: sale.saleId,
    number: saleNumber(sale),
    ...(sale.fiscal && { fiscalNumber: formatFiscalNumber(sale.fiscal) }),
    date: sale.createdAt,
    total: sale.totals.total,
    customerName: sale.customerSnapshot?.name,
    customerDoc: sale.customerSnapshot?.docNumber,
    products: sale.items
      .filter(({ productId }, index, lines) => lines.findIndex((line) => line.productId === productId) === index)
      .map(({ productId, sku, name }) => ({ productId, sku, name })),
  }));
}

/** All returns, newest first. With an id, only that return. */
export async function listReturns(
  core: CoreContext,
  tenantId: string,
  returnId?: string,
): Promise<SaleReturnListRow[]> {
  const store = core.readModelStore;
  const one = returnId ? await store.getSaleReturnById(returnId) : null;
  const returns = returnId ? [one].filter((made) => made !== null) : await store.listSaleReturns(tenantId);
  const rows = returns
    .filter((made) => made.tenantId === tenantId)
    .map(async (made): Promise<SaleReturnListRow> => {
      const { originalSaleId: saleId, aplicadoAVenta, refund, refunds, restockingFee } = made;
      const sale = await store.getSaleById(saleId);
      const paid = aplicadoAVenta ? await store.getSaleById(aplicadoAVenta) : null;
      return {
        returnId: made.returnId,
        documentNumber: made.documentNumber,
        originalSaleId: saleId,
        locationId: made.locationId,
        saleNumber: saleNumber({ saleId, documentNumber: sale?.documentNumber }),
        date: made.createdAt,
        reasonCode: made.reasonCode,
        ...made.totals,
        refundMethod: refund?.methodCode,
        refundAmount: refund?.amount ?? 0,
        ...(refunds?.length && { refunds }),
        ...(restockingFee !== undefined && { restockingFee }),
        storeCreditVoucher: made.storeCreditVoucher,
        ...(aplicadoAVenta && {
          aplicadoAVenta: { saleId: aplicadoAVenta, documentNumber: paid?.documentNumber },
        }),
        creditNotes: notesForReceipt(made),
        customerName: sale?.customerSnapshot?.name,
        customerDoc: sale?.customerSnapshot?.docNumber,
        items: made.items.map((line) => ({
          productId: line.productId,
          sku: line.sku,
          name: line.name,
          unitCode: line.unitCode,
          quantity: line.quantity,
          credit: line.lineTotal,
          unitPrice: line.unitPrice,
          damaged: line.restocked === false,
          damagedCost: damagedCostOf(line),
          reasonCode: line.reasonCode,
          capas: line.capas,
        })),
      };
    });
  return (await Promise.all(rows)).sort(newestFirst('date'));
}
