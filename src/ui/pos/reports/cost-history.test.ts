import { expect, it } from 'vitest';
import type { ProductLedgerViewRow } from '../../../core/types/inventory-views';
import { costChart } from './cost-chart';
import { costHistory, costVariation } from './cost-history';

const row = (day: number, fields: Partial<ProductLedgerViewRow>) =>
  ({
    movementId: `m${day}`,
    type: 'in',
    sourceType: 'purchase',
    quantity: 1,
    effectiveAt: `2026-03-${String(day).padStart(2, '0')}T15:00:00.000Z`,
    ...fields,
  }) as ProductLedgerViewRow;

it('tells what was paid for each purchase, and what the units then cost on average', () => {
  const newestFirst = [
    row(9, { unitCost: 5, balanceUnitCost: 5.5 }),
    row(8, { sourceType: 'sale', type: 'out', unitCost: 6, balanceUnitCost: 6 }),
    row(7, { unitCost: 6, grossUnitCost: 7.084, balanceUnitCost: 6, balanceGrossUnitCost: 7.084 }),
    row(6, { sourceType: 'transfer_in', unitCost: 3 }),
    row(5, { unitCost: 5 }),
    row(4, { unitCost: 5, balanceUnitCost: 5 }),
  ];
  const { purchases, averages } = costHistory(newestFirst, (net) => Math.round(net * 118) / 100);
  expect(purchases.map(({ cost, average, direction }) => [cost, average, direction])).toEqual([
    [5.9, 5.9, 'flat'],
    [5.9, undefined, 'flat'],
    [7.08, 7.08, 'up'],
    [5.9, 6.49, 'down'],
  ]);
  expect(averages.map(({ cost }) => cost)).toEqual([5.9, 7.08, 7.08, 6.49]);
  expect(costVariation(averages)).toEqual({ from: 5.9, to: 6.49, direction: 'up', percent: 10 });
});

it('the price of a purchase is that of its invoice, even if this came later', () => {
  const newestFirst = [row(5, { unitCost: 0, price: { unitCost: 6, grossUnitCost: 7.084 } }), row(4, { unitCost: 5 })];
  const { purchases } = costHistory(newestFirst, (net) => net);
  expect(purchases.map(({ cost, direction }) => [cost, direction])).toEqual([
    [5, 'flat'],
    [7.08, 'up'],
  ]);
});

const points = (...costs: number[]) => costs.map((cost, at) => ({ at, cost }));

it.each([
  [points(), { from: 0, to: 0, direction: 'flat', percent: 0 }],
  [points(4), { from: 4, to: 4, direction: 'flat', percent: 0 }],
  [points(0, 4), { from: 0, to: 4, direction: 'up', percent: 0 }],
  [points(3, 9, 2), { from: 3, to: 2, direction: 'down', percent: -33.3 }],
])('averages %j vary by %j', (averages, variation) => {
  expect(costVariation(averages)).toEqual(variation);
});

it('draws a single cost at half the height, and a single time at half the width', () => {
  const flat = costChart([], points(5, 5, 5));
  expect(flat.averages).toBe('56.0,144.0 880.0,144.0');
  expect(flat.costs.map(({ cost }) => cost.toFixed(2))).toEqual(['4.00', '4.67', '5.33', '6.00']);
  const atOnce = costChart([{ at: 7, cost: 2 }], [{ at: 7, cost: 4 }]);
  expect([atOnce.dots[0]?.x, ...atOnce.times.map(({ x }) => x)]).toEqual(['468.0', 468, 468]);
});
