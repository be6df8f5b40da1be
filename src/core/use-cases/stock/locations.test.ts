import { beforeEach, describe, expect, it } from 'vitest';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { StockBalanceReadModel } from '../../types/stock';
import {
  activateLocation,
  closeInitialLoad,
  createLocation,
  deactivateLocation,
  ensureInvoicingLocation,
  reopenInitialLoad,
  updateLocation,
} from './locations';

let shop: TestShop;
let by: ReturnType<TestShop['as']>;
beforeEach(async () => {
  shop = await createTestShop();
  by = shop.as('admin');
});

describe('locations', () => {
  it('each have a code of their own, and texts without stray blanks', async () => {
    const created = await createLocation(shop, {
      ...by,
      code: ' pr-1 ',
      name: ' Pasillo ',
      type: 'store',
      address: ' ',
    });
    expect(created).toMatchObject({ code: 'PR-1', name: 'Pasillo' });
    expect(created).not.toHaveProperty('address');
    await expect(createLocation(shop, { ...by, code: 'pr-1', name: 'Otro', type: 'store' })).rejects.toThrow(
      'Ya existe un almacén con el código "pr-1".',
    );
    await expect(updateLocation(shop, { ...by, locationId: 'tienda', code: 'pr-1' })).rejects.toThrow(
      'Ya existe un almacén con el código "PR-1".',
    );
  });

  it.each([
    [{ code: ' ' }, 'Falta Location code.'],
    [{ name: ' ' }, 'Falta Location name.'],
    [{ type: 'kiosk' as 'store' }, 'Invalid location type.'],
  ])('refuse %j', async (fault, message) => {
    const fields = { code: 'x', name: 'X', type: 'store', ...fault } as const;
    await expect(createLocation(shop, { ...by, ...fields })).rejects.toThrow(message);
    await expect(updateLocation(shop, { ...by, ...fields, locationId: 'tienda' })).rejects.toThrow(message);
  });

  it('can only be closed when they are empty, and not edited while they are closed', async () => {
    const balance = (productId: string, quantity: number): StockBalanceReadModel => ({
      tenantId: shop.tenantId,
      productId,
      locationId: 'almacen',
      ownership: 'owned',
      quantity,
      updatedAt: shop.clock.nowISO(),
    });
    const target = { ...by, locationId: 'almacen' };
    await shop.readModelStore.saveStockBalance(balance('arroz', 2.5));
    await shop.readModelStore.saveStockBalance(balance('sal', -3));
    await expect(deactivateLocation(shop, target)).rejects.toThrow(
      'No puedes desactivar el almacén "Almacén": tiene 2.5 unidad(es) en stock. ' +
        'Transfiérelas a otro almacén o ajústalas (merma) antes de desactivar.',
    );
    await shop.readModelStore.saveStockBalance(balance('arroz', 0));
    expect(await deactivateLocation(shop, target)).toMatchObject({ active: false });
    await expect(deactivateLocation(shop, target)).rejects.toThrow('Ese almacén ya está inactivo.');
    await expect(updateLocation(shop, { ...target, name: 'X' })).rejects.toThrow('No se edita un almacén inactivo.');
    await activateLocation(shop, target);
    await expect(activateLocation(shop, target)).rejects.toThrow('Ese almacén ya está activo.');
  });

  it('can close and reopen their initial load', async () => {
    const target = { ...by, locationId: 'almacen' };
    const closed = await closeInitialLoad(shop, target);
    expect(closed.initialLoad).toEqual({ closedAt: closed.updatedAt, closedBy: 'admin' });
    const reopened = await reopenInitialLoad(shop, target);
    expect(reopened).toEqual({ ...shop.almacen, updatedAt: reopened.updatedAt });
    const events = await shop.eventStore.listByAggregate('almacen');
    expect(events.map(({ payload }) => payload)).toMatchObject([
      { locationId: 'almacen', initialLoad: closed.initialLoad },
      { locationId: 'almacen', initialLoad: null },
    ]);
    await expect(closeInitialLoad(shop, { ...by, locationId: 'nada' })).rejects.toThrow(
      'Almacén no encontrado para este negocio.',
    );
  });
});

it('gives a business that only invoices one place to sell from, once', async () => {
  const ensure = () => ensureInvoicingLocation(shop, shop.tenantId, shop.terminalId);
  await deactivateLocation(shop, { ...by, locationId: 'tienda' });
  await deactivateLocation(shop, { ...by, locationId: 'almacen' });
  expect(await ensure()).toBeNull();
  await shop.configure({ operationMode: 'invoicing_only' });
  await createLocation(shop, { ...by, code: '__TRANSITO__', name: 'En tránsito', type: 'transit' });
  expect(await ensure()).toMatchObject({
    locationId: 'shop:principal',
    code: 'PRINCIPAL',
    name: 'Principal',
    type: 'store',
  });
  await deactivateLocation(shop, { ...by, locationId: 'shop:principal' });
  expect(await ensure()).toBeNull();
});
