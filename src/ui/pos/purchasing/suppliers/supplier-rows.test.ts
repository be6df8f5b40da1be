import { expect, it } from 'vitest';
import type { SupplierReadModel } from '../../../../core/types/suppliers';
import { filterSuppliers, supplierRow } from './supplier-rows';

const supplier = (fields: Partial<SupplierReadModel>) =>
  supplierRow({ code: 'PROV-1', name: '', active: true, ...fields } as SupplierReadModel);

it.each<[Partial<SupplierReadModel>, string]>([
  [{}, ''],
  [{ leadTimeDays: 0 }, 'Lead 0 d'],
  [{ leadTimeDays: 3, orderFrequencyDays: 7 }, 'Lead 3 d · repo 7 d'],
])('shows the terms %o as "%s"', (fields, terms) => {
  expect(supplier(fields).terms).toBe(terms);
});

it('shows the phone number of the contact, or else the email address', () => {
  expect(supplier({ contactName: 'Rosa', phone: '987', email: 'r@luz.pe' }).contact).toBe('Rosa · 987');
  expect(supplier({ email: 'r@luz.pe' }).contact).toBe('r@luz.pe');
});

it('finds suppliers by name, code or RUC, among the active ones or among all', () => {
  const rows = [
    supplier({ name: 'Distribuidora Peña', taxId: '20554478812' }),
    supplier({ name: 'José', active: false }),
  ];
  const names = (...filter: [Parameters<typeof filterSuppliers>[1], string]) =>
    filterSuppliers(rows, ...filter).map((row) => row.supplier.name);
  expect(names('active', ' PENA')).toEqual(['Distribuidora Peña']);
  expect(names('all', '5447')).toEqual(['Distribuidora Peña']);
  expect(names('inactive', '')).toEqual(['José']);
  expect(names('all', 'prov-1')).toHaveLength(2);
});
