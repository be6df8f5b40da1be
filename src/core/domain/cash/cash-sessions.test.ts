import { describe, expect, it } from 'vitest';
import type { CashLedgerEntry } from '../../types/cash';
import type { PaymentMethod } from '../../types/tenant-config';
import { DEFAULT_PAYMENT_METHODS } from '../sales/payment-methods';
import {
  admiteMovimiento,
  applyCashMovement,
  closeCashSessionModel,
  computeCashierActivity,
  computeShiftBalances,
  exceedsMovementLimit,
  hasShiftBalance,
  isCashMethod,
  openCashSessionModel,
} from './cash-sessions';

const method = (code: string, change: Partial<PaymentMethod> = {}): PaymentMethod => {
  const found = DEFAULT_PAYMENT_METHODS.find((candidate) => candidate.code === code);
  if (!found) throw new Error(code);
  return { ...found, ...change };
};

const row = (kind: CashLedgerEntry['kind'], amount: number, more: Partial<CashLedgerEntry> = {}): CashLedgerEntry => ({
  kind,
  at: '2026-03-01T10:00:00.000Z',
  amount,
  reference: '',
  by: 'ana',
  ...more,
});

it.each([
  ['cash', {}, true, true],
  ['cash', { tracksShiftBalance: false }, true, false],
  ['cash', { active: false }, true, false],
  ['wallet_yape', {}, false, true],
  ['card', {}, false, false],
  ['card', { tracksShiftBalance: true }, false, true],
])('%s with %j: in the drawer %s, balance per shift %s', (code, change, inDrawer, balance) => {
  expect(isCashMethod(method(code, change))).toBe(inDrawer);
  expect(hasShiftBalance(method(code, change))).toBe(balance);
});

it('takes container deposits by card, but never gives them back by card', () => {
  expect(admiteMovimiento(method('card'), 'in', 'envases')).toBe(true);
  expect(admiteMovimiento(method('card'), 'out', 'envases')).toBe(false);
  expect(admiteMovimiento(method('card'), 'in')).toBe(false);
  expect(admiteMovimiento(method('cash'), 'out')).toBe(true);
});

it('compares a movement with its limit to the cent', () => {
  const limited = { movementLimit: 100 };
  expect([100, 100.004, 100.01].map((amount) => exceedsMovementLimit(limited, amount))).toEqual([false, false, true]);
  expect(exceedsMovementLimit({}, 1e9)).toBe(false);
});

const ledger = [
  row('sale', 50, {
    methods: [
      { code: 'cash', amount: 30 },
      { code: 'wallet_yape', amount: 20 },
    ],
  }),
  row('sale', 20, { methods: [{ code: 'cash', amount: 20 }], voided: true }),
  row('collection', 40, { methods: [{ code: 'cash', amount: 40 }], by: 'luis' }),
  row('cash_in', 5),
  row('cash_out', 10, { methods: [{ code: 'cash', amount: 10 }] }),
  row('return', -30, { methods: [{ code: 'cash', amount: -30 }] }),
  row('return', -99, { methods: [{ code: 'cash', amount: -99 }], otherTill: true }),
  row('supplier_payment', 15, { methods: [{ code: 'cash', amount: 15 }] }),
];

it('says how much money of each method there should be, without the money of other tills', () => {
  const balances = computeShiftBalances(
    [method('cash'), method('wallet_yape')],
    [{ methodCode: 'cash', amount: 100 }],
    'cash',
    ledger,
  );
  expect(balances).toEqual([
    {
      methodCode: 'cash',
      openedAmount: 100,
      salesTotal: 30,
      collectionsTotal: 40,
      movementsTotal: -35,
      paymentsTotal: 15,
      expectedAmount: 120,
    },
    expect.objectContaining({ methodCode: 'wallet_yape', openedAmount: 0, salesTotal: 20, expectedAmount: 20 }),
  ]);
});

it('sums up what each worker did', () => {
  expect(computeCashierActivity([])).toEqual([]);
  expect(computeCashierActivity(ledger)).toEqual([
    {
      cashierId: 'ana',
      salesCount: 1,
      salesTotal: 50,
      voidedCount: 1,
      voidedTotal: 20,
      otherCount: 4,
      otherNet: -50,
    },
    expect.objectContaining({ cashierId: 'luis', otherCount: 1, otherNet: 40 }),
  ]);
});

describe('a session', () => {
  const identity = { tenantId: 't', sessionId: 's', terminalId: 'till', cashierId: 'ana', openedAt: '' };
  const open = openCashSessionModel(identity, 0);

  it('opens with 0.00, but not with less', () => {
    expect(open).toMatchObject({ status: 'open', openedAmount: 0 });
    expect(() => openCashSessionModel(identity, -0.01)).toThrow('El saldo de apertura no puede ser negativo.');
  });

  it.each([
    ['closed', 10, 'Sencillo', 'No se registran movimientos en un turno de caja cerrado.'],
    ['open', 0, ' ', 'Movement amount tiene que ser mayor a cero.'],
    ['open', 10, ' ', 'El movimiento exige un motivo.'],
  ] as const)('%s refuses a movement of %d for "%s"', (status, amount, reason, message) => {
    expect(() => applyCashMovement({ status }, { amount, reason })).toThrow(message);
  });

  it('closes with what was counted', () => {
    expect(closeCashSessionModel(open, 305, 300, 'later', [])).toMatchObject({
      status: 'closed',
      closedAt: 'later',
      difference: -5,
    });
  });
});
