import { expect, test } from 'vitest';
import { buildProductModel, deactivateProductModel } from './product-model';
import { filterProducts, indexProducts, productByCode, searchProducts } from './product-search';

const product = (sku: string, name: string, gtin?: string, boxCode?: string) =>
  buildProductModel({
    tenantId: 'shop',
    productId: sku,
    sku,
    name,
    gtin,
    baseUnitCode: 'unit',
    taxAffectation: 'gravado',
    salePrice: 1,
    presentations: boxCode ? [{ unitCode: 'box', conversionFactor: 12, salePrice: 10, gtin: boxCode }] : [],
    nowISO: '2026-03-01T12:00:00.000Z',
  });

const products = [
  product('X9', 'Descafeinado'),
  product('CAF-7', 'Leche'),
  product('X1', 'Taza para café'),
  product('X2', 'Ñoquis al café', undefined, 'caf-99'),
  product('X3', 'Café Zeta'),
  product('X4', 'cafe altomayo'),
  product('CAF', 'Zapato'),
  product('X5', 'Piña', '775001', '1775001'),
];
const index = indexProducts(products);
const skus = (text: string, limit?: number) => searchProducts(index, text, limit).items.map(({ sku }) => sku);

test('exact codes come first, then names and words that begin with the text, then codes, then the rest', () => {
  expect(skus(' CAFÉ')).toEqual(['X4', 'X3', 'X2', 'X1', 'X9']);
  expect(skus('caf')).toEqual(['CAF', 'X4', 'X3', 'X2', 'X1', 'CAF-7', 'X9']);
  expect(skus('1775001')).toEqual(['X5']);
  expect(skus('para café')).toEqual(['X1']);
});

test('the total counts what the limit cuts off; a blank text finds nothing', () => {
  expect(searchProducts(index, 'caf', 2)).toMatchObject({ total: 7, items: [{ sku: 'CAF' }, { sku: 'X4' }] });
  expect(searchProducts(index, '  ')).toEqual({ items: [], total: 0 });
  expect(searchProducts(index, 'caf', 50, ({ sku }) => sku === 'X9').total).toBe(1);
});

test('typing more letters, or deleting some, finds the same as a new search', () => {
  for (const text of ['c', 'ca', 'café', 'caf', 'altomayo', 'x', 'x4', ' 4', '']) {
    expect(searchProducts(index, text)).toEqual(searchProducts(indexProducts(products), text));
  }
});

test('a list is filtered in its own order', () => {
  expect(filterProducts(index, 'pina').map(({ sku }) => sku)).toEqual(['X5']);
  expect(filterProducts(index, ' ')).toEqual(products);
});

test('a scanned code finds the active product that has it', () => {
  const retired = deactivateProductModel(product('OLD', 'Piña vieja', '775001'), '');
  const withRetired = indexProducts([retired, ...products]);
  expect(['775001', ' 1775001 ', 'old', 'caf-99', '999'].map((code) => productByCode(withRetired, code)?.sku)).toEqual([
    'X5',
    'X5',
    'OLD',
    'X2',
    undefined,
  ]);
});

test('a leading zero belongs to a barcode', () => {
  const index = indexProducts([product('A', 'Té', '012345678905'), product('B', 'Café', '12345678905')]);
  expect(productByCode(index, '012345678905')?.sku).toBe('A');
  expect(productByCode(index, '12345678905')?.sku).toBe('B');
});
