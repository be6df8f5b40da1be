import { expect, it } from 'vitest';
import type { CustomerStatement, StoreCreditMovement } from '../../types/customers';
import type { SupplierStatement } from '../../types/payables';
import { libroDelCliente, libroDelProveedor } from './account-ledger';

it('store credit is listed between a sale and a collection of the same instant, and changes no balance', () => {
  const at = '2026-03-01T15:00:00.000Z';
  const statement = {
    charges: [{ saleId: 's', date: at, amount: 50 }],
    payments: [
      { paymentId: 'p', createdAt: at, amount: 20 },
      { paymentId: 'earlier', createdAt: '2026-02-01T15:00:00.000Z', amount: 5 },
    ],
  } as CustomerStatement;
  const rows = libroDelCliente(statement, [{ createdAt: at } as StoreCreditMovement]);
  expect(rows.map(({ ref, saldo, informativa }) => [ref.tipo, saldo, informativa])).toEqual([
    ['cobro', -5, false],
    ['venta', 45, false],
    ['saldo-favor', 45, true],
    ['cobro', 25, false],
  ]);
});

it('a payment after seven in the evening comes before the next day’s invoice', () => {
  const statement = {
    charges: [
      { invoiceId: 'i', date: '2026-03-02', amount: 100 },
      { invoiceId: 'next', date: '2026-03-03', amount: 30 },
    ],
    creditNotes: [],
    payments: [{ paymentId: 'p', createdAt: '2026-03-03T00:30:00.000Z', amount: 100 }],
    settledAdvances: [],
  } as unknown as SupplierStatement;
  expect(libroDelProveedor(statement).map(({ saldo }) => saldo)).toEqual([100, 0, 30]);
});

it('a detracción deposit lowers a supplier’s debt only beyond the invoices’ detracciones', () => {
  const payment = (paymentId: string, kind: string, amount: number, day: string) => ({
    paymentId,
    kind,
    amount,
    createdAt: `2026-03-${day}T09:00:00.000Z`,
  });
  const statement = {
    charges: [{ invoiceId: 'i', date: '2026-03-02', amount: 1038.4, detraction: 141.6 }],
    creditNotes: [{ at: '2026-03-02T08:00:00.000Z' }],
    payments: [
      payment('b', 'detraction', 50, '04'),
      payment('a', 'detraction', 100, '03'),
      payment('c', 'supplier', 1000, '02'),
    ],
    settledAdvances: [],
  } as unknown as SupplierStatement;
  expect(libroDelProveedor(statement).map(({ ref, saldo, informativa }) => [ref.tipo, saldo, informativa])).toEqual([
    ['factura', 1038.4, false],
    ['nota', 1038.4, true],
    ['pago', 38.4, false],
    ['pago', 38.4, true],
    ['pago', 30, false],
  ]);
});
