import { beforeEach, describe, expect, it } from 'vitest';
import { promotion } from '../../testing/promotions';
import { aSaleReturn } from '../../testing/records';
import {
  boxes,
  cart,
  cash,
  enterStock,
  openTestTill,
  sell,
  shopState,
  stockProduct,
  units,
} from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { buildStoreCreditMovement, getStoreCreditBalance } from '../documents/store-credit';
import { recordStockEntry } from '../stock/stock-entries';
import { addPaymentToSale } from './add-payment';
import { deliverSale } from './delivery';
import { createSale } from './sales';
import { voidSale } from './void-sale';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await openTestTill(shop);
  await stockProduct(shop, 'cola', 20);
});

const discard = (saleId: string, who = shop.as('supervisor'), reason = 'Se equivocó') =>
  voidSale(shop, { ...who, saleId, reason });
const stockOf = async (productId: string) => {
  const balance = await shop.readModelStore.getStockBalance('shop', productId, 'tienda');
  const layers = await shop.readModelStore.listInventoryLayersByProduct('shop', productId, true);
  return [balance?.quantity, layers.reduce((sum, layer) => sum + layer.remainingQuantity, 0)];
};

async function refused(saleId: string, message: string, who = shop.as('supervisor')) {
  const before = await shopState(shop);
  await expect(discard(saleId, who)).rejects.toThrow(message);
  expect(await shopState(shop)).toEqual(before);
}

describe('voiding a sale', () => {
  it('brings back its goods at what they cost, also those delivered later, and says so', async () => {
    await enterStock(shop, 'cola', 10, { unitCost: 8, grossUnitCost: 9 });
    const { saleId } = await sell(shop, [boxes('cola', 1), units('cola', 10, { entregaDiferida: true })]);
    await deliverSale(shop, { ...shop.as('cashier'), saleId });
    expect(await stockOf('cola')).toEqual([8, 8]);

    const voided = await discard(saleId);
    expect(voided).toMatchObject({ status: 'voided', voided: { reason: 'Se equivocó', by: 'supervisor' } });
    expect(await stockOf('cola')).toEqual([30, 30]);
    const layers = await shop.readModelStore.listInventoryLayersByProduct('shop', 'cola', true);
    const value = layers.reduce((sum, layer) => sum + layer.remainingQuantity * layer.unitCost, 0);
    expect(value).toBe(20 * 5 + 10 * 8);
    expect(
      layers.filter((layer) => layer.grossUnitCost === 9).reduce((sum, one) => sum + one.remainingQuantity, 0),
    ).toBe(10);
    const [notice] = await shop.readModelStore.listNotifications('shop', '');
    expect(notice).toMatchObject({ notificationId: `void:${saleId}`, title: 'Venta anulada' });
    await refused(saleId, 'Esa venta ya está anulada.');
  });

  it('is allowed to a cashier only for a sale that they began and nobody paid', async () => {
    const mine = await createSale(shop, cart(shop, [units('cola', 1)]));
    await refused(mine.saleId, 'Se necesita un supervisor', shop.as('cashier', { userId: 'other' }));
    const seller = shop.as('stocker', { userId: 'cashier', permissions: ['sell'] });
    expect((await discard(mine.saleId, seller)).status).toBe('voided');
    const told = () => shop.readModelStore.listNotifications('shop', '');
    expect(await told()).toMatchObject([{ detail: `${mine.orderNumber} · S/ ${mine.totals.total.toFixed(2)}` }]);
    // The window voids the sale that it had created for a payment that was then refused. Nobody needs a notice of that.
    const refusedFirst = await createSale(shop, cart(shop, [units('cola', 1)]));
    await voidSale(shop, {
      ...shop.as('cashier'),
      saleId: refusedFirst.saleId,
      reason: 'Cobro no completado',
      neverCharged: true,
    });
    expect(await told()).toHaveLength(1);
    const paid = await sell(shop, [units('cola', 1)]);
    await refused(paid.saleId, 'Se necesita un supervisor', shop.as('cashier'));
    await shop.configure({ paymentPolicy: 'partial_allowed' });
    const layaway = await createSale(shop, cart(shop, [units('cola', 2)]));
    await addPaymentToSale(shop, cash(shop, layaway.saleId, 5));
    await refused(layaway.saleId, 'Se necesita un supervisor', shop.as('cashier'));
    expect((await discard(layaway.saleId)).status).toBe('voided');
    await expect(discard(paid.saleId, shop.as('supervisor'), ' ')).rejects.toThrow('Anular exige un motivo.');
  });

  it('gives back the promotion’s units and the store credit', async () => {
    const period = { startsAt: '2020-01-01T00:00:00.000Z', endsAt: '2099-01-01T00:00:00.000Z' };
    await shop.readModelStore.savePromotion(promotion({ tenantId: 'shop', maxUnits: 50, ...period }));
    const issued = { customerId: 'V-1', voucherCode: 'V-1', type: 'issued', amount: 18, note: '' } as const;
    const credit = buildStoreCreditMovement(shop, shop.as('cashier'), issued);
    await shop.readModelStore.saveStoreCreditMovement(credit.movement);
    const { saleId } = await createSale(shop, cart(shop, [units('cola', 2, { unitPrice: 9 })]));
    const payment = { methodCode: 'store_credit', amount: 18, storeCreditVoucher: 'V-1' };
    await addPaymentToSale(shop, cash(shop, saleId, 0, { payment }));
    const state = async () => [
      (await shop.readModelStore.getPromotionById('promo'))?.unitsUsed,
      await getStoreCreditBalance(shop, 'shop', 'V-1'),
    ];
    expect(await state()).toEqual([2, 0]);
    await discard(saleId);
    expect(await state()).toEqual([0, 18]);
  });

  it('is possible for a sale made without stock until a delivery has covered it', async () => {
    await shop.configure({ saleNegativePolicy: 'allow_provisional' });
    const first = await sell(shop, [units('cola', 26)]);
    const second = await sell(shop, [units('cola', 2)]);
    expect(await stockOf('cola')).toEqual([-8, 0]);
    await discard(first.saleId);
    // The goods that came back cover the other sale, like any goods that arrive.
    expect(await stockOf('cola')).toEqual([18, 18]);
    await refused(second.saleId, 'ya se reconcilió con una compra que llegó');

    const third = await sell(shop, [units('cola', 20)]);
    await recordStockEntry(shop, { ...shop.as('supervisor'), productId: 'cola', locationId: 'tienda', quantity: 5 });
    await refused(third.saleId, 'ya se reconcilió con una compra que llegó');
  });

  it('is refused once goods have come back with a credit note', async () => {
    const { saleId } = await sell(shop, [units('cola', 1)]);
    await shop.readModelStore.saveSaleReturn(aSaleReturn('return', { originalSaleId: saleId }));
    await refused(saleId, 'Esta venta ya tiene una devolución');
  });
});
