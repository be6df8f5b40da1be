import type { ReadModelStore } from '../../types/read-model-store';
import type { SupplierReturnView } from '../../types/supplier-returns';
import { countAs } from '../stock/movement-corrections';

/**
 * Two people may note different answers to one claim at terminals that can't see each other: one that its goods came back
 * repaired, the other that they were refused. Only those came back of which the paper tells in the end.
 */
export async function settleAnswers(store: ReadModelStore, claim: SupplierReturnView) {
  const { tenantId, supplierReturnId, locationId, resolution } = claim;
  if (!resolution) return;
  const moved = await store.listStockMovementsBySource(tenantId, supplierReturnId);
  const entries = moved.filter(({ type, told }) => type === 'in' && told !== undefined);
  // Refused goods go among the damaged ones, the others to where they can be sold. The claim was sent from one of the
  // two.
  const cameFromDamaged = (await store.getLocationById(locationId))?.type === 'damaged';
  const goElsewhere = (resolution.kind === 'rejected') !== cameFromDamaged;
  const lieElsewhere = goElsewhere && entries.some((entry) => entry.locationId !== locationId);
  for (const entry of entries) {
    const counts = bringsGoodsBack(resolution) && (entry.locationId !== locationId) === lieElsewhere;
    await countAs(store, entry, counts ? (entry.told ?? 0) : 0);
  }
}

const bringsGoodsBack = ({ kind, goodsReturned }: NonNullable<SupplierReturnView['resolution']>) =>
  kind === 'repaired' || kind === 'replacement' || (kind === 'rejected' && goodsReturned === true);
