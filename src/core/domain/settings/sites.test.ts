import { describe, expect, it } from 'vitest';
import type { LocationReadModel } from '../../types/locations';
import { buildLocationModel } from '../stock/location-model';
import { buildSiteModel, reglasDeCompra, resolveLineSite, updateSiteModel, validateRestockConfig } from './sites';

const at = '2026-01-01T00:00:00.000Z';
const later = '2026-02-01T00:00:00.000Z';
const site = buildSiteModel({
  tenantId: 't1',
  siteId: 's1',
  code: ' sur ',
  name: ' Local Sur ',
  address: ' ',
  nowISO: at,
});
const restock = {
  enabled: true,
  fromLocationId: 'a',
  toLocationId: 'tienda',
  outOfStockMinutes: 1,
  normalMinutes: 1440,
};

describe('the restock of a shop floor', () => {
  it('names one source or several', () => {
    expect(validateRestockConfig({ ...restock, fromLocationIds: [] }).fromLocationIds).toEqual(['a']);
    const several = validateRestockConfig({ ...restock, enabled: undefined, fromLocationIds: ['b', 'c'] });
    expect(several).toMatchObject({ enabled: false, fromLocationId: 'b', fromLocationIds: ['b', 'c'] });
  });

  it.each([
    [{ fromLocationId: '' }, 'Para reponer la tienda hay que elegir el almacén y la tienda del local.'],
    [{ toLocationId: 'a' }, 'El almacén del que se repone y la tienda tienen que ser ubicaciones distintas.'],
    [{ fromLocationIds: ['a', 'a'] }, 'Cada almacén del que se repone va una sola vez en la lista.'],
    [
      { outOfStockMinutes: 0, normalMinutes: 0 },
      'El tiempo de producto agotado tiene que ser un número entero de minutos entre 1 y 1440.',
    ],
    [
      { normalMinutes: 2.5 },
      'El tiempo de reposición normal tiene que ser un número entero de minutos entre 1 y 1440.',
    ],
  ])('refuses %j', (fault, message) => {
    expect(() => validateRestockConfig({ ...restock, ...fault })).toThrow(message);
  });

  it('removes its shop floor from the purchasing rules while it is switched on', () => {
    const rules = [{ locationId: 'tienda' }, { locationId: 'a' }];
    const refilled = updateSiteModel(site, { restock, nowISO: later });
    const off = updateSiteModel(site, { restock: { ...restock, enabled: false }, nowISO: later });
    expect(reglasDeCompra(rules, [site, refilled])).toEqual([{ locationId: 'a' }]);
    expect(reglasDeCompra(rules, [site, off])).toEqual(rules);
  });
});

describe('changing a site', () => {
  it('keeps what the change leaves out and removes what it empties', () => {
    const full = updateSiteModel(site, { address: ' Av. Sol 1 ', transferMode: 'two_step', restock, nowISO: at });
    expect(updateSiteModel(full, { name: 'Sur', nowISO: later })).toEqual({ ...full, name: 'Sur', updatedAt: later });
    expect(updateSiteModel(full, { address: '', transferMode: null, restock: null, nowISO: at })).toEqual(site);
    expect(() => updateSiteModel(full, { code: ' ', nowISO: at })).toThrow('Falta el código del local.');
  });

  it('keeps the history of the Yape account', () => {
    const first = updateSiteModel(site, { numeroYape: { numero: '987654321', titular: 'Ana' }, nowISO: at });
    const renamed = updateSiteModel(first, { numeroYape: { numero: '987654321', titular: 'Ana R.' }, nowISO: later });
    expect(renamed.yape?.cuentas).toEqual([{ numero: '987654321', titular: 'Ana R.', desde: at }]);
    const closed = updateSiteModel(renamed, { numeroYape: null, nowISO: later });
    expect(closed.yape?.cuentas).toEqual([{ numero: '987654321', titular: 'Ana R.', desde: at, hasta: later }]);
    expect(updateSiteModel(site, { numeroYape: null, nowISO: at })).toEqual(site);
  });
});

it('finds where the goods of a sale may come from', () => {
  const place = (locationId: string, changes: Partial<LocationReadModel>): LocationReadModel => ({
    ...buildLocationModel({
      tenantId: 't1',
      locationId,
      code: locationId,
      name: locationId,
      type: 'store',
      nowISO: at,
    }),
    ...changes,
  });
  const locations = [
    place('tienda', { siteId: 's1' }),
    place('deposito', { siteId: 's1', type: 'warehouse' }),
    place('danados', { siteId: 's1', type: 'damaged' }),
    place('cerrado', { siteId: 's1', active: false }),
    place('suelto', {}),
  ];
  expect(resolveLineSite(locations, 'tienda')).toEqual({ siteId: 's1', locationIds: ['tienda', 'deposito'] });
  expect(resolveLineSite(locations, 'suelto')).toEqual({ siteId: 'suelto', locationIds: ['suelto'] });
  expect(resolveLineSite(locations, 'otro')).toEqual({ siteId: 'otro', locationIds: ['otro'] });
  expect(resolveLineSite(locations, 'tienda', 's9')).toEqual({ siteId: 's9', locationIds: ['tienda'] });
});
