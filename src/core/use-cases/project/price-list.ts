import { withAgreedAnew } from '../../domain/catalogue/price-lists';
import type { EventContents } from '../../types/event-contents';
import type { PriceListReadModel } from '../../types/price-lists';
import { listedRecord, type Projection, type Projector, read } from './projection';

const { created, updated, activated, deactivated } = listedRecord<PriceListReadModel>(
  {
    id: 'priceListId',
    find: (store, id) => store.getPriceListById(id),
    save: (store, priceList) => store.savePriceList(priceList),
  },
  { priceListId: 'text', code: 'text', name: 'text', adjustmentPct: 'number', items: 'records' },
);

/** Two people may agree prices in one list at terminals that can't see each other. */
const pricesAgreed: Projector<EventContents['price_list']['PriceListUpdated']> = async (store, event) => {
  const told = read<EventContents['price_list']['PriceListUpdated']>(event.payload, {
    priceListId: 'text',
    items: 'records',
  });
  const known = told.agreed && (await store.getPriceListById(told.priceListId));
  const items = known ? withAgreedAnew(known.items, told.items, told.agreed ?? []) : told.items;
  return updated(store, { ...event, payload: { ...told, items } });
};

export const priceList: Projection<'price_list'> = {
  PriceListCreated: created,
  PriceListUpdated: pricesAgreed,
  PriceListActivated: activated,
  PriceListDeactivated: deactivated,
};
