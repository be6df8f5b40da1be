import { roundQuantity } from '../../domain/rounding';
import { inRotation } from '../../domain/stock/stock-layers';
import type { CoreContext } from '../../types/context';
import type { InventoryLayerReadModel, StockMovementReadModel, StockPosition } from '../../types/stock';

export type LeavingLot = Pick<StockMovementReadModel, 'quantity' | 'lotCode' | 'expiresAt'>;

/**
 * The layers of a product in the order in which they give goods of which nobody named the lot. Expired goods leave first:
 * somebody who throws yogurts away means those, although fresh ones may have been there for longer. The others leave as
 * the shop rotates its stock.
 */
export async function inLeavingOrder(
  { tenantConfigStore, clock }: CoreContext,
  tenantId: string,
  layers: readonly InventoryLayerReadModel[],
) {
  const config = await tenantConfigStore.getByTenantId(tenantId);
  const now = clock.nowISO();
  const isExpired = ({ expiresAt }: InventoryLayerReadModel) => expiresAt !== undefined && expiresAt <= now;
  const inOrder = inRotation(layers, config?.stockRotationPolicy);
  return [...inOrder.filter(isExpired), ...inOrder.filter((layer) => !isExpired(layer))];
}

/** What each layer gives of a quantity, the first ones first. Undefined if together they hold less. */
export function sharesOf(layers: readonly InventoryLayerReadModel[], quantity: number) {
  const shares: (LeavingLot & Pick<InventoryLayerReadModel, 'layerId'>)[] = [];
  let missing = quantity;
  for (const { layerId, remainingQuantity, lotCode, expiresAt } of layers) {
    const taken = Math.min(missing, remainingQuantity);
    if (taken > 0) shares.push({ layerId, quantity: taken, lotCode, expiresAt });
    missing = roundQuantity(missing - taken);
  }
  return missing === 0 ? shares : undefined;
}

/** What each lot gives of a quantity, the first layers first. If together they hold less, no lot is named. */
export function lotsOf(layers: readonly InventoryLayerReadModel[], quantity: number): LeavingLot[] {
  const shares = sharesOf(layers, quantity);
  // The stock itself refuses what isn't there.
  if (!shares) return [{ quantity }];
  const lots: LeavingLot[] = [];
  for (const { quantity: taken, lotCode, expiresAt } of shares) {
    const last = lots.at(-1);
    if (last && last.lotCode === lotCode && last.expiresAt === expiresAt) {
      last.quantity = roundQuantity(last.quantity + taken);
    } else {
      lots.push({ quantity: taken, lotCode, expiresAt });
    }
  }
  return lots;
}

/** People who take goods out don't name a lot. Each lot leaves with a movement of its own, so that the document can name it. */
export async function leavingLots(
  core: CoreContext,
  { tenantId, productId, locationId }: Pick<StockPosition, 'tenantId' | 'productId' | 'locationId'>,
  quantity: number,
): Promise<LeavingLot[]> {
  const position = [tenantId, productId, locationId, 'owned', '', true] as const;
  const open = await core.readModelStore.listInventoryLayersByProductLocation(...position);
  return lotsOf(await inLeavingOrder(core, tenantId, open), quantity);
}
