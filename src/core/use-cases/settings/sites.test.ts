import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import { createLocation, deactivateLocation } from '../stock/locations';
import {
  activateSite,
  assignLocationToSite,
  createSite,
  deactivateSite,
  ensureSitesForLocations,
  updateSite,
} from './sites';

let shop: TestShop;
let by: ReturnType<TestShop['as']>;
beforeEach(async () => {
  shop = await createTestShop();
  by = shop.as('supervisor');
});

const place = (locationId: string, siteId: string) => assignLocationToSite(shop, { ...by, locationId, siteId });

describe('sites', () => {
  it('are the only ones with their code, even while inactive', async () => {
    const { siteId } = await createSite(shop, { ...by, code: 'SUR', name: 'Sur' });
    await deactivateSite(shop, { ...by, siteId });
    const taken = 'Ya existe un local con el código "SUR".';
    await expect(createSite(shop, { ...by, code: ' sur ', name: 'Otro' })).rejects.toThrow(taken);
    const norte = await createSite(shop, { ...by, code: 'norte', name: 'Norte' });
    await expect(updateSite(shop, { ...by, siteId: norte.siteId, code: 'sur' })).rejects.toThrow(taken);
    await updateSite(shop, { ...by, siteId, code: ' sur ', name: 'Sur 2' });
  });

  it('are refilled only from active places of their own', async () => {
    const { siteId } = await createSite(shop, { ...by, code: 'centro', name: 'Centro' });
    const restock = {
      enabled: true,
      fromLocationId: 'almacen',
      toLocationId: 'tienda',
      outOfStockMinutes: 5,
      normalMinutes: 15,
    };
    const refill = (changes = {}) => updateSite(shop, { ...by, siteId, restock: { ...restock, ...changes } });

    await expect(refill({ fromLocationId: 'nada' })).rejects.toThrow('El almacén del que se repone no existe.');
    await place('almacen', siteId);
    await expect(refill()).rejects.toThrow('La tienda tiene que ser una ubicación de este local.');
    await place('tienda', siteId);
    expect((await refill()).restock).toMatchObject({ fromLocationIds: ['almacen'], toLocationId: 'tienda' });
    await deactivateLocation(shop, { ...by, locationId: 'almacen' });
    await expect(refill()).rejects.toThrow('El almacén del que se repone está desactivado.');

    const renamed = await updateSite(shop, { ...by, siteId, name: 'Centro 2' });
    expect(renamed.restock).toMatchObject({ fromLocationIds: ['almacen'] });
    const event = (await shop.eventStore.listByAggregate(siteId)).at(-1);
    expect(event?.payload).toMatchObject({
      name: 'Centro 2',
      restock: renamed.restock,
      transferMode: null,
      yape: null,
    });
  });

  it('can be closed only after their places were closed or moved', async () => {
    const { siteId } = await createSite(shop, { ...by, code: 'centro', name: 'Centro' });
    await place('almacen', siteId);
    await place('tienda', siteId);
    const close = () => deactivateSite(shop, { ...by, siteId });
    await expect(close()).rejects.toThrow('Ese local todavía tiene 2 almacenes activos. Desactívalos o muévelos');
    await deactivateLocation(shop, { ...by, locationId: 'tienda' });
    await expect(close()).rejects.toThrow('Ese local todavía tiene 1 almacén activo. Desactívalos o muévelos');
    await deactivateLocation(shop, { ...by, locationId: 'almacen' });
    expect(await close()).toMatchObject({ active: false });
    await expect(place('tienda', siteId)).rejects.toThrow('Ese local está desactivado: reactívalo');
    await activateSite(shop, { ...by, siteId });
    await place('tienda', siteId);
  });

  it('of another business are not found', async () => {
    const { siteId } = await createSite(shop, { ...by, code: 'centro', name: 'Centro' });
    const stranger = { ...by, actor: shop.actor('admin', { tenantId: 'otro' }) };
    await expect(updateSite(shop, { ...stranger, siteId, name: 'X' })).rejects.toThrow('No se encontró el local.');
    await expect(assignLocationToSite(shop, { ...stranger, siteId, locationId: 'tienda' })).rejects.toThrow(
      'No se encontró el almacén.',
    );
  });
});

describe('locations without a site', () => {
  const migrate = () => ensureSitesForLocations(shop, { tenantId: shop.tenantId });

  it('get the one with their code at the next start, or else a new one', async () => {
    const known = await createSite(shop, { ...by, code: 'tienda', name: 'Local' });
    await createLocation(shop, { ...by, code: '__TRANSITO__', name: 'En tránsito', type: 'transit' }, 'transito');
    const sites = await migrate();
    expect(sites).toEqual([
      known,
      expect.objectContaining({
        siteId: 'site-almacen',
        code: 'ALMACEN',
        name: 'Almacén',
        createdAt: shop.almacen.createdAt,
      }),
    ]);
    const locations = await shop.readModelStore.listLocations(shop.tenantId);
    expect(Object.fromEntries(locations.map(({ locationId, siteId }) => [locationId, siteId]))).toEqual({
      almacen: 'site-almacen',
      tienda: known.siteId,
      transito: undefined,
    });
    expect(await shop.readModelStore.getLocationById('almacen')).toEqual({ ...shop.almacen, siteId: 'site-almacen' });

    const written = (await shop.adapters.syncOutboxStore.listPending(100)).length;
    expect(await migrate()).toHaveLength(2);
    expect(await shop.adapters.syncOutboxStore.listPending(100)).toHaveLength(written);
  });

  it('get the same one on every terminal', async () => {
    const other = await createTestShop({ terminalId: 'till-2', clock: shop.clock });
    await other.readModelStore.saveLocation(shop.almacen);
    await other.readModelStore.saveLocation(shop.tienda);
    await migrate();
    await ensureSitesForLocations(other, { tenantId: other.tenantId });
    const written = await shop.adapters.syncOutboxStore.listPending(100);
    expect(written.map(({ eventId }) => eventId)).toEqual([
      'genesis-site-almacen',
      'genesis-site-link-almacen',
      'genesis-site-tienda',
      'genesis-site-link-tienda',
    ]);
    expect(await other.adapters.syncOutboxStore.listPending(100)).toEqual(written);
  });
});
