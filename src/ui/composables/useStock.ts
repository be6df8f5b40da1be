import { type ShallowRef, shallowRef, triggerRef } from 'vue';
import { roundQuantity } from '../../core/domain/rounding';
import type { StockLevels } from '../../core/types/stock';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';
import { useReload } from './useReload';

const levels = shallowRef<StockLevels>({});
/** What of it belongs to suppliers until it is sold. */
const consigned = shallowRef<StockLevels>({});
const ready = shallowRef(false);

/** Whose stock it is and up to which change; the core tells only what came after it. */
let known: { tenantId: string; revision: number } | undefined;

/** After every sale: a copy of 50,000 products would keep the next scan waiting. */
function take(stock: ShallowRef<StockLevels>, told: StockLevels, complete: boolean) {
  if (complete) {
    stock.value = told;
  } else if (Object.keys(told).length > 0) {
    Object.assign(stock.value, told);
    triggerRef(stock);
  }
}

const refresh = sharedReading(async () => {
  const pos = usePos();
  const { tenantId } = pos;
  const answer = await pos.listStockLevels(known?.tenantId === tenantId ? known.revision : undefined);
  take(levels, answer.levels, answer.complete);
  take(consigned, answer.consigned, answer.complete);
  known = { tenantId, revision: answer.revision };
  ready.value = true;
});

const NOTHING: Readonly<Record<string, number>> = {};

const stockByLocation = (productId: string) => levels.value[productId] ?? NOTHING;

const quantityIn = (ofProduct: Readonly<Record<string, number>>, locationId?: string) =>
  locationId === undefined
    ? roundQuantity(Object.values(ofProduct).reduce((sum, quantity) => sum + quantity, 0))
    : (ofProduct[locationId] ?? 0);

/** In one location, or in all of them together. */
const stockOf = (productId: string, locationId?: string) => quantityIn(stockByLocation(productId), locationId);

/** Without consigned goods: only what is the shop's own can be moved, adjusted or sent back. */
const ownedOf = (productId: string, locationId?: string) =>
  roundQuantity(stockOf(productId, locationId) - quantityIn(consigned.value[productId] ?? NOTHING, locationId));

/** The window's one copy of the stock: owned and consigned goods together, by product and location. */
export function useStock() {
  const { loading, error } = useReload(refresh, { areas: ['inventory'] });
  return { stockOf, ownedOf, stockByLocation, ready, loading, error };
}
