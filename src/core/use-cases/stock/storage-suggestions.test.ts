import { beforeEach, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveTestProduct } from '../../testing/stock';
import type { LocationReadModel } from '../../types/locations';
import type { PurchaseReadModel } from '../../types/purchases';
import type { StorageSuggestionsQuery } from '../../types/storage-suggestions';
import { recordStockEntry } from './stock-entries';
import { suggestStorageLocations } from './storage-suggestions';

let shop: TestShop;

/** One site with a shop floor and the warehouses A and B; a kiosk stands alone. */
beforeEach(async () => {
  shop = await createTestShop();
  const site = {
    tenantId: 'shop',
    siteId: 'local',
    code: 'L',
    name: 'Local',
    active: true,
    createdAt: '',
    updatedAt: '',
  };
  await shop.readModelStore.saveSite(site);
  const place = (base: LocationReadModel, locationId: string, siteId?: string) =>
    shop.readModelStore.saveLocation({ ...base, locationId, code: locationId, name: locationId, siteId });
  await place(shop.tienda, 'tienda', 'local');
  await place(shop.almacen, 'B', 'local');
  await place(shop.almacen, 'A', 'local');
  await place(shop.tienda, 'kiosco');
  for (const productId of ['arroz', 'leche', 'pan']) await saveTestProduct(shop, { productId });
});

const suggest = async (query: Partial<StorageSuggestionsQuery> = {}) => {
  const productIds = ['arroz', 'leche', 'pan', 'arroz'];
  const answer = await suggestStorageLocations(shop, {
    actor: shop.actor('supervisor'),
    siteId: 'local',
    productIds,
    ...query,
  });
  const { siteId, porDefecto, sugerencias } = answer;
  return [siteId, porDefecto, ...sugerencias.map(({ locationId, motivo }) => `${locationId} ${motivo}`)];
};

const receive = (purchaseId: string, receivedAt: string, locationId: string, status: PurchaseReadModel['status']) =>
  shop.readModelStore.savePurchase({
    tenantId: 'shop',
    purchaseId,
    supplierName: 'Proveedor',
    createdBy: 'supervisor',
    terminalId: 'till-1',
    locationId: 'almacen',
    createdAt: receivedAt,
    receivedAt,
    status,
    totals: { subtotal: 0, taxTotal: 0, total: 0 },
    items: [
      {
        productId: 'arroz',
        sku: 'ARROZ',
        name: 'arroz',
        quantity: 1,
        unitCost: 1,
        costIncludesTax: false,
        taxRate: 0,
        unitCode: 'NIU',
        baseUnitCode: 'NIU',
        conversionFactor: 1,
        baseQuantity: 1,
        baseUnitCost: 1,
        lineSubtotal: 1,
        lineTax: 0,
        lineTotal: 1,
        locationId,
      },
    ],
  });

it('follows the latest reception, then the stock behind the shop floor, then the usual place', async () => {
  await receive('1', '2026-01-01', 'B', 'received');
  await receive('2', '2026-01-02', 'tienda', 'received');
  await receive('3', '2026-01-03', 'B', 'cancelled');
  await receive('4', '2026-01-04', 'kiosco', 'received');
  const stock = { ...shop.as('admin'), productId: 'leche' };
  await recordStockEntry(shop, { ...stock, locationId: 'tienda', quantity: 20 });
  await recordStockEntry(shop, { ...stock, locationId: 'A', quantity: 5 });
  await recordStockEntry(shop, { ...stock, locationId: 'B', quantity: 9 });
  expect(await suggest()).toEqual(['local', 'A', 'tienda ultima_recepcion', 'B stock', 'A por_defecto']);
  await shop.configure({ defaultReceiveLocationId: 'B' });
  expect(await suggest({ productIds: [] })).toEqual(['local', 'B']);
});

it('suggests no place where the worker may not receive goods', async () => {
  const actor = shop.actor('cashier', { permissions: ['receive_goods'], locationIds: ['tienda'] });
  expect(await suggest({ actor, productIds: ['pan'] })).toEqual(['local', 'tienda', 'tienda por_defecto']);
  await expect(suggest({ actor: shop.actor('cashier') })).rejects.toThrow('un supervisor');
});

it('suggests only the location itself if it has no site or its site is closed', async () => {
  const only = { siteId: undefined, productIds: ['pan'] };
  expect(await suggest({ ...only, locationId: 'B' })).toEqual(['local', 'A', 'A por_defecto']);
  expect(await suggest({ ...only, locationId: 'kiosco' })).toEqual(['kiosco', 'kiosco', 'kiosco por_defecto']);
  const site = await shop.readModelStore.getSiteById('local');
  if (site) await shop.readModelStore.saveSite({ ...site, active: false });
  expect(await suggest({ ...only, locationId: 'B' })).toEqual(['B', 'B', 'B por_defecto']);
  await expect(suggest({ ...only, locationId: 'nada' })).rejects.toThrow('Falta el local de la recepción.');
});
