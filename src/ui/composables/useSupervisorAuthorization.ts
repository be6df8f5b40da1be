import { proxyRefs, ref } from 'vue';
import type { ErrorCode } from '../../core/domain/domain-error';
import type { CoreError } from '../stores/core-store';
import { formatError } from '../stores/format-error';

const WANTS_SUPERVISOR = [
  'price_authorization_required',
  'authorization_required',
  'outflow_authorization_required',
] satisfies ErrorCode[];

/** What a supervisor could allow, or nothing. */
const wanted = (failure: unknown) =>
  failure instanceof Error ? WANTS_SUPERVISOR.find((code) => code === (failure as CoreError).code) : undefined;

/** A supervisor approves with their PIN what the core refused the cashier, and the same step runs again. */
export function useSupervisorAuthorization() {
  /** Goes with every command until the sale ends. */
  const authorizedBy = ref<string>();
  const showModal = ref(false);
  const reason = ref('');
  /** What was refused may go ahead and wait for a supervisor's review. */
  const canWait = ref(false);
  let answer: ((approved: boolean) => void) | undefined;

  function settle(approved: boolean) {
    showModal.value = false;
    answer?.(approved);
    answer = undefined;
  }

  function askSupervisor(refusal: unknown) {
    reason.value = formatError(refusal);
    canWait.value = wanted(refusal) === 'authorization_required';
    showModal.value = true;
    return new Promise<boolean>((resolve) => {
      answer = resolve;
    });
  }

  return proxyRefs({
    authorizedBy,
    showModal,
    reason,
    canWait,
    /**
     * Ends when the step has succeeded, failed for another reason, or no supervisor approved: then with nothing.
     * `onApproved` may note what they had before them.
     */
    async guard<Result>(step: () => Promise<Result>, onApproved?: () => void): Promise<Result | undefined> {
      for (;;) {
        try {
          return await step();
        } catch (failure) {
          if (!wanted(failure)) throw failure;
          if (!(await askSupervisor(failure))) return undefined;
          onApproved?.();
        }
      }
    },
    authorize(userId: string) {
      authorizedBy.value = userId;
      settle(true);
    },
    cancel: () => settle(false),
    reset() {
      authorizedBy.value = undefined;
      reason.value = '';
      settle(false);
    },
  });
}

export type SupervisorAuthorization = ReturnType<typeof useSupervisorAuthorization>;
