import { beforeEach, describe, expect, it } from 'vitest';
import { cart, cash, openTestTill, sell, shopState, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import type { AddPaymentCommand } from '../../types/sale-commands';
import type { PaymentInput } from '../../types/sales';
import { buildStoreCreditMovement, getStoreCreditBalance } from '../documents/store-credit';
import { addPaymentToSale } from './add-payment';
import { createSale } from './sales';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await openTestTill(shop);
  await stockProduct(shop, 'cola', 100);
});

const ring = (quantity: number, fields = {}) => createSale(shop, cart(shop, [units('cola', quantity)], fields));
const pay = (saleId: string, payment: PaymentInput, fields: Partial<AddPaymentCommand> = {}) =>
  addPaymentToSale(shop, cash(shop, saleId, 0, { payment, ...fields }));
const customer = (customerId: string, fields = {}) =>
  shop.readModelStore.saveCustomer({
    tenantId: 'shop',
    customerId,
    code: customerId,
    name: customerId,
    active: true,
    createdAt: '',
    updatedAt: '',
    ...fields,
  });
const onHand = async () => (await shop.readModelStore.getStockBalance('shop', 'cola', 'tienda'))?.quantity;
const withSeries = () =>
  shop.configure({
    emissionPoints: [
      { series: 1, label: 'Caja', terminalId: 'till-1', fiscalSeries: { boleta: 'B001', factura: 'F001' } },
    ],
  });

async function refused(attempt: () => Promise<unknown>, message: string) {
  const before = await shopState(shop);
  await expect(attempt()).rejects.toThrow(message);
  expect(await shopState(shop)).toEqual(before);
}

describe('the payment that closes a sale', () => {
  it('is taken only for the balance that the cashier saw', async () => {
    await shop.configure({ paymentPolicy: 'partial_allowed' });
    const { saleId } = await ring(2);
    const attempt = () => pay(saleId, { methodCode: 'cash', amount: 18 }, { shownBalance: 18 });
    await refused(attempt, 'por pagar quedan S/ 20.00, no S/ 18.00. No se cobró nada.');
    await pay(saleId, { methodCode: 'cash', amount: 5 }, { shownBalance: 20 });
    expect(await pay(saleId, { methodCode: 'cash', amount: 15 }, { shownBalance: 15 })).toMatchObject({
      status: 'paid',
    });
  });

  it('gives it its numbers and its cost and takes its goods, and the other tills hear all of that', async () => {
    await withSeries();
    const sale = await sell(shop, [units('cola', 2)]);
    expect(sale).toMatchObject({
      status: 'paid',
      documentNumber: 'V-01-000001',
      fiscal: { tipo: 'boleta', serie: 'B001', numero: '1', status: 'pending' },
      costOfGoodsSold: 10,
      payments: [{ methodCode: 'cash', amount: 20, sessionId: 'shift' }],
    });
    expect(sale).not.toHaveProperty('deliveryStatus');
    expect(await onHand()).toBe(98);
    expect(await shop.readModelStore.getSaleById(sale.saleId)).toEqual(sale);
    const events = await shop.adapters.syncOutboxStore.listPending(10);
    expect(events.map((event) => event.type)).toEqual(['SaleCreated', 'SalePaymentAdded', 'StockMovementRecorded']);
    expect(events[1]?.payload).toMatchObject({ sale, documentSeq: 1, fiscalSeq: 1 });
  });

  it('takes no number if it is refused: the next document gets that number', async () => {
    await withSeries();
    const tooMany = await ring(101);
    await refused(() => pay(tooMany.saleId, { methodCode: 'cash', amount: 1010 }), 'No hay stock suficiente');
    await refused(() => pay(tooMany.saleId, { methodCode: 'cash', amount: 5 }), 'todo en un solo pago');
    await refused(() => pay(tooMany.saleId, { methodCode: 'mixed', amount: 1010 }), 'Elige con qué se pagó');
    expect(await sell(shop, [units('cola', 1)])).toMatchObject({
      documentNumber: 'V-01-000001',
      fiscal: { numero: '1' },
    });
  });

  it('counts once when it arrives twice', async () => {
    const { saleId } = await ring(3);
    const command = cash(shop, saleId, 30, { operationId: 'op' });
    const paid = await addPaymentToSale(shop, command);
    expect(await addPaymentToSale(shop, command)).toEqual(paid);
    expect(await onHand()).toBe(97);
  });

  it('leaves out the comprobante that the customer doesn’t want', async () => {
    await withSeries();
    const sale = await sell(shop, [units('cola', 1)], {}, { sinComprobante: true });
    expect(sale).toMatchObject({ fiscalOptOut: true, documentNumber: 'V-01-000001' });
    expect(sale).not.toHaveProperty('fiscal');
  });

  it('puts the buyer’s addresses on a factura', async () => {
    await withSeries();
    const occasionalCustomer = { name: 'Sur SAC', docNumber: '20123456789', address: 'Old' };
    const deliveryLocation = { address: 'Obra 5', ubigeo: '150101' };
    const sale = await sell(
      shop,
      [units('cola', 1)],
      { occasionalCustomer },
      { customerAddress: ' Av. Sol 1 ', deliveryLocation },
    );
    expect(sale.fiscal).toMatchObject({ tipo: 'factura', serie: 'F001' });
    expect(sale.customerSnapshot).toMatchObject({ address: 'Av. Sol 1', deliveryLocation });
  });

  it('moves neither goods nor cash where the business only invoices', async () => {
    await shop.configure({ operationMode: 'invoicing_only' });
    const sale = await sell(shop, [units('cola', 1)]);
    expect(sale.payments[0]).not.toHaveProperty('sessionId');
    expect(sale).not.toHaveProperty('costOfGoodsSold');
    expect(await onHand()).toBe(100);
  });

  it('tells the supervisors of a price lowered by hand', async () => {
    await sell(shop, [units('cola', 1)]);
    const seller = shop.as('cashier', { permissions: ['override_price'] });
    const { saleId } = await createSale(shop, { ...cart(shop, [units('cola', 2, { unitPrice: 8 })]), ...seller });
    await addPaymentToSale(shop, cash(shop, saleId, 16));
    const notices = await shop.readModelStore.listNotifications('shop', '');
    expect(notices.map((notice) => notice.notificationId)).toEqual([`price:${saleId}`]);
  });
});

describe('goods that the customer collects later', () => {
  it.each([
    ['the whole shop delivers later', { saleDeliveryMode: 'staged' } as const, {}, {}],
    ['this sale is collected later', {}, { entregaDiferida: true }, {}],
    ['its only line is', {}, {}, { entregaDiferida: true }],
  ])('stay in stock: %s', async (_case, config, payment, line) => {
    await shop.configure(config);
    const sale = await sell(shop, [units('cola', 2, line)], {}, payment);
    expect(sale).toMatchObject({ status: 'paid', deliveryStatus: 'pending' });
    expect(sale).not.toHaveProperty('costOfGoodsSold');
    expect(await onHand()).toBe(100);
  });

  it('don’t hold back the rest of the sale', async () => {
    const service = units('servicio', 1, { kind: 'service', name: 'Flete', unitCode: 'ZZ' });
    const sale = await sell(shop, [units('cola', 2), units('cola', 3, { entregaDiferida: true }), service]);
    expect(sale).toMatchObject({ deliveryStatus: 'partial', costOfGoodsSold: 10 });
    expect(sale.items.map((line) => line.deliveredQuantity)).toEqual([2, undefined, 1]);
    expect(await onHand()).toBe(98);
  });
});

describe('money on account', () => {
  beforeEach(() => shop.configure({ paymentPolicy: 'partial_allowed' }));

  it('is an advance with its own documents until the last payment', async () => {
    await withSeries();
    const { saleId } = await ring(10);
    const held = await pay(saleId, { methodCode: 'cash', amount: 30 }, { layawayDays: 10.9 });
    expect(held).toMatchObject({
      status: 'open',
      layawayDays: 10,
      advances: [{ documentNumber: 'AD-01-000001', amount: 30, sessionId: 'shift', fiscal: { numero: '1' } }],
    });
    expect(held).not.toHaveProperty('documentNumber');
    expect(held).not.toHaveProperty('fiscal');
    const more = await pay(saleId, { methodCode: 'cash', amount: 20 }, { layawayDays: 99, sinComprobante: true });
    expect(more).toMatchObject({ layawayDays: 10, advances: [{}, { documentNumber: 'AD-01-000002' }] });
    expect(more.advances?.[1]).not.toHaveProperty('fiscal');
    expect(await onHand()).toBe(100);

    const paid = await pay(saleId, { methodCode: 'cash', amount: 50 });
    expect(paid).toMatchObject({ status: 'paid', documentNumber: 'V-01-000001', fiscal: { numero: '2' } });
    expect(paid.advances).toHaveLength(2);
    expect(await onHand()).toBe(90);
  });

  it('on credit is no advance, and stays within the customer’s limit over all payments', async () => {
    await customer('ana', { creditLimit: 100 });
    const onCredit = (saleId: string, amount: number, fields = {}) =>
      pay(saleId, { methodCode: 'credit', amount }, fields);
    const first = await ring(9, { customerId: 'ana' });
    await onCredit(first.saleId, 90);
    const { saleId } = await ring(6, { customerId: 'ana' });
    const opened = await onCredit(saleId, 8);
    expect(opened).not.toHaveProperty('advances');
    await refused(
      () => onCredit(saleId, 5),
      'La venta a crédito supera el límite del cliente: disponible S/ 2.00 de S/ 100.00 (deuda actual S/ 98.00).',
    );
    await refused(
      () => onCredit(saleId, 5, { ...shop.as('supervisor'), creditOverride: true }),
      'Se necesita un administrador',
    );
    await onCredit(saleId, 5, { ...shop.as('admin'), creditOverride: true });
    const events = await shop.adapters.eventStore.listByAggregate(saleId);
    expect(events.at(-1)?.payload).toMatchObject({ creditOverride: true });
  });
});

describe('other ways to pay', () => {
  it('store credit pays no more than its owner has', async () => {
    const voucher = { customerId: 'V-ABC', voucherCode: 'V-ABC', type: 'issued', amount: 15, note: '' } as const;
    const issued = buildStoreCreditMovement(shop, shop.as('cashier'), voucher);
    await shop.readModelStore.saveStoreCreditMovement(issued.movement);
    const { saleId } = await ring(2);
    const split = (credit: number, storeCreditVoucher?: string): PaymentInput => ({
      methodCode: 'mixed',
      amount: 20,
      storeCreditVoucher,
      splits: [
        { methodCode: 'store_credit', amount: credit },
        { methodCode: 'cash', amount: 20 - credit },
      ],
    });
    await refused(() => pay(saleId, split(5)), 'elige un cliente o ingresa el código del vale');
    await refused(() => pay(saleId, split(16, 'V-ABC')), 'El saldo a favor (S/ 15.00) no cubre el monto (S/ 16.00).');
    await pay(saleId, split(15, 'V-ABC'));
    expect(await getStoreCreditBalance(shop, 'shop', 'V-ABC')).toBe(0);
    const [, spent] = await shop.readModelStore.listStoreCreditMovements('shop', 'V-ABC');
    expect(spent).toMatchObject({ type: 'consumed', saleId, note: 'Pago venta V-01-000001' });
  });

  it('a Yape payment must be confirmed if the shop has an account, and the core notes by whom', async () => {
    await shop.readModelStore.saveSite({
      tenantId: 'shop',
      siteId: 'centro',
      code: 'CENTRO',
      name: 'Centro',
      active: true,
      createdAt: '',
      updatedAt: '',
      yape: { cuentas: [{ numero: '987654321', titular: 'Rosa', desde: '' }] },
    });
    await shop.readModelStore.saveLocation({ ...shop.tienda, siteId: 'centro' });
    const { saleId } = await ring(1);
    const yape = { methodCode: 'wallet_yape', amount: 10, reference: '123' };
    await refused(() => pay(saleId, yape), 'Confirma el yapeo recibido antes de cobrar.');
    const forged = { ...yape, yapeVerificado: true, at: '1999', sessionId: 'other', corrections: [{}] };
    const { payments } = await pay(saleId, forged);
    expect(payments[0]).toMatchObject({
      sessionId: 'shift',
      yape: { numero: '987654321', verificadoPor: 'cashier', via: 'manual' },
    });
    expect(payments[0]?.at).not.toBe('1999');
    expect(payments[0]).not.toHaveProperty('corrections');
    expect(payments[0]).not.toHaveProperty('yapeVerificado');
  });

  it('the buyer’s detracción deposit is entered once, with its whole amount', async () => {
    await shop.configure({ paymentPolicy: 'partial_allowed' });
    const { saleId } = await ring(10);
    const deposit = (amount: number) => pay(saleId, { methodCode: 'detraccion', amount });
    await refused(() => deposit(12), 'Esta venta no tiene detracción.');
    const sale = await shop.readModelStore.getSaleById(saleId);
    if (!sale) throw new Error('lost');
    const terms = { tipo: '', tipoLabel: '', codigo: '037', porcentaje: 12, monto: 12, cuenta: '1', medioPago: '001' };
    await shop.readModelStore.saveSale({ ...sale, detraction: terms });
    await refused(() => deposit(12.01), 'La detracción de esta factura es S/ 12.00.');
    await deposit(12);
    await refused(() => deposit(12), 'La detracción de esta factura ya está registrada.');
  });

  it('needs an open till', async () => {
    const { saleId } = await ring(1, { hold: true });
    const session = await openTestTill(shop);
    await shop.readModelStore.saveCashSession({ ...session, status: 'closed' });
    await refused(() => addPaymentToSale(shop, cash(shop, saleId, 10)), 'Para cobrar hay que abrir la caja primero.');
  });
});
