import type { LocationReadModel } from '../types/locations';
import type { SiteReadModel, SiteRestockConfig } from '../types/sites';
import { createTestShop, type TestShop, type TestShopOptions } from './shop';

export interface RestockedShop extends TestShop {
  /** "Depósito", which gives what "Almacén" lacks. */
  deposito: LocationReadModel;
  site: SiteReadModel & { restock: SiteRestockConfig };
}

/** The test shop as one site whose shop floor "Tienda" is refilled from "Almacén" and then from "Depósito". */
export async function createRestockedShop(options?: TestShopOptions): Promise<RestockedShop> {
  const shop = await createTestShop(options);
  const { readModelStore: store, tenantId, tienda, almacen } = shop;
  const siteId = 'centro';
  const deposito = { ...almacen, locationId: 'deposito', code: 'DEPOSITO', name: 'Depósito' };
  for (const location of [tienda, almacen, deposito]) await store.saveLocation({ ...location, siteId });
  const site = {
    tenantId,
    siteId,
    code: 'CENTRO',
    name: 'Centro',
    active: true,
    createdAt: tienda.createdAt,
    updatedAt: tienda.createdAt,
    restock: {
      enabled: true,
      fromLocationId: 'almacen',
      fromLocationIds: ['almacen', 'deposito'],
      toLocationId: 'tienda',
      outOfStockMinutes: 5,
      normalMinutes: 15,
    },
  };
  await store.saveSite(site);
  return { ...shop, deposito, site };
}
