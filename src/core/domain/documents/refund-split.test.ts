import { expect, it } from 'vitest';
import { cargoPorReposicion, repartirReembolso, withinDebt } from './refund-split';

const payments = [
  { methodCode: 'card', amount: 40 },
  { methodCode: 'cash', amount: 35 },
  { methodCode: 'cash', amount: 25 },
];

it.each([
  [70, { cash: 60, card: 10 }],
  [120, { cash: 80, card: 40 }],
  [12.345, { cash: 12.35 }],
  [0, {}],
])('proposes to give %d back by the methods with which it was paid', (amount, expected) => {
  const refunds = repartirReembolso(payments, amount);
  expect(Object.fromEntries(refunds.map((refund) => [refund.methodCode, refund.amount]))).toEqual(expected);
});

it.each([
  [100, { credit: 80, cash: 20 }],
  [30, { credit: 30, cash: 20, store_credit: 50 }],
  [0, { cash: 20, store_credit: 80 }],
])('a customer who owes %d gets no more than that back as credit', (owed, expected) => {
  const proposed = [
    { methodCode: 'credit', amount: 80 },
    { methodCode: 'cash', amount: 20 },
  ];
  const refunds = withinDebt(proposed, new Set(['credit']), owed);
  expect(Object.fromEntries(refunds.map((refund) => [refund.methodCode, refund.amount]))).toEqual(expected);
});

it('keeps a fee for those lines whose reason has one', () => {
  const lines = [
    { importe: 50, reasonCode: 'changed_mind' as const },
    { importe: 30, reasonCode: 'defective' as const },
    { importe: 20 },
  ];
  expect(cargoPorReposicion(lines, { changed_mind: 10 })).toBe(5);
  expect(cargoPorReposicion(lines, undefined)).toBe(0);
});
