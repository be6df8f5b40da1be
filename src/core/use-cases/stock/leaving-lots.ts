import { roundQuantity } from '../../domain/rounding';
import { inRotation } from '../../domain/stock/stock-layers';
import type { CoreContext } from '../../types/context';
import type { StockMovementReadModel, StockPosition } from '../../types/stock';

export type LeavingLot = Pick<StockMovementReadModel, 'quantity' | 'lotCode' | 'expiresAt'>;

/**
 * People who take goods out don't name a lot. The goods that expire first leave, even in a shop that sells the oldest
 * first: somebody who throws yogurts away means the expired ones, although fresher ones may have been there for longer.
 * Each lot leaves with a movement of its own, so that the document can name it.
 */
export async function leavingLots(
  core: CoreContext,
  { tenantId, productId, locationId }: Pick<StockPosition, 'tenantId' | 'productId' | 'locationId'>,
  quantity: number,
): Promise<LeavingLot[]> {
  const position = [tenantId, productId, locationId, 'owned', '', true] as const;
  const open = await core.readModelStore.listInventoryLayersByProductLocation(...position);
  const lots: LeavingLot[] = [];
  let missing = quantity;
  for (const { remainingQuantity, lotCode, expiresAt } of inRotation(open, 'FEFO')) {
    const taken = Math.min(missing, remainingQuantity);
    if (taken <= 0) break;
    missing = roundQuantity(missing - taken);
    const last = lots.at(-1);
    if (last && last.lotCode === lotCode && last.expiresAt === expiresAt) {
      last.quantity = roundQuantity(last.quantity + taken);
    } else {
      lots.push({ quantity: taken, lotCode, expiresAt });
    }
  }
  // The stock itself refuses what isn't there.
  return missing === 0 ? lots : [{ quantity }];
}
