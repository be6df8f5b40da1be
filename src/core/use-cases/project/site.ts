import type { SiteReadModel } from '../../types/sites';
import { followRestockClaim } from '../restock/restock-claims';
import { listedRecord, type Projection, savesMember } from './projection';

const { created, updated, activated, deactivated } = listedRecord<SiteReadModel>(
  {
    id: 'siteId',
    find: (store, id) => store.getSiteById(id),
    save: (store, site) => store.saveSite(site),
  },
  { siteId: 'text', code: 'text', name: 'text' },
);

export const site: Projection<'site'> = {
  SiteCreated: created,
  SiteUpdated: updated,
  SiteActivated: activated,
  SiteDeactivated: deactivated,
  StoreRestockClaimSaved: savesMember(
    'claim',
    { claimId: 'text', siteId: 'text', productId: 'text', quantity: 'number', status: 'text', claimedAt: 'text' },
    followRestockClaim,
  ),
  StoreRestockReferenceTaken: savesMember(
    'reference',
    { referenceId: 'text', siteId: 'text', locationId: 'text', takenAt: 'text', levels: 'record' },
    (store, reference) => store.saveStoreRestockReference(reference),
  ),
};
