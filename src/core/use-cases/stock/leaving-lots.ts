import { roundQuantity } from '../../domain/rounding';
import { inRotation } from '../../domain/stock/stock-layers';
import type { CoreContext } from '../../types/context';
import type { StockMovementReadModel, StockPosition } from '../../types/stock';

export type LeavingLot = Pick<StockMovementReadModel, 'quantity' | 'lotCode' | 'expiresAt'>;

/**
 * People who take goods out name no lot. What expires first leaves, also in a shop that sells what came first: who throws
 * yogurts away means those that have expired, though fresher ones stand there for longer. Each lot leaves by itself, so
 * that the document can name it.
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
