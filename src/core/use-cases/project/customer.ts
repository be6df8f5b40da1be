import type { CustomerPayment, CustomerReadModel, StoreCreditMovement } from '../../types/customers';
import { listedRecord, type Projection, savesPayload } from './projection';

const { created, updated, deactivated } = listedRecord<CustomerReadModel>(
  {
    id: 'customerId',
    find: (store, id) => store.getCustomerById(id),
    save: (store, { deliveryAddresses = [], ...customer }) =>
      store.saveCustomer({ ...customer, ...(deliveryAddresses.length > 0 && { deliveryAddresses }) }),
  },
  { customerId: 'text', code: 'text', name: 'text' },
);

export const customer: Projection<'customer'> = {
  CustomerCreated: created,
  CustomerUpdated: updated,
  CustomerDeactivated: deactivated,
  CustomerPaymentRecorded: savesPayload<CustomerPayment>(
    { paymentId: 'text', customerId: 'text', amount: 'number', methodCode: 'text', createdAt: 'text' },
    (store, payment) => store.saveCustomerPayment(payment),
  ),
  StoreCreditMovementRecorded: savesPayload<StoreCreditMovement>(
    { movementId: 'text', customerId: 'text', type: 'text', amount: 'number', createdAt: 'text' },
    (store, movement) => store.saveStoreCreditMovement(movement),
  ),
};
