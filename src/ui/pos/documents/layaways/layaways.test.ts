import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SaleListRow } from '../../../../core/types/sale-lists';
import { openTestWindow } from '../../../stores/testing';
import { plazoDe } from './plazo';
import { separacionesDe } from './separaciones';
import { useLayawayTerm } from './useLayawayTerm';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-31T12:00:00.000Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();

it.each([
  [29.5, 30, '1 d', false],
  [30, 30, 'Vence hoy', false],
  [30.5, 30, 'Vence hoy', false],
  [31, 30, 'Vencida hace 1 d', true],
  [400, 0, 'Sin plazo', false],
])('an advance of %s days ago, kept for %s: %s', (ago, days, texto, vencida) => {
  expect(plazoDe(daysAgo(ago), days)).toEqual({ vencida, texto });
});

it('tells for whom the units of a product are held', () => {
  const sale = (saleId: string, fields: Partial<SaleListRow>): SaleListRow => ({
    saleId,
    terminalId: 't',
    terminalName: 'Caja 01',
    locationId: 'tienda',
    status: 'open',
    createdAt: daysAgo(40),
    total: 10,
    discountAmount: 0,
    negativePending: false,
    negativeZeroBasis: false,
    ...fields,
  });
  const rows = separacionesDe('arroz', {
    layawayDays: 15,
    locationLabel: (id) => (id === 'tienda' ? 'Tienda' : undefined),
    sales: [
      sale('live', { orderNumber: 'PV-1', customerName: 'Rosa', advanceAt: daysAgo(1) }),
      sale('paid', { documentNumber: 'V-9', status: 'paid' }),
      sale('late', { orderNumber: 'PV-2', advanceAt: daysAgo(20) }),
      sale('other', { orderNumber: 'PV-3' }),
    ],
    commitments: [
      {
        productId: 'arroz',
        locationId: 'tienda',
        quantity: 6,
        sales: [
          { saleId: 'live', quantity: 2 },
          { saleId: 'late', quantity: 4 },
        ],
      },
      { productId: 'arroz', locationId: 'almacen', quantity: 1.5, sales: [{ saleId: 'live', quantity: 1.5 }] },
      { productId: 'arroz', locationId: 'tienda', quantity: 1, sales: [{ saleId: 'paid', quantity: 1 }] },
      { productId: 'leche', locationId: 'tienda', quantity: 1, sales: [{ saleId: 'other', quantity: 1 }] },
    ],
  });
  expect(
    rows.map(({ numero, cliente, almacen, cantidad, plazo }) => [numero, cliente, almacen, cantidad, plazo]),
  ).toEqual([
    ['PV-2', 'Público general', 'Tienda', 4, 'Vencida hace 5 d'],
    ['PV-1', 'Rosa', 'almacen', 3.5, '14 d'],
    ['V-9', 'Público general', 'Tienda', 1, '—'],
  ]);
});

it('leaves the field for the next layaway open when the term of the one before is saved', async () => {
  vi.useRealTimers();
  const extended: unknown[] = [];
  await openTestWindow({ extendLayaway: (request) => extended.push(request) as never });
  const term = useLayawayTerm();
  term.edit('rosa', 30);
  term.days = 45;
  const saved = term.save();
  term.edit('luis', 15);
  await saved;
  expect([extended, term.saleId, term.days]).toEqual([[{ saleId: 'rosa', layawayDays: 45 }], 'luis', 15]);
  await term.save();
  expect(term.saleId).toBe('');
});
