import { expect, test } from 'vitest';
import { accountsOf, ageColumns, hasDebt, totalAges, totalDebt, withOpenDebt } from './account-list';

const money = (amount: number) => amount.toFixed(2);

const party = (name: string, balance: number) => ({ id: name, name, balance });
const aged = (name: string, ages: Partial<Record<'notDue' | 'b0_30' | 'b90plus', number>>) => {
  const { notDue = 0, b0_30 = 0, b90plus = 0 } = ages;
  return { id: name, name, notDue, b0_30, b31_60: 0, b61_90: 0, b90plus, total: notDue + b0_30 + b90plus };
};

const accounts = accountsOf(
  [party('Ana', 300), party('Luis', 120.5), party('Paga', 0), party('De más', -20)],
  [aged('Luis', { b90plus: 120.5 }), aged('Ana', { notDue: 100, b0_30: 200 })],
  ({ id }: { id: string }) => id,
);

test('joins each account with the ages of its debt, and lists only accounts with debt by age', () => {
  expect(withOpenDebt(accounts).map(({ id, ages }) => [id, ages.total])).toEqual([
    ['Ana', 300],
    ['Luis', 120.5],
  ]);
  const parties = accounts.map(({ party }) => party);
  expect(parties.filter(hasDebt).map(({ name }) => name)).toEqual(['Ana', 'Luis']);
  expect(totalDebt(parties)).toBe(420.5);
});

test('the totals cover only the accounts that are shown, and are empty where nothing is owed', () => {
  const textsOf = (shown: typeof accounts, showNotDue: boolean) =>
    ageColumns(money, showNotDue).map(({ title, text }) => [title, text?.({ ages: totalAges(shown) })]);
  expect(textsOf(accounts, true)).toEqual([
    ['Por vencer', '100.00'],
    ['Venc. 0–30', '200.00'],
    ['31–60', ''],
    ['61–90', ''],
    ['90+', '120.50'],
    ['Total', '420.50'],
  ]);
  expect(textsOf(accounts.slice(1), false)[0]).toEqual(['0–30', '']);
});
