import { describe, expect, it, test } from 'vitest';
import type { SupplierStatement } from '../../types/payables';
import { etiquetaDeNota, NOTA_ELEGIDA, notasConEstadoDe } from './credit-note-uses';

type Payment = SupplierStatement['payments'][number];
type Entry = SupplierStatement['creditEntries'][number];

const applied = (amount: number, day: number, fields: Partial<Payment> = {}) =>
  ({ kind: 'credit_note', amount, createdAt: `2026-03-0${day}`, ...fields }) as Payment;

const entry = (kind: Entry['kind'], amount: number, day: number, reason?: string) =>
  ({ kind, amount, reason, createdAt: `2026-03-0${day}` }) as Entry;

/** An older note of 100 that came without a return, and a newer one of 50. */
const statement = (payments: Payment[], creditEntries: Entry[] = []) =>
  ({
    payments,
    creditEntries,
    charges: [{ invoiceId: 'i1', number: 'F001-7' }],
    creditNotes: [
      { supplierReturnId: 'new', amount: 50, at: '2026-02-02', returnNumber: 'DP-2' },
      { supplierReturnId: 'old', amount: 100, at: '2026-02-01', number: 'NC-1' },
    ],
  }) as SupplierStatement;

const money = (amount: number) => amount.toFixed(2);

const told = (of: SupplierStatement) =>
  Object.fromEntries(notasConEstadoDe(of, money).map((note) => [note.key, note.destinos.map(({ texto }) => texto)]));

describe('what became of each note', () => {
  test.each<[string, Payment[], Entry[], string[], string[]]>([
    ['nothing', [], [], ['saldo a favor'], ['saldo a favor']],
    [
      'the oldest pays first',
      [applied(120, 1)],
      [],
      ['100.00 pagó la deuda más antigua'],
      ['20.00 pagó la deuda más antigua', '30.00 queda a favor'],
    ],
    [
      'a chosen note pays first, then the oldest',
      [applied(60, 1, { note: NOTA_ELEGIDA('DP-2'), invoiceId: 'i1' })],
      [],
      ['10.00 pagó la factura F001-7', '90.00 queda a favor'],
      ['50.00 pagó la factura F001-7'],
    ],
    [
      'uses follow the order in which they happened, and never exceed the credit',
      [applied(500, 3, { invoiceId: 'cancelled', note: 'Nota' })],
      [entry('writeoff', 20, 2, 'vencida'), entry('refund', 90, 1), entry('note', 100, 1)],
      ['90.00 devuelta en dinero', '10.00 anulada (vencida)'],
      ['10.00 anulada (vencida)', '40.00 pagó la deuda más antigua'],
    ],
  ])('%s', (_case, payments, entries, old, young) => {
    expect(told(statement(payments, entries))).toEqual({ nold: old, nnew: young });
  });

  it('is listed with the newest note first, each with its return', () => {
    const notes = notasConEstadoDe(statement([applied(100.004, 1)]), money);
    expect(notes.map((note) => [etiquetaDeNota(note), note.restante])).toEqual([
      ['DP-2', 50],
      ['NC-1', 0],
    ]);
    expect(notes[0]?.devolucion).toEqual({ supplierReturnId: 'new', returnNumber: 'DP-2' });
  });
});
