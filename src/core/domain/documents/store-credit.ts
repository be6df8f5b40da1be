import type { StoreCreditBalanceRow, StoreCreditMovement } from '../../types/customers';
import type { PaymentMethod } from '../../types/tenant-config';
import { roundMoney } from '../rounding';

/** A sale paid with money that the shop owes carries this method, which no shop configures. */
export const STORE_CREDIT_METHOD = 'store_credit';
export const STORE_CREDIT_METHOD_DEF: PaymentMethod = {
  code: STORE_CREDIT_METHOD,
  label: 'Saldo a favor',
  kind: 'other',
  reconciliationMode: 'auto',
  active: true,
  requiresReference: false,
  allowSplit: true,
  icon: 'wallet',
  color: '#6b7785',
};

const signedAmount = ({ type, amount }: StoreCreditMovement) => (type === 'issued' ? amount : -amount);

export const computeStoreCreditBalance = (movements: readonly StoreCreditMovement[]) =>
  roundMoney(movements.reduce((balance, movement) => balance + signedAmount(movement), 0));

/** The owners who still have credit, the one with the most first. */
export function computeStoreCreditBalances(movements: readonly StoreCreditMovement[]): StoreCreditBalanceRow[] {
  const rows = new Map<string, StoreCreditBalanceRow>();
  for (const movement of movements) {
    const { customerId: ownerId, voucherCode, createdAt } = movement;
    const row = rows.get(ownerId) ?? {
      ownerId,
      ...(voucherCode && { voucherCode }),
      balance: 0,
      lastMovementAt: createdAt,
    };
    rows.set(ownerId, row);
    row.balance = roundMoney(row.balance + signedAmount(movement));
    if (createdAt > row.lastMovementAt) row.lastMovementAt = createdAt;
  }
  return [...rows.values()].filter(({ balance }) => balance > 0.005).sort((one, other) => other.balance - one.balance);
}
