import { DAY_MS } from '../../../core/domain/calendar';
import type { CustomerCharge, CustomerPayment, StoreCreditMovement } from '../../../core/types/customers';
import type { PaymentLook } from '../../composables/payment-looks';
import { dueBadge } from './due-badge';

/** Nothing for a shop that sells on credit without terms. */
export const dueBadgeOf = ({ date, dueDate }: Pick<CustomerCharge, 'date' | 'dueDate'>, now: number) =>
  dueDate && dueDate !== date ? dueBadge(Math.floor((Date.parse(dueDate) - now) / DAY_MS)) : undefined;

/** Goods returned against another sale's debt stand among the collections, but nobody paid anything: the note says it. */
export function paymentText({ note }: Pick<CustomerPayment, 'note'>, { kind, label }: PaymentLook) {
  if (kind === 'credit' && note) return note;
  return ['Cobro', label, note].filter(Boolean).join(' · ');
}

export const storeCreditText = ({ type, amount, note }: StoreCreditMovement, money: (amount: number) => string) =>
  [type === 'issued' ? 'Saldo a favor emitido' : 'Saldo a favor usado', money(amount), note]
    .filter(Boolean)
    .join(' · ');
