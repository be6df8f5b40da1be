import { computed, nextTick, proxyRefs, ref, watch } from 'vue';
import type { CobroProps } from './cobro-props';
import type { ClosingChoices } from './useClosingChoices';
import type { Tenders } from './useTenders';
import type { YapeConfirmation } from './useYapeConfirmation';

/** What a charge made of the sale. */
export type Charged = { sale: 'paid'; change: number } | { sale: 'parked' };

/** Hands the payment over to the dialog's parent, one at a time, and learns from the balance whether money was taken. */
export function useCharge(props: CobroProps, tenders: Tenders, closing: ClosingChoices, yape: YapeConfirmation) {
  const submitting = ref(false);
  const waiting = computed(() => submitting.value || props.busy === true);
  /** Why the last attempt charged nothing. It goes with its cause. */
  const problem = ref('');
  const findProblem = () => tenders.problem() ?? (yape.isPending ? 'Confirma el yapeo recibido antes de cobrar.' : '');
  watch(findProblem, (now) => {
    if (now !== problem.value) problem.value = '';
  });

  const canCharge = computed(
    () => tenders.paid > 0 && (tenders.onAccount || !tenders.missing) && !yape.isPending && !waiting.value,
  );

  async function charge(): Promise<Charged | undefined> {
    if (waiting.value) return undefined;
    problem.value = findProblem();
    const payment = tenders.payment(yape.stamp);
    if (problem.value || !payment) return undefined;

    const { onAccount, tally } = tenders;
    const before = props.balance;
    submitting.value = true;
    try {
      const charged = await yape.whilePaying(async () => {
        await closing.learned;
        await props.onPay({ ...payment, ...closing.options(onAccount) });
        await nextTick();
        return props.balance < before;
      });
      if (!charged) return undefined;
    } finally {
      submitting.value = false;
    }
    // The amounts already stand for what is left to pay: the change is that of this charge.
    if (props.balance <= 0) return { sale: 'paid', change: tally.state === 'change' ? tally.difference : 0 };
    return onAccount ? { sale: 'parked' } : undefined;
  }

  return proxyRefs({ waiting, problem, canCharge, charge });
}
