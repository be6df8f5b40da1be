import type { PricedPurchaseLine } from '../../types/purchases';
import { type Expected, read } from './projection';

const PRICED: Expected<PricedPurchaseLine> = { lineSubtotal: 'number', lineTax: 'number', lineTotal: 'number' };

/** A purchased line from another terminal. Its amounts have to be numbers, because they go into the totals. */
export const pricedLine = <Line extends PricedPurchaseLine>(line: Line) => read<Line>(line, PRICED);
