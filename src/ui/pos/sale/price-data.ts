import { shallowRef } from 'vue';
import type { PriceListReadModel } from '../../../core/types/price-lists';
import type { PromotionReadModel } from '../../../core/types/promotions';
import { sharedReading } from '../../composables/shared-reading';
import { useReload } from '../../composables/useReload';
import { usePos } from '../../stores/pos-store';

const promotions = shallowRef<readonly PromotionReadModel[]>([]);
const priceLists = shallowRef<readonly PriceListReadModel[]>([]);
const locationId = shallowRef('');

const refresh = sharedReading(async () => {
  const pos = usePos();
  [promotions.value, priceLists.value, locationId.value] = await Promise.all([
    pos.listPromotions(false),
    pos.listPriceLists(false),
    pos.getTerminalLocationId(),
  ]);
});

/**
 * What prices a sale beside the catalogue: the active promotions and price lists, and the till's place. One copy for
 * all sale tabs. Sales count too: they use up promotions with a limit.
 */
export function usePriceData() {
  const { reload } = useReload(refresh, { areas: ['sales', 'catalog'] });
  return { promotions, priceLists, locationId, reload };
}
