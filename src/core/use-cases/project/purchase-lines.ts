import { totalsOf } from '../../domain/sales/sale-model';
import type { DocumentTotals, PricedPurchaseLine, PurchaseReadModel } from '../../types/purchases';
import { type Expected, read } from './projection';

/*
 * Two terminals may work on one paper before they hear of each other: a step changes its own line alone, and the totals
 * are those of all lines.
 */

const PRICED: Expected<PricedPurchaseLine> = { lineSubtotal: 'number', lineTax: 'number', lineTotal: 'number' };

export function withAddedLine<Line extends PricedPurchaseLine, Paper extends { items: Line[]; totals: DocumentTotals }>(
  known: Paper,
  { item }: { item: Line },
): Paper {
  const items = [...known.items, read<Line>(item, PRICED)];
  return { ...known, items, totals: totalsOf(items) };
}

/** The step tells all lines of the receipt as its own terminal knew them. */
export function withChangedLine(
  known: PurchaseReadModel,
  { items: told, lineIndex }: Pick<PurchaseReadModel, 'items'> & { lineIndex: number },
): Pick<PurchaseReadModel, 'items' | 'totals'> {
  const changed = read<PurchaseReadModel['items'][number]>(told[lineIndex], PRICED);
  const { lineId } = changed;
  const items = known.items.map((line, index) =>
    (lineId === undefined ? index === lineIndex : line.lineId === lineId) ? changed : line,
  );
  return { items, totals: totalsOf(items) };
}
