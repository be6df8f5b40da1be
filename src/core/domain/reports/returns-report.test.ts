import { expect, it } from 'vitest';
import { aReturnedLine, aSaleReturn } from '../../testing/records';
import { computeReturnsReport } from './returns-report';

it('groups what came back by product and by reason, the damaged first', () => {
  const report = computeReturnsReport([
    aSaleReturn('whole', {
      reasonCode: 'changed_mind',
      items: [aReturnedLine('leche', { quantity: 3, baseQuantity: 3, lineTotal: 6 })],
      totals: { subtotal: 5.08, taxTotal: 0.92, total: 6 },
      refunds: [{ methodCode: 'cash', amount: 5 }],
      restockingFee: 1,
    }),
    // An older record with a single refund. The shop kept the rest of the credit.
    aSaleReturn('damaged', {
      items: [
        aReturnedLine('pan', { restocked: false, reasonCode: 'damaged', restockUnitCost: 1.5, baseQuantity: 12 }),
      ],
      refunds: undefined,
      refund: { methodCode: 'cash', amount: 1.5 },
    }),
    aSaleReturn('on account', { refunds: undefined }),
  ]);
  expect(report.byProduct).toEqual([
    {
      key: 'pan',
      label: 'pan',
      sku: 'PAN',
      quantity: 1,
      damagedQuantity: 1,
      creditTotal: 2,
      damagedCost: 18,
    },
    { key: 'leche', label: 'leche', sku: 'LECHE', quantity: 4, damagedQuantity: 0, creditTotal: 8, damagedCost: 0 },
  ]);
  expect(report.byReason.map(({ label, quantity }) => [label, quantity])).toEqual([
    ['Dañado', 1],
    ['Se arrepintió', 3],
    ['Sin motivo', 1],
  ]);
  expect(report.totals).toEqual({
    returns: 3,
    quantity: 5,
    damagedQuantity: 1,
    creditTotal: 10,
    damagedCost: 18,
    restockingFees: 1.5,
  });
});
