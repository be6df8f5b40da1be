import { expect, test } from 'vitest';
import { dueBadgeOf, paymentText } from './customer-entry';

test.each([
  ['2026-03-31T22:00:00.000Z', 'Vence en 29 d', 'soft'],
  ['2026-03-09T10:00:00.000Z', 'Vence en 7 d', 'warn'],
  ['2026-03-02T23:00:00.000Z', 'Vence hoy', 'warn'],
  ['2026-03-01T22:00:00.000Z', 'Vencido hace 1 d', 'danger'],
])('a sale due at %s reads "%s" on 2 March at ten', (dueDate, text, tone) => {
  const now = Date.parse('2026-03-02T10:00:00.000Z');
  expect(dueBadgeOf({ date: '2026-02-01T00:00:00.000Z', dueDate }, now)).toEqual({ text, tone });
});

test('a sale has no due date in a shop that sells on credit without terms', () => {
  const date = '2026-02-01T00:00:00.000Z';
  expect(dueBadgeOf({ date, dueDate: date }, Date.now())).toBeUndefined();
});

test('returned goods that lower a debt are named as a return, not as a payment', () => {
  const look = { icon: '', color: '' };
  expect(paymentText({ note: 'Yapeó su hijo' }, { ...look, label: 'Yape', kind: 'wallet' })).toBe(
    'Cobro · Yape · Yapeó su hijo',
  );
  expect(paymentText({ note: 'Devolución D-12' }, { ...look, label: 'A crédito', kind: 'credit' })).toBe(
    'Devolución D-12',
  );
});
