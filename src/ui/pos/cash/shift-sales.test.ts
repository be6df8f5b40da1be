import { beforeAll, expect, it } from 'vitest';
import { DEFAULT_PAYMENT_METHODS } from '../../../core/domain/sales/payment-methods';
import type { CashLedgerEntry } from '../../../core/types/cash';
import { paymentLook } from '../../composables/payment-looks';
import { openTestWindow } from '../../stores/testing';
import { axisTicks, type HourBar, salesByHour, salesByMethod, summarizeAdvances, summarizeVoids } from './shift-sales';

beforeAll(() => openTestWindow({}));

const lookOf = (code: string) => paymentLook(DEFAULT_PAYMENT_METHODS, code);

/** `at`: the hour in Lima. */
const sale = (at: number, parts: Record<string, number>, more: Partial<CashLedgerEntry> = {}): CashLedgerEntry => {
  const methods = Object.entries(parts).map(([code, amount]) => ({ code, amount }));
  const amount = methods.reduce((sum, part) => sum + part.amount, 0);
  return {
    kind: 'sale',
    at: new Date(Date.UTC(2026, 2, 5, at + 5)).toISOString(),
    amount,
    reference: '',
    methods,
    ...more,
  };
};

const SHIFT = [
  sale(17, { cash: 0.1, card: 30 }),
  sale(9, { cash: 0.2 }, { advance: true }),
  sale(9, { store_credit: 9.7 }),
  sale(10, { cash: 500 }, { voided: true, advance: true }),
  sale(11, { cash: 80 }, { kind: 'collection' }),
];

it('counts a divided sale once with each of its methods, and a voided one nowhere', () => {
  const { cards, total, count } = salesByMethod(SHIFT, DEFAULT_PAYMENT_METHODS, lookOf);
  expect({ total, count }).toEqual({ total: 40, count: 3 });
  expect(cards).toMatchObject([
    { code: 'cash', label: 'Efectivo', inDrawer: true, count: 2, total: 0.3, percent: 1 },
    { code: 'card', inDrawer: false, count: 1, total: 30, percent: 75 },
  ]);
  expect(summarizeAdvances(SHIFT)).toEqual({ count: 1, total: 0.2 });
  expect(summarizeVoids(SHIFT)).toEqual({ count: 1, total: 500 });
  expect(salesByMethod([], DEFAULT_PAYMENT_METHODS, lookOf)).toMatchObject({
    total: 0,
    cards: [{ code: 'cash', percent: 0 }],
  });
});

it('stacks the sales of each hour by method, on the shop’s clock', () => {
  expect(salesByHour(SHIFT, lookOf)).toMatchObject([
    { label: '09h', total: 9.9, segments: [{ label: 'Efectivo' }, { label: 'Saldo a favor', amount: 9.7 }] },
    { label: '17h', total: 30.1, segments: [{ code: 'cash' }, { code: 'card' }] },
  ]);
});

it.each([
  [0.4, [0, 0.25, 0.5, 0.75, 1]],
  [37.5, [0, 12.5, 25, 37.5, 50]],
  [100, [0, 25, 50, 75, 100]],
  [230, [0, 125, 250, 375, 500]],
  [1200, [0, 500, 1000, 1500, 2000]],
  [5001, [0, 2500, 5000, 7500, 10_000]],
])('puts a bar of %d on a round scale', (total, ticks) => {
  expect(axisTicks([{ label: '09h', total, segments: [] } satisfies HourBar])).toEqual(ticks);
});
