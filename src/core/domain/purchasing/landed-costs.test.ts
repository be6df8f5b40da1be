import { expect, it, test } from 'vitest';
import type { InventoryLayerReadModel } from '../../types/stock';
import type { TaxRegime } from '../../types/tenant-config';
import { withLandedShare } from '../stock/layer-cost';
import { allocateLandedCost, buildLandedCostModel, paidLandedDeltaPerUnit, totalPaidOf } from './landed-costs';

const freight = { concept: 'Flete', amount: 118, hasInvoice: true, taxRate: 0.18 };
const a = { productId: 'a', quantity: 10, net: 300 };
const b = { productId: 'b', quantity: 5, net: 100 };

test.each<[string, TaxRegime, 'value' | 'quantity', number[], number]>([
  ['by value', 'general', 'value', [75, 25], 18],
  ['by quantity', 'general', 'quantity', [66.67, 33.33], 18],
  ['without IGV credit', 'rus', 'value', [88.5, 29.5], 0],
])('spreads a cost %s', (_case, regime, allocation, costs, creditable) => {
  const spread = allocateLandedCost({ lines: [{ ...freight, allocation }], targets: [a, b], regime });
  expect(spread.allocations.map(({ allocatedCost }) => allocatedCost)).toEqual(costs);
  expect(spread.totalCreditableTax).toBe(creditable);
});

it('loses no cent, and spreads by quantity if the goods have no value', () => {
  const targets = ['a', 'b', 'c'].map((productId) => ({ productId, quantity: 1, net: 0 }));
  const { allocations } = allocateLandedCost({ lines: [{ amount: 100, hasInvoice: false }], targets });
  expect(allocations.map(({ allocatedCost }) => allocatedCost)).toEqual([33.34, 33.33, 33.33]);
});

it('works out what was paid, also for documents without the share of the IGV', () => {
  expect(totalPaidOf([freight, { ...freight, amount: 100, amountIncludesTax: false }])).toBe(236);
  const { allocations, ...totals } = allocateLandedCost({ lines: [freight], targets: [a, b] });
  const [first] = allocations;
  if (!first) throw new Error('no share');
  expect(paidLandedDeltaPerUnit(first)).toBe(8.85);
  expect(paidLandedDeltaPerUnit({ ...first, allocatedCreditableTax: undefined }, totals)).toBe(8.85);
});

it('shares of two documents add up to the same, whichever a terminal hears of first', () => {
  const ofUnits = { productId: 'a', quantity: 32, deltaUnitCost: 0 };
  const shares = [31, 1].map((allocatedCost) => ({
    cost: 0,
    paid: paidLandedDeltaPerUnit({ ...ofUnits, allocatedCost }),
  }));
  const layer = {} as InventoryLayerReadModel;
  const [one, other] = [shares, shares.toReversed()].map((heard) => heard.reduce(withLandedShare, layer));
  expect(one).toEqual(other);
});

it('takes zero amounts only in a draft, and no tax without an invoice', () => {
  const build = (status: 'draft' | 'applied', amount: number) =>
    buildLandedCostModel({
      tenantId: 't',
      landedCostId: 'c',
      internalNumber: 'CD-01-000001',
      purchaseIds: ['r'],
      purchaseLabel: 'R',
      locationId: 'l',
      createdBy: 'u',
      terminalId: 'x',
      createdAt: 'now',
      updatedAt: 'now',
      status,
      targets: [a],
      lines: [{ concept: ' Estiba ', amount, hasInvoice: false, taxRate: 0.18 }],
    });
  expect(build('draft', 0).totalCapitalized).toBe(0);
  expect(() => build('applied', 0)).toThrow('monto mayor a cero');
  expect(build('applied', 50)).toMatchObject({ totalCapitalized: 50, lines: [{ concept: 'Estiba', taxRate: 0 }] });
});
