import fc from 'fast-check';
import { expect, it } from 'vitest';
import { buildCashMethodBreakdown } from '../../../core/domain/cash/cash-breakdown';
import { DEFAULT_PAYMENT_METHODS } from '../../../core/domain/sales/payment-methods';
import type { CashLedgerEntry, CashLedgerKind } from '../../../core/types/cash';
import { filterLedger, type LedgerFilter, ledgerRows, NO_FILTER } from './ledger-rows';

const entry = (kind: CashLedgerKind, amount: number, more: Partial<CashLedgerEntry> = {}): CashLedgerEntry => ({
  kind,
  at: '2026-03-05T15:00:00.000Z',
  amount,
  reference: '',
  methods: [{ code: 'cash', amount }],
  ...more,
});

it('ends with the balance that the close expects, whatever happened in the shift', () => {
  const kinds: CashLedgerKind[] = ['sale', 'collection', 'supplier_payment', 'return', 'cash_in', 'cash_out'];
  const happened = fc.record({
    kind: fc.constantFrom(...kinds),
    cents: fc.integer({ min: 1, max: 99_999 }),
    code: fc.constantFrom('cash', 'wallet_yape', 'card', undefined),
    voided: fc.boolean(),
    otherTill: fc.boolean(),
  });
  fc.assert(
    fc.property(fc.array(happened), (shift) => {
      const ledger = shift.map(({ kind, cents, code, voided, otherTill }) => {
        const amount = (kind === 'return' ? -cents : cents) / 100;
        const methods = code && [{ code, amount }];
        return entry(kind, amount, { methods, voided: voided && kind === 'sale', otherTill: otherTill && amount < 0 });
      });
      for (const row of buildCashMethodBreakdown({ openedAmount: 100 }, DEFAULT_PAYMENT_METHODS, ledger)) {
        const opening = { methodCode: row.methodCode, amount: row.openedAmount };
        const latest = ledgerRows(ledger, 'cash', opening).find(({ balance }) => balance !== undefined);
        expect(latest?.balance ?? row.openedAmount).toBe(row.expectedAmount);
      }
    }),
  );
});

it('shows a balance only in rows that changed the one of the chosen method', () => {
  const ledger = [
    entry('sale', 30),
    entry('sale', 70, { methods: [{ code: 'card', amount: 70 }] }),
    entry('sale', 10, { voided: true }),
    entry('cash_out', 5, { methods: undefined }),
  ];
  const balances = (methodCode: string, amount: number) =>
    ledgerRows(ledger, 'cash', { methodCode, amount }).map(({ balance }) => balance);
  expect(balances('cash', 100)).toEqual([125, undefined, undefined, 130]);
  expect(ledgerRows(ledger, 'cash').every(({ balance }) => balance === undefined)).toBe(true);
});

it.each<[Partial<LedgerFilter>, string[]]>([
  [{}, ['Hielo', 'Envases: 2 × Cerveza', 'Venta V-1']],
  [{ kind: 'sales' }, ['Venta V-1']],
  [{ kind: 'cash' }, ['Hielo', 'Envases: 2 × Cerveza']],
  [{ kind: 'envases' }, ['Envases: 2 × Cerveza']],
  [{ method: 'card' }, ['Venta V-1']],
  [{ search: ' HIELO ' }, ['Hielo']],
  [{ search: 'nunez' }, ['Hielo', 'Venta V-1']],
  [{ search: 'nuñez', kind: 'cash' }, ['Hielo']],
])('filters by %j', (filter, references) => {
  const ledger = [
    entry('sale', 50, { reference: 'Venta V-1', by: 'rosa', methods: [{ code: 'card', amount: 50 }] }),
    entry('cash_in', 2, { reference: 'Envases: 2 × Cerveza', concept: 'envases' }),
    entry('cash_out', 5, { reference: 'Hielo', by: 'rosa' }),
  ];
  const nameOf = (userId?: string) => (userId === 'rosa' ? 'Rosa Núñez' : undefined);
  const rows = filterLedger(ledgerRows(ledger, 'cash'), { ...NO_FILTER, ...filter }, nameOf);
  expect(rows.map((row) => row.entry.reference)).toEqual(references);
});
