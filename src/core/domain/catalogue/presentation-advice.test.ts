import { describe, expect, it } from 'vitest';
import type { ProductReadModel } from '../../types/products';
import { roundMoney } from '../rounding';
import {
  type AdvisedLine,
  applyPresentationSwap,
  computeProductUnitPrice,
  computeUnitPrice,
  suggestPresentationSwap,
} from './presentation-advice';

describe('the price per measure', () => {
  it.each([
    [3.5, 500, 'ml', 7, 'L'],
    [0, 1, 'kg', 0, 'kg'],
    [10, 2, 'lb', 11.0231, 'kg'],
  ])('%d for %d %s', (price, content, unitCode, value, unit) => {
    const found = computeUnitPrice(price, content, unitCode);
    expect(found?.unit).toBe(unit);
    expect(found?.value).toBeCloseTo(value, 4);
  });

  it('is nothing without content or measure', () => {
    expect(computeUnitPrice(1, 0, 'l')).toBeUndefined();
    expect(computeUnitPrice(1, 1, 'box')).toBeUndefined();
  });

  it('follows the net content before other measures', () => {
    const attributes = [
      { attributeId: '1', code: 'weight', value: '500', unitCode: 'g' },
      { attributeId: '2', code: 'net_content', value: '1', unitCode: 'l' },
    ];
    const presentations: ProductReadModel['presentations'] = [{ unitCode: 'unit', conversionFactor: 1, salePrice: 4 }];
    expect(computeProductUnitPrice({ attributes, presentations })).toEqual({ value: 4, unit: 'L' });
  });
});

describe('advice on a larger presentation', () => {
  const advise = (line: Partial<AdvisedLine>, pack = { unitCode: 'pack', factor: 6, price: 10 }) =>
    suggestPresentationSwap(
      [{ productId: 'p', unitCode: 'unit', quantity: 1, ...line }],
      () => [
        { unitCode: 'unit', conversionFactor: 1 },
        { unitCode: pack.unitCode, conversionFactor: pack.factor },
      ],
      (_productId, unitCode, quantity) => roundMoney(quantity * (unitCode === pack.unitCode ? pack.price : 2)),
    );

  it.each([
    [7, 10, { kind: 'saving', toQuantity: 1, remainderQuantity: 1, amountNow: 14, amountSwapped: 12, saving: 2 }],
    [5, 10, { kind: 'upsell', missingQuantity: 1, extraCost: 0 }],
    [5, 11, { kind: 'upsell', missingQuantity: 1, extraCost: 1 }],
    [4, 10, undefined],
    [6, 11.95, undefined],
  ])('%d units against a six-pack at %d', (quantity, price, expected) => {
    const swap = advise({ quantity }, { unitCode: 'pack', factor: 6, price });
    if (expected) expect(swap).toMatchObject(expected);
    else expect(swap).toBeUndefined();
  });

  it('leaves no half pack and no locked line', () => {
    const fours = { unitCode: 'four', conversionFactor: 4, quantity: 3 };
    expect(advise(fours, { unitCode: 'box', factor: 10, price: 1 })).toBeUndefined();
    expect(advise({ quantity: 7, priceLocked: true })).toBeUndefined();
  });

  it('changes the cart, joining a pack line that is there', () => {
    const swap = advise({ quantity: 7 });
    if (!swap) throw new Error('No advice.');
    const line = (unitCode: string, conversionFactor: number, quantity: number): AdvisedLine => ({
      productId: 'p',
      unitCode,
      conversionFactor,
      quantity,
    });
    expect(applyPresentationSwap([line('unit', 1, 7)], swap, line)).toEqual([line('pack', 6, 1), line('unit', 1, 1)]);
    expect(applyPresentationSwap([line('unit', 1, 7), line('pack', 6, 2)], swap, line)).toEqual([
      line('pack', 6, 3),
      line('unit', 1, 1),
    ]);
  });
});
