import type { ConsignmentAgreementReadModel, ConsignmentSettlementReadModel } from '../../types/consignment';
import { stockMoved } from './inventory';
import { changes, type Projection, type Shelf, savesWhole } from './projection';

const shelf: Shelf<ConsignmentAgreementReadModel> = {
  id: 'agreementId',
  find: (store, id) => store.getConsignmentAgreementById(id),
  save: (store, agreement) => store.saveConsignmentAgreement(agreement),
};

export const consignment: Projection = {
  ConsignmentAgreementCreated: savesWhole<ConsignmentAgreementReadModel>(
    null,
    { agreementId: 'text', supplierName: 'text', status: 'text', createdAt: 'text' },
    shelf.save,
  ),
  ConsignmentAgreementClosed: changes<ConsignmentAgreementReadModel, { endsAt: string }>(
    shelf,
    { endsAt: 'text' },
    (known, { endsAt }, { deviceTs }) => ({ ...known, status: 'closed', endsAt, updatedAt: deviceTs }),
  ),
  ConsignmentStockReceived: stockMoved,
  ConsignmentStockReturned: stockMoved,
  ConsignmentSettlementCreated: savesWhole<ConsignmentSettlementReadModel>(
    null,
    { settlementId: 'text', agreementId: 'text', lines: 'records', total: 'number', createdAt: 'text' },
    (store, settlement) => store.saveConsignmentSettlement(settlement),
  ),
};
