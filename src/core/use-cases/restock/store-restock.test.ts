import { beforeEach, describe, expect, it } from 'vitest';
import { createRestockedShop, type RestockedShop } from '../../testing/restocked-shop';
import { cart, cash, enterStock, openTestTill, shopState, stockProduct, units } from '../../testing/selling';
import type { CompleteStoreRestock } from '../../types/store-restock';
import { addPaymentToSale } from '../sales/add-payment';
import { createSale } from '../sales/sales';
import { claimStoreRestock, releaseStoreRestockClaim } from './restock-claims';
import { completeStoreRestock } from './restock-round';
import { getStoreCapacities, setStoreCapacities } from './store-capacities';
import { getStoreRestockList, getStoreRestockOverview, summarizeStoreRestock } from './store-restock';
import { takeStoreRestockReference } from './store-restock-reference';

const siteId = 'centro';
let shop: RestockedShop;
beforeEach(async () => {
  shop = await createRestockedShop();
  await openTestTill(shop);
});

const onHand = async (productId: string) =>
  Promise.all(
    ['tienda', 'almacen', 'deposito'].map(
      async (id) => (await shop.readModelStore.getStockBalance('shop', productId, id))?.quantity ?? 0,
    ),
  );
const declare = (productId: string, capacity: number, reorderPoint?: number) =>
  setStoreCapacities(shop, { ...shop.as('supervisor'), siteId, items: [{ productId, capacity, reorderPoint }] });
const list = () => getStoreRestockList(shop, { actor: shop.actor('stocker'), siteId });
const round = (lines: CompleteStoreRestock['lines'], who = shop.as('stocker')) =>
  completeStoreRestock(shop, { ...who, siteId, lines });

describe('a round from the warehouses to the shop floor', () => {
  beforeEach(async () => {
    await stockProduct(shop, 'cola', 4);
    await enterStock(shop, 'cola', 6, { locationId: 'almacen' });
    await enterStock(shop, 'cola', 10, { locationId: 'deposito' });
    await declare('cola', 12);
  });

  it('lists what is missing and takes it from the first warehouse, then from the next', async () => {
    // A layaway made at the warehouse's own till keeps 2 of its 6.
    await shop.configure({ paymentPolicy: 'partial_allowed' });
    const layaway = await createSale(shop, cart(shop, [units('cola', 2)], { locationId: 'almacen' }));
    await addPaymentToSale(shop, cash(shop, layaway.saleId, 5));

    const { rows, sinCapacidad } = await list();
    expect(sinCapacidad).toBe(0);
    expect(rows).toMatchObject([
      {
        productId: 'cola',
        inStore: 4,
        reference: 12,
        toRestock: 8,
        inBackroom: 14,
        sources: [
          { locationId: 'almacen', quantity: 4 },
          { locationId: 'deposito', quantity: 10 },
        ],
      },
    ]);

    const claim = await claimStoreRestock(shop, { ...shop.as('stocker'), siteId, productId: 'cola', quantity: 8 });
    expect(await getStoreRestockOverview(shop, shop.actor('stocker'))).toMatchObject([{ pending: 1, inProgress: 1 }]);
    const done = await round([{ productId: 'cola', quantity: 8, claimId: claim.claimId }]);
    expect(await onHand('cola')).toEqual([12, 2, 6]);
    expect(done).toMatchObject({ internalNumber: 'T-00-000001 · T-00-000002' });
    const [first, second] = await shop.readModelStore.listTransfers('shop');
    expect(done.transferIds).toEqual([first?.transferId, second?.transferId]);
    expect(first).toMatchObject({
      sourceLocationId: 'almacen',
      reason: 'Reposición de tienda',
      restock: { kind: 'marked', claimedBy: 'stocker', claimedAt: claim.claimedAt },
    });
    expect(await shop.readModelStore.getStoreRestockClaimById(claim.claimId)).toMatchObject({
      status: 'done',
      quantity: 8,
      transferId: first?.transferId,
    });
    expect((await list()).rows).toEqual([]);
    expect(await summarizeStoreRestock(shop, shop.actor('stocker'))).toEqual([]);
  });

  it('a chosen warehouse gives all or nothing, and the whole round is refused if no warehouse has enough', async () => {
    const before = await shopState(shop);
    await expect(round([{ productId: 'cola', quantity: 7, sourceLocationId: 'almacen' }])).rejects.toThrow(
      'disponible: 6, solicitado: 7',
    );
    await expect(
      round([
        { productId: 'cola', quantity: 1, sourceLocationId: 'deposito' },
        { productId: 'cola', quantity: 20 },
      ]),
    ).rejects.toThrow('disponible: 6, solicitado: 11');
    await expect(round([{ productId: 'cola', quantity: 1, sourceLocationId: 'tienda' }])).rejects.toThrow(
      'Ese almacén no es uno de los que reponen esta tienda.',
    );
    await expect(round([{ productId: 'cola', quantity: Number.NaN }])).rejects.toThrow('no puede ser negativa');
    await expect(round([{ productId: 'cola', quantity: 0 }])).rejects.toThrow('No hay nada que registrar');
    expect(await shopState(shop)).toEqual(before);
  });

  it('nobody else can take what somebody is carrying, until they give it up', async () => {
    const claim = (who: string, quantity: number) =>
      claimStoreRestock(shop, { ...shop.as('stocker', { userId: who }), siteId, productId: 'cola', quantity });
    const { claimId, claimedAt } = await claim('ana', 3);
    expect(await claim('ana', 5)).toMatchObject({ claimId, claimedAt, quantity: 5 });
    await expect(claim('beto', 1)).rejects.toThrow('Otra persona ya está llevando ese producto a la tienda.');
    const beto = shop.as('stocker', { userId: 'beto' });
    await expect(round([{ productId: 'cola', quantity: 1 }], beto)).rejects.toThrow('Otra persona');
    await expect(round([{ productId: 'cola', quantity: 1, claimId }], beto)).rejects.toThrow(
      'Esa reposición la está llevando otra persona.',
    );
    await expect(releaseStoreRestockClaim(shop, { ...beto, claimId })).rejects.toThrow('Solo quien la tomó');

    const ana = shop.as('stocker', { userId: 'ana' });
    expect(await round([{ productId: 'cola', quantity: 0, claimId }], ana)).toEqual({});
    await expect(round([{ productId: 'cola', quantity: 1, claimId }], ana)).rejects.toThrow('ya no está en curso');
    const again = await claim('beto', 1);
    expect(await releaseStoreRestockClaim(shop, { ...shop.as('supervisor'), claimId: again.claimId })).toMatchObject({
      status: 'released',
    });
  });

  it('products that cannot be moved by count are not asked for', async () => {
    await stockProduct(shop, 'celular', 0, { trackingMode: 'serial' });
    await stockProduct(shop, 'vieja', 0, { active: false });
    await declare('celular', 3);
    await declare('vieja', 3);
    expect((await list()).rows.map(({ productId }) => productId)).toEqual(['cola']);
  });
});

describe('who restocks', () => {
  it('needs the right to do so, at a site of their own whose shop floor is refilled', async () => {
    const ask = (role: 'cashier' | 'stocker', locationIds: string[] = []) =>
      getStoreRestockList(shop, { actor: shop.actor(role, { locationIds }), siteId });
    await expect(ask('cashier')).rejects.toMatchObject({ code: 'insufficient_permissions' });
    await expect(ask('stocker', ['norte'])).rejects.toMatchObject({ code: 'location_forbidden' });
    expect(await ask('stocker', ['deposito'])).toMatchObject({ rows: [], reference: null });
    expect(await summarizeStoreRestock(shop, shop.actor('cashier'))).toEqual([]);

    const { restock: _, ...plain } = shop.site;
    await shop.readModelStore.saveSite(plain);
    await expect(ask('stocker')).rejects.toThrow('«Centro» no tiene la reposición de tienda encendida.');
    expect(await getStoreRestockOverview(shop, shop.actor('stocker'))).toEqual([]);
  });
});

describe('how much fits on the shelf', () => {
  it('is entered by a supervisor, who sees what the last month says about it', async () => {
    await stockProduct(shop, 'cola', 9);
    const { saleId, totals } = await createSale(shop, cart(shop, [units('cola', 3)]));
    await addPaymentToSale(shop, cash(shop, saleId, totals.total));
    const capacities = async () =>
      (await getStoreCapacities(shop, { actor: shop.actor('supervisor'), siteId })).rows.map(
        ({ productId: _, ...row }) => row,
      );
    expect(await capacities()).toEqual([{ inStore: 6, ratePerDay: 0.1, maxInStore: 9, basis: 'vendido' }]);

    await expect(declare('cola', 5, 5)).rejects.toThrow('tiene que ser menor que la capacidad');
    await expect(declare('cola', -1)).rejects.toThrow('La capacidad tiene que ser un número de cero o más.');
    await expect(declare('nada', 1)).rejects.toThrow('Producto no encontrado.');
    expect(await declare('cola', 10, 4)).toEqual({ saved: 1 });
    expect(await capacities()).toMatchObject([{ capacity: 10, reorderPoint: 4, basis: 'capacidad' }]);
    await declare('cola', 0, 3);
    expect(await capacities()).toMatchObject([{ basis: 'vendido' }]);
    expect(await shop.readModelStore.getReorderRule('shop', 'cola', 'tienda')).toMatchObject({ reorderPoint: 0 });
  });

  it('or is noted while the shop floor is full; a product without any stock keeps its level', async () => {
    await stockProduct(shop, 'cola', 9);
    await stockProduct(shop, 'agua', 4);
    await stockProduct(shop, 'pan', 5);
    const look = (role: 'stocker' | 'cashier' = 'stocker') =>
      takeStoreRestockReference(shop, { ...shop.as(role), siteId, source: 'tienda_completa' });
    await expect(look('cashier')).rejects.toMatchObject({ code: 'insufficient_permissions' });
    expect((await look()).levels).toEqual({ cola: 9, agua: 4, pan: 5 });

    const { saleId, totals } = await createSale(
      shop,
      cart(shop, [units('agua', 4), units('pan', 5), units('cola', 1)]),
    );
    await addPaymentToSale(shop, cash(shop, saleId, totals.total));
    for (const productId of ['pan', 'cola']) await enterStock(shop, productId, 3, { locationId: 'deposito' });
    await look();
    expect((await list()).reference?.levels).toEqual({ cola: 8, agua: 4 });
  });
});
