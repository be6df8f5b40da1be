import type { SiteReadModel } from '../../types/sites';
import type { StoreRestockClaimReadModel, StoreRestockReferenceReadModel } from '../../types/store-restock';
import { listedRecord, type Projection, savesWhole } from './projection';

const { created, updated, activated, deactivated } = listedRecord<SiteReadModel>(
  {
    id: 'siteId',
    find: (store, id) => store.getSiteById(id),
    save: (store, site) => store.saveSite(site),
  },
  { siteId: 'text', code: 'text', name: 'text' },
);

export const site: Projection = {
  SiteCreated: created,
  SiteUpdated: updated,
  SiteActivated: activated,
  SiteDeactivated: deactivated,
  StoreRestockClaimSaved: savesWhole<StoreRestockClaimReadModel>(
    'claim',
    { claimId: 'text', siteId: 'text', productId: 'text', quantity: 'number', status: 'text', claimedAt: 'text' },
    (store, claim) => store.saveStoreRestockClaim(claim),
  ),
  StoreRestockReferenceTaken: savesWhole<StoreRestockReferenceReadModel>(
    'reference',
    { referenceId: 'text', siteId: 'text', locationId: 'text', takenAt: 'text', levels: 'record' },
    (store, reference) => store.saveStoreRestockReference(reference),
  ),
};
