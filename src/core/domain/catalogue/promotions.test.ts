import { describe, expect, it } from 'vitest';
import { promotion } from '../../testing/promotions';
import type { PromotionReadModel } from '../../types/promotions';
import {
  assertPromotionValid,
  isPromotionLive,
  overlappingPromotions,
  promotionCovers,
  promotionReachesContext,
} from './promotions';

describe('when a promotion is live', () => {
  // 2026-03-06 is a Friday in Lima, five hours behind UTC.
  it.each<[string, Partial<PromotionReadModel>, string, boolean]>([
    ['the last instant', { endsAt: '2026-03-07T04:59:59.999Z' }, '2026-03-07T04:59:59.999Z', true],
    ['after the last instant', { endsAt: '2026-03-07T04:59:59.999Z' }, '2026-03-07T05:00:00.000Z', false],
    ['switched off', { active: false }, '2026-03-06T15:00:00.000Z', false],
    ['Friday night, already Saturday in UTC', { weekdays: [5] }, '2026-03-07T02:00:00.000Z', true],
    ['another weekday', { weekdays: [6] }, '2026-03-07T02:00:00.000Z', false],
    ['the last minute of its hours', { endTime: '22:00' }, '2026-03-07T03:00:59.000Z', true],
    ['a minute later', { endTime: '22:00' }, '2026-03-07T03:01:00.000Z', false],
    ['before its hours', { startTime: '18:00' }, '2026-03-06T22:59:59.000Z', false],
    ['from its hour on', { startTime: '18:00' }, '2026-03-06T23:00:00.000Z', true],
  ])('%s', (_when, fields, nowISO, live) => {
    expect(isPromotionLive(promotion(fields), nowISO)).toBe(live);
  });
});

describe('whom a promotion reaches', () => {
  it.each<[Partial<PromotionReadModel>, Parameters<typeof promotionReachesContext>[1], boolean]>([
    [{ customerScope: 'with_list' }, { customerHasPriceList: true, priceListId: 'any' }, true],
    [{ customerScope: 'with_list' }, {}, false],
    [{ customerScope: 'with_list', priceListIds: ['a'] }, { customerHasPriceList: true, priceListId: 'b' }, false],
    [{ customerScope: 'without_list' }, { customerHasPriceList: true, priceListId: 'a' }, false],
    [{ locationIds: ['shop'] }, { locationId: 'depot' }, false],
    [{ locationIds: ['shop'] }, {}, true],
  ])('%j in %j: %s', (fields, reach, reached) => {
    expect(promotionReachesContext(promotion(fields), reach)).toBe(reached);
  });

  it('covers products in the subcategories of its category', () => {
    const drinks = promotion({ scope: 'category', categoryIds: ['drinks'] });
    expect(promotionCovers(drinks, 'cola', ['sodas', 'drinks'], {})).toBe(true);
    expect(promotionCovers(drinks, 'bread', ['bakery'], {})).toBe(false);
  });
});

describe('the rules for a promotion', () => {
  const combo = (...quantities: number[]): Partial<PromotionReadModel> => ({
    benefit: 'bundle_price',
    scope: 'products',
    productIds: ['p0'],
    bundleItems: quantities.map((quantity, index) => ({ productId: `p${index}`, quantity })),
  });
  it.each<[Partial<PromotionReadModel>, string | undefined]>([
    [{ value: 99.99 }, undefined],
    [{ value: 100 }, 'Un descuento del 100 % regalaría el producto.'],
    [{ name: ' ' }, 'La promoción necesita un nombre.'],
    [{ endsAt: '2020-01-01T00:00:00.000Z' }, 'La promoción termina antes de empezar.'],
    [{ benefit: 'fixed_price' }, 'Un precio fijo aplica a un solo producto: elige uno.'],
    [combo(2), undefined],
    [combo(1), 'Con un solo producto el combo empieza en 2 unidades; con 1 es un precio fijo.'],
    [combo(1, 0), 'Cada producto del combo necesita una cantidad mayor a cero.'],
    [
      { startTime: '18:00', endTime: '18:00' },
      'La franja debe terminar después de empezar. Para cruzar la medianoche, crea dos promociones.',
    ],
    [{ weekdays: [7] }, 'Día de la semana inválido.'],
  ])('%j', (fields, message) => {
    const check = () => assertPromotionValid(promotion(fields));
    if (message) expect(check).toThrow(message);
    else expect(check).not.toThrow();
  });
});

describe('overlaps that the editor warns of', () => {
  const onProducts = (promotionId: string, ...productIds: string[]) =>
    promotion({ promotionId, scope: 'products', productIds });
  it.each<[string, PromotionReadModel, boolean]>([
    ['a shared product', onProducts('other', 'b', 'c'), true],
    ['other products', onProducts('other', 'c'), false],
    ['a category with any products', promotion({ promotionId: 'o', scope: 'category', categoryIds: ['x'] }), true],
    ['itself', onProducts('own', 'a'), false],
    ['other days', { ...onProducts('other', 'a'), weekdays: [1] }, false],
    ['a paused one', { ...onProducts('other', 'a'), active: false }, false],
  ])('%s', (_what, other, overlaps) => {
    const candidate = { ...onProducts('own', 'a', 'b'), weekdays: [2, 3] };
    expect(overlappingPromotions(candidate, [other])).toEqual(overlaps ? [other] : []);
  });
});
