import { expect, it } from 'vitest';
import { DEFAULT_PAYMENT_METHODS } from '../../../../core/domain/sales/payment-methods';
import { asOnePayment, cappedNonCash, regulatedCash, type Tendered, withoutChange } from './tender-split';

const methods = DEFAULT_PAYMENT_METHODS;

it.each([
  // typed on the card, already on Yape, store credit → card, then cash
  ['30', '', 0, '30', '50'],
  ['90', '', 0, '80', ''],
  ['12.5', '20', 10, '12.5', '37.5'],
  ['70', '20', 0, '60', ''],
  ['5', '80', 0, '', ''],
])('card %s beside Yape %s with %s of credit', (typed, yape, credit, card, cash) => {
  const amounts = { cash: '80', card: typed, wallet_yape: yape };
  const capped = cappedNonCash(methods, amounts, 'card', 80, 0);
  expect(capped).toBe(card);
  expect(regulatedCash(methods, { ...amounts, card: capped }, 80, credit)).toBe(cash);
});

it('takes the change off the cash before anything else', () => {
  const cash: Tendered = { methodCode: 'cash', kind: 'cash', amount: 50 };
  const card: Tendered = { methodCode: 'card', kind: 'card', amount: 70, reference: '123' };
  expect(withoutChange([card, cash], 100)).toEqual([
    { methodCode: 'card', amount: 70, reference: '123' },
    { methodCode: 'cash', amount: 30 },
  ]);
  expect(withoutChange([cash, card], 60)).toEqual([{ methodCode: 'card', amount: 60, reference: '123' }]);
  expect(withoutChange([{ ...cash, amount: 100.1 }], 99.8)).toEqual([{ methodCode: 'cash', amount: 99.8 }]);
});

it('sends several parts under the mixed method or, without one, under one of theirs that the core accepts', () => {
  const card = { methodCode: 'card', amount: 70, reference: '123' };
  const transfer = { methodCode: 'transfer', amount: 30, reference: '9' };
  const withoutMixed = methods.filter(({ kind }) => kind !== 'other');
  const headOf = (parts: (typeof card)[], known: typeof methods) => {
    const { splits, ...head } = asOnePayment(parts, known) ?? {};
    return [head, splits?.length];
  };
  expect(headOf([card, transfer], methods)).toEqual([{ methodCode: 'mixed', amount: 100 }, 2]);
  expect(headOf([card, transfer], withoutMixed)).toEqual([{ ...card, amount: 100 }, 2]);
  const cash = { methodCode: 'cash', amount: 5, reference: '' };
  expect(headOf([card, cash], withoutMixed)).toEqual([{ methodCode: 'cash', amount: 75 }, 2]);
  expect(headOf([card], methods)).toEqual([card, undefined]);
});
