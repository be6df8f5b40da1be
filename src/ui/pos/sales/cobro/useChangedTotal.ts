import { computed, proxyRefs, shallowRef } from 'vue';
import type { CobroProps } from './cobro-props';

/**
 * The total may change while a customer pays: a promotion ends, a new price comes in, another till adds to the sale.
 * Until the cashier has taken note of it, what they do is still meant for the total from before.
 */
export function useChangedTotal(props: Pick<CobroProps, 'balance'>) {
  /** What there was to pay when the cashier last took note of it, and what they had told the customer before that. */
  const noted = shallowRef({ balance: props.balance, before: props.balance });
  /** What there was to pay when the amounts were typed. */
  const typedFor = shallowRef(props.balance);
  const isNew = computed(() => noted.value.balance !== props.balance);

  function takeNote() {
    if (isNew.value) noted.value = { balance: props.balance, before: noted.value.balance };
  }

  return proxyRefs({
    isNew,
    /** What the customer was to pay before; the same as now where nothing changed. */
    before: computed(() => (isNew.value ? noted.value.balance : noted.value.before)),
    typedFor,
    takeNote,
    /** An amount is typed in sight of what there is to pay now. */
    typeAnew() {
      takeNote();
      typedFor.value = props.balance;
    },
    startOver() {
      noted.value = { balance: props.balance, before: props.balance };
      typedFor.value = props.balance;
    },
  });
}
