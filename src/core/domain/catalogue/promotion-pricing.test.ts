import { describe, expect, it } from 'vitest';
import { promotion } from '../../testing/promotions';
import type { PromotionReadModel } from '../../types/promotions';
import { applyBundlePromotions, applyPromotions, type BundleLine, bundleUnitPrice } from './promotion-pricing';

const NOW = '2026-03-06T15:00:00.000Z';

const off = (promotionId: string, value: number, fields: Partial<PromotionReadModel> = {}) =>
  promotion({ promotionId, value, ...fields });
const fixed = (value: number, fields: Partial<PromotionReadModel> = {}) =>
  promotion({ benefit: 'fixed_price', scope: 'products', productIds: ['cola'], value, ...fields });

const price = (
  promotions: PromotionReadModel[],
  context: Partial<Parameters<typeof applyPromotions>[1]> = {},
  basePrice = 10,
  referencePrice?: number,
) => applyPromotions(promotions, { productId: 'cola', ...context }, basePrice, NOW, undefined, referencePrice);

describe('the promotion of one line', () => {
  it.each<[string, PromotionReadModel[], string, number]>([
    ['priority before price', [off('cheap', 15), off('first', 5, { priority: 1 })], 'first', 9.5],
    ['the lower price among equals', [off('dear', 5), off('cheap', 15)], 'cheap', 8.5],
    ['the first of two alike', [off('one', 5), off('two', 5)], 'one', 9.5],
    ['nothing that raises the price', [fixed(11, { priority: 9 }), off('cheap', 5)], 'cheap', 9.5],
    ['nothing sold out', [off('gone', 50, { maxUnits: 6, unitsUsed: 6 }), off('cheap', 5)], 'cheap', 9.5],
  ])('takes %s', (_what, promotions, promotionId, expected) => {
    expect(price(promotions, { baseQuantity: 1 })).toMatchObject({ promotionId, price: expected });
  });

  it('takes percentages off the price without the price list, and compares the result with the price with it', () => {
    expect(price([off('p', 15)], {}, 9, 10)).toMatchObject({ price: 8.5, discount: 0.5 });
    expect(price([off('p', 5)], {}, 9, 10)).toEqual({ price: 9, discount: 0 });
  });

  it('keeps four decimals if the price has more than two', () => {
    expect(price([off('p', 10)], {}, 0.015)).toEqual({ price: 0.0135, discount: 0.0015, promotionId: 'p' });
    expect(price([off('p', 10)], {}, 0.0143, 0.015)).toMatchObject({ price: 0.0135, discount: 0.0008 });
    expect(price([fixed(12, { fixedPriceFactor: 1000 })], {}, 0.015)).toMatchObject({ price: 0.012, discount: 0.003 });
    const capped = off('p', 10, { maxUnits: 500 });
    expect(price([capped], { baseQuantity: 1000 }, 0.015)).toMatchObject({
      price: 0.0143,
      cappedUnits: { lineAmount: 14.25 },
    });
  });

  it('divides a price declared for a six-pack', () => {
    const sixPack = fixed(22, { fixedPriceFactor: 6 });
    expect(price([sixPack], { lineFactor: 1 }).price).toBe(3.67);
    expect(price([sixPack], { lineFactor: 6 }, 60).price).toBe(22);
  });

  it.each<[string, Partial<PromotionReadModel>, number, number, number, object]>([
    ['six bottles', { value: 16.9 }, 3, 6, 1, { price: 2.82, lineAmount: 16.9 }],
    ['a pack and one', { value: 16.9 }, 3, 7, 1, { price: 2.82, lineAmount: 19.72 }],
    ['no whole pack', { value: 16.9 }, 3, 5, 1, { price: 2.82 }],
    ['the pack itself', { value: 16.9 }, 17.9, 12, 6, { price: 16.9 }],
    ['three packs of four', { value: 16.9 }, 12, 12, 4, { price: 11.27, lineAmount: 33.8 }],
    ['cups that save less than a cent each', { value: 7.8, fixedPriceFactor: 50 }, 0.16, 50, 1, { price: 0.156 }],
    ['and one more', { value: 7.8, fixedPriceFactor: 50 }, 0.16, 51, 1, { price: 0.1561 }],
    ['too few of them', { value: 7.8, fixedPriceFactor: 50 }, 0.16, 49, 1, { price: 0.16, discount: 0 }],
    [
      'seven, of which six are left at that price',
      { value: 16.9, maxUnits: 6 },
      ...([3, 7, 1, { price: 2.84, cappedUnits: { covered: 6, lineAmount: 19.9 } }] as const),
    ],
    [
      'a hundred cups, of which fifty are left at that price',
      { value: 7.8, fixedPriceFactor: 50, maxUnits: 50 },
      ...([0.16, 100, 1, { price: 0.158, discount: 0.002, cappedUnits: { covered: 50, lineAmount: 15.8 } }] as const),
    ],
  ])('keeps the promised price of a pack: %s', (_what, fields, basePrice, baseQuantity, lineFactor, expected) => {
    const offer = price([fixed(1, { fixedPriceFactor: 6, ...fields })], { baseQuantity, lineFactor }, basePrice);
    expect(offer).toMatchObject(expected);
    if (!('lineAmount' in expected)) expect(offer).not.toHaveProperty('lineAmount');
  });

  it.each([
    [{ minQuantity: 12 }, { baseQuantity: 12 }, { baseQuantity: 11 }],
    [{ minOrderTotal: 100 }, { orderTotal: 100 }, { orderTotal: 99.99 }],
  ])('asks for %j', (condition, enough, tooLittle) => {
    expect(price([off('p', 10, condition)], enough).promotionId).toBe('p');
    expect(price([off('p', 10, condition)], tooLittle).promotionId).toBeUndefined();
  });

  it('mixes both prices if only a part of the line still gets the promotion', () => {
    const capped = fixed(8, { maxUnits: 30, unitsUsed: 18 });
    expect(price([capped], { baseQuantity: 18 })).toEqual({
      price: 8.67,
      discount: 1.33,
      promotionId: 'promo',
      cappedUnits: { covered: 12, total: 18, promoPrice: 8, fullPrice: 10, lineAmount: 156 },
    });
  });
});

const combo = (promotionId: string, value: number, items: Record<string, number>) =>
  promotion({
    promotionId,
    benefit: 'bundle_price',
    scope: 'products',
    value,
    bundleItems: Object.entries(items).map(([productId, quantity]) => ({ productId, quantity })),
  });
const line = (productId: string, baseQuantity: number, lineTotal: number): BundleLine => ({
  productId,
  baseQuantity,
  lineTotal,
});

describe('combos over the cart', () => {
  it.each<[string, PromotionReadModel[], BundleLine[], ([string, number] | undefined)[]]>([
    ['as many sets as fit', [combo('3x22', 22, { a: 3 })], [line('a', 7, 56)], [['3x22', 4]]],
    [
      'every set of goods sold by weight, and leaves the next line to others',
      [combo('sandwich', 5, { ham: 0.1, bread: 1 }), combo('picnic', 15, { ham: 0.2, cheese: 1 })],
      [line('ham', 0.3, 12), line('ham', 0.2, 6), line('bread', 3, 9), line('cheese', 1, 10)],
      [
        ['sandwich', 3.43],
        ['picnic', 0.38],
        ['sandwich', 2.57],
        ['picnic', 0.62],
      ],
    ],
    ['no incomplete set', [combo('3x22', 22, { a: 3 })], [line('a', 2, 16)], [undefined]],
    [
      'the discount by value, the last share taking the rest',
      [combo('ab', 12, { a: 1, b: 1 })],
      [line('a', 1, 10), line('b', 1, 5)],
      [
        ['ab', 2],
        ['ab', 1],
      ],
    ],
    [
      'the larger discount first; a line serves one combo',
      [combo('ab', 14, { a: 1, b: 1 }), combo('ac', 10, { a: 1, c: 1 })],
      [line('a', 1, 10), line('b', 1, 5), line('c', 1, 5)],
      [['ac', 3.33], undefined, ['ac', 1.67]],
    ],
    [
      'the dearer units of a product first',
      [combo('2x10', 10, { a: 2 })],
      [line('a', 1, 6), line('a', 2, 16)],
      [undefined, ['2x10', 6]],
    ],
    ['nothing that costs more than apart', [combo('ab', 15, { a: 1, b: 1 })], [line('a', 1, 10), line('b', 1, 5)], []],
  ])('grants %s', (_what, promotions, lines, expected) => {
    const discounts = applyBundlePromotions(promotions, lines, NOW);
    expect(discounts).toHaveLength(lines.length);
    expect(discounts.map((own) => own && [own.promotionId, own.discount])).toEqual(lines.map((_, i) => expected[i]));
  });

  it('turns a line’s share into its unit price', () => {
    expect(bundleUnitPrice(8, 7, 4)).toBe(7.4286);
    expect(bundleUnitPrice(8, 7, 0)).toBe(8);
    expect(bundleUnitPrice(8, 1, 8)).toBe(8);
  });
});
