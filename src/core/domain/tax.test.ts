import { describe, expect, it } from 'vitest';
import { costBesidePrice, igvCreditActiveFor, needsCustomerDoc, splitLineTax, storedCostFromGross } from './tax';

describe('the IGV of a line', () => {
  it.each([
    [3, 10, 0.18, true, undefined, 25.42, 4.58, 30],
    [3, 10, 0.18, false, undefined, 30, 5.4, 35.4],
    [1, 0.05, 0.18, false, undefined, 0.05, 0.01, 0.06],
    [2, 7.5, 0, true, undefined, 15, 0, 15],
    [18, 10, 0.18, true, 156, 132.2, 23.8, 156],
  ])(
    '%d × %d at %d, included: %s, line amount %s',
    (quantity, price, rate, included, lineAmount, lineSubtotal, lineTax, lineTotal) => {
      expect(splitLineTax(quantity, price, rate, included, lineAmount)).toEqual({ lineSubtotal, lineTax, lineTotal });
    },
  );
});

it.each([
  [700, undefined, undefined, false],
  [700.01, undefined, undefined, true],
  [800, '  ', undefined, true],
  [800, '40112233', undefined, false],
  [450, '', 400, true],
])('a sale of %d with document "%s" and threshold %s lacks its buyer: %s', (total, doc, threshold, lacking) => {
  expect(needsCustomerDoc(total, doc, threshold)).toBe(lacking);
});

it('the IGV is part of the cost only if the business never gets it back', () => {
  expect(
    [undefined, 'general', 'rer', 'rus', 'exonerado'].map((regime) => igvCreditActiveFor(regime as never)),
  ).toEqual([true, true, true, false, false]);
  expect(storedCostFromGross(11.8, 0.18, true)).toBeCloseTo(10, 10);
  const beside = (terms: Parameters<typeof costBesidePrice>[2]) => costBesidePrice(10, 0.18, terms);
  expect([beside({}), beside({ salePricesIncludeIgv: false }), beside({ taxRegime: 'rus' })]).toEqual([11.8, 10, 10]);
});
