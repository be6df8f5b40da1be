import type { FiscalDocument } from '../../types/fiscal';
import type {
  ComprobanteKind,
  ComprobanteRow,
  ComprobanteSums,
  ComprobantesReport,
  ComprobantesRequest,
} from '../../types/fiscal-report';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SaleReadModel, SaleTotals } from '../../types/sales';
import { formatFiscalNumber } from '../document-numbers';
import { roundMoney } from '../rounding';
import { newestFirst } from '../text';

const KINDS: readonly ComprobanteKind[] = ['boleta', 'factura', 'nota_credito', 'sin_comprobante', 'sin_numero'];

const counts = ({ status }: Pick<FiscalDocument, 'status'>) => status !== 'voided' && status !== 'rejected';

/** What a fiscal document says of itself in a row. */
const documentFields = (document: Pick<FiscalDocument, 'serie' | 'numero' | 'status'>) => ({
  numero: formatFiscalNumber(document),
  estado: document.status,
  suma: counts(document),
});

const saleDocumentKind = ({ tipo }: FiscalDocument) => (tipo === 'factura' ? 'factura' : 'boleta');

/** Part of a sale, with the sale's own proportion of tax. */
function shareOf({ taxTotal, total }: SaleTotals, amount: number) {
  const igv = total > 0 ? roundMoney((amount * taxTotal) / total) : 0;
  return { base: roundMoney(amount - igv), igv, total: roundMoney(amount) };
}

const customerOf = (sale: SaleReadModel | undefined) => ({
  cliente: sale?.customerSnapshot?.name,
  docCliente: sale?.customerSnapshot?.docNumber,
});

/** A sale's documents, of whatever day: what its advances invoiced is taken off its own. */
function documentsOfSale(sale: SaleReadModel): ComprobanteRow[] {
  const { saleId, status, createdAt, totals, fiscal, documentNumber: numeroInterno, advances = [] } = sale;
  const common = { ...customerOf(sale), saleId };
  const rows: ComprobanteRow[] = [];
  /** What the sale's own document says: all that its advances didn't, so that together they are the sale. */
  const rest = { total: totals.total, igv: totals.taxTotal };
  for (const { fiscal: document, at, amount, documentNumber } of advances) {
    if (!document) continue;
    const share = shareOf(totals, amount);
    if (counts(document)) {
      rest.total = roundMoney(rest.total - share.total);
      rest.igv = roundMoney(rest.igv - share.igv);
    }
    rows.push({
      ...common,
      ...documentFields(document),
      ...share,
      fecha: document.emittedAt ?? at,
      tipo: saleDocumentKind(document),
      numeroInterno: documentNumber,
      adelanto: true,
    });
  }
  if (status === 'open') return rows;

  if (!fiscal) {
    if (status === 'voided') return rows;
    const { subtotal, taxTotal, total } = totals;
    const tipo = sale.fiscalOptOut ? 'sin_comprobante' : 'sin_numero';
    const amounts = { base: roundMoney(subtotal), igv: roundMoney(taxTotal), total: roundMoney(total) };
    return [...rows, { ...common, ...amounts, fecha: createdAt, tipo, numero: '', numeroInterno, suma: true }];
  }
  const amounts = { ...rest, base: roundMoney(rest.total - rest.igv) };
  const emittedAt = fiscal.emittedAt ?? createdAt;
  const tipo = saleDocumentKind(fiscal);
  rows.push({ ...common, ...documentFields(fiscal), ...amounts, fecha: emittedAt, tipo, numeroInterno });
  if (fiscal.ncReversion) {
    const reversal = documentFields(fiscal.ncReversion);
    rows.push({ ...common, ...reversal, ...amounts, fecha: sale.voided?.at ?? emittedAt, tipo: 'nota_credito' });
  }
  return rows;
}

function creditNoteOf(saleReturn: SaleReturnReadModel, sale: SaleReadModel | undefined): ComprobanteRow[] {
  const { returnId, originalSaleId, createdAt, totals, fiscal, documentNumber } = saleReturn;
  if (!fiscal) return [];
  return [
    {
      ...customerOf(sale),
      ...documentFields(fiscal),
      fecha: fiscal.emittedAt ?? createdAt,
      tipo: 'nota_credito',
      numeroInterno: documentNumber,
      base: roundMoney(totals.subtotal),
      igv: roundMoney(totals.taxTotal),
      total: roundMoney(totals.total),
      saleId: originalSaleId,
      returnId,
    },
  ];
}

/**
 * Every document of a period with its base, IGV and total. A document counts on the day of its issue, which may not be
 * its sale's; sales of other places and days may be among the given ones, returns find their customer there.
 */
export function computeComprobantesReport(
  sales: readonly SaleReadModel[],
  returns: readonly SaleReturnReadModel[],
  { from, to, locationId }: ComprobantesRequest = {},
): ComprobantesReport {
  const isChosen = (record: { locationId: string }) => !locationId || record.locationId === locationId;
  const start = from ? Date.parse(from) : Number.NEGATIVE_INFINITY;
  const end = to ? Date.parse(to) : Number.POSITIVE_INFINITY;
  const saleById = new Map(sales.map((sale) => [sale.saleId, sale]));
  const filas = [
    ...sales.filter(isChosen).flatMap(documentsOfSale),
    ...returns.filter(isChosen).flatMap((one) => creditNoteOf(one, saleById.get(one.originalSaleId))),
  ]
    .filter(({ fecha }) => start <= Date.parse(fecha) && Date.parse(fecha) < end)
    .sort(newestFirst('fecha'));

  const resumen = KINDS.map((tipo) => ({ tipo, ...sumOf(filas.filter((row) => row.suma && row.tipo === tipo)) }));
  const notValid = sumOf(filas.filter((row) => !row.suma));
  return {
    resumen,
    neto: netOf(resumen),
    noValidos: { cantidad: notValid.cantidad, total: notValid.total },
    filas,
  };
}

const sumOf = (rows: readonly ComprobanteRow[]): ComprobanteSums => ({
  cantidad: rows.length,
  base: roundMoney(rows.reduce((sum, { base }) => sum + base, 0)),
  igv: roundMoney(rows.reduce((sum, { igv }) => sum + igv, 0)),
  total: roundMoney(rows.reduce((sum, { total }) => sum + total, 0)),
});

function netOf(resumen: ComprobantesReport['resumen']): ComprobanteSums {
  const neto: ComprobanteSums = { cantidad: 0, base: 0, igv: 0, total: 0 };
  for (const { tipo, cantidad, base, igv, total } of resumen) {
    if (tipo === 'sin_comprobante' || tipo === 'sin_numero') continue;
    const sign = tipo === 'nota_credito' ? -1 : 1;
    neto.cantidad += cantidad;
    neto.base = roundMoney(neto.base + sign * base);
    neto.igv = roundMoney(neto.igv + sign * igv);
    neto.total = roundMoney(neto.total + sign * total);
  }
  return neto;
}
