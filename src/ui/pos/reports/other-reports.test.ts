import { expect, it } from 'vitest';
import type { ProductReadModel } from '../../../core/types/products';
import { attributeGroups, attributeLines, groupsWith, UNASSIGNED } from './attribute-groups';
import { cashDifference, standsOut } from './cash-control';
import { duration, firstDayOf } from './restock-control';

const product = (productId: string, value?: string) =>
  ({
    productId,
    sku: productId,
    name: productId,
    attributes: value === undefined ? [] : [{ attributeId: 'marca', value }],
  }) as unknown as ProductReadModel;

it('groups the catalogue by the exact values of an attribute', () => {
  const products = [
    product('a', 'pilsen'),
    product('b', ' Pilsen '),
    product('c', '  '),
    product('d'),
    product('e', 'Sol'),
  ];
  const groups = attributeGroups(products, 'marca');
  expect(groups.map(({ value, products }) => [value, products.length])).toEqual([
    [UNASSIGNED, 2],
    ['pilsen', 1],
    ['Pilsen', 1],
    ['Sol', 1],
  ]);
  expect(groupsWith(groups, ' PIL').map(({ value }) => value)).toEqual(['pilsen', 'Pilsen']);
  expect(groupsWith(groups, 'sin')).toHaveLength(1);
  expect(attributeLines(groups, UNASSIGNED).map(({ products }) => products?.length)).toEqual([
    ...[undefined, 2, undefined, undefined, undefined],
  ]);
  expect(attributeGroups([product('a')], 'sabor')).toMatchObject([{ value: UNASSIGNED }]);
});

const money = (amount: number) => `S/ ${amount.toFixed(2)}`;

it.each([
  [5, '+S/ 5.00'],
  [-3.5, '−S/ 3.50'],
  [0, 'S/ 0.00'],
  [-0.001, 'S/ 0.00'],
])('a drawer that is off by %d reads %s', (amount, text) => {
  expect(cashDifference(amount, money)).toBe(text);
});

it('marks only the counter in which a cashier stands out', () => {
  const report = { fueraDeLoComun: ['eva:borrados'] };
  expect([standsOut(report, 'eva', 'borrados'), standsOut(report, 'eva', 'caja')]).toEqual([true, false]);
});

it.each([
  [44.6, '45 min'],
  [59.7, '1 h 00 min'],
  [65, '1 h 05 min'],
])('%d minutes read "%s"', (minutes, text) => {
  expect(duration(minutes)).toBe(text);
});

it.each([
  ['hoy', '2026-03-04'],
  ['semana', '2026-02-26'],
  ['mes', '2026-03-01'],
] as const)('"%s" on the fourth of March begins on %s', (period, day) => {
  expect(firstDayOf(period, '2026-03-04')).toBe(day);
});
