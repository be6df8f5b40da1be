import { beforeEach, describe, expect, it } from 'vitest';
import { h } from 'vue';
import { stockProduct } from '../../../../core/testing/selling';
import { useStockElsewhere } from '../../../composables/useStockElsewhere';
import { createTestApp } from '../../../stores/testing';
import { cartLineOf } from '../sale-draft';
import { openSaleWindow } from '../testing';
import { useNegativeSaleHint } from './useNegativeSaleHint';
import { splitSerials, useSerialStock } from './useSerialStock';

const site = (siteId: string, name: string) => ({
  tenantId: 'shop',
  siteId,
  code: siteId,
  name,
  active: true,
  createdAt: '',
  updatedAt: '',
});
const { shop, openSale, push, changed, settle } = await openSaleWindow(undefined, {
  listSites: () => [site('centro', 'Centro'), site('norte', 'Norte'), site('sur', 'Sur')],
  getTerminalSiteId: () => 'centro',
  listStockLevels: () => ({
    complete: true,
    revision: 1,
    levels: { cemento: { tienda: 10, almacen: 30, puesto: 12, viejo: 4 } },
    consigned: {},
  }),
  listStockCommitments: () => [
    { productId: 'cemento', locationId: 'tienda', quantity: 4, sales: [] },
    { productId: 'cemento', locationId: 'almacen', quantity: 25, sales: [] },
  ],
  listInventoryLayers: () => [
    { ...layer, remainingQuantity: 1, serialNumbers: ['A'] },
    { ...layer, remainingQuantity: 0, serialNumbers: ['B'] },
  ],
});
const layer = { layerId: 'l', productId: 'celular', locationId: 'tienda', ownership: 'owned' as const, lotCode: '' };

const store = shop.readModelStore;
await store.saveLocation({ ...shop.tienda, siteId: 'centro' });
await store.saveLocation({ ...shop.almacen, siteId: 'norte' });
await store.saveLocation({ ...shop.almacen, locationId: 'puesto', code: 'P', name: 'Puesto', siteId: 'sur' });
await stockProduct(shop, 'cemento');
const cemento = await store.getProductById('cemento');
if (!cemento) throw new Error('No product.');
await changed('product', 'location', 'site');
const sale = await openSale();
const { draft, origins } = sale;

function within<Aid>(use: () => Aid): Aid {
  let aid: Aid | undefined;
  const screen = {
    setup() {
      aid = use();
      return () => h('p');
    },
  };
  createTestApp(screen).mount({ parent: null });
  if (!aid) throw new Error('Nothing made.');
  return aid;
}

beforeEach(settle);

it('names the other sites that have the goods, the one with most to spare first', () => {
  const falta = origins.faltaDeStock(cartLineOf(cemento, 0, 8));
  expect(falta).toMatchObject({ pedido: 8, disponible: 6, faltante: 2, comprometido: 4 });
  expect(falta?.opciones.map(({ name, qty, reservado }) => [name, qty, reservado])).toEqual([
    ['Sur', 12, 0],
    ['Norte', 30, 25],
  ]);
  expect(origins.faltaDeStock({ ...cartLineOf(cemento, 0, 1), productId: 'arena' })?.opciones).toEqual([]);
});

it('still says that the goods leave another site when there is enough here by now', () => {
  const line = cartLineOf(cemento, 0, 6);
  expect(origins.faltaDeStock(line)).toBeUndefined();
  expect(origins.faltaDeStock({ ...line, originSiteId: 'sur', shipFromSiteId: 'centro' })).toBeUndefined();
  expect(origins.faltaDeStock({ ...line, originSiteId: 'sur', shipFromSiteId: 'sur' })).toMatchObject({ faltante: 0 });
});

it('says how much there is elsewhere, with the name of the place if it is only one', async () => {
  const { elsewhereFor } = within(() => useStockElsewhere(true));
  await settle();
  expect(elsewhereFor('cemento')).toEqual({ qty: 46, label: '3 almacenes' });
  expect(elsewhereFor('arena')).toBeUndefined();
});

it('warns of lines that the stock of this site doesn’t cover, where that is allowed', async () => {
  const { lineWillGoNegative, stockFor } = within(() => useNegativeSaleHint(draft));
  await settle();
  expect(stockFor('cemento')).toBe(10);
  const six = cartLineOf(cemento, 0, 6);
  draft.cart = [six, six];
  expect(lineWillGoNegative(six)).toBe(false);
  await shop.configure({ saleNegativePolicy: 'allow_provisional' });
  await push({ areaVersions: { tenant: 2 } });
  await settle();
  expect(lineWillGoNegative(six)).toBe(true);
  draft.cart = [six];
  expect(lineWillGoNegative(six)).toBe(false);
});

describe('typed serial numbers', () => {
  const serials = within(() => useSerialStock());

  it('are told apart by lines and commas', () => {
    expect(splitSerials(' A, B\nC,\n')).toEqual(['A', 'B', 'C']);
  });

  it.each([
    ['', 'Ingresa al menos una serie.', ''],
    ['Z, Z', 'Hay números de serie repetidos.', ''],
    ['S', 'La serie S ya está en esta venta.', ''],
    ['B', '', 'La serie B no está en stock.'],
    ['A', '', ''],
  ])('%j: %s %s', async (typed, before, once) => {
    const sold = new Set(['S']);
    const loading = serials.cargar('celular');
    expect(serials.problema(splitSerials(typed), sold)).toBe(before);
    await loading;
    expect(serials.problema(splitSerials(typed), sold)).toBe(before || once);
  });
});
