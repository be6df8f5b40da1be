import { beforeEach, expect, it } from 'vitest';
import { cart, cash, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { addPaymentToSale } from './add-payment';
import { deliverSale } from './delivery';
import { createSale } from './sales';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop({ config: { paymentPolicy: 'partial_allowed' } });
  await openTestTill(shop);
});

const deliver = (saleId: string, quantity?: number) =>
  deliverSale(shop, { ...shop.as('cashier'), saleId, lines: quantity ? [{ lineIndex: 0, quantity }] : undefined });

const payNowCollectLater = (quantity: number) => sell(shop, [units('cola', quantity)], {}, { entregaDiferida: true });

it('who paid first is served first, and the next gets what is left', async () => {
  await stockProduct(shop, 'cola', 8);
  const first = await payNowCollectLater(5);
  const second = await payNowCollectLater(5);
  await expect(deliver(second.saleId)).rejects.toThrow('solo quedan 3 disponibles y se piden 5');
  await deliver(second.saleId, 3);
  await expect(sell(shop, [units('cola', 1)])).rejects.toThrow('comprometidos para otras ventas');
  expect(await deliver(first.saleId)).toMatchObject({ deliveryStatus: 'delivered' });
});

it('a layaway that is paid off gets its goods before later sales, unless its term is over', async () => {
  await stockProduct(shop, 'cola', 8);
  const layAway = async (layawayDays: number) => {
    const { saleId } = await createSale(shop, cart(shop, [units('cola', 5)]));
    return addPaymentToSale(shop, cash(shop, saleId, 10, { layawayDays }));
  };
  const first = await layAway(30);
  const expired = await layAway(30);
  const [advance] = expired.advances ?? [];
  await shop.readModelStore.saveSale({
    ...expired,
    advances: advance && [{ ...advance, at: '2020-01-01T00:00:00.000Z' }],
  });
  await payNowCollectLater(5);
  await expect(addPaymentToSale(shop, cash(shop, expired.saleId, 40))).rejects.toThrow('hay 10 comprometidos');
  expect(await addPaymentToSale(shop, cash(shop, first.saleId, 40))).toMatchObject({ status: 'paid' });
});

it('a unit with a serial is promised to one customer only', async () => {
  await stockProduct(shop, 'radio', 2, { trackingMode: 'serial' }, { serialNumbers: ['a', 'b'] });
  const radio = (serial: string) => [units('radio', 1, { serialNumbers: [serial] })];
  const taken = 'La serie a está comprometida para otra venta (separación o pedido sin entregar): elige otra unidad.';
  const first = await sell(shop, radio('a'), {}, { entregaDiferida: true });
  await expect(sell(shop, radio('a'))).rejects.toThrow(taken);
  await expect(sell(shop, radio('a'), {}, { entregaDiferida: true })).rejects.toThrow(taken);
  const { saleId } = await createSale(shop, cart(shop, radio('a')));
  await expect(addPaymentToSale(shop, cash(shop, saleId, 1))).rejects.toThrow(taken);

  const laidAway = await createSale(shop, cart(shop, radio('b')));
  await addPaymentToSale(shop, cash(shop, laidAway.saleId, 1));
  await expect(sell(shop, radio('b'))).rejects.toThrow('La serie b está comprometida');
  await addPaymentToSale(shop, cash(shop, laidAway.saleId, 9));
  expect(await deliver(first.saleId)).toMatchObject({ deliveryStatus: 'delivered' });
});
