import { expect, it } from 'vitest';
import { indexProducts } from '../../../../core/domain/catalogue/product-search';
import { roundMoney } from '../../../../core/domain/rounding';
import { aProduct } from '../../../../core/testing/records';
import type { ProductReadModel } from '../../../../core/types/products';
import { type AdvisorFacts, attributeFilters, findProducts, presentationRows, scannedRow } from './advisor-rows';

const attribute = (code: string, value: string, unitCode?: string) => ({ attributeId: code, code, value, unitCode });

const tornillo = aProduct('tornillo', {
  name: 'Tornillo',
  baseUnitCode: 'unit',
  categoryId: 'ferreteria',
  presentations: [
    { unitCode: 'box', conversionFactor: 50, salePrice: 126, gtin: '7750182000999' },
    { unitCode: 'unit', conversionFactor: 1, salePrice: 2.8 },
    { unitCode: 'pack', conversionFactor: 10, salePrice: 28 },
  ],
  attributes: [attribute('medida', '10', 'mm'), attribute('material', 'acero')],
});
const clavo = aProduct('clavo', {
  name: 'Clavo',
  attributes: [attribute('medida', '2', 'mm'), attribute('material', 'acero')],
});
const products = [tornillo, clavo];

const facts: AdvisorFacts = {
  amountOf: ({ presentations }, presIndex, quantity = 1) =>
    roundMoney((presentations[presIndex]?.salePrice ?? 0) * quantity),
  categoryOf: ({ categoryId = '' }) => categoryId,
  definitions: [{ code: 'medida', name: 'Medida' }],
  attributes: { medida: '10 mm' },
  stockHere: () => 130,
  elsewhere: () => [
    { name: 'Local', quantity: 4 },
    { name: 'Almacén', quantity: 6 },
  ],
};

it('compares the presentations of a product, loose first, and says what a pack saves', () => {
  const rows = presentationRows(tornillo, facts);
  expect(rows.map(({ unit, price, saving, stock }) => [unit, price, saving, stock])).toEqual([
    ['Unidad', 2.8, 0, 130],
    ['Paquete ×10', 28, 0, 13],
    ['Caja ×50', 126, 14, 2],
  ]);
  expect(rows[0]).toMatchObject({
    level: 'ok',
    elsewhereTotal: 10,
    elsewhere: [{ name: 'Almacén' }, { name: 'Local' }],
    tags: [
      { label: 'Medida', text: '10 mm', matches: true },
      { label: 'material', text: 'acero', matches: false },
    ],
  });
  expect([scannedRow(rows, '7750182000999'), scannedRow(rows, 'tornillo')]).toEqual([2, 0]);
});

it('offers only filters that tell products apart, their values in the order of their numbers', () => {
  expect(attributeFilters(products, facts.definitions)).toEqual([
    { code: 'medida', label: 'Medida', values: ['2 mm', '10 mm'] },
  ]);
});

it('finds by text, category and attributes together, and counts also the matches that it doesn’t list', () => {
  const index = indexProducts(products);
  const find = (query: object, limit = 60) => {
    const all = { text: '', category: '', attributes: {}, ...query };
    const { items, total } = findProducts(index, all, facts.categoryOf, limit);
    return [items.map(({ productId }: ProductReadModel) => productId), total];
  };
  expect(find({})).toEqual([['clavo', 'tornillo'], 2]);
  expect(find({}, 1)).toEqual([['clavo'], 2]);
  expect(find({ text: 'o', attributes: { medida: '10 mm' } })).toEqual([['tornillo'], 1]);
  expect(find({ text: 'clavo', category: 'ferreteria' })).toEqual([[], 0]);
});
