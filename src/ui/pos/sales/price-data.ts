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
  const [activePromotions, ...others] = await Promise.all([
    pos.listPromotions(false),
    pos.listPriceLists(false),
    pos.getTerminalLocationId(),
  ]);
  // Nobody switches off a promotion that is over: after some years there are hundreds, and every scan would try them.
  const now = new Date().toISOString();
  promotions.value = activePromotions.filter(({ endsAt }) => endsAt >= now);
  [priceLists.value, locationId.value] = others;
});

/**
 * What prices a sale beside the catalogue: the active promotions and price lists, and the till's place. One copy for
 * all sale tabs. Sales count too: they use up promotions with a limit.
 */
export function usePriceData() {
  const { reload } = useReload(refresh, { areas: ['promotion', 'price_list', 'location', 'sale'] });
  return { promotions, priceLists, locationId, reload };
}
