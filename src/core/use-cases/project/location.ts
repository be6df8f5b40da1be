import { GENESIS_TIME } from '../../domain/events';
import type { LocationReadModel } from '../../types/locations';
import { changes, listedRecord, type Projection, type Shelf } from './projection';

const shelf: Shelf<LocationReadModel> = {
  id: 'locationId',
  find: (store, id) => store.getLocationById(id),
  save: (store, location) => store.saveLocation(location),
};

const { created, updated, activated, deactivated } = listedRecord(
  shelf,
  { locationId: 'text', code: 'text', name: 'text', type: 'text' },
  ({ siteId, initialLoad }) => ({ siteId, initialLoad }),
);

export const location: Projection<'location'> = {
  LocationCreated: created,
  LocationUpdated: updated,
  LocationActivated: activated,
  LocationDeactivated: deactivated,
  LocationSiteAssigned: changes(shelf, { siteId: 'text' }, (known, { siteId }, event) => {
    if (event.deviceTs !== GENESIS_TIME) return { ...known, siteId, updatedAt: event.deviceTs };
    // With this time, a terminal put a location without a site into one by itself. If somebody has chosen a site
    // meanwhile, that stays.
    return known.siteId ? null : { ...known, siteId };
  }),
  LocationInitialLoadSet: changes(shelf, {}, (known, { initialLoad }, { deviceTs }) => ({
    ...known,
    initialLoad: initialLoad ?? undefined,
    updatedAt: deviceTs,
  })),
};
