import type { QuotationReadModel } from '../../types/quotations';
import { observeNumber } from './numbers';
import { changes, type Projection, type Shelf, savesMember } from './projection';

const shelf: Shelf<QuotationReadModel> = {
  id: 'quotationId',
  find: (store, id) => store.getQuotationById(id),
  save: (store, quotation) => store.saveQuotation(quotation),
};

const saved = savesMember<'quotation', { quotation: QuotationReadModel }>(
  'quotation',
  {
    quotationId: 'text',
    number: 'text',
    publicToken: 'text',
    status: 'text',
    items: 'records',
    totals: 'record',
    createdAt: 'text',
  },
  async (store, quotation) => {
    await observeNumber(store, quotation.tenantId, 'quotation', quotation.number);
    await store.saveQuotation(quotation);
  },
);

/** The event of a step carries the fields that it changed. */
const stepTaken = changes<QuotationReadModel, Partial<QuotationReadModel>>(
  shelf,
  { status: 'text' },
  (known, changed) => ({ ...known, ...changed, tenantId: known.tenantId }),
);

export const quotation: Projection<'quotation'> = {
  QuotationCreated: saved,
  QuotationUpdated: saved,
  QuotationSent: stepTaken,
  QuotationAccepted: stepTaken,
  QuotationCancelled: stepTaken,
  QuotationConverted: stepTaken,
};
