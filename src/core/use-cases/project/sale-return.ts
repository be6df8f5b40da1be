import { creditNotesOf, withCreditNote } from '../../domain/documents/credit-notes';
import type { SaleReturnReadModel } from '../../types/returns';
import { observeFiscalNumber, observeNumber } from './numbers';
import { changes, type Projection, type Shelf, savesMember } from './projection';

const shelf: Shelf<SaleReturnReadModel> = {
  id: 'returnId',
  find: (store, id) => store.getSaleReturnById(id),
  async save(store, saleReturn) {
    for (const { fiscal } of creditNotesOf(saleReturn)) {
      await observeFiscalNumber(store, saleReturn.tenantId, fiscal);
    }
    await store.saveSaleReturn(saleReturn);
  },
};

/** The money and the store credit that a return hands out have events of their own. */
export const saleReturn: Projection<'sale_return'> = {
  SaleReturnCreated: savesMember(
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
  SaleReturnInvoiced: changes(shelf, { fiscal: 'record' }, (known, { fiscal }) => withCreditNote(known, fiscal)),
};
