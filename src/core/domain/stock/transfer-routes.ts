import type { TransferSuggestion } from '../../types/reorder';
import type { TransferLineInput } from '../../types/transfers';

export interface RoutedTransfer {
  sourceLocationId: string;
  destinationLocationId: string;
  lines: TransferLineInput[];
}

/** One transfer for each pair of locations, in the order in which the pairs first come up. */
export function transfersByRoute(parts: readonly TransferSuggestion[]): RoutedTransfer[] {
  const transfers = new Map<string, RoutedTransfer>();
  for (const { productId, quantity, fromLocationId: sourceLocationId, toLocationId: destinationLocationId } of parts) {
    const route = `${sourceLocationId}|${destinationLocationId}`;
    const transfer = transfers.get(route) ?? { sourceLocationId, destinationLocationId, lines: [] };
    transfers.set(route, transfer);
    transfer.lines.push({ productId, quantity });
  }
  return [...transfers.values()];
}
