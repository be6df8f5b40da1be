import { expect, it } from 'vitest';
import { enterStock, stockProduct } from '../../testing/selling';
import { createTestShop } from '../../testing/shop';
import { assignLocationToSite, createSite } from '../settings/sites';
import { transferStock } from '../stock/transfers';
import { getInterSiteAccount, recordInterSiteSettlement } from './inter-site';

it('what two places have settled stays settled when they get a site', async () => {
  const shop = await createTestShop();
  const who = { ...shop.as('admin'), terminalSeries: '01' };
  await stockProduct(shop, 'arroz');
  await enterStock(shop, 'arroz', 10, { locationId: 'almacen' });
  const road = { sourceLocationId: 'almacen', destinationLocationId: 'tienda' };
  await transferStock(shop, { ...who, ...road, lines: [{ productId: 'arroz', quantity: 4 }] });
  await recordInterSiteSettlement(shop, {
    ...who,
    fromSiteId: 'tienda',
    toSiteId: 'almacen',
    amount: 20,
    method: 'efectivo',
  });
  const account = async () =>
    (await getInterSiteAccount(shop, who)).map(({ saldo, compensaciones }) => [saldo, compensaciones.length]);
  expect(await account()).toEqual([[0, 1]]);

  const { siteId } = await createSite(shop, { ...who, code: 'CEN', name: 'Centro' });
  await assignLocationToSite(shop, { ...who, locationId: 'tienda', siteId });
  expect(await account()).toEqual([[0, 1]]);
  // Places of one site owe each other nothing.
  await assignLocationToSite(shop, { ...who, locationId: 'almacen', siteId });
  expect(await account()).toEqual([]);
});
