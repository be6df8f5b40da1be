import { expect, it } from 'vitest';
import { aSale } from '../../testing/records';
import type { CashMovement } from '../../types/cash';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SalePayment } from '../../types/sales';
import { efectivoDelTurno } from './cash-breakdown';
import { buildCashSessionLedger } from './cash-ledger';

const session = { sessionId: 's', terminalId: 'till-1' };
const at = (hour: number) => `2026-03-01T${String(hour).padStart(2, '0')}:00:00.000Z`;

const payment = (hour: number, amount: number, methodCode = 'cash', more: Partial<SalePayment> = {}): SalePayment => ({
  methodCode,
  amount,
  at: at(hour),
  sessionId: 's',
  ...more,
});

const cashOut = (reason: string, amount: number): CashMovement => ({
  tenantId: 'shop',
  movementId: reason,
  sessionId: 's',
  terminalId: 'till-1',
  type: 'out',
  amount,
  reason,
  methodCode: 'cash',
  createdAt: at(15),
  createdBy: 'ana',
});

const aReturn = (documentNumber: string, more: Partial<SaleReturnReadModel> = {}): SaleReturnReadModel => ({
  tenantId: 'shop',
  returnId: documentNumber,
  originalSaleId: 'sale',
  terminalId: 'till-1',
  locationId: 'tienda',
  cashierId: 'ana',
  createdAt: at(15),
  items: [],
  totals: { subtotal: 0, taxTotal: 0, total: 30 },
  refunds: [{ methodCode: 'cash', amount: 30 }],
  restockCost: 0,
  documentNumber,
  ...more,
});

it('gathers the payments of a sale in one row, by method', () => {
  const half = [
    { methodCode: 'cash', amount: 10 },
    { methodCode: 'card', amount: 5 },
  ];
  const sale = aSale('sale-00ab12', {
    payments: [payment(9, 20), payment(10, 15, 'mixed', { splits: half }), payment(8, 7, 'cash', { sessionId: 'old' })],
  });
  expect(buildCashSessionLedger(session, { sales: [sale] })).toEqual([
    {
      kind: 'sale',
      at: at(10),
      amount: 35,
      reference: 'Venta #0AB12',
      methods: [
        { code: 'cash', amount: 30 },
        { code: 'card', amount: 5 },
      ],
      by: 'cashier',
      link: { kind: 'venta', id: 'sale-00ab12' },
    },
  ]);
});

it('shows advances apart, each payment once', () => {
  const advance = { advanceId: 'a', documentNumber: 'AD-01-000001', by: 'ana', sessionId: 's' };
  const partlyOnCredit = [
    { methodCode: 'wallet_yape', amount: 60 },
    { methodCode: 'credit', amount: 40 },
  ];
  const layaway = aSale('layaway', {
    documentNumber: 'V-01-000001',
    payments: [payment(9, 100, 'mixed', { splits: partlyOnCredit }), payment(10, 50), payment(11, 30)],
    advances: [
      { ...advance, at: at(9), amount: 60 },
      { ...advance, at: '', amount: 50 },
      { ...advance, at: '', amount: 999 },
    ],
  });
  const older = aSale('older', {
    status: 'open',
    payments: [payment(12, 25)],
    advances: [{ ...advance, at: at(12), amount: 25, sessionId: undefined }],
  });
  const ledger = buildCashSessionLedger(session, { sales: [layaway, older] });
  expect(ledger.map(({ reference, amount, advance }) => [reference, amount, advance])).toEqual([
    ['Adelanto AD-01-000001', 50, true],
    ['Adelanto AD-01-000001', 60, true],
    ['Venta V-01-000001', 30, undefined],
    ['Adelanto AD-01-000001', 25, true],
  ]);
  expect(efectivoDelTurno(ledger, 0, (code) => code === 'cash')).toBe(105);
});

it('leaves out the cash movement of a return, which has its own row, and no other movement', () => {
  const ledger = buildCashSessionLedger(session, {
    movements: [
      cashOut('Devolución NC-01-000001 · venta V-01-000001', 30),
      cashOut('Devolución NC-01-000001', 4),
      cashOut('Devolución NC-01-0000012', 5),
      cashOut('Hielo', 6),
    ],
    returns: [
      aReturn('NC-01-000001'),
      aReturn('NC-01-000002', { terminalId: 'till-2' }),
      aReturn('NC-01-000003', { refunds: undefined, refund: { methodCode: 'card', amount: 8 } }),
      aReturn('NC-01-000004', { refunds: [] }),
    ],
  });
  expect(ledger.map(({ kind, reference, amount, otherTill }) => [kind, reference, amount, otherTill])).toEqual([
    ['return', 'Devolución NC-01-000001', -30, undefined],
    ['return', 'Devolución NC-01-000002', -30, true],
    ['return', 'Devolución NC-01-000003', -8, undefined],
    ['cash_out', 'Devolución NC-01-000001', 4, undefined],
    ['cash_out', 'Devolución NC-01-0000012', 5, undefined],
    ['cash_out', 'Hielo', 6, undefined],
  ]);
  expect(efectivoDelTurno(ledger, 100, (code) => code === 'cash')).toBe(55);
});
