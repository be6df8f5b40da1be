import { expect, it } from 'vitest';
import { amountIn, looksScanned, numberIn } from './scanned-code';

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
  // A cost of less than a sol has no thousands, and one for a gram has more decimals.
  ['0,125', 0.125, 0.125],
  ['1,2995', 1.2995, 1.2995],
  ['1.250', 1.25, 1.25],
  ['0,125.50', 0, 0],
  ['1,25.00', 0, 0],
])('reads the commas of %s as papers write them', (text, quantity, amount) => {
  expect([numberIn(text), amountIn(text)]).toEqual([quantity, amount]);
});
