import { beforeAll, expect, it } from 'vitest';
import type { OpenPurchaseOrder } from '../../../core/types/payables';
import { openTestWindow } from '../../stores/testing';
import { listPayees } from './payees';

beforeAll(() => openTestWindow({}));

const order = (purchaseOrderId: string, total: number, createdAt: string, more = {}): OpenPurchaseOrder => ({
  purchaseOrderId,
  supplierId: 'andina',
  internalNumber: '',
  createdAt,
  total,
  paid: 0,
  remaining: total,
  ...more,
});

it('offers a supplier’s open orders, told apart by their day, and then what is owed in invoices', () => {
  const payees = listPayees(
    {
      suppliers: [
        { supplierId: 'andina', name: 'Andina' },
        { supplierId: 'sur', name: 'Sur' },
      ],
      balances: [{ supplierId: 'andina', balance: 59.999 }],
      orders: [
        order('a', 100, '2026-03-05T15:00:00.000Z', { documentNumber: 'F-1', paid: 30, remaining: 70 }),
        order('b', 50, '2026-03-06T15:00:00.000Z', { documentNumber: 'F-1' }),
        order('c', 20, '2026-03-07T02:00:00.000Z'),
      ],
    },
    (amount) => `S/ ${amount.toFixed(2)}`,
  );
  expect(payees.map(({ value, label, hint }) => [value, label, hint])).toEqual([
    ['po:a', 'Andina · F-1 · 05/03 · S/ 70.00', 'Acordado en F-1 · 05/03: S/ 100.00 · ya pagado S/ 30.00.'],
    ['po:b', 'Andina · F-1 · 06/03 · S/ 50.00', 'Acordado en F-1 · 06/03: S/ 50.00.'],
    ['po:c', 'Andina · orden del 06/03 · S/ 20.00', 'Acordado en orden del 06/03: S/ 20.00.'],
    ['inv:andina', 'Andina · facturas · S/ 60.00', 'Pendiente de sus facturas: S/ 60.00.'],
  ]);
});
