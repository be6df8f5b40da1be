import { computed } from 'vue';
import { usePos } from '../../stores/pos-store';

/** With what a debt is paid, in the shop's order: never with credit. */
export function useDebtMethods() {
  const pos = usePos();
  return computed(() => pos.moneyMethods.map(({ code, label }) => ({ value: code, label })));
}
