import { expect, test } from 'vitest';
import type { LandedCostLine } from '../../../../core/types/landed-costs';
import { landedCostSummary } from './landed-cost-texts';

const line = (concept: string, supplierName?: string) => ({ concept, supplierName }) as LandedCostLine;

test.each([
  [
    [line('Flete', ' Ana '), line('Aduana', 'Beto'), line('Estiba', 'Ana')],
    'R-1 · R-2 · R-3',
    { concept: 'Flete +2', supplier: 'Ana +1', receipts: ['R-1', 'R-2'], moreReceptions: 1 },
  ],
  [[line('Flete')], 'R-1', { concept: 'Flete', supplier: undefined, receipts: ['R-1'], moreReceptions: 0 }],
  [[], '', { concept: '—', supplier: undefined, receipts: [], moreReceptions: 0 }],
])('a row tells what a document is about', (lines, purchaseLabel, summary) => {
  expect(landedCostSummary({ lines, purchaseLabel })).toEqual(summary);
});
