import { expect, test } from 'vitest';
import type { PurchaseListRow } from '../../../../core/types/purchases';
import { choosable, filterReceptions, type ReceptionFilter } from './reception-choice';

const reception = (purchaseId: string, receivedAt: string, supplierName: string) =>
  choosable({ purchaseId, internalNumber: `R-${purchaseId}`, receivedAt, supplierName } as PurchaseListRow);

const receptions = [
  reception('4', '2026-03-06T04:30:00.000Z', 'Añil'),
  reception('3', '2026-03-05T04:59:00.000Z', 'Beta'),
  reception('2', '2026-02-27T04:00:00.000Z', 'Beta'),
  reception('1', 'ayer', 'Añil'),
];
const none: ReceptionFilter = { search: '', supplier: 'all', since: 'any', withProduct: new Set() };

test.each<[string, Partial<ReceptionFilter>, string]>([
  ['everything', {}, '4321'],
  // When it is half past eleven at night in Lima, the date in UTC is already that of the next day.
  ['the shop’s own day', { since: 'today' }, '41'],
  ['two days before it', { since: 'last3' }, '431'],
  ['a week', { since: 'last7' }, '431'],
  ['one supplier', { supplier: 'Beta' }, '32'],
  ['a name without its accents', { search: ' anil' }, '41'],
  ['a number', { search: 'r-3' }, '3'],
  ['a product', { search: 'arroz', withProduct: new Set(['2']) }, '2'],
])('finds by %s', (_case, filter, found) => {
  const shown = filterReceptions(receptions, { ...none, ...filter }, { now: '2026-03-06T04:40:00.000Z' });
  expect(shown.map(({ receipt }) => receipt.purchaseId).join('')).toBe(found);
});
