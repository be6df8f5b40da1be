import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from '../../types/consignment';
import { stockMoved } from './inventory';
import { changes, type Projection, type Shelf, savesPayload } from './projection';

const shelf: Shelf<ConsignmentAgreementReadModel> = {
  id: 'agreementId',
  find: (store, id) => store.getConsignmentAgreementById(id),
  save: (store, agreement) => store.saveConsignmentAgreement(agreement),
};

export const consignment: Projection<'consignment'> = {
  ConsignmentAgreementCreated: savesPayload<ConsignmentAgreementReadModel>(
    { agreementId: 'text', supplierName: 'text', status: 'text', createdAt: 'text' },
    shelf.save,
  ),
  ConsignmentAgreementClosed: changes(shelf, { endsAt: 'text' }, (known, { endsAt }, { deviceTs }) => ({
    ...known,
    status: 'closed' as const,
    endsAt,
    updatedAt: deviceTs,
  })),
  ConsignmentStockReceived: stockMoved,
  ConsignmentStockReturned: stockMoved,
  ConsignmentSettlementCreated: savesPayload<ConsignmentSettlementReadModel>(
    { settlementId: 'text', agreementId: 'text', lines: 'records', total: 'number', createdAt: 'text' },
    (store, settlement) => store.saveConsignmentSettlement(settlement),
  ),
};
