import { expect, it } from 'vitest';
import { indexProducts } from '../../core/domain/catalogue/product-search';
import { aProduct } from '../../core/testing/records';
import { amountIn, looksScanned, numberIn, scannedInto } from './scanned-code';

const index = indexProducts([
  aProduct('arroz', {
    sku: 'ARZ-12',
    gtin: '7750182000123',
    presentations: [
      { unitCode: 'unit', conversionFactor: 1, salePrice: 5 },
      { unitCode: 'box', conversionFactor: 12, salePrice: 55, gtin: '17750182000120' },
    ],
  }),
  aProduct('clavo', { sku: '12' }),
]);

it.each([
  ['7750182000123', { typedBefore: '', presIndex: 0 }],
  ['17750182000120', { typedBefore: '', presIndex: 1 }],
  ['37750182000123', { typedBefore: '3', presIndex: 0 }],
  ['2.57750182000123', { typedBefore: '2.5', presIndex: 0 }],
  ['-37750182000123', { typedBefore: '-3', presIndex: 0 }],
  ['arz-12', { typedBefore: '', presIndex: 0 }],
  ['5ARZ-12', { typedBefore: '5', presIndex: 0 }],
  // A quantity, though a product bears that number.
  ['12', undefined],
  ['9999999999999', undefined],
  ['', undefined],
])('finds what a scanner left in a field: %s', (text, expected) => {
  const scan = scannedInto(index, text);
  expect(scan && { typedBefore: scan.typedBefore, presIndex: scan.presIndex }).toEqual(expected);
});

it('takes only what people type for a number', () => {
  expect(['2.5', '2,5', ' 3 ', '', '.', '-1', '1e9', 'Infinity', 'ABC12'].map(numberIn)).toEqual([
    2.5, 2.5, 3, 0, 0, 0, 0, 0, 0,
  ]);
  expect(['99999999', '9999999', '1234.5678'].map(looksScanned)).toEqual([true, false, false]);
});

it.each([
  ['1,250.00', 1250, 1250],
  ['12,000,000', 12_000_000, 12_000_000],
  // What stands there on the way to "1,250.00".
  ['1,250.', 1250, 1250],
  // Of rice, a kilo and a quarter; of soles, more than a thousand.
  ['1,250', 1.25, 1250],
  ['12,50', 12.5, 12.5],
  ['1,25.00', 0, 0],
])('reads the commas of %s as papers write them', (text, quantity, amount) => {
  expect([numberIn(text), amountIn(text)]).toEqual([quantity, amount]);
});
