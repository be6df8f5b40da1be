import { beforeEach, expect, it } from 'vitest';
import { openTestTill, sell, shopState, stockProduct, units } from '../../testing/selling';
import { createTestShop, type TestShop } from '../../testing/shop';
import { brokenPromises } from '../../testing/stock-promise';
import type { CorregirVentaCommand } from '../../types/sale-commands';
import type { SaleReadModel } from '../../types/sales';
import { createCustomer } from '../documents/customers';
import { getStoreCreditBalance } from '../documents/store-credit';
import { corregirVenta } from './corregir-venta';

let shop: TestShop;
let sale: SaleReadModel;
beforeEach(async () => {
  shop = await createTestShop();
  await openTestTill(shop);
  for (const productId of ['olla', 'sartén']) await stockProduct(shop, productId, 20);
  sale = await sell(shop, [units('olla', 5)]);
});

const correct = (fields: Partial<CorregirVentaCommand>) =>
  corregirVenta(shop, {
    ...shop.as('supervisor'),
    terminalSeries: '01',
    saleId: sale.saleId,
    quitar: [{ saleLineIndex: 0, quantity: 5 }],
    agregar: [],
    ...fields,
  });
const balanceOf = async (productId: string) =>
  (await shop.readModelStore.getStockBalance('shop', productId, 'tienda'))?.quantity;

it('charges only the difference of a dearer exchange', async () => {
  const request = {
    operationId: 'once',
    agregar: [units('sartén', 6.5)],
    pago: { methodCode: 'cash', amount: 15 },
  };
  const { devolucion, ventaNueva } = await correct(request);
  expect(ventaNueva).toMatchObject({ status: 'paid', totals: { total: 65 } });
  expect(ventaNueva?.payments).toMatchObject([
    {
      methodCode: 'mixed',
      amount: 65,
      reference: `Corrección de ${sale.documentNumber}`,
      splits: [
        { methodCode: 'store_credit', amount: 50 },
        { methodCode: 'cash', amount: 15 },
      ],
    },
  ]);
  expect(devolucion).toMatchObject({ aplicadoAVenta: ventaNueva?.saleId, reason: 'Corrección de venta' });
  expect(await getStoreCreditBalance(shop, 'shop', devolucion?.storeCreditVoucher ?? '')).toBe(0);
  expect([await balanceOf('olla'), await balanceOf('sartén')]).toEqual([20, 13.5]);
  expect(await brokenPromises(shop)).toEqual([]);

  const after = await shopState(shop);
  expect((await correct(request)).ventaNueva?.saleId).toBe(ventaNueva?.saleId);
  expect(await shopState(shop)).toEqual(after);
});

it('the new sale has no comprobante only if the customer wanted none for the corrected one', async () => {
  const agregar = [units('sartén', 5)];
  expect((await correct({ agregar })).ventaNueva?.fiscalOptOut).toBeUndefined();
  sale = await sell(shop, [units('olla', 5)], {}, { sinComprobante: true });
  expect((await correct({ agregar })).ventaNueva?.fiscalOptOut).toBe(true);
});

it('gives its first answer when it is sent again, even if the shift has been closed meanwhile', async () => {
  await stockProduct(shop, 'papa', 10);
  const { saleId } = await sell(shop, [units('papa', 3, { unitPrice: 11.1134 })]);
  const quitar = [{ saleLineIndex: 0, quantity: 1 }];
  const request = { operationId: 'once', saleId, quitar, sobrante: { methodCode: 'cash' } };
  const first = await correct(request);
  await closeTill();
  expect(await correct(request)).toEqual(first);
});

it('gives back what is left over the way the supervisor chose', async () => {
  const { devolucion, ventaNueva } = await correct({
    agregar: [units('sartén', 4)],
    sobrante: { methodCode: 'cash' },
  });
  expect(ventaNueva?.payments).toMatchObject([{ methodCode: 'store_credit', amount: 40 }]);
  expect(devolucion?.refunds).toEqual([
    { methodCode: 'store_credit', amount: 40 },
    { methodCode: 'cash', amount: 10 },
  ]);
  const kept = await correct({
    saleId: ventaNueva?.saleId,
    quitar: [{ saleLineIndex: 0, quantity: 1 }],
    sobrante: { methodCode: 'store_credit' },
  });
  expect(kept.ventaNueva).toBeUndefined();
  expect(kept.devolucion?.refunds).toEqual([{ methodCode: 'store_credit', amount: 10 }]);
});

it('credits exactly the same amount for weighed goods as their return', async () => {
  await stockProduct(shop, 'papa', 10, {
    presentations: [{ unitCode: 'KGM', conversionFactor: 1, salePrice: 1.1 }],
  });
  const { saleId } = await sell(shop, [units('papa', 3, { unitCode: 'KGM', unitPrice: 1.1 })]);
  const quitar = [{ saleLineIndex: 0, quantity: 0.75 }];
  const { devolucion } = await correct({ saleId, quitar, sobrante: { methodCode: 'cash' } });
  expect(devolucion?.refunds).toEqual([{ methodCode: 'cash', amount: 0.83 }]);
});

it('may be paid together with the customer’s own store credit, but not with that of a voucher', async () => {
  const { customerId } = await createCustomer(shop, { ...shop.as('cashier'), code: 'ana', name: 'Ana' });
  const { saleId } = await sell(shop, [units('olla', 5)], { customerId });
  await correct({ saleId, quitar: [{ saleLineIndex: 0, quantity: 1 }], sobrante: { methodCode: 'store_credit' } });

  const dearer = { saleId, quitar: [{ saleLineIndex: 0, quantity: 4 }], agregar: [units('sartén', 5)] };
  const pago = { methodCode: 'store_credit', amount: 10 };
  const refusal = 'Un vale no se junta con el crédito de lo que se quita: cobra la diferencia con otro medio de pago.';
  await expect(correct({ ...dearer, pago: { ...pago, storeCreditVoucher: 'V-12345678' } })).rejects.toThrow(refusal);
  await expect(correct({ agregar: [units('sartén', 6)], pago })).rejects.toThrow(refusal);
  expect((await correct({ ...dearer, pago })).ventaNueva?.status).toBe('paid');
  expect(await getStoreCreditBalance(shop, 'shop', customerId)).toBe(0);
});

const closeTill = async () => {
  const session = await shop.readModelStore.getCashSessionById('shift');
  if (session) await shop.readModelStore.saveCashSession({ ...session, status: 'closed' });
};
const onCredit = async () => {
  const payments = sale.payments.map((payment) => ({ ...payment, methodCode: 'credit' }));
  await shop.readModelStore.saveSale({ ...sale, payments });
};

it.each<[string, Partial<CorregirVentaCommand>, (() => Promise<unknown>)?]>([
  ['No hay nada que corregir: quita o agrega algún producto.', { quitar: [{ saleLineIndex: 0, quantity: 0 }] }],
  ['No se encontró la venta.', { saleId: 'nobody knows' }],
  ['Elige cómo se le devuelve al cliente lo que sobra.', {}],
  ['El pago no cubre lo que se agrega a la venta.', { quitar: [], agregar: [units('sartén', 1)] }],
  [
    'El pago no cubre lo que se agrega a la venta.',
    { agregar: [units('sartén', 6)], pago: undefined },
    () => shop.configure({ paymentPolicy: 'partial_allowed' }),
  ],
  ['La caja de esa venta ya se cerró: corrígela con una devolución.', {}, closeTill],
  ['Una venta a crédito no se corrige así: su saldo se lleva aparte. Usa una devolución.', {}, onCredit],
])('refuses the whole correction: %s', async (message, fields, prepare) => {
  await prepare?.();
  const before = await shopState(shop);
  await expect(correct(fields)).rejects.toThrow(message);
  expect(await shopState(shop)).toEqual(before);
});
