import { roundQuantity } from '../../../core/domain/rounding';
import { isUnderWay } from '../../../core/domain/stock/transfers';
import type { ReceiptTransfer, SaleReceiptLine } from '../../../core/types/receipts';

/**
 * What still travels from another site to the one that hands a line's goods over. Transfers count in base units, the
 * answer in the line's own. Two lines of one product both see all of it.
 */
export function inTransit(
  { productId, conversionFactor }: Pick<SaleReceiptLine, 'productId' | 'conversionFactor'>,
  transfers: readonly ReceiptTransfer[] = [],
) {
  const missing = transfers
    .filter(isUnderWay)
    .flatMap(({ lines }) => lines)
    .filter((line) => line.productId === productId)
    .map(({ quantity, receivedQuantity, mermaQuantity = 0 }) =>
      Math.max(0, quantity - receivedQuantity - mermaQuantity),
    );
  return roundQuantity(missing.reduce((sum, quantity) => sum + quantity, 0) / (conversionFactor || 1));
}
