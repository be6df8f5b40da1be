import { DAY_MS } from '../../domain/calendar';
import { oldestFirst } from '../../domain/text';

interface Span {
  from: string;
  to: string;
}

const WEEK_MS = 7 * DAY_MS;
const NEVER = '9999';

/**
 * The time that some periods cover, week by week and each instant once. A week of a busy shop's sales is little to hold;
 * years of them would take more memory than a till has.
 */
export function* weeksOf(periods: readonly Partial<Span>[], now: string): Generator<Span> {
  let covered = '';
  for (const { from = '', to = NEVER } of [...periods].sort(oldestFirst('from'))) {
    let start = from > covered ? from : covered;
    while (start < to) {
      // Nobody knows when an open period begins, and nothing has happened yet after now.
      let end = start && start < now ? new Date(Date.parse(start) + WEEK_MS).toISOString() : to;
      if (end > to) end = to;
      yield { from: start, to: end };
      start = end;
    }
    if (to > covered) covered = to;
  }
}
