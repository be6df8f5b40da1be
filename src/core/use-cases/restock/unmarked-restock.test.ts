import { beforeEach, expect, it } from 'vitest';
import { createRestockedShop, type RestockedShop } from '../../testing/restocked-shop';
import { cart, cash, enterStock, openTestTill, sell, shopState, stockProduct, units } from '../../testing/selling';
import { brokenPromises } from '../../testing/stock-promise';
import { addPaymentToSale } from '../sales/add-payment';
import { deliverSale } from '../sales/delivery';
import { createSale } from '../sales/sales';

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

it('a sale takes goods only from the shop floor, and what is missing there comes from the warehouses', async () => {
  await stockProduct(shop, 'cola', 3);
  await stockProduct(shop, 'agua', 9);
  await enterStock(shop, 'cola', 2, { locationId: 'almacen' });
  await enterStock(shop, 'cola', 10, { locationId: 'deposito' });
  await sell(shop, [units('agua', 9), units('cola', 2)]);
  expect(await shop.readModelStore.listTransfers('shop')).toEqual([]);

  const sale = await sell(shop, [units('cola', 4), units('cola', 2)]);
  expect(await onHand('cola')).toEqual([0, 0, 7]);
  const transfers = await shop.readModelStore.listTransfers('shop');
  expect(transfers.map(({ sourceLocationId, lines }) => [sourceLocationId, lines[0]?.quantity])).toEqual([
    ['almacen', 2],
    ['deposito', 3],
  ]);
  expect(transfers[0]).toMatchObject({
    reason: `Reposición no marcada · Venta ${sale.orderNumber}`,
    restock: { kind: 'unmarked', saleId: sale.saleId },
  });
});

it('what the whole site lacks is refused, or sold without stock after everything else was brought', async () => {
  await stockProduct(shop, 'cola', 2);
  await enterStock(shop, 'cola', 1, { locationId: 'almacen' });
  const { saleId, totals } = await createSale(shop, cart(shop, [units('cola', 5)]));
  const before = await shopState(shop);
  const pay = () => addPaymentToSale(shop, cash(shop, saleId, totals.total));
  await expect(pay()).rejects.toMatchObject({ code: 'insufficient_stock' });
  expect(await shopState(shop)).toEqual(before);

  await shop.configure({ saleNegativePolicy: 'allow_provisional' });
  expect((await pay()).items).toMatchObject([{ provisionalQuantity: 2 }]);
  expect(await onHand('cola')).toEqual([-2, 0, 0]);
});

it('goods promised to others don’t stop a sale while the warehouses hold enough for all', async () => {
  await stockProduct(shop, 'cola', 4);
  await enterStock(shop, 'cola', 20, { locationId: 'almacen' });
  await shop.configure({ paymentPolicy: 'partial_allowed' });
  const layaway = await createSale(shop, cart(shop, [units('cola', 10)]));
  await addPaymentToSale(shop, cash(shop, layaway.saleId, 50));
  await sell(shop, [units('cola', 2)]);
  expect((await onHand('cola'))[0]).toBe(10);
  await expect(sell(shop, [units('cola', 13)])).rejects.toThrow('hay 10 comprometidos');
  await addPaymentToSale(shop, cash(shop, layaway.saleId, 50));
  expect(await onHand('cola')).toEqual([0, 12, 0]);
});

it('goods that come for a delivery first cover what the same sale took without stock', async () => {
  await shop.configure({ saleNegativePolicy: 'allow_provisional' });
  await stockProduct(shop, 'cola', 2);
  const { saleId } = await sell(shop, [units('cola', 5), units('cola', 2, { entregaDiferida: true })]);
  expect(await onHand('cola')).toEqual([-3, 0, 0]);

  await enterStock(shop, 'cola', 20, { locationId: 'almacen' });
  await deliverSale(shop, { ...shop.as('cashier'), saleId });
  expect(await onHand('cola')).toEqual([0, 15, 0]);
  const sale = await shop.readModelStore.getSaleById(saleId);
  expect(sale?.items[0]).toMatchObject({ provisionalQuantity: 3, provisionalReconciledQuantity: 3 });
  expect(sale?.items[1]).not.toHaveProperty('provisionalQuantity');
  expect(await brokenPromises(shop)).toEqual([]);
});
