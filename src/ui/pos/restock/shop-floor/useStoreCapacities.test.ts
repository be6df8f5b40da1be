import { beforeAll, expect, it } from 'vitest';
import { h } from 'vue';
import type { SiteReadModel } from '../../../../core/types/sites';
import type { SetStoreCapacities, StoreCapacities } from '../../../../core/types/store-restock';
import { createTestApp, openTestWindow } from '../../../stores/testing';
import { type StoreCapacitiesState, useStoreCapacities } from './useStoreCapacities';

let refusal = '';
const sent: Pick<SetStoreCapacities, 'siteId' | 'items'>[] = [];

const { push } = await openTestWindow({
  getTerminalSiteId: () => 'centro',
  listLocations: () => [],
  listCategories: () => [],
  listCatalogue: () => ({ complete: true, products: [], revision: 1 }),
  listSites: () => ['centro', 'norte'].map((siteId) => ({ siteId, restock: { enabled: true } }) as SiteReadModel),
  getStoreCapacities: (siteId) =>
    ({
      siteId,
      toLocationId: 't1',
      rows: [{ productId: 'cola', inStore: 5, ratePerDay: 1, basis: 'vendido' }],
    }) as unknown as StoreCapacities,
  setStoreCapacities(capacities) {
    if (refusal) throw new Error(refusal);
    const given = capacities as (typeof sent)[number];
    sent.push(given);
    return { saved: given.items.length };
  },
});

let shelf: StoreCapacitiesState;
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

beforeAll(async () => {
  createTestApp({
    setup() {
      shelf = useStoreCapacities(undefined);
      return () => h('p');
    },
  }).mount({ parent: null });
  await push({ isInitialized: true });
  await settle();
});

it('keeps what was typed for one shop from being saved for another', async () => {
  shelf.set('cola', { capacity: 10, reorderPoint: 0 });
  shelf.pickSite('norte');
  await settle();
  expect(shelf.changed).toEqual([]);
  shelf.pickSite('centro');
  await settle();
  expect(shelf.changed).toHaveLength(1);
});

it('refuses impossible numbers, and keeps what was typed when the core refuses', async () => {
  shelf.set('cola', { capacity: 10, reorderPoint: 10 });
  await shelf.save();
  expect(shelf.refusal).toBe('«Reponer cuando queden» tiene que ser menor que la capacidad.');
  shelf.set('cola', { capacity: 10, reorderPoint: 4 });
  refusal = 'Producto no encontrado.';
  await shelf.save();
  expect([shelf.refusal, shelf.changed.length, sent]).toEqual([refusal, 1, []]);

  refusal = '';
  await shelf.save();
  expect(sent).toEqual([{ siteId: 'centro', items: [{ productId: 'cola', capacity: 10, reorderPoint: 4 }] }]);
  expect([shelf.changed, shelf.notice]).toEqual([[], 'Guardadas 1 capacidad.']);
});
