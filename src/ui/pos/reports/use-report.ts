import { computed, shallowRef, watch } from 'vue';
import type { Area } from '../../../core/types/areas';
import { useReload } from '../../composables/useReload';

/**
 * A report answers a question: which period, which place. Figures and question stay together, so that what is on screen
 * never reads as the answer to another one: while a new answer is on its way, and when it can't be had, the last one
 * stays and is `outdated`.
 */
export function useReport<Question, Report>(
  question: () => Question | undefined,
  ask: (question: Question) => Promise<Report>,
  areas: readonly Area[],
  options: { everyShow?: boolean } = {},
) {
  const answer = shallowRef<{ question: Question; report: Report }>();
  const { loading, error, reload } = useReload(
    async () => {
      const asked = question();
      if (asked !== undefined) answer.value = { question: asked, report: await ask(asked) };
    },
    { areas, ...options },
  );
  watch(question, reload);

  return {
    /** What the report on screen answers. */
    answered: computed(() => answer.value?.question),
    report: computed(() => answer.value?.report),
    outdated: computed(() => answer.value !== undefined && answer.value.question !== question()),
    loading,
    error,
  };
}
