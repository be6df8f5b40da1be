import { describe, expect, it } from 'vitest';
import type { ProductReadModel } from '../../types/products';
import { computeProductUnitPrice, computeUnitPrice } from './measure-prices';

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

  it('is undefined without content or measure', () => {
    expect(computeUnitPrice(1, 0, 'l')).toBeUndefined();
    expect(computeUnitPrice(1, 1, 'box')).toBeUndefined();
  });

  it('is worked out from the net content rather than from other measures', () => {
    const attributes = [
      { attributeId: '1', code: 'weight', value: '500', unitCode: 'g' },
      { attributeId: '2', code: 'net_content', value: '1', unitCode: 'l' },
    ];
    const presentations: ProductReadModel['presentations'] = [{ unitCode: 'unit', conversionFactor: 1, salePrice: 4 }];
    expect(computeProductUnitPrice({ attributes, presentations })).toEqual({ value: 4, unit: 'L' });
  });
});
