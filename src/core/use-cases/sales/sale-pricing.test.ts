import { beforeEach, describe, expect, it } from 'vitest';
import { quotedPricesOf } from '../../domain/sales/quoted-prices';
import { promotion } from '../../testing/promotions';
import { createTestShop, type TestShop } from '../../testing/shop';
import { saveTestProduct } from '../../testing/stock';
import type { Actor } from '../../types/actor';
import type { PriceListReadModel } from '../../types/price-lists';
import type { SaleLineInput } from '../../types/sales';
import type { TenantConfig } from '../../types/tenant-config';
import { priceSaleDraft, type SaleDraftToPrice } from './sale-pricing';

let shop: TestShop;
beforeEach(async () => {
  shop = await createTestShop();
  await saveTestProduct(shop, {
    productId: 'cola',
    name: 'Cola',
    standardCost: 5,
    presentations: [{ unitCode: 'unit', conversionFactor: 1, salePrice: 10 }],
  });
  for (const [priceListId, adjustmentPct, active] of [
    ['vip', -10, true],
    ['other', -50, true],
    ['old', -90, false],
  ] as const) {
    const list: PriceListReadModel = {
      tenantId: shop.tenantId,
      priceListId,
      code: priceListId.toUpperCase(),
      name: priceListId,
      adjustmentPct,
      items: [],
      active,
      createdAt: '',
      updatedAt: '',
    };
    await shop.readModelStore.savePriceList(list);
  }
  for (const [customerId, priceListId, active] of [
    ['ana', 'vip', true],
    ['beto', 'old', true],
    ['gone', undefined, false],
  ] as const) {
    const record = { tenantId: shop.tenantId, customerId, code: customerId, name: customerId, priceListId, active };
    await shop.readModelStore.saveCustomer({ ...record, createdAt: '', updatedAt: '' });
  }
});

const cola = (unitPrice: number, quantity = 1): SaleLineInput => ({
  productId: 'cola',
  sku: 'COLA',
  name: 'Cola',
  quantity,
  unitPrice,
  taxRate: 0.18,
  unitCode: 'unit',
});

const price = async (
  items: SaleLineInput[],
  draft: Partial<SaleDraftToPrice> = {},
  config: Partial<TenantConfig> = {},
  rights: Partial<Actor> = {},
) =>
  priceSaleDraft(shop, await shop.configure(config), 'sale', {
    ...shop.as('cashier', rights),
    locationId: 'tienda',
    items,
    ...draft,
  });
const trusted: Partial<Actor> = { permissions: ['override_price'] };

describe('the price list of a sale', () => {
  it('is the customer’s own, without authorisation', async () => {
    const { sale, priceList } = await price([cola(9)], { customerId: 'ana', priceListId: 'vip' });
    expect(priceList?.priceListId).toBe('vip');
    expect(sale).toMatchObject({
      customerId: 'ana',
      status: 'open',
      items: [{ listUnitPrice: 9 }],
      totals: { total: 9 },
    });
  });

  it('prices nothing while it is switched off', async () => {
    const { sale, priceList } = await price([cola(10)], { customerId: 'beto' });
    expect(priceList).toBeNull();
    expect(sale.items[0]?.listUnitPrice).toBe(10);
  });

  it.each<[TenantConfig['priceListOverride'], Partial<Actor>, Partial<SaleDraftToPrice>, string | undefined]>([
    ['off', { role: 'admin' }, {}, 'En este negocio la lista de precios sale del cliente y no se cambia en la venta.'],
    ['supervisor', trusted, {}, 'Cambiar la lista de precios de esta venta requiere autorización de un supervisor.'],
    ['supervisor', {}, { priceAuthorizedBy: 'boss' }, undefined],
    ['permission', {}, {}, 'No tienes permiso para vender con una lista de precios distinta a la del cliente.'],
    ['permission', trusted, {}, undefined],
  ])('changed under "%s" by %j %j: %s', async (priceListOverride, rights, draft, refusal) => {
    const attempt = price(
      [cola(5)],
      { customerId: 'ana', priceListId: 'other', ...draft },
      { priceListOverride },
      rights,
    );
    if (refusal) await expect(attempt).rejects.toThrow(refusal);
    else expect((await attempt).sale.items[0]?.listUnitPrice).toBe(5);
  });

  it('needs customer and list of the own company', async () => {
    await expect(price([cola(10)], { customerId: 'nobody' })).rejects.toThrow('No se encontró el cliente.');
    await expect(price([cola(10)], { customerId: 'gone' })).rejects.toThrow(
      'No se puede vender a un cliente inactivo.',
    );
    const unknown = { priceListId: 'nowhere', priceAuthorizedBy: 'boss' };
    await expect(price([cola(10)], unknown)).rejects.toThrow('Lista de precios no encontrada.');
  });
});

describe('prices that the cart sends', () => {
  it('are never lower than the system’s own without the right to that', async () => {
    await expect(price([cola(9.99)])).rejects.toThrow(
      'No tienes permiso para cambiar el precio de "Cola" (precio de lista 10.00).',
    );
    expect((await price([cola(12)])).sale.totals.total).toBe(12);
    expect((await price([cola(9)], {}, {}, trusted)).sale.items[0]).toMatchObject({ unitPrice: 9, listUnitPrice: 10 });
  });

  it('are compared with the cost, with or without IGV on both sides', async () => {
    // 5.00 without IGV is 5.90 with it.
    const refusal = 'El precio de "Cola" está por debajo del costo — requiere autorización de un supervisor.';
    await expect(price([cola(5.89)], {}, {}, trusted)).rejects.toThrow(refusal);
    expect((await price([cola(5.9)], {}, {}, trusted)).sale.totals.total).toBe(5.9);
    const net = { salePricesIncludeIgv: false };
    expect((await price([cola(5)], {}, net, trusted)).sale.totals.total).toBe(5.9);
    await expect(price([cola(4.99)], {}, net, trusted)).rejects.toThrow(refusal);
  });

  it('are stored with the supervisor who allowed them, if they were lowered', async () => {
    const { sale } = await price([cola(4), cola(10)], { priceAuthorizedBy: 'boss' });
    expect(sale.items.map((line) => line.priceAuthorizedBy)).toEqual(['boss', undefined]);
  });

  it('need one PIN for all of them, which allows no other and no lower price', async () => {
    await saveTestProduct(shop, {
      productId: 'manta',
      name: 'Manta',
      presentations: [{ unitCode: 'unit', conversionFactor: 1, salePrice: 65 }],
    });
    const manta = (unitPrice: number) => ({ ...cola(unitPrice), productId: 'manta', name: 'Manta' });
    const strict = { priceOverridePolicy: 'supervisor', priceListOverride: 'supervisor' } as const;
    const sell = (items: SaleLineInput[], draft: Partial<SaleDraftToPrice> = {}) =>
      price(items, draft, strict, trusted);
    await expect(sell([cola(4), manta(5)], { priceListId: 'vip' })).rejects.toMatchObject({
      code: 'price_authorization_required',
      message: [
        'Cambiar la lista de precios de esta venta requiere autorización de un supervisor.',
        'El precio de "Cola" está por debajo del costo — requiere autorización de un supervisor. 4.00 en vez de 9.00.',
        'Cambiar el precio de "Manta" requiere autorización de un supervisor. 5.00 en vez de 58.50.',
      ].join('\n'),
    });

    const seen = { priceAuthorizedBy: 'boss', consentedPrices: { priceListId: 'vip', lines: [cola(4), manta(58.5)] } };
    const { sale } = await sell([cola(4.5), manta(58.5)], { ...seen, priceListId: 'vip' });
    expect(sale.items.map((line) => line.priceAuthorizedBy)).toEqual(['boss', undefined]);
    for (const [items, draft, asked] of [
      [[cola(3.99)], seen, 'Cola'],
      [[cola(4), manta(5)], seen, 'Manta'],
      [[cola(10)], { ...seen, priceListId: 'other' }, 'lista de precios'],
    ] as const) {
      await expect(sell([...items], draft)).rejects.toThrow(asked);
    }
  });

  it('may be those of a quotation, which no promotion changes', async () => {
    await shop.readModelStore.savePromotion(promotion({ tenantId: shop.tenantId, endsAt: '2099-01-01T00:00:00.000Z' }));
    const { sale } = await price([cola(8)], { quotedPrices: quotedPricesOf([cola(8)]) });
    expect(sale.items[0]).toMatchObject({ unitPrice: 8, listUnitPrice: 8 });
    expect(sale.items[0]).not.toHaveProperty('promotionId');
  });
});

describe('promotions of a sale', () => {
  const saveCapped = () =>
    shop.readModelStore.savePromotion(
      promotion({ tenantId: shop.tenantId, endsAt: '2099-01-01T00:00:00.000Z', value: 20, maxUnits: 12 }),
    );

  it('fix the amount of a line in which the cap is reached', async () => {
    await saveCapped();
    const { sale } = await price([cola(8.67, 18)]);
    expect(sale.items[0]).toMatchObject({
      listUnitPrice: 8.67,
      promotionId: 'promo',
      promotionDiscount: 1.33,
      promotionCoveredQuantity: 12,
      promotionLineAmount: 156,
      lineTotal: 156,
    });
  });

  it('stay the same to the cent when a quotation becomes a sale, for the quantity quoted', async () => {
    await saveCapped();
    const { sale: offer } = await price([cola(8.67, 18)]);
    const quotedPrices = quotedPricesOf(offer.items);
    const sold = await price([cola(8.67, 18)], { quotedPrices });
    expect(sold.sale.items[0]).toMatchObject({ unitPrice: 8.67, lineTotal: 156 });
    expect(sold.sale.items[0]).not.toHaveProperty('promotionId');
    expect((await price([cola(8.67, 10)], { quotedPrices })).sale.totals.total).toBe(86.7);
  });

  it('forget what an earlier pricing left on a reopened line', async () => {
    const reopened = {
      ...cola(10),
      promotionId: 'past',
      promotionLineAmount: 1,
      priceAuthorizedBy: 'boss',
      lineCost: 3,
    };
    const { sale } = await price([reopened]);
    for (const field of ['promotionId', 'promotionLineAmount', 'priceAuthorizedBy', 'lineCost']) {
      expect(sale.items[0]).not.toHaveProperty(field);
    }
  });
});
