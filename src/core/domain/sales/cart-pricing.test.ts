import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { promotion } from '../../testing/promotions';
import type { PriceListReadModel } from '../../types/price-lists';
import type { PromotionReadModel } from '../../types/promotions';
import { PresentationUnitPolicy } from '../catalogue/unit-policies';
import { roundMoney } from '../rounding';
import { type CartLineToPrice, cartBaseTotal, cartTotal, priceCart, type SalePriceTerms } from './cart-pricing';
import { type PricedProduct, priceCatalogue } from './line-price';
import { buildSaleFromItems } from './sale-model';

const product = (productId: string, unit: number, sixPack: number): PricedProduct => ({
  productId,
  presentations: [
    { unitCode: 'unit', conversionFactor: 1, salePrice: unit },
    { unitCode: 'sixpack', conversionFactor: 6, salePrice: sixPack },
  ],
});
const products = priceCatalogue([product('cola', 10, 55), product('chips', 5, 28), product('gum', 0.35, 1.99)]);

const terms = (...promotions: PromotionReadModel[]): SalePriceTerms => ({
  products,
  categories: new Map(),
  promotions,
  nowISO: '2026-03-06T15:00:00.000Z',
});
const units = (productId: string, quantity: number, fields: Partial<CartLineToPrice> = {}): CartLineToPrice => ({
  productId,
  unitCode: 'unit',
  quantity,
  conversionFactor: 1,
  unitPrice: 0,
  ...fields,
});
const sixPacks = (productId: string, quantity: number) =>
  units(productId, quantity, { unitCode: 'sixpack', conversionFactor: 6 });

const onCola = { scope: 'products' as const, productIds: ['cola'] };
const combo = promotion({
  promotionId: 'combo',
  benefit: 'bundle_price',
  value: 12,
  bundleItems: [
    { productId: 'cola', quantity: 1 },
    { productId: 'chips', quantity: 1 },
  ],
});

describe('the prices of a whole cart', () => {
  it('gives later lines only the limited units of a promotion that earlier lines left', () => {
    const capped = promotion({ ...onCola, benefit: 'fixed_price', value: 8, maxUnits: 30, unitsUsed: 18 });
    const { lines } = priceCart(terms(capped), [units('cola', 10), sixPacks('cola', 1), units('cola', 1)]);
    // 12 units are left: 10 for the first line, 2 of the six-pack's 6, none for the last.
    expect(lines[0]).toMatchObject({ listUnitPrice: 8, promotion: { promotionId: 'promo', promotionDiscount: 2 } });
    expect(lines[1]?.promotion).toMatchObject({ promotionCoveredQuantity: 2 });
    expect(lines[2]).toEqual({ basePrice: 10, listUnitPrice: 10, promotion: {} });
  });

  it('compares the minimum order with the cart without such promotions and without combos', () => {
    const order = promotion({ promotionId: 'order', value: 20, minOrderTotal: 30 });
    const cart = [units('cola', 2), units('chips', 2)];
    expect(priceCart(terms(order, combo), cart)).toMatchObject({ orderTotal: 30, lines: [{ listUnitPrice: 8 }, {}] });
    const tenOffCola = promotion(onCola);
    expect(priceCart(terms(order, tenOffCola), cart)).toMatchObject({
      orderTotal: 28,
      lines: [{ listUnitPrice: 9 }, {}],
    });
  });

  it('lets a combo replace a line’s own promotion only if it is cheaper', () => {
    const { lines } = priceCart(terms(promotion(onCola), combo), [units('cola', 1), units('chips', 1)]);
    // 9.00 + 5.00 for 12.00: 2.00 off, 1.29 and 0.71 by value.
    expect(lines.map(({ listUnitPrice, promotion }) => [listUnitPrice, promotion.promotionDiscount])).toEqual([
      [7.71, 2.29],
      [4.29, 0.71],
    ]);
    expect(lines[0]?.promotion.promotionId).toBe('combo');
  });

  it('keeps quoted prices, and counts them in the order’s total', () => {
    const order = promotion({ promotionId: 'order', value: 20, minOrderTotal: 30 });
    const quoted = units('cola', 2, { unitPrice: 9, quotedPrice: 9 });
    const priced = priceCart(terms(order), [quoted, units('chips', 3)]);
    expect(priced.lines).toMatchObject([{ listUnitPrice: 9, promotion: {} }, { listUnitPrice: 4 }]);
  });

  it('prices what the catalogue lacks at its own price, without promotion', () => {
    const { lines } = priceCart(terms(promotion()), [units('servicio', 1, { unitPrice: 80 })]);
    expect(lines).toEqual([{ basePrice: 80, listUnitPrice: 80, promotion: {} }]);
  });

  it('ignores a list that is switched off, also for promotions that ask for one', () => {
    const list: PriceListReadModel = {
      tenantId: 't',
      priceListId: 'l',
      code: 'L',
      name: 'Lista',
      adjustmentPct: -50,
      items: [],
      active: false,
      createdAt: '',
      updatedAt: '',
    };
    const forLists = promotion({ customerScope: 'with_list' });
    expect(priceCart({ ...terms(forLists), priceList: list }, [units('cola', 1)]).lines[0]?.listUnitPrice).toBe(10);
  });

  it('charges a combo what it promises, however small its price', () => {
    const three = { ...combo, value: 0.5, bundleItems: [{ productId: 'cola', quantity: 3 }] };
    const [line] = priceCart(terms(three), [units('cola', 300)]).lines;
    const charged = { ...units('cola', 300), taxRate: 0.18, ...line?.promotion };
    const { listUnitPrice = 0 } = line ?? {};
    expect(cartTotal([{ ...charged, unitPrice: listUnitPrice, listUnitPrice }], true)).toBe(50);
  });

  it('adds the IGV to the cart before promotions if prices don’t include it', () => {
    const cart = [{ ...units('cola', 1), taxRate: 0.18 }];
    expect(cartBaseTotal(products, cart, null, true)).toBe(10);
    expect(cartBaseTotal(products, cart, null, false)).toBe(11.8);
  });
});

describe('any cart', () => {
  const line = fc.record({
    productId: fc.constantFrom('cola', 'chips', 'gum'),
    pack: fc.boolean(),
    quantity: fc.oneof(fc.integer({ min: 1, max: 20 }), fc.constantFrom(0.5, 1.25, 0.333)),
  });
  const offers = fc.record({
    cap: fc.integer({ min: 1, max: 40 }),
    percent: fc.integer({ min: 1, max: 60 }),
    minOrderTotal: fc.integer({ min: 1, max: 300 }),
    comboPrice: fc.integer({ min: 5, max: 14 }),
  });

  it('costs at the till what the sale records, and never sells more units than a promotion allows', () => {
    fc.assert(
      fc.property(fc.array(line, { minLength: 1, maxLength: 6 }), offers, fc.boolean(), (cart, offer, withIgv) => {
        const capped = promotion({ promotionId: 'capped', value: offer.percent, maxUnits: offer.cap });
        const order = promotion({ promotionId: 'order', value: 30, minOrderTotal: offer.minOrderTotal });
        const lines = cart.map(({ productId, pack, quantity }) =>
          pack ? sixPacks(productId, Math.ceil(quantity)) : units(productId, quantity),
        );
        const priced = priceCart(terms(capped, order, { ...combo, value: offer.comboPrice }), lines).lines;
        const charged = lines.map((own, index) => {
          const { basePrice = 0, listUnitPrice = 0, promotion: applied } = priced[index] ?? {};
          expect(listUnitPrice).toBeGreaterThan(0);
          expect(listUnitPrice).toBeLessThanOrEqual(basePrice);
          return { ...own, sku: '', name: '', taxRate: 0.18, unitPrice: listUnitPrice, listUnitPrice, ...applied };
        });
        const sale = buildSaleFromItems({
          tenantId: 't',
          saleId: 's',
          terminalId: 'till',
          locationId: 'shop',
          cashierId: 'c',
          createdAt: '',
          items: charged,
          unitPolicy: new PresentationUnitPolicy(),
          pricesIncludeIgv: withIgv,
        });
        expect(cartTotal(charged, withIgv)).toBe(sale.totals.total);

        const underCap = charged
          .filter(({ promotionId }) => promotionId === 'capped')
          .reduce((sum, own) => sum + (own.promotionCoveredQuantity ?? own.quantity * (own.conversionFactor ?? 1)), 0);
        expect(roundMoney(underCap)).toBeLessThanOrEqual(offer.cap);
      }),
    );
  });
});
