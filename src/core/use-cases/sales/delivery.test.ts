import { beforeEach, describe, expect, it } from 'vitest';
import { roundQuantity } from '../../domain/rounding';
import { createRestockedShop } from '../../testing/restocked-shop';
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
import { brokenPromises } from '../../testing/stock-promise';
import type { DeliverSaleCommand } from '../../types/sale-commands';
import { getReceipt } from '../documents/receipt-detail';
import { recordStockEntry } from '../stock/stock-entries';
import { receiveTransfer } from '../stock/transfer-arrivals';
import { addPaymentToSale } from './add-payment';
import { deliverSale } from './delivery';
import { createSale } from './sales';
import { voidSale } from './void-sale';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await openTestTill(shop);
  await stockProduct(shop, 'cola', 30);
});

const deliver = (saleId: string, lines?: DeliverSaleCommand['lines']) =>
  deliverSale(shop, { ...shop.as('cashier'), saleId, lines });
const onHand = async (productId: string, locationId = 'tienda') =>
  (await shop.readModelStore.getStockBalance('shop', productId, locationId))?.quantity ?? 0;

describe('a sale collected later', () => {
  it('is handed over part by part, each with its cost', async () => {
    const { saleId } = await sell(shop, [boxes('cola', 2), units('cola', 3)], {}, { entregaDiferida: true });
    const first = await deliver(saleId, [{ lineIndex: 0, quantity: 1 }]);
    expect(first).toMatchObject({
      deliveryStatus: 'partial',
      costOfGoodsSold: 60,
      items: [{ deliveredQuantity: 12 }, {}],
    });
    const before = await shopState(shop);
    await expect(deliver(saleId, [{ lineIndex: 0, quantity: 2 }])).rejects.toThrow(
      'De «cola» quedan 1 por entregar y se están entregando 2.',
    );
    await expect(deliver(saleId, [{ lineIndex: 9, quantity: 1 }])).rejects.toThrow('Esa línea no existe en la venta.');
    await expect(deliver(saleId, [{ lineIndex: 0, quantity: 0 }])).rejects.toThrow('No hay nada que entregar');
    expect(await shopState(shop)).toEqual(before);

    const last = await deliver(saleId);
    expect(last).toMatchObject({
      deliveryStatus: 'delivered',
      costOfGoodsSold: 135,
      items: [
        { deliveredQuantity: 24, lineCost: 120 },
        { deliveredQuantity: 3, lineCost: 15 },
      ],
    });
    expect(await onHand('cola')).toBe(3);
    await expect(deliver(saleId)).rejects.toThrow('Esta venta ya se entregó.');
  });

  it('costs what the goods for its first part cost, even if they come only with the second', async () => {
    shop = await createRestockedShop({ config: { saleNegativePolicy: 'allow_provisional' } });
    await openTestTill(shop);
    await stockProduct(shop, 'agua', 0, { standardCost: 2 });
    const { saleId } = await sell(shop, [units('agua', 9)], {}, { entregaDiferida: true });
    expect(await deliver(saleId, [{ lineIndex: 0, quantity: 3 }])).toMatchObject({ costOfGoodsSold: 6 });
    await enterStock(shop, 'agua', 20, { locationId: 'almacen' });
    expect(await deliver(saleId)).toMatchObject({ costOfGoodsSold: 45, items: [{ lineCost: 45 }] });
  });

  it.each([1.234, 1.236])('of %s kg owes nothing once all of it was handed over', async (quantity) => {
    const weighed = units('cola', quantity);
    const { saleId } = await sell(shop, [{ ...weighed, entregaDiferida: true }, weighed]);
    const names = { terminalLabel: String, operatorName: () => undefined };
    const owedOnReceipt = async () => {
      const receipt = await getReceipt(shop, 'shop', names, 'venta', saleId);
      if (receipt?.kind !== 'venta') return [];
      return receipt.lines.map((line) => roundQuantity(line.quantity - (line.deliveredQuantity ?? 0)));
    };
    expect(await owedOnReceipt()).toEqual([quantity, 0]);
    await deliver(saleId, [{ lineIndex: 0, quantity: 1 }]);
    const rest = roundQuantity(quantity - 1);
    expect(await owedOnReceipt()).toEqual([rest, 0]);
    expect((await deliver(saleId, [{ lineIndex: 0, quantity: rest }])).deliveryStatus).toBe('delivered');
  });

  it('must be paid first', async () => {
    const { saleId } = await createSale(shop, cart(shop, [units('cola', 1)]));
    await expect(deliver(saleId)).rejects.toThrow('Todavía no se puede entregar: la venta no está cobrada.');
  });
});

describe('goods of another shop of the business', () => {
  const sendFromNorth = (quantity: number, fields = {}) =>
    units('cola', quantity, { originSiteId: 'norte', ...fields });
  beforeEach(async () => {
    await shop.readModelStore.saveLocation({ ...shop.tienda, siteId: 'centro' });
    await shop.readModelStore.saveLocation({ ...shop.almacen, siteId: 'norte' });
  });

  it('are brought here only as far as this shop lacks them, and leave with the sale', async () => {
    await enterStock(shop, 'cola', 10, { locationId: 'almacen' });
    const sale = await sell(shop, [sendFromNorth(6), units('cola', 26), sendFromNorth(4)]);
    expect(sale.transferIds).toHaveLength(1);
    expect(sale).not.toHaveProperty('deliveryStatus');
    expect([await onHand('cola'), await onHand('cola', 'almacen')]).toEqual([0, 4]);
    const transfer = await shop.readModelStore.getTransferById(sale.transferIds?.[0] ?? '');
    expect(transfer).toMatchObject({ reason: `Venta ${sale.orderNumber}`, internalNumber: 'T-01-000001' });
  });

  it('sold without stock make the stock there negative, and are covered by what arrives there', async () => {
    await shop.configure({ saleNegativePolicy: 'allow_provisional' });
    await enterStock(shop, 'cola', 3, { locationId: 'almacen' });
    await sell(shop, [units('cola', 5, { shipFromSiteId: 'norte', originSiteId: 'norte' })]);
    expect([await onHand('cola'), await onHand('cola', 'almacen')]).toEqual([30, -2]);
    const restock = { productId: 'cola', quantity: 6, unitCost: 5 };
    await recordStockEntry(shop, { ...shop.as('admin'), ...restock, locationId: 'almacen' });
    expect([await onHand('cola'), await onHand('cola', 'almacen')]).toEqual([30, 4]);
    expect(await brokenPromises(shop)).toEqual([]);
    expect(await shop.readModelStore.listSalesAwaitingStock('shop', 'cola', 'almacen')).toEqual([]);
  });

  it('sent in two steps are delivered once they have arrived', async () => {
    await shop.configure({ transferMode: 'two_step' });
    await stockProduct(shop, 'radio');
    await enterStock(shop, 'radio', 2, { locationId: 'almacen' });
    const radio = units('radio', 2, { originSiteId: 'norte' });
    const sale = await sell(shop, [units('cola', 1), radio]);
    expect(sale.deliveryStatus).toBe('partial');
    await expect(deliver(sale.saleId)).rejects.toThrow('«radio» todavía va en camino: hay 2 en tránsito.');
    const supervisor = shop.as('supervisor');
    await expect(voidSale(shop, { ...supervisor, saleId: sale.saleId, reason: 'x' })).rejects.toThrow(
      'Esta venta tiene mercadería en tránsito (#T-01-000001). Resuélvela primero',
    );
    await receiveTransfer(shop, { ...supervisor, transferId: sale.transferIds?.[0] ?? '' });
    expect((await deliver(sale.saleId)).deliveryStatus).toBe('delivered');
    expect(await onHand('radio')).toBe(0);
  });

  it('with a serial are brought here if exactly that unit is there', async () => {
    await stockProduct(shop, 'fono', 1, { trackingMode: 'serial' }, { serialNumbers: ['HERE'] });
    await enterStock(shop, 'fono', 1, { locationId: 'almacen', serialNumbers: ['THERE'] });
    const phone = (serial: string) => units('fono', 1, { originSiteId: 'norte', serialNumbers: [serial] });
    expect((await sell(shop, [phone('THERE')])).transferIds).toHaveLength(1);
    expect(await sell(shop, [phone('HERE')])).not.toHaveProperty('transferIds');
  });

  it('must come from a shop that exists', async () => {
    const { saleId } = await createSale(shop, cart(shop, [units('cola', 1, { originSiteId: 'closed' })]));
    await expect(addPaymentToSale(shop, cash(shop, saleId, 10))).rejects.toThrow('sale de un local que no existe');
  });
});
