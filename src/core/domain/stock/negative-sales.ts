import type { SaleLine } from '../../types/sales';
import { roundQuantity } from '../rounding';

type SoldLine = Pick<SaleLine, 'provisionalQuantity' | 'provisionalReconciledQuantity'>;

/** Base units of a line that were sold without stock and that no later entry has covered yet. */
export const uncoveredQuantity = (line: SoldLine) =>
  roundQuantity((line.provisionalQuantity ?? 0) - (line.provisionalReconciledQuantity ?? 0));

/** Covering never goes beyond what was sold without stock, though two terminals cover the same line while offline. */
export const coverLine = <Line extends SoldLine>(line: Line, quantity: number): Line => ({
  ...line,
  provisionalReconciledQuantity: Math.min(
    line.provisionalQuantity ?? 0,
    roundQuantity((line.provisionalReconciledQuantity ?? 0) + quantity),
  ),
});
