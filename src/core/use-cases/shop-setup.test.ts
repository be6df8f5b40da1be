import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { createSqliteCoreAdapters } from '../adapters/sqlite/adapters';
import { createTestShop, type TestShop } from '../testing/shop';
import type { RoleCode } from '../types/actor';
import { activateSite, assignLocationToSite, createSite, deactivateSite, updateSite } from './settings/sites';
import { updateBusinessProfile, updatePaymentMethods, updatePolicies } from './settings/tenant-config';
import {
  activateLocation,
  closeInitialLoad,
  createLocation,
  deactivateLocation,
  reopenInitialLoad,
  updateLocation,
} from './stock/locations';

const folder = mkdtempSync(join(tmpdir(), 'shop-setup-'));
afterAll(() => rmSync(folder, { recursive: true }));

const plin = {
  code: ' plin ',
  label: 'Plin',
  kind: 'wallet',
  reconciliationMode: 'counted',
  active: true,
  requiresReference: true,
  allowSplit: true,
  icon: 'phone',
  color: '#0fa3c4',
} as const;

/** Two sites with their warehouses and a shop floor, the ways to pay, the tills that number documents. */
async function setUp(shop: TestShop) {
  const by = shop.as('admin');
  const centro = await createSite(shop, { ...by, code: 'centro', name: 'Local Centro', address: 'Jr. Unión 1' });
  const sur = await createSite(shop, { ...by, code: 'sur', name: 'Local Sur' });
  const places = [
    { code: 'dep-1', name: 'Depósito', type: 'warehouse', site: centro },
    { code: 'piso-1', name: 'Piso de venta', type: 'store', site: centro },
    { code: 'dep-2', name: 'Depósito Sur', type: 'warehouse', site: sur },
  ] as const;
  const locations = [];
  for (const { site, ...fields } of places) {
    const { locationId } = await createLocation(shop, { ...by, ...fields });
    locations.push(await assignLocationToSite(shop, { ...by, locationId, siteId: site.siteId }));
  }
  const [fromLocationId = '', toLocationId = ''] = locations.map((location) => location.locationId);
  const restocked = await updateSite(shop, {
    ...by,
    siteId: centro.siteId,
    restock: { enabled: true, fromLocationId, toLocationId, outOfStockMinutes: 5, normalMinutes: 15 },
    numeroYape: { numero: '51 987 654 321', titular: 'Rosa' },
  });
  await updateBusinessProfile(shop, { ...by, tradeName: 'Bodega Rosa', taxId: '20123456789', address: 'Jr. Unión 1' });
  const { paymentMethods } = await updatePaymentMethods(shop, {
    ...by,
    paymentMethods: [...((await shop.tenantConfigStore.getByTenantId(shop.tenantId))?.paymentMethods ?? []), plin],
  });
  const config = await updatePolicies(shop, {
    ...by,
    stockRotationPolicy: 'FEFO',
    emissionPoints: [{ series: 1, label: 'Caja 1', terminalId: shop.terminalId, fiscalSeries: { boleta: 'b001' } }],
  });
  return { sites: [restocked, sur], locations, paymentMethods, config };
}

it('the whole set-up is still there after the terminal was started again', async () => {
  const dbPath = join(folder, 'shop.db');
  const shop = await createTestShop({ dbPath });
  const { sites, locations, paymentMethods, config } = await setUp(shop);
  shop.adapters.db.close();

  const { db, readModelStore, tenantConfigStore, eventStore } = createSqliteCoreAdapters({ dbPath });
  expect(await readModelStore.listSites(shop.tenantId)).toEqual(sites);
  for (const location of locations) {
    expect(await readModelStore.getLocationById(location.locationId)).toEqual(location);
  }
  const stored = await tenantConfigStore.getByTenantId(shop.tenantId);
  expect(stored).toMatchObject({
    ...config,
    paymentMethods,
    businessProfile: { tradeName: 'Bodega Rosa', currency: 'PEN' },
    emissionPoints: [{ series: 1, fiscalSeries: { boleta: 'B001' } }],
  });
  expect(stored?.paymentMethods.at(-1)).toEqual({ ...plin, code: 'plin', reconciliationMode: 'declared' });
  const lastChange = (await eventStore.listByAggregate(shop.tenantId)).at(-1);
  expect(lastChange).toMatchObject({
    type: 'TenantConfigUpdated',
    payload: JSON.parse(JSON.stringify(config)),
    deviceTs: await tenantConfigStore.getVersion(shop.tenantId),
  });
  db.close();
});

describe('without the role', () => {
  const supervisor = 'No tienes permiso para esta operación. Se necesita un supervisor.';
  const admin = 'No tienes permiso para esta operación. Se necesita un administrador.';
  type Attempt = (shop: TestShop, by: ReturnType<TestShop['as']>) => Promise<unknown>;
  const siteId = 'centro';
  const locationId = 'tienda';

  it.each<[string, RoleCode, string, Attempt]>([
    ['createSite', 'stocker', supervisor, (shop, by) => createSite(shop, { ...by, code: 'x', name: 'X' })],
    ['updateSite', 'stocker', supervisor, (shop, by) => updateSite(shop, { ...by, siteId, name: 'X' })],
    ['deactivateSite', 'stocker', supervisor, (shop, by) => deactivateSite(shop, { ...by, siteId })],
    ['activateSite', 'stocker', supervisor, (shop, by) => activateSite(shop, { ...by, siteId })],
    [
      'assignLocationToSite',
      'stocker',
      supervisor,
      (shop, by) => assignLocationToSite(shop, { ...by, siteId, locationId }),
    ],
    [
      'createLocation',
      'stocker',
      supervisor,
      (shop, by) => createLocation(shop, { ...by, code: 'x', name: 'X', type: 'store' }),
    ],
    ['updateLocation', 'stocker', supervisor, (shop, by) => updateLocation(shop, { ...by, locationId, name: 'X' })],
    ['deactivateLocation', 'stocker', supervisor, (shop, by) => deactivateLocation(shop, { ...by, locationId })],
    ['activateLocation', 'stocker', supervisor, (shop, by) => activateLocation(shop, { ...by, locationId })],
    ['closeInitialLoad', 'cashier', supervisor, (shop, by) => closeInitialLoad(shop, { ...by, locationId })],
    ['reopenInitialLoad', 'supervisor', admin, (shop, by) => reopenInitialLoad(shop, { ...by, locationId })],
    [
      'updatePaymentMethods',
      'stocker',
      supervisor,
      (shop, by) => updatePaymentMethods(shop, { ...by, paymentMethods: [plin] }),
    ],
    [
      'updateBusinessProfile',
      'stocker',
      supervisor,
      (shop, by) => updateBusinessProfile(shop, { ...by, tradeName: 'X' }),
    ],
    ['updatePolicies', 'cashier', supervisor, (shop, by) => updatePolicies(shop, { ...by, layawayDays: 1 })],
    [
      'updatePolicies, access matrix',
      'supervisor',
      admin,
      (shop, by) => updatePolicies(shop, { ...by, navAccess: null }),
    ],
    [
      'updatePolicies, emission points',
      'supervisor',
      admin,
      (shop, by) => updatePolicies(shop, { ...by, emissionPoints: null }),
    ],
    [
      'updatePolicies, mode',
      'supervisor',
      admin,
      (shop, by) => updatePolicies(shop, { ...by, operationMode: 'invoicing_only' }),
    ],
  ])('%s is refused to a %s and writes nothing', async (_name, role, message, attempt) => {
    const shop = await createTestShop();
    const before = [
      await shop.readModelStore.listLocations(shop.tenantId, true),
      await shop.tenantConfigStore.getByTenantId(shop.tenantId),
    ];
    await expect(attempt(shop, shop.as(role))).rejects.toMatchObject({ message, code: 'insufficient_permissions' });
    expect(await shop.adapters.syncOutboxStore.listPending(10)).toEqual([]);
    expect([
      await shop.readModelStore.listLocations(shop.tenantId, true),
      await shop.tenantConfigStore.getByTenantId(shop.tenantId),
    ]).toEqual(before);
  });
});
