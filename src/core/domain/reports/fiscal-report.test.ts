import { expect, it } from 'vitest';
import { aSale, aSaleReturn } from '../../testing/records';
import type { FiscalDocument } from '../../types/fiscal';
import type { ComprobantesRequest } from '../../types/fiscal-report';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SaleReadModel } from '../../types/sales';
import { computeComprobantesReport } from './fiscal-report';

const document = (numero: string, day: string, fields: Partial<FiscalDocument> = {}): FiscalDocument => ({
  tipo: 'factura',
  serie: 'F001',
  numero,
  status: 'accepted',
  emittedAt: `${day}T12:00:00.000Z`,
  ...fields,
});
const totals = { subtotal: 1000, taxTotal: 180, total: 1180 };
const sale = (saleId: string, fields: Partial<SaleReadModel> = {}) =>
  aSale(saleId, { createdAt: '2026-01-05T10:00:00.000Z', totals, ...fields });
function reportOf(
  sales: readonly SaleReadModel[],
  returns: readonly SaleReturnReadModel[] = [],
  request?: ComprobantesRequest,
  mostListed?: number,
) {
  const report = computeComprobantesReport(request, mostListed);
  report.addSales(sales);
  report.addReturns(returns, sales);
  return report.result();
}
const advance = (amount: number, fiscal: FiscalDocument) => ({
  advanceId: fiscal.numero,
  documentNumber: `AD-${fiscal.numero}`,
  amount,
  at: fiscal.emittedAt,
  by: 'cashier',
  fiscal,
});

it('advances and the final document add up to the sale; a rejected one counts nowhere', () => {
  const advances = [
    advance(590, document('1', '2026-01-05')),
    advance(100, document('2', '2026-01-06', { status: 'rejected' })),
  ];
  const customerSnapshot = { name: 'Sur SAC', docNumber: '20123456789' };
  const paid = sale('a', { advances, fiscal: document('3', '2026-01-09'), customerSnapshot, documentNumber: 'V-1' });
  const report = reportOf([paid]);
  expect(report.filas.map((row) => [row.numero, row.numeroInterno, row.base, row.igv, row.total, row.suma])).toEqual([
    ['F001-00000003', 'V-1', 500, 90, 590, true],
    ['F001-00000002', 'AD-2', 84.75, 15.25, 100, false],
    ['F001-00000001', 'AD-1', 500, 90, 590, true],
  ]);
  expect(report.filas[0]).toMatchObject({ cliente: 'Sur SAC', docCliente: '20123456789', tipo: 'factura' });
  expect(report.neto).toEqual({ cantidad: 2, base: 1000, igv: 180, total: 1180 });
  expect(report.noValidos).toEqual({ cantidad: 1, total: 100 });
});

it('several advances add up to the sale’s IGV too, to the cent', () => {
  const advances = [advance(33.33, document('1', '2026-01-05')), advance(33.33, document('2', '2026-01-06'))];
  const totals = { subtotal: 84.75, taxTotal: 15.25, total: 100 };
  const { neto } = reportOf([sale('a', { totals, advances, fiscal: document('3', '2026-01-09') })]);
  expect(neto).toEqual({ cantidad: 3, base: 84.75, igv: 15.25, total: 100 });
});

it('a reversed sale adds up to 0, credit notes lower the net, and sales without a document are listed apart', () => {
  const ncReversion = { serie: 'FC01', numero: '1', status: 'accepted' } as const;
  const voided = { reason: '', by: '', at: '2026-01-07T00:00:00.000Z' };
  const sales = [
    sale('reversed', { status: 'voided', voided, fiscal: document('1', '2026-01-05', { ncReversion }) }),
    sale('returned', { fiscal: document('2', '2026-01-05') }),
    sale('unwanted', { fiscalOptOut: true }),
    sale('unnumbered'),
    sale('never issued', { status: 'voided', voided }),
    sale('open', { status: 'open' }),
  ];
  const returns = [
    aSaleReturn('r1', {
      originalSaleId: 'returned',
      totals: { subtotal: 100, taxTotal: 18, total: 118 },
      fiscal: document('2', '2026-01-08', { tipo: 'nota_credito', serie: 'FC01' }),
    }),
    aSaleReturn('r2'),
  ];
  const report = reportOf(sales, returns);
  expect(report.resumen.map(({ tipo, cantidad, total }) => [tipo, cantidad, total])).toEqual([
    ['boleta', 0, 0],
    ['factura', 2, 2360],
    ['nota_credito', 2, 1298],
    ['sin_comprobante', 1, 1180],
    ['sin_numero', 1, 1180],
  ]);
  expect(report.neto).toEqual({ cantidad: 4, base: 900, igv: 162, total: 1062 });
  expect(report.filas[0]).toMatchObject({ returnId: 'r1', saleId: 'returned', numero: 'FC01-00000002' });
});

it('a document belongs to the day and the place of its issue', () => {
  const sales = [
    sale('late', { fiscal: document('1', '2026-02-01') }),
    sale('elsewhere', { fiscal: document('2', '2026-02-01'), locationId: 'norte' }),
  ];
  const within = (from: string, to: string, locationId?: string) =>
    reportOf(sales, [], { from, to, locationId }).filas.map((row) => row.saleId);
  expect(within('2026-01-01', '2026-02-01')).toEqual([]);
  expect(within('2026-02-01', '2026-03-01', 'tienda')).toEqual(['late']);
});

it('if there are too many documents for the window, only the newest are listed, but all are counted', () => {
  const days = ['05', '09', '07', '08', '06'];
  const sales = days.map((day) => sale(day, { fiscal: document(day, `2026-01-${day}`) }));
  const report = reportOf(sales, [], {}, 2);
  expect(report.filas.map(({ saleId }) => saleId)).toEqual(['09', '08']);
  expect(report).toMatchObject({ noListadas: 3, neto: { cantidad: 5, total: 5900 } });
});

it('tells which numbers were given out again by a till that went on from an old copy', () => {
  const sales = ['8', '9', '9', '10'].map((numero, index) =>
    sale(`${index}`, { fiscal: document(numero, '2026-01-05') }),
  );
  expect(reportOf(sales).repetidos).toEqual(['F001-00000009']);
  expect(reportOf(sales.slice(2)).repetidos).toBeUndefined();
  // A shop may give its credit notes the same series, since SUNAT counts them apart.
  const note = document('10', '2026-01-06', { tipo: 'nota_credito' });
  expect(reportOf(sales.slice(2), [aSaleReturn('r1', { fiscal: note })]).repetidos).toBeUndefined();
});
