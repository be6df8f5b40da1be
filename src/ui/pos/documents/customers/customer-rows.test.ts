import { expect, it } from 'vitest';
import type { CustomerReadModel } from '../../../../core/types/customers';
import { balancesByCustomer, customerRow, filterRows } from './customer-rows';

const customer = (fields: Partial<CustomerReadModel>) =>
  customerRow({ code: 'CLI-1', name: '', active: true, ...fields } as CustomerReadModel);

it.each([
  ['20-554478812', 'RUC 20-554478812'],
  ['44875612', 'DNI 44875612'],
  ['123456789', 'DOC 123456789'],
  [undefined, '—'],
])('shows the document %s as "%s"', (docNumber, shown) => {
  expect(customer({ docNumber }).document).toBe(shown);
});

it('finds customers of the chosen state by any of their fields, without accents', () => {
  const rows = [
    customer({ name: 'Peña', email: 'ventas@pena.pe', phone: '987' }),
    customer({ name: 'José', active: false }),
  ];
  const names = (...filter: [Parameters<typeof filterRows>[1], string]) =>
    filterRows(rows, ...filter).map((row) => row.customer.name);
  expect(names('active', 'PENA')).toEqual(['Peña']);
  expect(names('all', '')).toEqual(['Peña', 'José']);
  expect(names('inactive', '987')).toEqual([]);
  expect(names('all', ' jose ')).toEqual(['José']);
});

it('counts no voucher as the balance of a customer', () => {
  const rows = [
    { ownerId: 'c1', balance: 5, lastMovementAt: '' },
    { ownerId: 'V-1', voucherCode: 'V-1', balance: 9, lastMovementAt: '' },
  ];
  expect([...balancesByCustomer(rows)]).toEqual([['c1', 5]]);
});
