import { addDays } from '../../../core/domain/calendar';
import type { DaysAsked, SaleListRow } from '../../../core/types/sale-lists';

const WEEK = 7;
/** The window takes in so many sales between two keys typed at its till; far fewer aren't worth a question. */
const MANY = 2400;
const FEW = 600;

/** The sales of some days, the newest first, in pieces: years of them arrive without anybody waiting at the till. */
export async function* salesBackFrom(
  { from, to }: DaysAsked,
  read: (days: DaysAsked) => Promise<readonly SaleListRow[]>,
) {
  let length = WEEK;
  for (let last = to; last >= from; ) {
    const start = addDays(last, 1 - length);
    const first = start > from ? start : from;
    const sales = await read({ from: first, to: last });
    yield sales;
    if (sales.length < FEW) length *= 4;
    else if (sales.length > MANY) length = Math.ceil(length / 2);
    last = addDays(first, -1);
  }
}
