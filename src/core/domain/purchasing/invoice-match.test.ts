import { expect, it, test } from 'vitest';
import {
  computeInvoiceLineMatch,
  computeInvoiceMatch,
  computeInvoiceVariance,
  type MatchableReception,
  type OrderedLine,
} from './invoice-match';

test.each([
  [100, 104.99, undefined, undefined, 'matched', 5],
  [100, 105.01, undefined, undefined, 'discrepancy', 5],
  [1000, 980, undefined, undefined, 'matched', 20],
  [100, 100.01, -3, -1, 'discrepancy', 0],
])('%d invoiced over %d received, within %s %% or %s: %s', (total, received, pct, amount, status, tolerance) => {
  const receptions = [
    { purchaseId: 'r', total: received },
    { purchaseId: 'other', total: 50 },
  ];
  expect(computeInvoiceMatch({ receiptIds: ['r'], totals: { total } }, receptions, pct, amount)).toMatchObject({
    status,
    tolerance,
  });
});

const match = (
  received: [quantity: number, net: number] | undefined,
  invoiced: [quantity: number, net: number] | undefined,
  state: Partial<MatchableReception> = { status: 'received' },
  ordered?: OrderedLine[],
) => {
  const items = received && [{ productId: 'p', name: 'P', quantity: received[0], lineSubtotal: received[1] }];
  const other = { productId: 'q', name: 'Q', quantity: 1, lineTotal: 1 };
  const lines = invoiced ? [{ ...other, productId: 'p', quantity: invoiced[0], lineTotal: invoiced[1] }] : [other];
  const invoice = { receiptIds: ['r'], totals: { total: 0 }, lines };
  return computeInvoiceLineMatch(invoice, [{ purchaseId: 'r', ...state, items }], 2, ordered);
};

test.each([
  ['within the tolerance', match([10, 50], [10, 50.9]), 'matched'],
  ['dearer', match([10, 50], [10, 51.1]), 'price'],
  ['dearer than an estimate', match([10, 50], [10, 51.1], { status: 'incomplete' }), 'matched'],
  ['its costs come from its invoice', match([10, 50], [10, 70], { status: 'received', completedAt: 'x' }), 'matched'],
  ['received without cost', match([10, 0], [10, 70]), 'matched'],
  ['a rounding of the quantity', match([10, 50], [9.999, 50]), 'matched'],
  ['fewer invoiced', match([10, 50], [9.99, 50]), 'qty'],
  ['not invoiced', match([10, 50], undefined), 'missing'],
  ['not received', match(undefined, [10, 50]), 'extra'],
])('a line: %s', (_case, found, status) => {
  expect(found.rows[0]?.status).toBe(status);
});

it('marks goods that cost more than was ordered', () => {
  const against = (price: number) =>
    match([10, 50], [10, price * 10], { status: 'incomplete' }, [{ productId: 'p', quantity: 10, unitCost: 5 }]);
  expect(against(5.1)).toMatchObject({ status: 'matched', rows: [{ priceVsOrder: false, orderedTotal: 50 }] });
  expect(against(5.11)).toMatchObject({ status: 'discrepancy', rows: [{ status: 'matched', priceVsOrder: true }] });
  expect(computeInvoiceVariance(match([10, 50], [12, 60], {}, [{ productId: 'p', quantity: 10, unitCost: 5 }]))).toBe(
    10,
  );
});
