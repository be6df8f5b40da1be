import { agreedPriceKey } from '../../domain/catalogue/price-lists';
import { withEditedEntries } from '../../domain/edited-entries';
import type { PriceListReadModel } from '../../types/price-lists';
import { listedRecord, type Projection } from './projection';

const { created, updated, activated, deactivated } = listedRecord<PriceListReadModel>(
  {
    id: 'priceListId',
    find: (store, id) => store.getPriceListById(id),
    save: (store, priceList) => store.savePriceList(priceList),
  },
  { priceListId: 'text', code: 'text', name: 'text', adjustmentPct: 'number', items: 'records' },
  ({ items }, { items: edited, entries }) =>
    entries ? { items: withEditedEntries(items, edited, entries, agreedPriceKey) } : {},
);

export const priceList: Projection<'price_list'> = {
  PriceListCreated: created,
  PriceListUpdated: updated,
  PriceListActivated: activated,
  PriceListDeactivated: deactivated,
};
