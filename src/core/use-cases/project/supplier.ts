import type { SupplierCreditEntryReadModel, SupplierPaymentReadModel } from '../../types/payables';
import type { SupplierReadModel } from '../../types/suppliers';
import { listedRecord, type Projection, savesPayload } from './projection';

const { created, updated, activated, deactivated } = listedRecord<SupplierReadModel>(
  {
    id: 'supplierId',
    find: (store, id) => store.getSupplierById(id),
    save: (store, supplier) => store.saveSupplier(supplier),
  },
  { supplierId: 'text', code: 'text', name: 'text' },
);

const paymentSaved = savesPayload<SupplierPaymentReadModel>(
  { paymentId: 'text', supplierId: 'text', amount: 'number', methodCode: 'text', kind: 'text', createdAt: 'text' },
  (store, payment) => store.saveSupplierPayment(payment),
);

export const supplier: Projection<'supplier'> = {
  SupplierCreated: created,
  SupplierUpdated: updated,
  SupplierReactivated: activated,
  SupplierDeactivated: deactivated,
  SupplierPaymentRecorded: paymentSaved,
  SupplierPaymentApproved: paymentSaved,
  SupplierCreditEntryRecorded: savesPayload<SupplierCreditEntryReadModel>(
    { entryId: 'text', supplierId: 'text', kind: 'text', amount: 'number', createdAt: 'text' },
    (store, entry) => store.saveSupplierCreditEntry(entry),
  ),
};
