import type {
  CreateCustomerCommand,
  CustomerAgingRow,
  CustomerArRow,
  CustomerPayment,
  CustomerReadModel,
  CustomerStatement,
  RecordCustomerPaymentCommand,
  StoreCreditBalanceRow,
  StoreCreditMovement,
  UpdateCustomerCommand,
} from '../customers';
import type { PackingTable, Request } from './form';

/** Customers, what they owe and what the shop owes them. */
export interface CustomersOperations {
  listCustomers(includeInactive?: boolean): CustomerReadModel[];
  getCustomer(customerId: string): CustomerReadModel | null;
  createCustomer(customer: Request<CreateCustomerCommand>): CustomerReadModel;
  updateCustomer(changes: Request<UpdateCustomerCommand>): CustomerReadModel;
  deactivateCustomer(customerId: string): void;
  recordCustomerPayment(payment: Request<RecordCustomerPaymentCommand>): CustomerPayment;
  listCustomerBalances(): CustomerArRow[];
  listCustomerAging(): CustomerAgingRow[];
  getCustomerStatement(customerId: string): CustomerStatement | null;
  getStoreCreditBalance(ownerId: string): number;
  listStoreCreditBalances(): StoreCreditBalanceRow[];
  listStoreCreditMovements(ownerId?: string): StoreCreditMovement[];
}

export const customersOperations: PackingTable<CustomersOperations> = {
  listCustomers: 'given',
  getCustomer: 'given',
  createCustomer: 'given',
  updateCustomer: 'given',
  deactivateCustomer: 'given',
  recordCustomerPayment: 'given',
  listCustomerBalances: 'none',
  listCustomerAging: 'none',
  getCustomerStatement: 'given',
  getStoreCreditBalance: 'given',
  listStoreCreditBalances: 'none',
  listStoreCreditMovements: 'given',
};
