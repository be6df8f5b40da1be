import { expect, it, test } from 'vitest';
import type { SupplierPaymentReadModel } from '../../types/payables';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import { imputarPagos, separarAnticiposSaldados } from './supplier-debt';

const invoice = (invoiceId: string, total: number, fields: Partial<SupplierInvoiceReadModel> = {}) =>
  ({
    invoiceId,
    serie: 'F1',
    correlativo: invoiceId,
    status: 'posted',
    paymentTerms: 'credit',
    issueDate: '2026-03-01',
    receiptIds: [],
    totals: { total },
    ...fields,
  }) as SupplierInvoiceReadModel;

const payment = (amount: number, fields: Partial<SupplierPaymentReadModel> = {}) =>
  ({ paymentId: String(amount), kind: 'supplier', amount, createdAt: '', ...fields }) as SupplierPaymentReadModel;

test.each<[string, SupplierPaymentReadModel[], Record<string, number>]>([
  ['money without an invoice pays the first due', [payment(120)], { soon: 0, first: 80, second: 100 }],
  ['invoices due on one day are paid in order of issue', [payment(220)], { soon: 0, first: 0, second: 80 }],
  [
    'money beyond its invoice pays the first due',
    [payment(130, { invoiceId: 'second' })],
    { soon: 70, first: 100, second: 0 },
  ],
  [
    'a payment for an invoice goes to it, before older money without an invoice',
    [payment(250), payment(100, { invoiceId: 'soon' })],
    { soon: 0, first: 0, second: 0 },
  ],
  ['a deposit pays detracciones first', [payment(30, { kind: 'detraction' })], { soon: 90, first: 100, second: 100 }],
])('%s', (_case, payments, open) => {
  const due = { dueDate: '2026-04-01' };
  const invoices = [
    invoice('second', 100, { ...due, issueDate: '2026-03-02' }),
    invoice('first', 100, due),
    invoice('soon', 120, {
      dueDate: '2026-03-20',
      totals: { subtotal: 0, taxTotal: 0, total: 120, detractionAmount: 20 },
    }),
    invoice('spot', 100, { paymentTerms: 'cash' }),
  ];
  const rows = imputarPagos(invoices, payments);
  expect(Object.fromEntries(rows.map((row) => [row.invoice.invoiceId, row.open]))).toEqual(open);
});

it('an advance is settled once all invoices for its order were paid on the spot', () => {
  const receipts = [
    { purchaseId: 'r1', purchaseOrderId: 'spot' },
    { purchaseId: 'r2', purchaseOrderId: 'both' },
  ];
  const invoices = [
    invoice('void', 1, { purchaseOrderId: 'void', paymentTerms: 'cash', status: 'cancelled' }),
    invoice('cash', 1, { receiptIds: ['r1', 'r2'], paymentTerms: 'cash' }),
    invoice('credit', 1, { purchaseOrderId: 'both' }),
  ];
  const paid = ['spot', 'both', 'void', 'open'].map((purchaseOrderId, at) => payment(at, { purchaseOrderId }));
  const { vigentes, saldados } = separarAnticiposSaldados(paid, invoices, receipts);
  expect(saldados).toMatchObject([
    { payment: { purchaseOrderId: 'spot' }, invoiceId: 'cash', invoiceNumber: 'F1-cash' },
  ]);
  expect(vigentes.map(({ purchaseOrderId }) => purchaseOrderId)).toEqual(['both', 'void', 'open']);
});

it('an advance on an order invoiced half on the spot and half on credit pays each half once', () => {
  const at = (hour: number) => `2026-03-01T${String(hour).padStart(2, '0')}:00:00.000Z`;
  const bill = (invoiceId: string, total: number, hour: number, fields: Partial<SupplierInvoiceReadModel> = {}) =>
    invoice(invoiceId, total, { purchaseOrderId: 'order', lines: [], createdAt: at(hour), ...fields });
  const advance = (amount: number, hour: number) => payment(amount, { purchaseOrderId: 'order', createdAt: at(hour) });
  const onTheSpot = bill('cash', 500, 10, { paymentTerms: 'cash' });
  const split = (payments: SupplierPaymentReadModel[], invoices: SupplierInvoiceReadModel[]) => {
    const { vigentes, saldados } = separarAnticiposSaldados(payments, invoices, []);
    return [vigentes.map(({ amount }) => amount), saldados.map((settled) => settled.payment.amount)];
  };
  expect(split([advance(300, 8)], [onTheSpot, bill('credit', 500, 12)])).toEqual([[], [300]]);
  expect(split([advance(300, 8), advance(400, 9)], [onTheSpot, bill('credit', 500, 12)])).toEqual([[200], [300, 200]]);
  // An invoice isn't paid by money that came after it, or that an earlier invoice had used up.
  expect(split([advance(300, 11)], [onTheSpot, bill('credit', 500, 12)])).toEqual([[300], []]);
  expect(split([advance(300, 8)], [onTheSpot, bill('credit', 500, 9)])).toEqual([[300], []]);
});
