import { expect, it } from 'vitest';
import type { StoreCreditMovement } from '../../types/customers';
import { computeStoreCreditBalance, computeStoreCreditBalances } from './store-credit';

const moved = (
  customerId: string,
  type: 'issued' | 'consumed',
  amount: number,
  createdAt: string,
  voucherCode?: string,
) => ({ customerId, type, amount, createdAt, voucherCode }) as StoreCreditMovement;

it('is what was issued less what was spent, owner by owner', () => {
  const movements = [
    moved('V-ABCD1234', 'issued', 30, '1', 'V-ABCD1234'),
    moved('rosa', 'issued', 10, '2'),
    moved('luis', 'issued', 5, '3'),
    moved('V-ABCD1234', 'consumed', 20, '4', 'V-ABCD1234'),
    moved('luis', 'consumed', 4.996, '5'),
  ];
  expect(computeStoreCreditBalance(movements)).toBe(20);
  expect(computeStoreCreditBalances(movements)).toEqual([
    { ownerId: 'V-ABCD1234', voucherCode: 'V-ABCD1234', balance: 10, lastMovementAt: '4' },
    { ownerId: 'rosa', balance: 10, lastMovementAt: '2' },
  ]);
});
