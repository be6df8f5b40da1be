import { expect, it } from 'vitest';
import type { Actor } from '../types/actor';
import { buildNotifications, type NotificationInputs } from './alerts';

const NOW = '2026-03-01T15:00:00.000Z';
const admin: Actor = { tenantId: 't', userId: 'a', role: 'admin' };

const alerts = (inputs: Partial<NotificationInputs>, actor = admin) =>
  buildNotifications(
    {
      reorder: [],
      expiring: [],
      invoices: [],
      purchases: [],
      aging: [],
      productNameById: new Map([['p', 'Leche']]),
      locationNameById: new Map([['l', 'Tienda']]),
      ...inputs,
    },
    actor,
    NOW,
  ).map(({ severity, title, detail }) => [severity, title, detail]);

const toReorder = (onHand: number, daysOfCover: number | null, productId = 'p') => ({
  productId,
  locationId: 'l',
  onHand,
  reorderPoint: 12,
  daysOfCover,
  needsReorder: true,
});

it('alerts tell what runs out, the most urgent first', () => {
  const reorder = [
    toReorder(9, null, 'unknown'),
    toReorder(3, 4),
    { ...toReorder(50, 90), needsReorder: false },
    toReorder(0, 30),
    toReorder(1.256, 2),
  ];
  expect(alerts({ reorder })).toEqual([
    ['danger', 'Sin stock: Leche', '0/12 en Tienda · 30d de cobertura'],
    ['danger', 'Reponer: Leche', '1.26/12 en Tienda · 2d de cobertura'],
    ['warn', 'Reponer: Leche', '3/12 en Tienda · 4d de cobertura'],
    ['info', 'Reponer: unknown', '9/12 en Tienda'],
  ]);
});

it('alerts tell which shop floors have to be refilled', () => {
  const site = (pending: number, late: number) => ({ siteId: `${pending}`, siteName: 'Centro', pending, late });
  expect(alerts({ storeRestock: [site(1, 0), site(4, 1)] })).toEqual([
    ['danger', 'Reponer tienda: 4 productos', 'Centro · 1 atrasado'],
    ['warn', 'Reponer tienda: 1 producto', 'Centro'],
  ]);
});

it('alerts tell which lots expire, if any goods of them are left', () => {
  const lot = (expiresAt: string, remainingQuantity: number) => ({
    productId: 'p',
    name: 'Leche',
    locationId: 'l',
    lotCode: 'L1',
    expiresAt,
    remainingQuantity,
  });
  expect(alerts({ expiring: [lot(NOW, 3), lot('2026-03-09T00:00:00.000Z', 2.5), lot(NOW, 0)] })).toEqual([
    ['danger', 'Vencido: Leche', '3 u · vence 2026-03-01 · Tienda'],
    ['warn', 'Por vencer: Leche', '2.5 u · vence 2026-03-09 · Tienda'],
  ]);
});

it('alerts tell which invoices charge for more than was received', () => {
  const invoice = {
    invoiceId: 'i',
    status: 'registered',
    supplierName: 'Lácteos SAC',
    serie: 'F001',
    correlativo: '77',
    createdAt: NOW,
    receiptIds: ['r'],
    totals: { total: 1180 },
  };
  const received = (total: number) => [{ purchaseId: 'r', totals: { total } }];
  expect(alerts({ invoices: [invoice], purchases: received(1000) })).toEqual([
    ['warn', 'Factura por aprobar: Lácteos SAC', 'F001-77 · dif S/ -180.00 (fact. 1,180.00 vs recib. 1,000.00)'],
  ]);
  expect(alerts({ invoices: [invoice], purchases: received(1156.4) })).toEqual([]);
  const settled = [
    { ...invoice, status: 'cancelled' },
    { ...invoice, matchReview: { by: 'admin' } },
    { ...invoice, receiptIds: [] },
  ];
  expect(alerts({ invoices: settled, purchases: received(1000) })).toEqual([]);

  // The costs of this reception come from its invoice, so only the quantities are compared.
  const yogurt = { productId: 'p', name: 'Yogurt', quantity: 10 };
  const itemized = { ...invoice, lines: [{ ...yogurt, lineTotal: 1000 }] };
  const receipt = { ...received(900)[0], purchaseId: 'r', status: 'received' as const, completedAt: NOW };
  const purchases = (quantity: number) => [{ ...receipt, items: [{ ...yogurt, quantity, lineSubtotal: 762.71 }] }];
  expect(alerts({ invoices: [itemized], purchases: purchases(10) })).toEqual([]);
  expect(alerts({ invoices: [itemized], purchases: purchases(9) })).toHaveLength(1);
});

it('alerts tell supervisors which customers pay late', () => {
  const debt = { customerId: 'c', name: 'Rosa', notDue: 50, b0_30: 0, b31_60: 0, b61_90: 0, b90plus: 0, total: 50 };
  expect(alerts({ aging: [debt] })).toEqual([]);
  const aging = [{ ...debt, b0_30: 10, b90plus: 0.02 }];
  expect(alerts({ aging })).toEqual([['danger', 'Crédito vencido: Rosa', 'S/ 10.02 vencido · S/ 0.02 +90d']]);
  expect(alerts({ aging }, { ...admin, role: 'cashier' })).toEqual([]);
});
