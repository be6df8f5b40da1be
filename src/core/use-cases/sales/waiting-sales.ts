import type { Actor } from '../../types/actor';
import type { CoreContext } from '../../types/context';
import type { StockMovementResult } from '../../types/stock';
import { reconcileNegativeSalesForInbound } from '../stock/negative-sales';

/** Covers what a location sold without stock with the goods that a document brought there. Comes after its events. */
export async function coverWaitingSales(
  core: CoreContext,
  { actor, terminalId }: { actor: Actor; terminalId: string },
  locationId: string,
  moved: readonly StockMovementResult[],
) {
  const entries = moved.filter(({ movement }) => movement.type === 'in' && movement.locationId === locationId);
  for (const productId of new Set(entries.map(({ movement }) => movement.productId))) {
    await reconcileNegativeSalesForInbound(core, { actor, terminalId, productId, locationId });
  }
}
