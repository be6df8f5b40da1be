import type { FiscalDocument } from '../../types/fiscal';
import type { SaleReturnReadModel } from '../../types/returns';
import { observeFiscalNumber, observeNumber } from './numbers';
import { changes, type Projection, type Shelf, savesWhole } from './projection';

const shelf: Shelf<SaleReturnReadModel> = {
  id: 'returnId',
  find: (store, id) => store.getSaleReturnById(id),
  async save(store, saleReturn) {
    await observeFiscalNumber(store, saleReturn.tenantId, saleReturn.fiscal);
    await store.saveSaleReturn(saleReturn);
  },
};

/** The money and the store credit that a return hands out have events of their own. */
export const saleReturn: Projection = {
  SaleReturnCreated: savesWhole<SaleReturnReadModel>(
    'saleReturn',
    {
      returnId: 'text',
      originalSaleId: 'text',
      terminalId: 'text',
      documentNumber: 'text',
      items: 'records',
      totals: 'record',
      createdAt: 'text',
    },
    async (store, created) => {
      await observeNumber(store, created.tenantId, 'return', created.documentNumber);
      await shelf.save(store, created);
    },
  ),
  SaleReturnInvoiced: changes<SaleReturnReadModel, { fiscal: FiscalDocument }>(
    shelf,
    { fiscal: 'record' },
    (known, { fiscal }) => ({ ...known, fiscal }),
  ),
};
