import { expect, it } from 'vitest';
import { aSale, aSaleLine } from '../../testing/records';
import type { DomainEvent } from '../../types/events';
import { withoutStrayNulls } from './event-content';
import { MalformedEvent } from './projection';

const clean = (aggregateType: string, type: string, payload: unknown) =>
  withoutStrayNulls({ aggregateType, type, payload } as DomainEvent).payload;

const sold = (line: object) => ({ sale: { ...aSale('a'), items: [{ ...aSaleLine('arroz'), ...line }] }, orderSeq: 1 });

it.each<[string, string, string, unknown, unknown]>([
  ['where a field may be absent', 'sale', 'SaleCreated', sold({ provisionalQuantity: null }), sold({})],
  [
    'in a list of further codes',
    'product',
    'ProductUpdated',
    { gtin: null, presentations: [{ gtin: null }] },
    { presentations: [{}] },
  ],
  [
    'in a map',
    'tenant',
    'TenantConfigUpdated',
    { navAccess: { caja: null, ventas: 'all' } },
    { navAccess: { ventas: 'all' } },
  ],
])('takes a null out %s', (_, area, type, payload, expected) => {
  expect(clean(area, type, payload)).toEqual(expected);
});

it.each([
  ['sale', 'SaleItemsUpdated', { saleId: 'a', customerId: null, customerSnapshot: null }],
  ['site', 'SiteUpdated', { siteId: 's', restock: null, yape: null, transferMode: null }],
  ['customer', 'CustomerUpdated', { customerId: 'c', address: null }],
  ['location', 'LocationInitialLoadSet', { locationId: 'l', initialLoad: null }],
  // Of a later version
  ['customer', 'CustomerUpdated', { customerId: 'c', nickname: null }],
  ['customer', 'CustomerMerged', { into: null }],
])('keeps the nulls that %s sends for removed fields with %s', (area, type, payload) => {
  expect(clean(area, type, payload)).toEqual(payload);
});

it('refuses a null in a field that must have a value, but lets the field be missing', () => {
  const { unitPrice, ...older } = aSaleLine('arroz');
  expect(() => clean('sale', 'SaleCreated', sold({ unitPrice: null }))).toThrow(MalformedEvent);
  expect(clean('sale', 'SaleDelivered', { items: [older] })).toEqual({ items: [older] });
});
