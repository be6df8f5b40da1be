import { fiscalParaElRecibo, formatFiscalNumber } from '../../domain/document-numbers';
import { fechaDePagoHeredada } from '../../domain/documents/advances';
import { notesForReceipt } from '../../domain/documents/credit-notes';
import { returnedByLine } from '../../domain/documents/sale-returns';
import { almacenDeLinea, almacenesDeCompra } from '../../domain/purchasing/purchases';
import { roundMoney, roundQuantity } from '../../domain/rounding';
import { lineQuantityOf } from '../../domain/sales/line-quantities';
import { paymentParts, promotionAmount } from '../../domain/sales/sale-model';
import { etiquetaDeOperador, idCorto } from '../../domain/settings/operators';
import { direccionCompleta } from '../../domain/settings/ubigeo-catalog';
import { etiquetaAlmacenOId, etiquetaAlmacenPorId } from '../../domain/stock/location-labels';
import { transferFolio } from '../../domain/stock/transfers';
import type { AllFields } from '../../types/all-fields';
import type { CoreContext } from '../../types/context';
import type { LocationReadModel } from '../../types/locations';
import type { PurchaseReadModel } from '../../types/purchases';
import type {
  PurchaseReceipt,
  ReceiptDetail,
  ReceiptKind,
  ReceiptPayment,
  ReceiptReturn,
  ReceiptTransfer,
  SaleLink,
  SaleReceipt,
  SaleReceiptLine,
} from '../../types/receipts';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SaleLine, SalePayment, SaleReadModel } from '../../types/sales';

/** The names that only the host knows. */
export interface TerminalNames {
  terminalLabel(terminalId: string): string;
  operatorName(userId: string): string | undefined;
}

/** Null if the company has no such document. Records that the document names but that no longer exist are left out. */
export async function getReceipt(
  core: CoreContext,
  tenantId: string,
  names: TerminalNames,
  kind: ReceiptKind,
  id: string,
): Promise<ReceiptDetail | null> {
  const store = core.readModelStore;
  const document = kind === 'venta' ? await store.getSaleById(id) : await store.getPurchaseById(id);
  if (document?.tenantId !== tenantId) return null;
  const locations = await store.listLocations(tenantId, true);
  return 'saleId' in document
    ? saleReceipt(core, names, locations, document)
    : purchaseReceipt(core, names, locations, document);
}

async function saleReceipt(
  core: CoreContext,
  names: TerminalNames,
  locations: LocationReadModel[],
  sale: SaleReadModel,
): Promise<SaleReceipt> {
  const store = core.readModelStore;
  const { tenantId, saleId, customerSnapshot, voided, layawayDays } = sale;
  const returns = await store.listSaleReturnsByOriginalSale(tenantId, saleId);
  const priceList = sale.priceListId ? await store.getPriceListById(sale.priceListId) : null;
  const operatorLabel = (userId: string) => etiquetaDeOperador(userId, names.operatorName(userId));
  const transfers = await transfersOf(core, locations, sale);
  const advances = (sale.advances ?? []).map(({ documentNumber, amount, at, fiscal }) => {
    const advance = { numero: documentNumber, importe: amount, at };
    if (!fiscal?.serie) return advance;
    const { tipo, serie, numero, status } = fiscal;
    return { ...advance, comprobante: formatFiscalNumber(fiscal), fiscal: { tipo, serie, numero, status } };
  });
  return {
    kind: 'venta',
    id: saleId,
    number: sale.documentNumber ?? sale.orderNumber ?? idCorto(saleId),
    date: sale.createdAt,
    status: sale.status,
    party: names.terminalLabel(sale.terminalId),
    operatorName: operatorLabel(sale.cashierId),
    customerId: sale.customerId,
    customerName: customerSnapshot?.name,
    customerDoc: customerSnapshot?.docNumber,
    customerAddress: customerSnapshot?.address,
    deliveryLocation: customerSnapshot?.deliveryLocation,
    quotationId: sale.quotationId,
    priceListId: sale.priceListId,
    priceListName: priceList?.name,
    locationName: etiquetaAlmacenPorId(locations, sale.locationId),
    locationAddress: await addressOf(core, locations, sale.locationId),
    fiscal: fiscalParaElRecibo(sale.fiscal),
    ...(sale.otherFiscal && { otherFiscal: sale.otherFiscal.flatMap((other) => fiscalParaElRecibo(other) ?? []) }),
    ...(sale.fiscalOptOut && { fiscalOptOut: true }),
    detraction: sale.detraction,
    ...(sale.creditInstallments?.length && { creditInstallments: sale.creditInstallments }),
    ...(voided && {
      voided: { reason: voided.reason, byName: operatorLabel(voided.by) ?? '—', at: voided.at },
    }),
    deliveryStatus: sale.deliveryStatus,
    ...(transfers.length > 0 && { transfers }),
    ...(layawayDays !== undefined && { layawayDays }),
    ...(advances.length > 0 && { advances }),
    lines: await saleLines(core, names, sale, returns),
    payments: paymentsOf(sale),
    returns: await Promise.all(returns.map((saleReturn) => returnOf(core, saleReturn))),
    corrects: await correctedSale(core, sale),
    ...sale.totals,
  };
}

async function addressOf(core: CoreContext, locations: LocationReadModel[], locationId: string) {
  const location = locations.find((candidate) => candidate.locationId === locationId);
  if (!location) return undefined;
  const { address, ubigeo, siteId } = location;
  const site = !ubigeo && siteId ? await core.readModelStore.getSiteById(siteId) : null;
  return direccionCompleta(address, ubigeo ?? site?.ubigeo);
}

async function transfersOf(core: CoreContext, locations: LocationReadModel[], sale: SaleReadModel) {
  const transfers: ReceiptTransfer[] = [];
  for (const id of sale.transferIds ?? []) {
    const transfer = await core.readModelStore.getTransferById(id);
    if (!transfer) continue;
    const lines = transfer.lines.map(({ productId, quantity, receivedQuantity = 0, mermaQuantity }) => ({
      productId,
      quantity,
      receivedQuantity,
      ...(mermaQuantity && { mermaQuantity }),
    }));
    transfers.push({
      transferId: transfer.transferId,
      folio: transferFolio(transfer),
      from: etiquetaAlmacenOId(locations, transfer.sourceLocationId),
      to: etiquetaAlmacenOId(locations, transfer.destinationLocationId),
      quantity: roundQuantity(lines.reduce((sum, line) => sum + line.quantity, 0)),
      receivedQuantity: roundQuantity(lines.reduce((sum, line) => sum + line.receivedQuantity, 0)),
      lines,
      status: transfer.status,
    });
  }
  return transfers;
}

async function saleLines(
  core: CoreContext,
  names: TerminalNames,
  sale: SaleReadModel,
  returns: readonly SaleReturnReadModel[],
): Promise<SaleReceiptLine[]> {
  const promotionNames = new Map<string, string>();
  for (const { promotionId } of sale.items) {
    if (!promotionId || promotionNames.has(promotionId)) continue;
    const promotion = await core.readModelStore.getPromotionById(promotionId);
    promotionNames.set(promotionId, promotion?.name ?? 'Promoción');
  }
  const returned = returnedByLine(returns);
  return sale.items.map(
    (line: SaleLine, index): AllFields<SaleReceiptLine> => ({
      productId: line.productId,
      sku: line.sku,
      name: line.name,
      quantity: line.quantity,
      unitCode: line.unitCode,
      baseUnitCode: line.baseUnitCode,
      conversionFactor: line.conversionFactor,
      unitPrice: line.unitPrice,
      listUnitPrice: line.listUnitPrice,
      priceAuthorizedByName:
        line.priceAuthorizedBy && (names.operatorName(line.priceAuthorizedBy) ?? line.priceAuthorizedBy),
      promotionId: line.promotionId,
      promotionName: promotionNames.get(line.promotionId ?? ''),
      promotionDiscount: line.promotionDiscount,
      promotionBasePrice: line.promotionBasePrice,
      promotionCoveredQuantity: line.promotionCoveredQuantity,
      agreedAmount: promotionAmount(line),
      originSiteId: line.originSiteId,
      shipFromSiteId: line.shipFromSiteId,
      transferTwoStep: line.transferTwoStep,
      lineTotal: line.lineTotal,
      taxRate: line.taxRate,
      provisionalQuantity: line.provisionalQuantity,
      provisionalReconciledQuantity: line.provisionalReconciledQuantity,
      serialNumbers: line.serialNumbers,
      returnedQuantity: returned.get(index),
      deliveredQuantity:
        line.deliveredQuantity === undefined ? undefined : lineQuantityOf(line, line.deliveredQuantity),
    }),
  );
}

function paymentsOf({ status, payments, advances }: SaleReadModel): ReceiptPayment[] {
  const times = fechaDePagoHeredada(payments, advances);
  // A sale that goes on isn't paid by what another till's void gave back. A voided one shows what had been paid.
  const isGone = ({ refunded }: SalePayment) => refunded && status !== 'voided';
  return payments.flatMap((payment, paymentIndex) =>
    (isGone(payment) ? [] : paymentParts(payment)).map(
      ({ methodCode, amount, reference, yape, corrections }, splitIndex) => ({
        methodCode,
        amount,
        reference,
        at: times[paymentIndex],
        sessionId: payment.sessionId,
        paymentIndex,
        ...(payment.splits?.length && { split: true as const, splitIndex }),
        yape,
        ...(corrections?.length && { corrections }),
      }),
    ),
  );
}

async function linkTo(core: CoreContext, saleId: string): Promise<SaleLink> {
  const sale = await core.readModelStore.getSaleById(saleId);
  return { saleId, documentNumber: sale?.documentNumber };
}

async function returnOf(core: CoreContext, saleReturn: SaleReturnReadModel): Promise<ReceiptReturn> {
  const { returnId, documentNumber, reasonCode, refund, refunds, restockingFee, storeCreditVoucher } = saleReturn;
  return {
    returnId,
    documentNumber,
    date: saleReturn.createdAt,
    reasonCode,
    total: saleReturn.totals.total,
    refundMethod: refund?.methodCode,
    refundAmount: refund?.amount ?? 0,
    ...(refunds?.length && { refunds }),
    ...(restockingFee !== undefined && { restockingFee }),
    storeCreditVoucher,
    ...(saleReturn.aplicadoAVenta && { aplicadoAVenta: await linkTo(core, saleReturn.aplicadoAVenta) }),
    creditNotes: notesForReceipt(saleReturn),
    items: saleReturn.items.map(({ name, unitCode, quantity, lineTotal }) => ({
      name,
      unitCode,
      quantity,
      credit: lineTotal,
    })),
  };
}

async function correctedSale(core: CoreContext, { tenantId, saleId }: SaleReadModel): Promise<SaleReceipt['corrects']> {
  const [correction] = await core.readModelStore.listSaleReturnsAppliedToSale(tenantId, saleId);
  if (!correction) return undefined;
  const corrected = await linkTo(core, correction.originalSaleId);
  return { ...corrected, number: corrected.documentNumber ?? idCorto(corrected.saleId) };
}

async function purchaseReceipt(
  core: CoreContext,
  names: TerminalNames,
  locations: LocationReadModel[],
  purchase: PurchaseReadModel,
): Promise<PurchaseReceipt> {
  const store = core.readModelStore;
  const { purchaseId, supplierId, invoiceId, purchaseOrderId } = purchase;
  const supplier = supplierId ? await store.getSupplierById(supplierId) : null;
  const invoice = invoiceId ? await store.getSupplierInvoiceById(invoiceId) : null;
  const order = purchaseOrderId ? await store.getPurchaseOrderById(purchaseOrderId) : null;
  const storedApart = almacenesDeCompra(purchase).length > 1;
  return {
    kind: 'compra',
    id: purchaseId,
    number: purchase.internalNumber ?? idCorto(purchaseId),
    date: purchase.createdAt,
    status: purchase.status,
    party: purchase.supplierName,
    supplierId,
    supplierTaxId: supplier?.taxId,
    supplierPhone: supplier?.phone,
    documentNumber: purchase.documentNumber,
    ...(invoice?.status === 'posted' && {
      invoiceId: invoice.invoiceId,
      // A document without a number of the supplier's has one of ours.
      invoiceLabel: invoice.serie ? `${invoice.serie}-${invoice.correlativo}` : invoice.internalNumber,
    }),
    purchaseOrderId,
    purchaseOrderNumber: order?.internalNumber || order?.documentNumber,
    locationName: etiquetaAlmacenPorId(locations, purchase.locationId),
    lines: purchase.items.map((line) => ({
      productId: line.productId,
      sku: line.sku,
      name: line.name,
      quantity: line.quantity,
      unitCode: line.unitCode,
      baseUnitCode: line.baseUnitCode,
      conversionFactor: line.conversionFactor,
      unitPrice: line.quantity > 0 ? roundMoney(line.lineTotal / line.quantity) : line.unitCost,
      lineTotal: line.lineTotal,
      taxRate: line.taxRate,
      lotCode: line.lotCode,
      expiresAt: line.expiresAt,
      serialNumbers: line.serialNumbers,
      ...(storedApart && { storedIn: etiquetaAlmacenPorId(locations, almacenDeLinea(purchase, line)) }),
    })),
    payments: [],
    corrections: (purchase.corrections ?? []).map((correction) => ({
      productName: correction.productName,
      previousQuantity: correction.previousQuantity,
      newQuantity: correction.newQuantity,
      reason: correction.reason,
      correctedByName: names.operatorName(correction.correctedBy) ?? '—',
      correctedAt: correction.correctedAt,
    })),
    ...purchase.totals,
  };
}
