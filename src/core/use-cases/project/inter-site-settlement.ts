import type { InterSiteSettlement } from '../../types/inter-site';
import { observeNumber } from './numbers';
import { changes, type Projection, type Shelf, savesMember } from './projection';

const shelf: Shelf<InterSiteSettlement> = {
  id: 'settlementId',
  find: (store, id) => store.getInterSiteSettlement(id),
  save: (store, settlement) => store.saveInterSiteSettlement(settlement),
};

export const interSiteSettlement: Projection<'inter_site_settlement'> = {
  InterSiteSettlementRecorded: savesMember(
    'settlement',
    { settlementId: 'text', fromSiteId: 'text', toSiteId: 'text', amount: 'number', date: 'text', status: 'text' },
    async (store, settlement) => {
      await observeNumber(store, settlement.tenantId, 'inter_site_settlement', settlement.number);
      await shelf.save(store, settlement);
    },
  ),
  InterSiteSettlementVoided: changes(
    shelf,
    { voidedAt: 'text', voidedBy: 'text' },
    (known, { voidedAt, voidedBy, voidReason }) => ({
      ...known,
      status: 'voided' as const,
      voidedAt,
      voidedBy,
      voidReason,
    }),
  ),
};
