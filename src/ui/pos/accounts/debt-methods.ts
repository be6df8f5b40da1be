import { computed } from 'vue';
import { MIXED_METHOD } from '../../../core/domain/sales/payment-methods';
import { usePos } from '../../stores/pos-store';

/** With what a debt is paid, in the shop's order: never with credit. */
export function useDebtMethods() {
  const pos = usePos();
  return computed(() =>
    pos.activePaymentMethods
      .filter(({ kind, code }) => kind !== 'credit' && code !== MIXED_METHOD)
      .map(({ code, label }) => ({ value: code, label })),
  );
}
