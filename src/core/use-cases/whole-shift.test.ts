import { expect, it } from 'vitest';
import { cart, cash, sell, stockProduct, units } from '../testing/selling';
import { createTestShop } from '../testing/shop';
import { brokenPromises } from '../testing/stock-promise';
import type { PaymentInput } from '../types/sales';
import { listCustomerBalances, recordCustomerPayment } from './accounts/receivables';
import { getCashSessionLedger } from './cash/cash-ledger';
import { addCashMovement } from './cash/cash-movements';
import { closeCashSession, openCashSession } from './cash/cash-sessions';
import { getVentasDelDia } from './cash/ventas-del-dia';
import { createCustomer } from './documents/customers';
import { devolverVenta } from './documents/returns';
import { getProfitability } from './reports/profitability';
import { heldGoods } from './restock/store-restock';
import { addPaymentToSale } from './sales/add-payment';
import { corregirVenta } from './sales/corregir-venta';
import { createSale } from './sales/sales';
import { voidSale } from './sales/void-sale';

it('a whole shift adds up: its drawer, its stock, its debts and its profit', async () => {
  const shop = await createTestShop({ config: { paymentPolicy: 'partial_allowed' } });
  const store = shop.readModelStore;
  const cashier = shop.as('cashier');
  const supervisor = { ...shop.as('supervisor'), terminalSeries: '01' };
  // Everything costs 5 a unit and sells at 10.
  await stockProduct(shop, 'arroz', 100);
  await stockProduct(shop, 'queso', 20);
  const { customerId } = await createCustomer(shop, { ...cashier, code: 'ANA', name: 'Ana' });

  const { sessionId, openedAt } = await openCashSession(shop, {
    ...cashier,
    openingAmount: 100,
    openingAmounts: [
      { methodCode: 'cash', amount: 100 },
      { methodCode: 'wallet_yape', amount: 20 },
    ],
  });
  const charge = (quantity: number, payment: PaymentInput, buyer?: string) =>
    sell(shop, [units('arroz', quantity)], { customerId: buyer }, { payment });
  const reference = 'op 1';

  const inCash = await charge(5, { methodCode: 'cash', amount: 50 });
  await charge(3, { methodCode: 'card', amount: 30, reference });
  await charge(4, { methodCode: 'wallet_yape', amount: 40, reference });
  await charge(6, { methodCode: 'transfer', amount: 60, reference });
  await charge(10, { methodCode: 'credit', amount: 100 }, customerId);
  const divided = await charge(8, {
    methodCode: 'mixed',
    amount: 80,
    splits: [
      { methodCode: 'cash', amount: 50 },
      { methodCode: 'card', amount: 30, reference },
    ],
  });

  // Ana pays 30 of her 100. Somebody else pays 40 in advance for ten units, which are set aside.
  await recordCustomerPayment(shop, { ...cashier, customerId, amount: 30, methodCode: 'cash' });
  const layaway = await createSale(shop, cart(shop, [units('arroz', 10)]));
  await addPaymentToSale(shop, cash(shop, layaway.saleId, 40));

  // A sale of 20 was rung up by mistake.
  const mistake = await charge(2, { methodCode: 'cash', amount: 20 });
  await voidSale(shop, { ...supervisor, saleId: mistake.saleId, reason: 'Producto equivocado' });

  // Two units of the first sale come back, one of them broken: 12 in cash, 8 as a voucher, which is spent at once.
  const returned = await devolverVenta(shop, {
    ...supervisor,
    saleId: inCash.saleId,
    lines: [
      { saleLineIndex: 0, quantity: 1, reasonCode: 'changed_mind' },
      { saleLineIndex: 0, quantity: 1, reasonCode: 'damaged', restock: false },
    ],
    refunds: [
      { methodCode: 'cash', amount: 12 },
      { methodCode: 'store_credit', amount: 8 },
    ],
  });
  await charge(1, {
    methodCode: 'mixed',
    amount: 10,
    splits: [
      { methodCode: 'store_credit', amount: 8 },
      { methodCode: 'cash', amount: 2 },
    ],
    storeCreditVoucher: returned.storeCreditVoucher,
  });

  // The sale with the divided payment is corrected: three units of rice less (30), five of cheese more (50), and the
  // customer adds 20 in cash.
  const { ventaNueva } = await corregirVenta(shop, {
    ...supervisor,
    saleId: divided.saleId,
    quitar: [{ saleLineIndex: 0, quantity: 3 }],
    agregar: [units('queso', 5)],
    pago: { methodCode: 'cash', amount: 20 },
  });
  expect(ventaNueva).toMatchObject({ status: 'paid', totals: { total: 50 } });

  await addCashMovement(shop, { ...cashier, sessionId, movement: { type: 'out', amount: 15, reason: 'Taxi' } });
  await addCashMovement(shop, { ...cashier, sessionId, movement: { type: 'in', amount: 5, reason: 'Sencillo' } });

  // Drawer: 100 + sales 50 + 50 + 2 + 20 + advance 40 + Ana's 30 − refund 12 − taxi 15 + change 5 = 270. One sol is
  // missing.
  const closed = await closeCashSession(shop, {
    ...cashier,
    sessionId,
    countedAmount: 269,
    countedAmounts: [
      { methodCode: 'cash', amount: 269 },
      { methodCode: 'wallet_yape', amount: 60 },
    ],
  });
  expect(closed).toMatchObject({ expectedAmount: 270, countedAmount: 269, difference: -1 });
  const expected = Object.fromEntries(closed.breakdown?.map((row) => [row.methodCode, row.expectedAmount]) ?? []);
  expect(expected).toEqual({ cash: 270, card: 60, transfer: 60, wallet_yape: 60, credit: 100 });
  const notices = (await store.listNotifications('shop', openedAt)).map(({ title }) => title);
  expect(notices).toEqual(['Faltante en caja', 'Venta anulada']);

  // Ten sales and advances, the voided one included. The refund in cash has no row beside that of its return.
  const ledger = await getCashSessionLedger(shop, { ...supervisor, sessionId });
  const count = (kind: string) => ledger.filter((row) => row.kind === kind).length;
  expect(['sale', 'return', 'collection', 'cash_out', 'cash_in'].map(count)).toEqual([10, 2, 1, 1, 1]);

  // Taken: cash 162, card 60, Yape 40, transfer 60, credit 100; given back: 20. The correction's 30 never left the shop,
  // and a voucher of 8 came back for other goods.
  const to = shop.clock.nowISO();
  expect(await getVentasDelDia(shop, { ...supervisor, from: openedAt, to })).toMatchObject({
    total: 422,
    devoluciones: 20,
    saldoUsado: 8,
    netas: 410,
  });

  // Rice: 100 − 37 sold + 1 + 3 back on the shelf; one unit is broken, ten wait for their customer. Cheese: 20 − 5.
  const onHand = async (productId: string) =>
    (await store.listStockBalancesByProduct('shop', productId)).map(({ quantity }) => quantity);
  expect((await onHand('arroz')).sort((one, other) => one - other)).toEqual([1, 67]);
  expect(await onHand('queso')).toEqual([15]);
  expect([...(await heldGoods(shop, 'shop')).values()]).toMatchObject([{ productId: 'arroz', quantity: 10 }]);
  expect(await brokenPromises(shop)).toEqual([]);

  expect(await listCustomerBalances(shop, 'shop')).toMatchObject([{ name: 'Ana', balance: 70 }]);

  // Paid sales of 420 less 50 returned. 42 units were sold and 4 of them are back on the shelf, so 38 units at 5 are
  // the cost. The broken unit counts as sold.
  const { summary } = await getProfitability(shop, 'shop', { from: openedAt, to });
  expect(summary).toMatchObject({ revenueGross: 370, cost: 190 });

  // The shift is over.
  await expect(charge(1, { methodCode: 'cash', amount: 10 })).rejects.toThrow('hay que abrir la caja primero');
});
