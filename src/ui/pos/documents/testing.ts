import type { SaleReceipt, SaleReceiptLine } from '../../../core/types/receipts';

/* Complete receipts for tests. A test only names the fields that matter to it. */

export const aReceiptLine = (fields: Partial<SaleReceiptLine> = {}): SaleReceiptLine => ({
  productId: 'arroz',
  sku: 'ARROZ',
  name: 'Arroz',
  quantity: 1,
  unitCode: 'unit',
  baseUnitCode: 'unit',
  conversionFactor: 1,
  unitPrice: 118,
  lineTotal: 118,
  taxRate: 0.18,
  ...fields,
});

export const aSaleReceipt = (fields: Partial<SaleReceipt> = {}): SaleReceipt => ({
  kind: 'venta',
  id: 'sale',
  number: 'V-01-000001',
  date: '2026-03-01T15:00:00.000Z',
  status: 'paid',
  party: 'Caja 01',
  lines: [aReceiptLine()],
  payments: [{ methodCode: 'cash', amount: 118, paymentIndex: 0 }],
  returns: [],
  subtotal: 100,
  taxTotal: 18,
  total: 118,
  ...fields,
});
