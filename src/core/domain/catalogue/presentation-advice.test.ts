import { describe, expect, it } from 'vitest';
import { roundMoney } from '../rounding';
import { type AdvisedLine, applyPresentationSwap, suggestPresentationSwap } from './presentation-advice';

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

  it('splits no pack and changes no line with a locked price', () => {
    const fours = { unitCode: 'four', conversionFactor: 4, quantity: 3 };
    expect(advise(fours, { unitCode: 'box', factor: 10, price: 1 })).toBeUndefined();
    expect(advise({ quantity: 7, priceLocked: true })).toBeUndefined();
  });

  it('changes the cart, and adds to a line of packs if there is one', () => {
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
