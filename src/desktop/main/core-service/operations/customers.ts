import type { CustomersOperations } from '../../../../core/types/operations/customers';
import type { Asynchronous } from '../../../../core/types/operations/form';
import { recordCustomerPayment } from '../../../../core/use-cases/accounts/receivables';
import {
  createCustomer,
  deactivateCustomer,
  getCustomer,
  listCustomers,
  updateCustomer,
} from '../../../../core/use-cases/documents/customers';
import { getStoreCreditBalance, listStoreCreditMovements } from '../../../../core/use-cases/documents/store-credit';
import type { CoreService } from '../core-service';
import { command, heavyTenantQuery, idCommand, silent, tenantQuery } from '../forms';
import { keptWhileUnchanged } from '../kept-answer';

const DEBTS_REST_ON = ['customer', 'sale', 'sale_return', 'tenant'] as const;

export const customers = (service: CoreService): Asynchronous<CustomersOperations> => ({
  listCustomers: tenantQuery(service, listCustomers),
  getCustomer: tenantQuery(service, getCustomer),
  createCustomer: command(service, createCustomer),
  updateCustomer: command(service, updateCustomer),
  deactivateCustomer: silent(idCommand(service, 'customerId', deactivateCustomer)),
  recordCustomerPayment: command(service, recordCustomerPayment),
  listCustomerBalances: keptWhileUnchanged(service, DEBTS_REST_ON, heavyTenantQuery(service, 'listCustomerBalances')),
  listCustomerAging: keptWhileUnchanged(service, DEBTS_REST_ON, heavyTenantQuery(service, 'listCustomerAging')),
  getCustomerStatement: heavyTenantQuery(service, 'getCustomerStatement'),
  getStoreCreditBalance: tenantQuery(service, getStoreCreditBalance),
  listStoreCreditBalances: heavyTenantQuery(service, 'listStoreCreditBalances'),
  listStoreCreditMovements: tenantQuery(service, listStoreCreditMovements),
});
