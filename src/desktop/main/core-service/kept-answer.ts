import type { Area } from '../../../core/types/areas';
import type { PackedAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';
import type { HeavyOperation } from './forms';

/**
 * Keeps the latest answer and gives it again as long as `restsOn` stays the same. After a failure the question is asked
 * again.
 */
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
 * The current hour. Some answers depend on the shop's date. That only changes when an hour begins, so they are kept
 * until then.
 */
export const thisHour = (service: CoreService) =>
  service.requireContext().clock.nowISO().slice(0, 'YYYY-MM-DDTHH'.length);

/**
 * A heavy read over the current company whose answer depends only on these areas. The packed answer is kept until one
 * of them changes or a new hour begins. A question with arguments is always asked again.
 */
export function keptWhileUnchanged<Args extends unknown[], Answer>(
  service: CoreService,
  areas: readonly Area[],
  read: HeavyOperation<Args, Answer>,
): HeavyOperation<Args, Answer> {
  const kept = keptAnswer<PackedAnswer | Answer>();
  const restsOn = () => [
    service.tenantId,
    thisHour(service),
    areas.map((area) => service.sqlite?.areas.versions[area]),
  ];
  return Object.assign((...args: Args) => read(...args), {
    packed: async (...args: Args) =>
      args.some((arg) => arg !== undefined) ? read.packed(...args) : kept(restsOn(), () => read.packed(...args)),
  });
}

/**
 * The latest event about purchases, for kept answers that depend on them. It is read between two commands: the reader
 * doesn't see what a command has written but not yet committed.
 */
export const latestPurchase = (service: CoreService) =>
  service
    .requireContext()
    .transactionManager.runInTransaction(async () => service.sqlite?.eventStore.latestPurchaseChange(service.tenantId));
