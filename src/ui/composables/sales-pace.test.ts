import { expect, it } from 'vitest';
import { ritmoVenta, unidades, urgencyView } from './sales-pace';

it.each([
  [null, '—', 'none'],
  [-2, '0 días', 'urgent'],
  [1.9, '1 día', 'urgent'],
  [2.4, '2 días', 'soon'],
  [5, '5 días', 'soon'],
  [5.5, '5 días', 'ok'],
])('stock for %s days', (days, label, kind) => {
  expect(urgencyView(days)).toEqual({ label, kind });
});

it('tells pace and quantity in whole units', () => {
  expect([0, 1, 1.5, 0.4, 0.7].map(ritmoVenta)).toEqual([
    'sin ventas',
    'vende ~1 por día',
    'vende ~2 por día',
    'vende ~1 cada 3 días',
    'vende ~1 cada 1 día',
  ]);
  expect([0, 0.3, 0.5, 12.4].map(unidades)).toEqual(['0', '<1', '1', '12']);
});
