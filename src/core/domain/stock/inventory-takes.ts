import type { AdjustmentReadModel, CountLine } from '../../types/adjustments';
import type { StockMovementReadModel } from '../../types/stock';
import { roundQuantity } from '../rounding';
import { countedBaseQty } from './adjustments';
import { cantidadConSigno } from './kardex';

/** A counted line and the sheet on which it stands. */
export interface SheetLine {
  sheet: AdjustmentReadModel;
  line: CountLine;
}

const placeKey = (productId: string, locationId: string) => `${productId}|${locationId}`;

/** What the sheets hold of each product at each location. */
export function countedByPlace(sheets: readonly AdjustmentReadModel[]) {
  const lines = new Map<string, SheetLine[]>();
  for (const sheet of sheets) {
    for (const { productId, countLines = [] } of sheet.items) {
      const key = placeKey(productId, sheet.locationId);
      const counted = lines.get(key) ?? [];
      lines.set(key, counted);
      counted.push(...countLines.map((line) => ({ sheet, line })));
    }
  }
  return (productId: string, locationId: string) => lines.get(placeKey(productId, locationId)) ?? [];
}

/** Lines that an inventory take has still to post. */
export const isPending = (line: CountLine) => !line.appliedAt;

/**
 * How much more was counted than the stock held when it was counted: what moved since, the sales of the day among it,
 * is no difference. While one shelf after another is counted the shop goes on selling, and nobody knows whether from a
 * shelf already counted. So a count that fits the stock of any of its lines' moments is right, and one that fits none is
 * off by what the nearest leaves open.
 */
export function countDifference(
  lines: readonly CountLine[],
  balance: number,
  movements: readonly StockMovementReadModel[],
) {
  const counted = countedBaseQty(lines);
  const held = lines.map(({ countedAt }) =>
    movements
      .filter(({ createdAt }) => createdAt > countedAt)
      .reduce((sum, movement) => sum - cantidadConSigno(movement), balance),
  );
  return roundQuantity(counted - Math.min(Math.max(counted, Math.min(...held)), Math.max(...held)));
}

/** The shelf may hold another batch than the store room: one group for each lot and expiry. */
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
