import { documentKind } from '../../../../core/domain/documents/customer-documents';
import { fold } from '../../../../core/domain/text';
import type { CustomerReadModel, StoreCreditBalanceRow } from '../../../../core/types/customers';

export type StateFilter = 'all' | 'active' | 'inactive';

export interface CustomerRow {
  customer: CustomerReadModel;
  document: string;
  contact: string;
  /** All that can be searched for, folded once per reading. */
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

/** What the shop owes each customer; a voucher belongs to whoever holds it. */
export const balancesByCustomer = (rows: readonly StoreCreditBalanceRow[]) =>
  new Map(rows.filter(({ voucherCode }) => !voucherCode).map(({ ownerId, balance }) => [ownerId, balance]));
