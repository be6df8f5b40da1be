import { shallowRef } from 'vue';
import { roundQuantity } from '../../core/domain/rounding';
import type { StockLevels } from '../../core/types/stock';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';
import { useReload } from './useReload';

const levels = shallowRef<StockLevels>({});
const ready = shallowRef(false);

/** Whose stock it is and up to which change; the core tells only what came after it. */
let known: { tenantId: string; revision: number } | undefined;

const refresh = sharedReading(async () => {
  const pos = usePos();
  const { tenantId } = pos;
  const answer = await pos.listStockLevels(known?.tenantId === tenantId ? known.revision : undefined);
  levels.value = answer.complete ? answer.levels : { ...levels.value, ...answer.levels };
  known = { tenantId, revision: answer.revision };
  ready.value = true;
});

const NOTHING: Readonly<Record<string, number>> = {};

const stockByLocation = (productId: string) => levels.value[productId] ?? NOTHING;

/** In one location, or in all of them together. */
function stockOf(productId: string, locationId?: string) {
  const ofProduct = stockByLocation(productId);
  if (locationId !== undefined) return ofProduct[locationId] ?? 0;
  return roundQuantity(Object.values(ofProduct).reduce((sum, quantity) => sum + quantity, 0));
}

/** The window's one copy of the stock: owned and consigned goods together, by product and location. */
export function useStock() {
  const { loading, error } = useReload(refresh, { areas: ['inventory'] });
  return { stockOf, stockByLocation, ready, loading, error };
}
