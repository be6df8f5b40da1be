import type { CoreService } from './core-service';

/** Keeps the latest answer as long as what it rests on stays the same; a failure is asked again. */
export function keptAnswer<Answer>() {
  let kept: { basis: string; answer: Promise<Answer> } | undefined;
  return (restsOn: unknown, ask: () => Promise<Answer>): Promise<Answer> => {
    const basis = JSON.stringify(restsOn);
    if (kept?.basis === basis) return kept.answer;
    const asked = { basis, answer: ask() };
    asked.answer.catch(() => {
      if (kept === asked) kept = undefined;
    });
    kept = asked;
    return asked.answer;
  };
}

/**
 * The latest event on purchases, for answers of the reader that rest on them. Read between two commands: what one has
 * written and not yet committed, the reader doesn't see.
 */
export const latestPurchase = (service: CoreService) =>
  service
    .requireContext()
    .transactionManager.runInTransaction(async () => service.sqlite?.eventStore.latestPurchaseChange(service.tenantId));
