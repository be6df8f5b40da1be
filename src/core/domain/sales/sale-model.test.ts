import { describe, expect, it } from 'vitest';
import type { PricedSaleLine, SalePayment, SaleReadModel } from '../../types/sales';
import { PresentationUnitPolicy } from '../catalogue/unit-policies';
import { DEFAULT_PAYMENT_METHODS } from './payment-methods';
import { addPaymentToSaleModel, buildSaleFromItems, type NewSale, ventaCumple, voidSaleModel } from './sale-model';

const line = (more: Partial<PricedSaleLine> = {}): PricedSaleLine => ({
  productId: 'p1',
  sku: 'P1',
  name: 'Galleta',
  quantity: 1,
  unitPrice: 100,
  taxRate: 0.18,
  unitCode: 'unit',
  ...more,
});

const saleOf = (items: PricedSaleLine[], more: Partial<NewSale> = {}) =>
  buildSaleFromItems({
    tenantId: 't1',
    saleId: 's1',
    terminalId: 'till',
    locationId: ' store ',
    cashierId: 'ana',
    createdAt: '2026-03-01T15:00:00.000Z',
    items,
    unitPolicy: new PresentationUnitPolicy(),
    pricesIncludeIgv: true,
    ...more,
  });

const pay = (amount: number, more: Partial<SalePayment> = {}): SalePayment => ({
  methodCode: 'cash',
  amount,
  at: '2026-03-01T15:01:00.000Z',
  ...more,
});

const charge = (
  sale: SaleReadModel,
  payment: SalePayment,
  policy: 'full_only' | 'partial_allowed' = 'partial_allowed',
) => addPaymentToSaleModel(sale, payment, policy, DEFAULT_PAYMENT_METHODS);

describe('a new sale', () => {
  it('counts packs in base units', () => {
    const [pack] = saleOf([
      line({ quantity: 3, unitPrice: 10, unitCode: 'pack', baseUnitCode: 'unit', conversionFactor: 12 }),
    ]).items;
    expect(pack).toMatchObject({ baseQuantity: 36, baseUnitPrice: 0.83, lineTotal: 30 });
  });

  it('takes a promotion’s amount only at the price that the promotion gave', () => {
    const promoted = { quantity: 18, listUnitPrice: 8.67, promotionLineAmount: 156 };
    expect(saleOf([line({ ...promoted, unitPrice: 8.67 })]).totals.total).toBe(156);
    expect(saleOf([line({ ...promoted, unitPrice: 8 })]).totals.total).toBe(144);
  });

  it.each([
    [{ name: ' ', docNumber: '40112233' }, undefined],
    [
      { name: ' Rosa ', docNumber: ' 40112233 ', address: '' },
      { name: 'Rosa', docNumber: '40112233' },
    ],
  ])('an occasional customer %j becomes %j', (occasionalCustomer, snapshot) => {
    expect(saleOf([line()], { occasionalCustomer }).customerSnapshot).toEqual(snapshot);
  });

  it.each([
    [[], 'Sale requires at least one item.'],
    [[line({ quantity: 0 })], 'Quantity tiene que ser mayor a cero.'],
    [[line({ unitPrice: 0 })], 'Unit price tiene que ser mayor a cero.'],
    [[line({ taxRate: -0.1 })], 'El IGV no puede ser negativo.'],
  ])('refuses its lines (%#)', (items, message) => {
    expect(() => saleOf(items)).toThrow(message);
  });
});

describe('a payment', () => {
  it('completes the sale once all add up to the total', () => {
    const first = charge(saleOf([line()]), pay(60));
    expect(first.status).toBe('open');
    const second = charge(first, pay(40));
    expect(second.status).toBe('paid');
    expect(() => charge(second, pay(1))).toThrow('Esa venta ya está pagada.');
  });

  it('of almost a cent less still counts as the whole', () => {
    expect(charge(saleOf([line()]), pay(99.996), 'full_only')).toMatchObject({
      status: 'paid',
      payments: [{ amount: 100 }],
    });
  });

  const split = (...parts: [string, number][]) => parts.map(([methodCode, amount]) => ({ methodCode, amount }));

  it.each<[string, SalePayment, string]>([
    ['too little at once', pay(99.99), 'En este negocio se cobra todo en un solo pago.'],
    ['too much by a hair', pay(100.004), 'Payment exceeds remaining sale balance.'],
    ['nothing', pay(0), 'Payment amount tiene que ser mayor a cero.'],
    ['an unknown method', pay(100, { methodCode: 'gold' }), 'El método de pago "gold" no está habilitado.'],
    ['a card without its number', pay(100, { methodCode: 'card' }), 'El método "card" necesita el N° de operación.'],
    [
      'parts that fall short',
      pay(100, { methodCode: 'mixed', splits: split(['cash', 30], ['cash', 19]) }),
      'El monto del pago no coincide con la suma del desglose.',
    ],
    [
      'credit to nobody, even in part',
      pay(100, { methodCode: 'mixed', splits: split(['cash', 60], ['credit', 40]) }),
      'Una venta a crédito requiere un cliente',
    ],
  ])('is refused: %s', (_case, payment, message) => {
    expect(() => charge(saleOf([line()]), payment, 'full_only')).toThrow(message);
  });

  it('compares its parts to the cent', () => {
    const payment = pay(50, { methodCode: 'mixed', splits: split(['cash', 30], ['cash', 20.004]) });
    expect(charge(saleOf([line({ unitPrice: 50 })]), payment).status).toBe('paid');
  });

  it('of a voided sale is refused, and so is a second void', () => {
    const voided = voidSaleModel(saleOf([line()]));
    expect(() => charge(voided, pay(100))).toThrow('No se cobra una venta anulada.');
    expect(() => voidSaleModel(voided)).toThrow('Esa venta ya está anulada.');
  });
});

it('finds the sales that hold goods, those of a customer, and those sold without stock', () => {
  const sale = saleOf([line()]);
  const paid: SaleReadModel = { ...sale, status: 'paid' };
  const advance = { advanceId: 'a', documentNumber: 'AD-01-000001', amount: 10, at: '', by: '' };
  const holds = (candidate: SaleReadModel) => ventaCumple(candidate, { tipo: 'apartan' });
  expect(
    [sale, { ...sale, advances: [advance] }, paid, { ...paid, deliveryStatus: 'partial' as const }].map(holds),
  ).toEqual([false, true, false, true]);
  expect(ventaCumple({ ...sale, customerId: 'c1' }, { tipo: 'cliente', customerId: 'c1' })).toBe(true);
  const provisional = { ...paid, items: paid.items.map((item) => ({ ...item, provisionalQuantity: 1 })) };
  expect(ventaCumple(provisional, { tipo: 'provisional', locationId: 'store' })).toBe(true);
  expect(ventaCumple(provisional, { tipo: 'provisional', locationId: 'other' })).toBe(false);
});
