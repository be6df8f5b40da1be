import type { AdjustmentReadModel, CountLine } from '../../types/adjustments';
import type { InventoryTakeType } from '../../types/inventory-takes';
import { positionKey } from '../quantity-map';
import { isTracked, type TrackedProduct } from './stock-out-plan';

/** A counted line and the sheet on which it stands. */
export interface SheetLine {
  sheet: AdjustmentReadModel;
  line: CountLine;
}

/** What the sheets hold of each product at each location. */
export function countedByPlace(sheets: readonly AdjustmentReadModel[]) {
  const lines = new Map<string, SheetLine[]>();
  for (const sheet of sheets) {
    for (const { productId, countLines = [] } of sheet.items) {
      const key = positionKey(productId, sheet.locationId);
      const counted = lines.get(key) ?? [];
      lines.set(key, counted);
      counted.push(...countLines.map((line) => ({ sheet, line })));
    }
  }
  return (productId: string, locationId: string) => lines.get(positionKey(productId, locationId)) ?? [];
}

/**
 * Whether a take can't post the product because only takes of opening stock can. A physical count doesn't say which
 * lots, expiry dates or serials the stock should lose or gain.
 */
export const needsInitialLoad = (type: InventoryTakeType | undefined, product: TrackedProduct) =>
  type === 'conteo_fisico' && isTracked(product);

/** Lines that an inventory take has still to post. */
export const isPending = (line: CountLine) => !line.appliedAt;

/** The lines in groups, one for each lot and expiry date: the shelf may hold another batch than the store room. */
export function byBatch(lines: readonly CountLine[]): [CountLine, ...CountLine[]][] {
  const batches = new Map<string, [CountLine, ...CountLine[]]>();
  for (const line of lines) {
    const key = `${line.lotCode ?? ''}|${line.expiresAt ?? ''}`;
    const batch = batches.get(key);
    if (batch) batch.push(line);
    else batches.set(key, [line]);
  }
  return [...batches.values()];
}
