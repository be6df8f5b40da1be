import { expect, it } from 'vitest';
import { openTestWindow } from '../../../stores/testing';
import { invoiceBadge, paymentText } from './supplier-entry';

await openTestWindow({});
const money = (amount: number) => `S/ ${amount.toFixed(2)}`;

it.each([
  ['2026-06-30', '2026-06-30T15:00:00.000Z', 'Vence hoy'],
  // Half past eight in the evening in Lima.
  ['2026-06-30', '2026-07-01T01:30:00.000Z', 'Vence hoy'],
  ['2026-07-01', '2026-07-01T01:30:00.000Z', 'Vence en 1 d'],
  ['2026-06-29', '2026-06-30T15:00:00.000Z', 'Vencido hace 1 d'],
])('an invoice due on %s, seen at %s: %s', (dueDate, now, text) => {
  expect(invoiceBadge({ open: 10, dueDate }, new Date(now)).text).toBe(text);
});

it('names the amount of a deposit in its text, because no column shows it', () => {
  expect(paymentText({ kind: 'detraction', amount: 141.6 }, 'Transferencia', money)).toBe(
    'Depósito de detracción · S/ 141.60 · Transferencia',
  );
  expect(paymentText({ kind: 'credit_note', amount: 20, note: 'Nota FC01-1' }, 'credito-proveedor', money)).toBe(
    'Aplicación de nota de crédito (no salió plata) · Nota FC01-1',
  );
});
