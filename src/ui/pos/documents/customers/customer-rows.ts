import { documentKind } from '../../../../core/domain/documents/customer-documents';
import { fold } from '../../../../core/domain/text';
import type { CustomerReadModel, StoreCreditBalanceRow } from '../../../../core/types/customers';

export type StateFilter = 'all' | 'active' | 'inactive';

export interface CustomerRow {
  customer: CustomerReadModel;
  document: string;
  contact: string;
  /** The text to search in, in lower case and without accents. It is made once, when the list is loaded. */
  searched: string;
}

export const customerRow = (customer: CustomerReadModel): CustomerRow => {
  const { name, code, docNumber, email, phone } = customer;
  return {
    customer,
    document: docNumber ? `${documentKind(docNumber)} ${docNumber}` : '—',
    contact: [email, phone].filter(Boolean).join(' · ') || '—',
    searched: fold([name, code, docNumber, email, phone].map((text) => text ?? '').join(' ')),
  };
};

export function filterRows(rows: readonly CustomerRow[], state: StateFilter, search: string) {
  const term = fold(search);
  return rows.filter(
    ({ customer, searched }) =>
      (state === 'all' || customer.active === (state === 'active')) && searched.includes(term),
  );
}

/** The store credit of each customer. Vouchers are left out: anybody who brings one can spend it. */
export const balancesByCustomer = (rows: readonly StoreCreditBalanceRow[]) =>
  new Map(rows.filter(({ voucherCode }) => !voucherCode).map(({ ownerId, balance }) => [ownerId, balance]));
