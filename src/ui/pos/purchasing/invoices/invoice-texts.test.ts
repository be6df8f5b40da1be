import { expect, test } from 'vitest';
import type { InvoiceMatchRow } from '../../../../core/types/supplier-invoices';
import { invoiceLabel, matchChip } from './invoice-texts';

const money = (amount: number) => amount.toFixed(2);

test.each<[InvoiceMatchRow['match'], number, string, string]>([
  ['matched', 3, 'Conciliada', 'matched'],
  ['no_receipts', 0, 'Sin recep.', 'no_receipts'],
  ['pending', 12.5, 'Sobrefacturado +12.50', 'over'],
  ['pending', -12.5, 'Subfacturado −12.50', 'under'],
  ['pending', 0.005, 'Pendiente de revisar', 'pending'],
  ['pending', -0.005, 'Pendiente de revisar', 'pending'],
  ['reviewed', 12.5, 'Revisada · Sobrefacturado +12.50', 'reviewed'],
  ['reviewed', 0, 'Revisada · Pendiente de revisar', 'reviewed'],
])('%s by %s reads "%s"', (match, variance, text, tone) => {
  expect(matchChip({ invoiceId: 'i', match, variance }, money)).toEqual({ text, tone });
});

test.each([
  [{ serie: 'E001', correlativo: '55', internalNumber: 'CI-1' }, 'E001-55'],
  [{ serie: '', correlativo: '', internalNumber: 'CI-1' }, 'CI-1'],
  [{ serie: '', correlativo: '' }, 'Sin número'],
])('%o is called "%s"', (invoice, label) => {
  expect(invoiceLabel(invoice)).toBe(label);
});
