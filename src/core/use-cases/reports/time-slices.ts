import { DAY_MS } from '../../domain/calendar';
import { oldestFirst } from '../../domain/text';

interface Span {
  from: string;
  to: string;
}

const WEEK_MS = 7 * DAY_MS;
const NEVER = '9999';

/**
 * Splits the time that some periods cover into weeks, each moment only once. The sales of one week fit easily into a
 * till's memory, even in a busy shop. Those of years wouldn't.
 */
export function* weeksOf(periods: readonly Partial<Span>[], now: string): Generator<Span> {
  let covered = '';
  for (const { from = '', to = NEVER } of [...periods].sort(oldestFirst('from'))) {
    let start = from > covered ? from : covered;
    while (start < to) {
      // A period without a beginning can't be split into weeks. The time after now needn't be, since nothing has
      // happened yet.
      let end = start && start < now ? new Date(Date.parse(start) + WEEK_MS).toISOString() : to;
      if (end > to) end = to;
      yield { from: start, to: end };
      start = end;
    }
    if (to > covered) covered = to;
  }
}
