import { expect, it } from 'vitest';
import type { CustomerReadModel } from '../../../../core/types/customers';
import { matchingCustomers, searchable } from './customer-search';

const customer = (name: string, docNumber?: string, active = true) =>
  ({ customerId: name, name, docNumber, active }) as CustomerReadModel;

const customers = searchable([
  customer('José Pérez', '4487 5612'),
  customer('Retirado', '20554478812', false),
  customer('Transportes Lima', '20554478812'),
]);

it.each([
  ['jose', ['José Pérez']],
  ['JOSÉ ', ['José Pérez']],
  ['5544', ['Transportes Lima']],
  ['  ', ['José Pérez', 'Transportes Lima']],
  ['nadie', []],
])('"%s" finds %j', (text, names) => {
  expect(matchingCustomers(customers, text).map(({ name }) => name)).toEqual(names);
});

it('lists the first fifty', () => {
  const many = searchable(Array.from({ length: 80 }, (_, index) => customer(`Cliente ${index}`)));
  expect(matchingCustomers(many, 'cliente').at(-1)?.name).toBe('Cliente 49');
  expect(matchingCustomers(many, '')).toHaveLength(50);
});
