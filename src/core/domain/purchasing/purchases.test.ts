import { expect, it, test } from 'vitest';
import type { PurchaseItemInput, PurchaseReadModel } from '../../types/purchases';
import { tasaIgvEfectiva } from './purchase-documents';
import { grossUnitCostOf, pricePurchaseLine } from './purchase-lines';
import {
  addItemToPurchaseModel,
  almacenesDeCompra,
  buildPurchaseModel,
  completePurchaseModel,
  receiveIncompletePurchaseModel,
  updatePurchaseSupplierModel,
} from './purchases';

const box: PurchaseItemInput = {
  productId: 'p',
  sku: 'P',
  name: 'P',
  quantity: 12,
  unitCost: 10,
  taxRate: 0.18,
  unitCode: 'CAJ',
  conversionFactor: 6,
};

const draft = buildPurchaseModel({
  tenantId: 't',
  purchaseId: 'r',
  supplierName: '',
  createdBy: 'u',
  terminalId: 'x',
  locationId: 'tienda',
  createdAt: '2026-01-01',
});

test('a line is stored net, its unit cost unrounded, its amounts as on the paper', () => {
  const withIgv = pricePurchaseLine({ ...box, costIncludesTax: true });
  expect(withIgv).toMatchObject({ lineTotal: 120, lineSubtotal: 101.69, lineTax: 18.31, baseQuantity: 72 });
  expect(withIgv.baseUnitCost).toBeCloseTo(10 / 1.18 / 6, 10);
  expect(grossUnitCostOf(withIgv)).toBe(120 / 72);
  expect(pricePurchaseLine(box)).toMatchObject({ lineSubtotal: 120, lineTax: 21.6, lineTotal: 141.6, unitCost: 10 });
});

test.each([
  ['factura', true, 0.18],
  [undefined, true, 0.18],
  ['boleta', true, 0],
  ['factura', false, 0],
] as const)('for a %s, with IGV credit %s, %d of IGV isn’t part of the cost', (documentType, creditActive, rate) => {
  expect(tasaIgvEfectiva(0.18, documentType, creditActive)).toBe(rate);
});

it('says what a reception still lacks', () => {
  const incomplete = (supplierName: string, unitCost: number) =>
    receiveIncompletePurchaseModel(
      addItemToPurchaseModel({ ...draft, supplierName }, { ...box, unitCost }),
      '2026-01-02',
    );
  expect(incomplete(' ', 0).incompleteReason).toBe('missing_supplier');
  expect(incomplete('Lima', 0).incompleteReason).toBe('cost_provisional');
  expect(incomplete('Lima', 1).incompleteReason).toBe('missing_detail');
  expect(updatePurchaseSupplierModel(incomplete('', 0), { supplierName: 'Lima' }).incompleteReason).toBe(
    'cost_provisional',
  );
});

it('completes under the stored supplier unless another is given, and never under none', () => {
  const reception: PurchaseReadModel = { ...draft, status: 'approved', supplierName: 'Lima', supplierId: 's' };
  expect(completePurchaseModel(reception, {}, 'now')).toMatchObject({ supplierName: 'Lima', supplierId: 's' });
  expect(() => completePurchaseModel(reception, { supplierName: ' ' }, 'now')).toThrow(
    'Para completar la recepción falta el proveedor.',
  );
});

it('tells where the goods are stored', () => {
  const stored = (...places: (string | undefined)[]) =>
    almacenesDeCompra(
      places.reduce((reception, locationId) => addItemToPurchaseModel(reception, { ...box, locationId }), draft),
    );
  expect(stored()).toEqual(['tienda']);
  expect(stored('almacen', 'almacen')).toEqual(['almacen']);
  expect(stored('almacen', undefined)).toEqual(['almacen', 'tienda']);
});
