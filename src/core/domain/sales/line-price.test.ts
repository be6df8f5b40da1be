import { describe, expect, it } from 'vitest';
import type { PriceListReadModel } from '../../types/price-lists';
import { normalizeAdjustmentPct, normalizePriceListItems } from '../catalogue/price-lists';
import { type PricedProduct, priceCatalogue, resolveLinePrice } from './line-price';

const water: PricedProduct = {
  productId: 'water',
  presentations: [
    { unitCode: 'unit', conversionFactor: 1, salePrice: 1 },
    { unitCode: 'box', conversionFactor: 12, salePrice: 11 },
  ],
  priceTiers: [
    { unitCode: 'box', minBaseQuantity: 120, salePrice: 9.5 },
    { unitCode: 'unit', minBaseQuantity: 24, salePrice: 0.8 },
    { unitCode: 'unit', minBaseQuantity: 12, salePrice: 0.9 },
  ],
};
const products = priceCatalogue([water]);

const list = (fields: Partial<PriceListReadModel>): PriceListReadModel => ({
  tenantId: 't',
  priceListId: 'wholesale',
  code: 'MAYOR',
  name: 'Mayorista',
  adjustmentPct: 0,
  items: [],
  active: true,
  createdAt: '',
  updatedAt: '',
  ...fields,
});
const agreed = { items: [{ productId: 'water', unitCode: 'box', salePrice: 10.1234 }], adjustmentPct: -10 };

describe('the price of a line before promotions', () => {
  it.each([
    ['the unit price below the first threshold', 'unit', 11, undefined, 1],
    ['the first volume price', 'unit', 12, undefined, 0.9],
    ['the highest threshold reached', 'unit', 30, undefined, 0.8],
    ['a box, which the unit tiers never price', 'box', 1, undefined, 11],
    ['a box tier, counted in base units', 'box', 10, undefined, 9.5],
    ['a box tier not reached', 'box', 9.9, undefined, 11],
    ['a discount on the catalogue price', 'unit', 1, list({ adjustmentPct: -10 }), 0.9],
    ['a discount on top of the volume price', 'unit', 12, list({ adjustmentPct: -10 }), 0.81],
    ['an agreed price, which beats tier and discount', 'box', 10, list(agreed), 10.1234],
    ['the discount where no price was agreed for the unit', 'unit', 1, list(agreed), 0.9],
    ['nothing of an inactive list', 'box', 1, list({ ...agreed, active: false }), 11],
    ['the own price of a unit that the product lacks', 'sack', 1, undefined, 7],
  ])('takes %s', (_what, unitCode, quantity, priceList, price) => {
    expect(resolveLinePrice(products, { productId: 'water', unitCode, unitPrice: 7 }, quantity, priceList)).toBe(price);
  });

  it('leaves the price of an unknown product alone', () => {
    const line = { productId: 'gone', unitCode: 'unit', unitPrice: 7 };
    expect(resolveLinePrice(products, line, 1, list({ adjustmentPct: -10 }))).toBe(7);
  });

  it.each([
    [-10, 3.5, 3.15],
    [-10, 3.125, 2.8125],
    [5, 1.99, 2.09],
    [-99.99, 0.01, 0.01],
  ])('adjusts by %d %% a price of %d to %d', (adjustmentPct, salePrice, price) => {
    const one = priceCatalogue([{ ...water, presentations: [{ unitCode: 'unit', conversionFactor: 1, salePrice }] }]);
    const line = { productId: 'water', unitCode: 'unit', unitPrice: 0 };
    expect(resolveLinePrice(one, line, 1, list({ adjustmentPct }))).toBe(price);
  });
});

describe('what a price list may hold', () => {
  it.each([
    [undefined, 0],
    [100, 100],
    [-99.5, -99.5],
    [-100, 'El descuento de una lista no puede llegar al 100 %.'],
    // It would be stored as -100.
    [-99.996, 'El descuento de una lista no puede llegar al 100 %.'],
    [100.01, 'El recargo de una lista no puede superar el 100 %.'],
    [Number.NaN, 'El ajuste de la lista debe ser un número.'],
  ])('an adjustment of %s', (value, outcome) => {
    if (typeof outcome === 'number') expect(normalizeAdjustmentPct(value)).toBe(outcome);
    else expect(() => normalizeAdjustmentPct(value)).toThrow(outcome);
  });

  it.each([
    [[{ productId: ' ', unitCode: 'unit', salePrice: 1 }], 'Cada precio pactado necesita su producto.'],
    [[{ productId: 'a', unitCode: '', salePrice: 1 }], 'Cada precio pactado necesita su unidad'],
    [[{ productId: 'a', unitCode: 'unit', salePrice: 0 }], 'El precio pactado debe ser mayor a cero.'],
    [[{ productId: 'a', unitCode: 'unit', salePrice: 0.00004 }], 'El precio pactado debe ser mayor a cero.'],
    [
      [
        { productId: 'a', unitCode: 'unit', salePrice: 1 },
        { productId: ' a', unitCode: 'unit ', salePrice: 2 },
      ],
      'Hay dos precios pactados para el mismo producto y unidad.',
    ],
  ])('no bad agreed price: %j', (items, message) => {
    expect(() => normalizePriceListItems(items)).toThrow(message);
  });
});
