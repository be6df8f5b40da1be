import { expect, it } from 'vitest';
import type { PurchaseListRow } from '../../../../core/types/purchases';
import type { TransferReadModel } from '../../../../core/types/transfers';
import { orderStateOf } from '../orders/order-state';
import { receptionHistory, searchedTexts } from './reception-history';
import { filterTray, trayRows } from './reception-tray';

const transfer = (transferId: string, fields: Partial<TransferReadModel> = {}): TransferReadModel => ({
  tenantId: 'shop',
  transferId,
  internalNumber: transferId,
  terminalId: 'till',
  createdBy: 'ana',
  reason: '',
  sourceLocationId: 'almacen',
  destinationLocationId: 'tienda',
  status: 'shipped',
  requiresDispatchGuide: false,
  createdAt: '2026-03-05T20:00:00.000Z',
  shippedAt: '2026-03-05T20:00:00.000Z',
  lines: [
    {
      productId: 'a',
      sku: 'CAFE-1',
      name: 'Café',
      quantity: 2,
      tramos: [{ quantity: 2, unitCost: 1, sourceType: 'purchase', sourceId: 'r' }],
    },
    { productId: 'b', sku: 'TE-1', name: 'Té', quantity: 2, tramos: [] },
  ],
  ...fields,
});

it('filters what can be received by the day that the rows show', () => {
  // In Lima it is still the 5th.
  const late = transfer('T-9', { shippedAt: '2026-03-06T02:30:00.000Z' });
  const rows = trayRows([], [late, transfer('T-8', { status: 'received' })], []);
  expect(rows).toMatchObject([{ docNumber: '#T-9', lines: 1, origin: 'almacen', status: 'pendiente' }]);
  const filter = { kind: 'all', from: '2026-03-05', to: '2026-03-05', search: 't-9', locationId: 'tienda' } as const;
  const inLima = () => '2026-03-05';
  expect(filterTray(rows, filter, inLima)).toHaveLength(1);
  expect(filterTray(rows, { ...filter, locationId: 'otra' }, inLima)).toHaveLength(0);
  expect(filterTray(rows, { ...filter, kind: 'compra' }, inLima)).toHaveLength(0);
});

it('lists received goods, from suppliers and from transfers, with the places that they went to', async () => {
  const receipt = (purchaseId: string, status: PurchaseListRow['status']): PurchaseListRow => ({
    tenantId: 'shop',
    purchaseId,
    status,
    supplierName: '',
    createdBy: 'ana',
    terminalId: 'till',
    locationId: 'tienda',
    locationIds: ['tienda', 'almacen'],
    itemCount: 3,
    createdAt: `2026-03-0${purchaseId}`,
    totals: { subtotal: 0, taxTotal: 0, total: 0 },
  });
  const rows = await receptionHistory(
    [receipt('9', 'incomplete'), receipt('1', 'draft'), receipt('8', 'cancelled')],
    [transfer('T-1', { status: 'received' }), transfer('T-2')],
    (id) => id.toUpperCase(),
  );
  expect(rows.map(({ id, state }) => [id, state])).toEqual([
    ['p:9', 'parcial'],
    ['t:T-1', 'recibida'],
    ['p:1', 'borrador'],
  ]);
  expect(rows[0]).toMatchObject({ destination: 'TIENDA, ALMACEN', origin: 'Sin proveedor', lines: 3 });
  expect(searchedTexts(rows, () => 'Ana').get('t:T-1')).toContain('almacen tienda ana cafe-1 cafe');
});

it.each([
  ['borrador', { status: 'draft' }, 'pending'],
  ['anulada', { status: 'cancelled' }, 'partial'],
  ['cerrada', { status: 'approved', closedShort: { at: '', by: '', reason: '' } }, 'complete'],
  ['recibida', { status: 'approved' }, 'complete'],
  ['parcial', { status: 'approved' }, 'partial'],
  ['aprobada', { status: 'approved' }, 'pending'],
] as const)('an order is %s', (state, order, received) => {
  expect(orderStateOf(order, received)).toBe(state);
});
