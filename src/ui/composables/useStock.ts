import { computed, shallowRef } from 'vue';
import { roundQuantity } from '../../core/domain/rounding';
import type { StockLevels } from '../../core/types/stock';
import { usePos } from '../stores/pos-store';
import { onDataChange } from './refresh-events';
import { sharedReading } from './shared-reading';
import { useReload } from './useReload';

const levels = shallowRef<StockLevels>({});
/** The company and change of which the stock was read. */
const known = shallowRef('');
const ready = computed(() => known.value !== '');

const NOTHING: Readonly<Record<string, number>> = {};

/** What the window heard of stock that moved. A tab that comes to the front reads only what no other has read. */
let changes = 0;
let counting = false;

function countChanges() {
  if (counting) return;
  counting = true;
  onDataChange(['inventory', 'sales'], () => {
    changes += 1;
  });
}

const refresh = sharedReading(async () => {
  const pos = usePos();
  const current = `${pos.tenantId}/${pos.dataVersion}/${changes}`;
  if (current === known.value) return;
  levels.value = await pos.listStockLevels();
  known.value = current;
});

const stockByLocation = (productId: string) => levels.value[productId] ?? NOTHING;

/** In one location, or in all of them together. */
function stockOf(productId: string, locationId?: string) {
  const ofProduct = stockByLocation(productId);
  if (locationId !== undefined) return ofProduct[locationId] ?? 0;
  return roundQuantity(Object.values(ofProduct).reduce((sum, quantity) => sum + quantity, 0));
}

/** The window's one copy of the stock: owned and consigned goods together, by product and location. */
export function useStock() {
  countChanges();
  const { loading, error } = useReload(refresh, { areas: ['inventory', 'sales'] });
  return { stockOf, stockByLocation, ready, loading, error };
}
