import { expect, test } from 'vitest';
import { creditOwners, filterOwners } from './credit-owners';

const lastMovementAt = '2026-03-05T15:00:00.000Z';
const owners = creditOwners(
  [
    { ownerId: 'ana', balance: 40, lastMovementAt },
    { ownerId: 'V-AB12CD34', voucherCode: 'V-AB12CD34', balance: 12.5, lastMovementAt },
    { ownerId: 'gone', balance: 3, lastMovementAt },
  ],
  [{ customerId: 'ana', name: 'Ana Quispe', docNumber: '45678912' }],
);

test('names each owner of store credit: a customer, the bearer of a voucher, or an unknown customer by their id', () => {
  expect(owners.map(({ nombre, doc }) => [nombre, doc])).toEqual([
    ['Ana Quispe', '45678912'],
    ['Vale al portador', ''],
    ['gone', ''],
  ]);
});

test.each([
  [' ab12 ', ['V-AB12CD34']],
  ['VALE', ['V-AB12CD34']],
  ['4567', ['ana']],
  ['nadie', []],
])('"%s" finds %j', (search, found) => {
  expect(filterOwners(owners, search).map(({ ownerId }) => ownerId)).toEqual(found);
});
