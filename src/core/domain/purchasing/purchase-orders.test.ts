import { expect, it, test } from 'vitest';
import type { PurchaseOrderReadModel } from '../../types/purchase-orders';
import type { PurchaseReadModel, PurchaseStatus } from '../../types/purchases';
import { orderedLineFor } from './order-filling';
import { pricePurchaseLine } from './purchase-lines';
import {
  addItemToPurchaseOrderModel,
  buildPurchaseOrderModel,
  cancelPurchaseOrderModel,
  closePurchaseOrderShortModel,
  computeOrderPending,
  enUnidadDeCompra,
  listPendingOrders,
  pendienteEnUnidadDeCompra,
  purchaseOrderNeedsAdminApproval,
} from './purchase-orders';
import { buildPurchaseModel } from './purchases';

const line = (productId: string, quantity: number, conversionFactor = 1) => ({
  productId,
  sku: productId,
  name: productId,
  quantity,
  unitCost: 18,
  costIncludesTax: true,
  taxRate: 0.18,
  unitCode: conversionFactor > 1 ? 'CAJ' : 'NIU',
  conversionFactor,
});

const order = (lines: ReturnType<typeof line>[], fields: Partial<PurchaseOrderReadModel> = {}) => ({
  ...lines.reduce(
    addItemToPurchaseOrderModel,
    buildPurchaseOrderModel({
      tenantId: 't',
      purchaseOrderId: 'o',
      internalNumber: 'OC-01-000001',
      supplierName: 'Lima',
      createdBy: 'u',
      terminalId: 'x',
      createdAt: '2026-01-01',
    }),
  ),
  status: 'approved' as const,
  ...fields,
});

const reception = (status: PurchaseStatus, productId: string, quantity: number): PurchaseReadModel => ({
  ...buildPurchaseModel({
    tenantId: 't',
    purchaseId: `${status}-${quantity}`,
    purchaseOrderId: 'o',
    supplierName: 'Lima',
    createdBy: 'u',
    terminalId: 'x',
    locationId: 'l',
    createdAt: '2026-01-02',
  }),
  status,
  items: [pricePurchaseLine(line(productId, quantity))],
});

test.each([
  ['drafts count nothing', [reception('incomplete', 'p', 4), reception('draft', 'p', 6)], 'partial', [6]],
  ['all is there', [reception('approved', 'p', 4), reception('received', 'p', 6)], 'complete', [0]],
  ['more came than was ordered', [reception('received', 'p', 12)], 'complete', [0]],
  ['another product came', [reception('received', 'q', 12)], 'pending', [10]],
] as const)('pending: %s', (_case, receptions, status, pending) => {
  const found = computeOrderPending(order([line('p', 10)]), receptions);
  expect([found.status, found.lines.map((one) => one.pending)]).toEqual([status, pending]);
});

it('fills two lines of one product one after the other', () => {
  const found = computeOrderPending(order([line('p', 10), line('p', 5)]), [reception('received', 'p', 12)]);
  expect(found).toMatchObject({ status: 'partial', totalPending: 3 });
  expect(found.lines.map(({ received }) => received)).toEqual([10, 2]);
});

it('uses the unit of the order if the quantity fills whole ones', () => {
  const boxes = order([line('p', 3, 12)]);
  const [box = expect.unreachable()] = boxes.items;
  expect(enUnidadDeCompra(box, 24)).toMatchObject({ quantity: 2, unitCode: 'CAJ', conversionFactor: 12 });
  expect(enUnidadDeCompra(box, 30)).toMatchObject({ quantity: 30, conversionFactor: 1 });
  const [pending = expect.unreachable()] = computeOrderPending(boxes, []).pendingLines;
  expect(pendienteEnUnidadDeCompra(pending)).toMatchObject({ grossUnitCost: 18, grossTotal: 54 });
});

it('keeps boxes and loose units of one product apart', () => {
  const both = order([line('p', 2, 12), { ...line('p', 24), unitCost: 2 }]);
  expect(computeOrderPending(both, []).pendingLines.map(pendienteEnUnidadDeCompra)).toMatchObject([
    { quantity: 2, unitCode: 'CAJ', grossUnitCost: 18, grossTotal: 36 },
    { quantity: 24, conversionFactor: 1, grossUnitCost: 2, grossTotal: 48 },
  ]);
  const priceOf = (unitCode: string, conversionFactor: number) =>
    orderedLineFor(both, { productId: 'p', unitCode, conversionFactor })?.lineTotal;
  expect([priceOf('CAJ', 12), priceOf('NIU', 1), priceOf('PAQ', 6)]).toEqual([36, 48, 36]);
});

it('expects nothing more of an order that was closed short', () => {
  const closing = { at: '2026-01-03', by: 'u', reason: ' Sin stock ' };
  const orders = [
    order([line('p', 1)], { createdAt: '2026-01-02' }),
    order([line('p', 1)], { createdAt: '2026-01-01', status: 'partially_received' }),
    order([line('p', 1)], { status: 'draft' }),
    closePurchaseOrderShortModel(order([line('p', 1)]), closing),
  ];
  expect(listPendingOrders(orders, []).map((one) => one.order.createdAt)).toEqual(['2026-01-01', '2026-01-02']);
  expect(orders[3]?.closedShort?.reason).toBe('Sin stock');
  expect(() => closePurchaseOrderShortModel(order([], { status: 'received' }), closing)).toThrow('Solo se cierra');
  expect(() => closePurchaseOrderShortModel(order([]), { ...closing, reason: ' ' })).toThrow('exige un motivo');
  expect(() => cancelPurchaseOrderModel(order([], { status: 'partially_received' }))).toThrow('no se cancela');
});

test.each([
  [{}, 1e6, false],
  [{ purchaseOrderApproval: 'always' }, 1, true],
  [{ purchaseOrderApproval: 'above_amount', purchaseOrderApprovalThreshold: 1000 }, 1000, false],
  [{ purchaseOrderApproval: 'above_amount', purchaseOrderApprovalThreshold: 1000 }, 1000.01, true],
] as const)('%j asks for an administrator at %d: %s', (config, total, needed) => {
  expect(purchaseOrderNeedsAdminApproval(config, total)).toBe(needed);
});
