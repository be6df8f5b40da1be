import { expect, it } from 'vitest';
import { aSale, aSaleLine } from '../../testing/records';
import type { LocationReadModel } from '../../types/locations';
import type { SaleLine } from '../../types/sales';
import type { SiteReadModel } from '../../types/sites';
import { commitmentKey } from './commitments';
import { planLineTransfers, type StockThere } from './line-transfers';

const place = (locationId: string, siteId: string): LocationReadModel => ({
  tenantId: 'shop',
  locationId,
  siteId,
  code: locationId,
  name: locationId,
  type: 'store',
  active: true,
  createdAt: '',
  updatedAt: '',
});
const locations = [place('a-1', 'A'), place('a-2', 'A'), place('tienda', 'B'), place('b-floor', 'B')];
const siteB = (fields: Partial<SiteReadModel> = {}): SiteReadModel => ({
  tenantId: 'shop',
  siteId: 'B',
  code: 'B',
  name: 'B',
  active: true,
  createdAt: '',
  updatedAt: '',
  ...fields,
});

const fromA = (baseQuantity: number, fields: Partial<SaleLine> = {}) =>
  aSaleLine('leche', { quantity: baseQuantity, baseQuantity, originSiteId: 'A', ...fields });
const stock = (quantities: Record<string, number>, serials: Record<string, string[]> = {}) =>
  new Map(
    locations.map(({ locationId }): [string, StockThere] => {
      const owned = quantities[locationId] ?? 0;
      const serialNumbers = serials[locationId] ?? [];
      return [commitmentKey('leche', locationId), { onHand: owned, owned, promised: 0, serialNumbers }];
    }),
  );

const plan = (items: SaleLine[], there = stock({ 'a-1': 99 }), site = siteB()) =>
  planLineTransfers(aSale('s', { items }), locations, [site], 'one_step', there).map((transfer) => [
    transfer.sourceLocationId,
    transfer.destinationLocationId,
    transfer.twoStep,
    transfer.lines.map((line) => line.serialNumbers ?? line.quantity),
    transfer.lineIndexes,
  ]);

it('only goods that the dispatching site lacks are transferred; lines with its own goods take theirs first', () => {
  const there = stock({ 'a-1': 99, tienda: 7 });
  expect(plan([fromA(6), fromA(4)], there)).toEqual([['a-1', 'tienda', false, [3], [1]]]);
  expect(plan([fromA(6), fromA(5, { originSiteId: undefined })], there)).toEqual([['a-1', 'tienda', false, [4], [0]]]);
});

it('goods are taken from the locations where they are', () => {
  expect(plan([fromA(5), fromA(4)], stock({ 'a-1': 3, 'a-2': 10 }))).toEqual([
    ['a-1', 'tienda', false, [3], [0]],
    ['a-2', 'tienda', false, [2, 4], [0, 1]],
  ]);
  // No location has all of them. The transfer will refuse this.
  expect(plan([fromA(5)], stock({ 'a-2': 1 }))).toEqual([
    ['a-1', 'tienda', false, [4], [0]],
    ['a-2', 'tienda', false, [1], [0]],
  ]);
  const serials = { 'a-2': ['X'], tienda: ['Y'] };
  expect(plan([fromA(2, { serialNumbers: ['X', 'Y'] })], stock({ tienda: 5 }, serials))).toEqual([
    ['a-2', 'tienda', false, [['X']], [0]],
  ]);
});

it('goods are sent to the shop floor, in one or two steps as the line, the site or the business says', () => {
  const restock = { enabled: true, fromLocationId: 'tienda', fromLocationIds: ['tienda'], toLocationId: 'b-floor' };
  const site = siteB({ transferMode: 'two_step', restock: { ...restock, outOfStockMinutes: 5, normalMinutes: 15 } });
  expect(plan([fromA(1), fromA(2, { transferTwoStep: false })], undefined, site)).toEqual([
    ['a-1', 'b-floor', true, [1], [0]],
    ['a-1', 'b-floor', false, [2], [1]],
  ]);
});
