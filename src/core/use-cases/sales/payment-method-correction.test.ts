import { beforeEach, expect, it } from 'vitest';
import { cart, cash, openTestTill, sell, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { CorrectPaymentMethodCommand } from '../../types/sale-commands';
import { addPaymentToSale } from './add-payment';
import { correctSalePaymentMethod } from './payment-method-correction';
import { createSale } from './sales';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await openTestTill(shop);
  await stockProduct(shop, 'cola', 20);
});

const correct = (saleId: string, methodCode: string, fields: Partial<CorrectPaymentMethodCommand> = {}) =>
  correctSalePaymentMethod(shop, {
    ...shop.as('supervisor'),
    saleId,
    paymentIndex: 0,
    methodCode,
    reason: ' Era tarjeta ',
    ...fields,
  });

it('one part of a divided payment gets its true method and keeps a note of the wrong one', async () => {
  const { saleId } = await createSale(shop, cart(shop, [units('cola', 2)]));
  const splits = [
    { methodCode: 'cash', amount: 12 },
    { methodCode: 'cash', amount: 8 },
  ];
  const payment = { methodCode: 'mixed', amount: 20, splits };
  await addPaymentToSale(shop, cash(shop, saleId, 0, { payment }));
  await expect(correct(saleId, 'card')).rejects.toThrow('Es un pago dividido: indica cuál de sus partes se corrige.');
  await correct(saleId, 'card', { splitIndex: 1 });
  const { payments, totals, status } = await correct(saleId, 'cash', { splitIndex: 1, reason: 'No, efectivo' });
  expect([status, totals.total, payments[0]?.splits?.[0]]).toEqual(['paid', 20, splits[0]]);
  expect(payments[0]?.splits?.[1]).toMatchObject({
    methodCode: 'cash',
    amount: 8,
    corrections: [
      { from: 'cash', to: 'card', reason: 'Era tarjeta', by: 'supervisor' },
      { from: 'card', to: 'cash' },
    ],
  });
  expect(await shop.readModelStore.getSaleById(saleId)).toMatchObject({
    payments: JSON.parse(JSON.stringify(payments)),
  });
});

it('refuses what a correction can’t put right', async () => {
  const { saleId } = await sell(shop, [units('cola', 1)]);
  const cases: [methodCode: string, fields: Partial<CorrectPaymentMethodCommand>, message: string][] = [
    ['card', shop.as('cashier'), 'Se necesita un supervisor'],
    ['card', { reason: ' ' }, 'exige un motivo'],
    ['card', { paymentIndex: 1 }, 'No se encontró ese pago de la venta.'],
    ['cheque', {}, 'Ese medio de pago no existe o está desactivado.'],
    ['credit', {}, 'A crédito y el saldo a favor no se corrigen así'],
    ['mixed', {}, 'Elige con qué se pagó'],
    ['cash', {}, 'Ese pago ya está en ese medio.'],
  ];
  for (const [methodCode, fields, message] of cases) {
    await expect(correct(saleId, methodCode, fields)).rejects.toThrow(message);
  }
  const session = await openTestTill(shop);
  await shop.readModelStore.saveCashSession({ ...session, status: 'closed' });
  await expect(correct(saleId, 'card')).rejects.toThrow('La caja de esa venta ya se cerró');
});
