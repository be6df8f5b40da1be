import { expect, it } from 'vitest';
import type { StorageSuggestions } from '../../../core/types/storage-suggestions';
import type { TransferReadModel } from '../../../core/types/transfers';
import { useOrderForm } from './orders/useOrderForm';
import { useQuickPurchase } from './quick-purchase/useQuickPurchase';
import { useReceptionForm } from './receptions/useReceptionForm';
import { useReceptionTray } from './receptions/useReceptionTray';
import { openPurchasingWindow } from './testing';
import { useGuardado } from './useGuardado';
import { useLocalDeCompra } from './useLocalDeCompra';

let allowed: string[] | null = null;
let isNewShop = false;
const asked: { siteId?: string; locationId?: string; answer: (answer: StorageSuggestions) => void }[] = [];
const { shop, settle, openScreen, changed } = await openPurchasingWindow(
  {},
  {
    getAllowedLocations: () => allowed,
    listLocations: () => (isNewShop ? [] : shop.readModelStore.listLocations('shop')),
    listTransfers: () =>
      ['tienda', 'caja', 'puesto'].map(
        (destinationLocationId) =>
          ({
            transferId: destinationLocationId,
            destinationLocationId,
            sourceLocationId: 'almacen',
            status: 'shipped',
            shippedAt: at,
            lines: [],
          }) as unknown as TransferReadModel,
      ),
    suggestStorageLocations: (request) =>
      new Promise((answer) => {
        asked.push({ ...(request as object), answer });
      }),
  },
);
const at = shop.clock.nowISO();
const site = (siteId: string, name: string, active = true) =>
  shop.readModelStore.saveSite({ tenantId: 'shop', siteId, code: siteId, name, active, createdAt: at, updatedAt: at });
await site('centro', 'Centro');
await site('mercado', 'Mercado');
for (const [locationId, siteId] of [
  ['caja', 'centro'],
  ['puesto', 'mercado'],
]) {
  const place = { ...shop.almacen, locationId: locationId ?? '', code: locationId ?? '', name: locationId ?? '' };
  await shop.readModelStore.saveLocation({ ...place, siteId });
}

const open = () => openScreen('recepcion-proveedor', {}, useLocalDeCompra);

it.each([
  ['the given location’s shop', null, 'puesto', 'mercado'],
  ['the terminal’s own place, though it belongs to no shop', null, undefined, 'loc:tienda'],
  ['the first one where the worker may receive', ['puesto'], 'caja', 'mercado'],
])('chooses %s', async (_, places, given, expected) => {
  allowed = places;
  const { siteId, locales, cargarLocales } = await open();
  await cargarLocales(given);
  expect(siteId.value).toBe(expected);
  const offered = places ? ['mercado'] : ['centro', 'mercado', 'loc:almacen', 'loc:tienda'];
  expect(locales.value.map((place) => place.siteId)).toEqual(offered);
});

it.each([
  ['for this till', null, ['tienda']],
  ['that this worker may receive, wherever the till stands', ['puesto'], ['puesto']],
])('offers the transfers %s', async (_, places, expected) => {
  allowed = places;
  const tray = await openScreen('recepcion', undefined, useReceptionTray);
  await settle();
  expect(tray.shown.map(({ sourceId }) => sourceId)).toEqual(expected);
});

it.each([
  ['compra-rapida', () => useQuickPurchase()],
  ['orden-compra', () => useOrderForm()],
  ['recepcion-proveedor', () => useReceptionForm({})],
] as const)('a %s opened before there is a warehouse says so, and later uses the first one', async (kind, use) => {
  isNewShop = true;
  allowed = null;
  const form = await openScreen<typeof kind, { missing: string; siteId: string }>(kind, {}, use);
  expect(form.missing).toMatch(/^Esta terminal no tiene un almacén asignado. Ve a Almacenes/);
  isNewShop = false;
  await changed('location');
  await settle();
  expect(form.missing).not.toContain('almacén');
  expect(form.siteId).toBe('loc:tienda');
});

it('ignores the places of the shop chosen before, even if their answer comes last', async () => {
  const { siteId } = await open();
  siteId.value = 'centro';
  const { porDefecto, guardarEn } = await openScreen('recepcion-proveedor', {}, () =>
    useGuardado(siteId, () => ['arroz']),
  );
  siteId.value = 'loc:tienda';
  await settle();
  const [late, latest] = asked.slice(-2);
  expect([late?.siteId, latest?.locationId]).toEqual(['centro', 'tienda']);
  const answer = (place: string): StorageSuggestions => ({
    siteId: place,
    porDefecto: place,
    sugerencias: [],
    ubicaciones: [{ locationId: place, code: place, name: place, type: 'store' }],
  });
  latest?.answer(answer('tienda'));
  late?.answer(answer('caja'));
  await settle();
  expect(porDefecto.value).toBe('tienda');
  expect(guardarEn('arroz', 'caja')).toBe('tienda');
});
