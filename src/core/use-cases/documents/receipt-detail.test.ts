import { beforeAll, expect, test } from 'vitest';
import { aReturnedLine, aSale, aSaleLine, aSaleReturn } from '../../testing/records';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { PurchaseItem, PurchaseReadModel } from '../../types/purchases';
import type { ReceiptKind } from '../../types/receipts';
import type { SaleReadModel } from '../../types/sales';
import type { SupplierInvoiceReadModel } from '../../types/supplier-invoices';
import { getReceipt } from './receipt-detail';

let shop: TestShop;
const names = {
  terminalLabel: (id: string) => `Caja ${id}`,
  operatorName: (id: string) => (id === 'cashier' ? 'María' : undefined),
};
const read = (kind: ReceiptKind, id: string, tenantId = 'shop') => getReceipt(shop, tenantId, names, kind, id);

async function saleReceipt(saleId: string, fields: Partial<SaleReadModel> = {}) {
  await shop.readModelStore.saveSale(aSale(saleId, fields));
  const receipt = await read('venta', saleId);
  if (receipt?.kind !== 'venta') throw new Error('No sale.');
  return receipt;
}

beforeAll(async () => {
  shop = await createTestShop();
});

test('a held sale has a short number, and fields without a value are left out', async () => {
  const receipt = await saleReceipt('a1-b2-c3d4', { status: 'open', transferIds: ['gone'], advances: [] });
  expect(receipt).toMatchObject({ number: '#2C3D4', party: 'Caja till-1', operatorName: 'María', returns: [] });
  expect(receipt).not.toHaveProperty('transfers');
  expect(receipt).not.toHaveProperty('advances');
  expect(await read('venta', 'a1-b2-c3d4', 'other-shop')).toBeNull();
  expect(await read('compra', 'a1-b2-c3d4')).toBeNull();
});

test('quantities are shown in the unit of the line, and returns add up', async () => {
  const box = aSaleLine('leche', { quantity: 2, conversionFactor: 12, baseQuantity: 24, deliveredQuantity: 12 });
  for (const [returnId, quantity] of [
    ['r1', 1],
    ['r2', 0.5],
  ] as const) {
    const items = [aReturnedLine('leche', { quantity })];
    await shop.readModelStore.saveSaleReturn(aSaleReturn(returnId, { originalSaleId: 'boxes', items }));
  }
  const { lines, returns } = await saleReceipt('boxes', { items: [box, aSaleLine('pan')] });
  expect(lines).toMatchObject([{ deliveredQuantity: 1, returnedQuantity: 1.5 }, { sku: 'PAN' }]);
  expect(lines[1]?.returnedQuantity).toBeUndefined();
  expect(lines[1]?.deliveredQuantity).toBeUndefined();
  expect(returns).toHaveLength(2);
});

test('a divided payment gives a row for each part, and older payments have the time of their advance', async () => {
  const yape = {
    numero: '987654321',
    titular: 'Ana',
    verificadoPor: 'cashier',
    verificadoAt: 'x',
    via: 'manual' as const,
  };
  const { payments, advances } = await saleReceipt('divided', {
    payments: [
      { methodCode: 'cash', amount: 50, at: '' },
      {
        methodCode: 'mixed',
        amount: 50,
        at: '2026-01-06T10:00:00.000Z',
        splits: [
          { methodCode: 'cash', amount: 20 },
          { methodCode: 'wallet_yape', amount: 30, yape },
        ],
      },
    ],
    advances: [
      { advanceId: 'a', documentNumber: 'AD-01-000001', amount: 50.004, at: '2026-01-05T10:00:00.000Z', by: 'cashier' },
    ],
  });
  expect(payments).toMatchObject([
    { paymentIndex: 0, at: '2026-01-05T10:00:00.000Z' },
    { paymentIndex: 1, split: true, splitIndex: 0, amount: 20 },
    { paymentIndex: 1, split: true, splitIndex: 1, amount: 30, yape, at: '2026-01-06T10:00:00.000Z' },
  ]);
  expect(payments[0]).not.toHaveProperty('split');
  // Even without a comprobante, an advance has the shop's own document.
  expect(advances).toEqual([{ numero: 'AD-01-000001', importe: 50.004, at: '2026-01-05T10:00:00.000Z' }]);
});

test('the number of an advance’s boleta looks as it does on paper and in every list', async () => {
  const emittedAt = '2026-01-05T10:00:00.000Z';
  const fiscal = { tipo: 'boleta', serie: 'B001', numero: '4', status: 'pending', emittedAt } as const;
  const paid = { advanceId: 'a', documentNumber: 'AD-01-000001', amount: 50, at: '2026-01-05T10:00:00.000Z' };
  const { advances } = await saleReceipt('laid-away', { advances: [{ ...paid, by: 'cashier', fiscal }] });
  expect(advances).toMatchObject([{ comprobante: 'B001-00000004' }]);
});

test('a sale that corrects another one names it', async () => {
  await shop.readModelStore.saveSale(aSale('wrong', { documentNumber: 'V-01-000007' }));
  await shop.readModelStore.saveSaleReturn(aSaleReturn('fix', { originalSaleId: 'wrong', aplicadoAVenta: 'right' }));
  expect((await saleReceipt('right')).corrects).toMatchObject({ saleId: 'wrong', number: 'V-01-000007' });
});

test('a reception shows where its goods went, which of them bear IGV and which invoice is valid', async () => {
  const line = (productId: string, locationId?: string, taxRate = 0.18): PurchaseItem => ({
    ...aSaleLine(productId),
    taxRate,
    unitCost: 5,
    costIncludesTax: false,
    baseUnitCost: 5,
    quantity: 3,
    lineTotal: 17.7,
    locationId,
  });
  const purchase = (purchaseId: string, items: PurchaseItem[]): PurchaseReadModel => ({
    tenantId: 'shop',
    purchaseId,
    supplierName: 'Norte',
    createdBy: 'cashier',
    terminalId: 'till-1',
    locationId: 'almacen',
    createdAt: '2026-01-05T10:00:00.000Z',
    status: 'received',
    items,
    totals: { subtotal: 30, taxTotal: 5.4, total: 35.4 },
    invoiceId: 'invoice',
  });
  const saveInvoice = (status: SupplierInvoiceReadModel['status']) =>
    shop.readModelStore.saveSupplierInvoice({
      tenantId: 'shop',
      invoiceId: 'invoice',
      supplierId: 'norte',
      supplierName: 'Norte',
      documentType: 'factura',
      serie: 'F009',
      correlativo: '12',
      issueDate: '2026-01-05',
      paymentTerms: 'cash',
      currency: 'PEN',
      receiptIds: [],
      totals: { subtotal: 30, taxTotal: 5.4, total: 35.4 },
      status,
      createdAt: '2026-01-05T10:00:00.000Z',
      createdBy: 'cashier',
      terminalId: 'till-1',
    });

  await shop.readModelStore.savePurchase(purchase('apart', [line('leche', 'tienda'), line('pan', undefined, 0)]));
  await saveInvoice('posted');
  expect(await read('compra', 'apart')).toMatchObject({
    invoiceLabel: 'F009-12',
    locationName: 'Almacén',
    lines: [
      { unitPrice: 5.9, storedIn: 'Tienda', taxRate: 0.18 },
      { storedIn: 'Almacén', taxRate: 0 },
    ],
  });

  await shop.readModelStore.savePurchase(purchase('together', [line('leche'), line('pan')]));
  await saveInvoice('cancelled');
  const together = await read('compra', 'together');
  expect(together).not.toHaveProperty('invoiceId');
  expect(together?.lines[0]).not.toHaveProperty('storedIn');
});
