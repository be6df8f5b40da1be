import { describe, expect, it } from 'vitest';
import { promotion } from '../../testing/promotions';
import type { PromotionReadModel } from '../../types/promotions';
import { promotionHintsForProduct, promotionNudges } from './promotion-hints';

const names: Record<string, string> = { cola: 'Cola', chips: 'Papitas' };
const settings = {
  nowISO: '2026-03-06T15:00:00.000Z',
  nameOf: (productId: string) => names[productId] ?? 'otro producto',
  basePriceOf: (productId: string) => (productId === 'cola' ? 8 : 5),
  sym: 'S/',
};
const combo = (value: number, items: Record<string, number>, fields: Partial<PromotionReadModel> = {}) =>
  promotion({
    promotionId: 'combo',
    benefit: 'bundle_price',
    scope: 'products',
    value,
    bundleItems: Object.entries(items).map(([productId, quantity]) => ({ productId, quantity })),
    ...fields,
  });

describe('the promotions shown beside a product', () => {
  const hints = (...promotions: PromotionReadModel[]) =>
    promotionHintsForProduct(promotions, { ...settings, productId: 'cola' });

  it.each<[PromotionReadModel, string, string]>([
    [combo(22, { cola: 3 }), 'Lleve 3 por S/ 22.00 en vez de S/ 24.00 · ahorra S/ 2.00', '3 por S/ 22.00'],
    [
      combo(18, { cola: 2, chips: 1 }, { minOrderTotal: 50 }),
      'Combo: 2 Cola + Papitas · los 3 por S/ 18.00 en vez de S/ 21.00 · ahorra S/ 3.00 en compras desde S/ 50.00',
      '3 por S/ 18.00',
    ],
    [promotion({ minQuantity: 12, minOrderTotal: 50 }), '−10% llevando 12 o más y en compras desde S/ 50.00', '−10%'],
    [
      promotion({ benefit: 'fixed_price', scope: 'products', productIds: ['cola'], value: 22, fixedPriceFactor: 6 }),
      'S/ 22.00 cada 6',
      'S/ 22.00 cada 6',
    ],
  ])('%#: %s', (own, text, short) => {
    expect(hints(own)).toMatchObject([{ text, short }]);
  });

  it('puts combos first, two at most, also what has sold out', () => {
    const soldOut = promotion({ promotionId: 'out', maxUnits: 1, unitsUsed: 1 });
    expect(hints(soldOut, promotion(), combo(22, { cola: 3 })).map((hint) => hint.promotionId)).toEqual([
      'combo',
      'out',
    ]);
  });

  it('lists a combo product by product', () => {
    expect(hints(combo(18, { cola: 2, chips: 1 }, { minOrderTotal: 50 }))[0]?.detail).toEqual({
      title: 'Los 3 por S/ 18.00',
      items: [
        { productId: 'cola', name: 'Cola', quantity: 2, amount: 16 },
        { productId: 'chips', name: 'Papitas', quantity: 1, amount: 5 },
      ],
      listTotal: 21,
      price: 18,
      saving: 3,
      condition: 'Aplica en compras desde S/ 50.00.',
    });
  });
});

describe('what the customer could add', () => {
  const nudges = (own: PromotionReadModel, held: Record<string, number>, orderTotal = 0) =>
    promotionNudges([own], {
      ...settings,
      orderTotal,
      lines: Object.entries(held).map(([productId, baseQuantity]) => ({ productId, baseQuantity })),
    });

  it.each<[Record<string, number>, Record<string, number>, number | undefined]>([
    [{ cola: 3 }, { cola: 4 }, 2],
    [{ cola: 3 }, { cola: 3 }, undefined],
    [{ cola: 3 }, { cola: 1 }, 2],
    [{ cola: 8 }, { cola: 1 }, undefined],
    [{ cola: 3 }, { chips: 1 }, undefined],
  ])('a combo of %j with %j in the cart: %s more', (items, held, missing) => {
    const found = nudges(combo(10, items), held);
    expect(found.map((nudge) => nudge.add)).toEqual(missing ? [[{ productId: 'cola', quantity: missing }]] : []);
  });

  it('tells the whole nudge in one line', () => {
    expect(nudges(combo(18, { cola: 2, chips: 1 }), { cola: 1 })[0]).toMatchObject({
      title: 'COMPLETA EL COMBO',
      price: 'S/ 18.00',
      listPrice: 'S/ 21.00',
      saving: 'ahorra S/ 3.00',
      addLabel: 'Agregar los 2',
      text: 'completa el combo · 1 Cola y 1 Papitas · → S/ 18.00 · (ahorra S/ 3.00)',
    });
  });

  it('proposes a minimum order once half of it is reached, without a button', () => {
    const order = promotion({ minOrderTotal: 100 });
    expect(nudges(order, { cola: 1 }, 49.99)).toEqual([]);
    const [nudge] = nudges(order, { cola: 1 }, 50);
    expect(nudge).toMatchObject({
      title: 'LLEGÁ AL MÍNIMO',
      progress: { pct: 50, text: 'Faltan S/ 50.00 para el mínimo de S/ 100.00' },
    });
    expect(nudge?.add).toBeUndefined();
  });

  it.each([
    [5, {}, undefined],
    [6, {}, 6],
    [12, {}, undefined],
    [6, { maxUnits: 20, unitsUsed: 20 }, undefined],
  ])('a minimum of 12 with %d held, %j: %s more', (held, fields, missing) => {
    const [nudge] = nudges(promotion({ minQuantity: 12, ...fields }), { cola: held });
    expect(nudge?.add?.[0]?.quantity).toBe(missing);
  });

  it('counts towards a minimum quantity only the line to which the units would be added', () => {
    const lines = [
      { productId: 'cola', baseQuantity: 6, takesMore: false },
      { productId: 'cola', baseQuantity: 8 },
    ];
    const dozen = promotion({ minQuantity: 12 });
    expect(promotionNudges([dozen], { ...settings, orderTotal: 0, lines })[0]?.add).toEqual([
      { productId: 'cola', quantity: 4 },
    ]);
    expect(promotionNudges([dozen], { ...settings, orderTotal: 0, lines: lines.slice(0, 1) })).toEqual([]);
  });

  it('proposes no promotion that the cart wouldn’t get', () => {
    const offers = ['vain', 'good'].map((promotionId) => promotion({ promotionId, minQuantity: 3 }));
    const context = { ...settings, orderTotal: 0, lines: [{ productId: 'cola', baseQuantity: 2 }] };
    const earns = (promotionId: string) => promotionId === 'good';
    expect(promotionNudges(offers, { ...context, earns }).map((nudge) => nudge.promotionId)).toEqual(['good']);
  });

  it('shows a combo without a button if its minimum order isn’t reached yet', () => {
    const [nudge] = nudges(combo(22, { cola: 3 }, { minOrderTotal: 50 }), { cola: 2 }, 16);
    expect(nudge?.missing).toHaveLength(1);
    expect(nudge?.add).toBeUndefined();
    expect(nudge?.progress?.pct).toBe(32);
  });
});
