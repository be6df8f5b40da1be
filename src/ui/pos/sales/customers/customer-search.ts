import { fold } from '../../../../core/domain/text';
import type { CustomerReadModel } from '../../../../core/types/customers';

const MOST_ROWS = 50;

export interface SearchableCustomer {
  customer: CustomerReadModel;
  /** The name as searches compare it. It is made once, not at every key. */
  name: string;
}

export const searchable = (customers: readonly CustomerReadModel[]): SearchableCustomer[] =>
  customers.filter(({ active }) => active).map((customer) => ({ customer, name: fold(customer.name) }));

/**
 * The customers whose name or document contains the text, in the order of the list. Without a text, the first of the
 * list.
 */
export function matchingCustomers(customers: readonly SearchableCustomer[], text: string): CustomerReadModel[] {
  const term = fold(text);
  const found: CustomerReadModel[] = [];
  for (const { customer, name } of customers) {
    if (found.length === MOST_ROWS) break;
    if (name.includes(term) || customer.docNumber?.includes(term)) found.push(customer);
  }
  return found;
}
