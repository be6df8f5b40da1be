import type { InterSiteSettlement } from '../../types/inter-site';
import { observeNumber } from './numbers';
import { changes, type Projection, savesWhole } from './projection';

export const interSiteSettlement: Projection = {
  InterSiteSettlementRecorded: savesWhole<InterSiteSettlement>(
    'settlement',
    { settlementId: 'text', fromSiteId: 'text', toSiteId: 'text', amount: 'number', date: 'text', status: 'text' },
    async (store, settlement) => {
      await observeNumber(store, settlement.tenantId, 'inter_site_settlement', settlement.number);
      await store.saveInterSiteSettlement(settlement);
    },
  ),
  InterSiteSettlementVoided: changes<
    InterSiteSettlement,
    Pick<InterSiteSettlement, 'voidedAt' | 'voidedBy' | 'voidReason'>
  >(
    {
      id: 'settlementId',
      find: (store, id) => store.getInterSiteSettlement(id),
      save: (store, settlement) => store.saveInterSiteSettlement(settlement),
    },
    { voidedAt: 'text', voidedBy: 'text' },
    (known, { voidedAt, voidedBy, voidReason }) => ({ ...known, status: 'voided', voidedAt, voidedBy, voidReason }),
  ),
};
