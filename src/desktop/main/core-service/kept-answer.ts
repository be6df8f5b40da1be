import type { Area } from '../../../core/types/areas';
import type { PackedAnswer } from '../../shell/packed-answer';
import type { CoreService } from './core-service';
import type { HeavyOperation } from './forms';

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

/** With the hour perhaps the shop's day turns, whatever its time zone. */
export const thisHour = (service: CoreService) =>
  service.requireContext().clock.nowISO().slice(0, 'YYYY-MM-DDTHH'.length);

/**
 * A heavy read over the current company that rests on these areas alone: its whole answer stays until one of them
 * changes or the hour turns. Questions with arguments are asked anew.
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
 * The latest event on purchases, for answers of the reader that rest on them. Read between two commands: what one has
 * written and not yet committed, the reader doesn't see.
 */
export const latestPurchase = (service: CoreService) =>
  service
    .requireContext()
    .transactionManager.runInTransaction(async () => service.sqlite?.eventStore.latestPurchaseChange(service.tenantId));
