import { expect, it } from 'vitest';
import { aProduct } from '../../../../core/testing/records';
import { presentationsText, stockBadge } from './product-cells';

it('shows how many presentations a product has, its lowest price and its price by measure', () => {
  const soda = aProduct('gaseosa', {
    presentations: [
      { unitCode: 'bottle', conversionFactor: 1, salePrice: 3.5 },
      { unitCode: 'pack', conversionFactor: 6, salePrice: 20 },
      { unitCode: 'box', conversionFactor: 12, salePrice: 38 },
    ],
    attributes: [{ attributeId: 'a', code: 'net_content', value: '500', unitCode: 'ml' }],
  });
  expect(presentationsText(soda, 'S/')).toBe('3 presentaciones · desde S/\u00a03.50 · S/\u00a07.00/L');
});

it.each([
  [true, 0, 'Sin stock'],
  [true, -2, 'Sin stock'],
  [true, 4.9, 'Bajo'],
  [true, 5, 'OK'],
  [false, 9, 'Inactivo'],
])('names the state of a product’s stock (%s, %d: %s)', (active, stock, text) => {
  expect(stockBadge(active, stock).text).toBe(text);
});
