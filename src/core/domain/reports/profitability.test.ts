import { describe, expect, it } from 'vitest';
import { aReturnedLine, aSale, aSaleLine, aSaleReturn } from '../../testing/records';
import type { SaleLine } from '../../types/sales';
import type { CostVarianceReadModel } from '../../types/stock';
import { SERVICE_LINE_PRODUCT_ID } from '../documents/service-lines';
import {
  computeProfitabilityReport,
  type KnownProducts,
  type ProfitabilityOptions,
  type ProfitRecords,
} from './profitability';

const line = (productId: string, subtotal: number, cost: number, fields: Partial<SaleLine> = {}) =>
  aSaleLine(productId, {
    lineSubtotal: subtotal,
    lineTotal: subtotal * 1.18,
    lineCost: cost,
    lineCostGross: cost * 1.18,
    ...fields,
  });
const sold = (saleId: string, createdAt: string, items: SaleLine[], fields = {}) =>
  aSale(saleId, { createdAt: `${createdAt}T00:00:00.000Z`, items, ...fields });
const variance = (productId: string, varianceAmount: number, createdAt: string): CostVarianceReadModel => ({
  tenantId: 'shop',
  varianceId: productId,
  movementId: '',
  productId,
  locationId: 'tienda',
  sourceType: 'purchase',
  sourceId: '',
  quantity: 1,
  standardUnitCost: 0,
  actualUnitCost: 0,
  varianceAmount,
  createdAt,
  createdBy: '',
});

function report(records: Partial<ProfitRecords>, options: ProfitabilityOptions = {}, products?: KnownProducts) {
  const sums = computeProfitabilityReport(options);
  sums.add({ sales: [], returns: [], variances: [], ...records });
  return sums.result(products);
}

describe('profit', () => {
  it('is revenue less cost, and less costs that became known later, by product', () => {
    const sales = [
      sold('a', '2026-01-02', [line('pan', 100, 60), line('leche', 50, 10)]),
      sold('b', '2026-01-03', [line('pan', 100, 70)]),
      sold('open', '2026-01-03', [line('pan', 100, 1)], { status: 'open' }),
      sold('void', '2026-01-03', [line('pan', 100, 1)], { status: 'voided' }),
    ];
    const variances = [variance('pan', 40, '2026-01-04'), variance('queso', 5, '2026-01-04')];
    const products = ['pan', 'queso'].map((name) => [name, { name, sku: '', category: 'Fresco' }] as const);
    const { rows, summary } = report({ sales, variances }, {}, new Map(products));
    expect(rows.map((row) => [row.name, row.category, row.margin, row.marginPct, row.cashMargin])).toEqual([
      ['leche', '', 40, 80, 47.2],
      ['pan', 'Fresco', 30, 15, 42.6],
      ['queso', 'Fresco', -5, 0, -5],
    ]);
    expect(summary).toMatchObject({
      saleCount: 2,
      revenue: 250,
      cost: 140,
      costAdjustment: 45,
      grossProfit: 65,
      marginPct: 26,
      costPct: 56,
      avgTicket: 125,
      prev: null,
      revenueDeltaPct: null,
    });
  });

  it('isn’t shown as a gain if more was returned than sold', () => {
    const items = [aReturnedLine('pan', { lineSubtotal: 10, lineTotal: 11.8, restockUnitCost: 4 })];
    const returns = [aSaleReturn('r', { items })];
    expect(report({ returns }).rows).toMatchObject([{ revenue: -10, margin: -6, marginPct: 0 }]);
  });

  it('counts sales with their IGV while the shop doesn’t get that of its purchases back', () => {
    const days = ['2026-01-02', '2026-01-09'];
    const sales = days.map((day) => sold(day, day, [line('pan', 10, 10, { lineCostGross: 10 })]));
    const items = [
      aReturnedLine('pan', { lineSubtotal: 5, lineTotal: 5.9, restockUnitCost: 5, restockUnitCostGross: 5 }),
    ];
    const returns = [aSaleReturn('r', { originalSaleId: '2026-01-02', createdAt: '2026-01-10T00:00:00.000Z', items })];
    const { rows } = report({ sales, returns }, { igvCreditAt: (at) => at > '2026-01-05' });
    expect(rows).toMatchObject([{ revenue: 11.8 + 10 - 5.9, margin: 0.9 }]);
  });

  it('is separate for each service, by its name', () => {
    const service = (name: string) => line(SERVICE_LINE_PRODUCT_ID, 10, 0, { name, kind: 'service' });
    const sales = [sold('a', '2026-01-02', [service('Flete'), service('Armado'), service('Flete')])];
    expect(report({ sales }).rows.map(({ name, revenue }) => [name, revenue])).toEqual([
      ['Flete', 20],
      ['Armado', 10],
    ]);
  });

  it('has no cash margin if it isn’t known what was paid for some of the goods', () => {
    const sales = [sold('a', '2026-01-02', [line('pan', 100, 60), line('pan', 1, 1, { lineCostGross: undefined })])];
    const { rows, summary } = report({ sales });
    expect([rows[0]?.costGross, rows[0]?.cashMargin, summary.costGross, summary.cashMargin]).toEqual(
      Array(4).fill(undefined),
    );
  });

  it('has a cash margin also with a service that was sold and returned, because services cost nothing', () => {
    const service = { productId: SERVICE_LINE_PRODUCT_ID, name: 'Armado', kind: 'service' } as const;
    const armado = aSaleLine(SERVICE_LINE_PRODUCT_ID, { ...service, lineSubtotal: 20, lineTotal: 23.6 });
    const sales = [sold('a', '2026-01-02', [line('pan', 100, 60), armado])];
    const back = aReturnedLine(SERVICE_LINE_PRODUCT_ID, {
      name: 'Armado',
      lineSubtotal: 10,
      lineTotal: 11.8,
      restockUnitCost: 0,
    });
    const returns = [aSaleReturn('r', { originalSaleId: 'a', items: [back] })];
    expect(report({ sales, returns }).summary).toMatchObject({ costGross: 70.8, cashMargin: 59 });
  });

  it('is corrected by returned goods, even if their sale is older; damaged goods stay a cost', () => {
    const sales = [
      sold('old', '2025-12-30', [line('pan', 100, 60, { quantity: 10, baseQuantity: 10 })]),
      sold('new', '2026-01-02', [line('pan', 50, 30, { quantity: 5, baseQuantity: 5 })]),
    ];
    const back = { quantity: 2, baseQuantity: 2, lineSubtotal: 20, lineTotal: 23.6, restockUnitCost: 6 };
    const items = [aReturnedLine('pan', back), aReturnedLine('pan', { ...back, restocked: false })];
    const returns = [aSaleReturn('r', { originalSaleId: 'old', createdAt: '2026-01-05T00:00:00.000Z', items })];
    const { rows } = report({ sales, returns }, { from: '2026-01-01T00:00:00.000Z' });
    expect(rows).toMatchObject([
      { unitsSold: 1, revenue: 10, cost: 18, margin: -8, revenueGross: 11.8, costGross: 21.24, cashMargin: -9.44 },
    ]);
  });
});

describe('a period', () => {
  const month = { from: '2026-01-01T00:00:00.000Z', to: '2026-01-31T00:00:00.000Z' };
  const sales = [
    sold('before', '2025-12-02', [line('pan', 80, 0)]),
    sold('first', '2026-01-01', [line('pan', 100, 0)]),
    sold('next', '2026-01-31', [line('pan', 1000, 0)]),
  ];

  it('ends just before its end date and is compared with the period of the same length before it', () => {
    const { summary } = report({ sales }, month);
    expect([summary.revenue, summary.prev?.revenue, summary.revenueDeltaPct]).toEqual([100, 80, 25]);
  });

  it('is compared with a given period; if nothing was sold then, there is no percentage', () => {
    const quiet = { prevFrom: '2020-01-01T00:00:00.000Z', prevTo: '2020-02-01T00:00:00.000Z' };
    expect(report({ sales }, { ...month, ...quiet }).summary).toMatchObject({
      prev: { revenue: 0 },
      revenueDeltaPct: null,
    });
    expect(report({ sales }, { from: month.from, prevFrom: quiet.prevFrom }).summary.prev).toBeNull();
  });
});

it('each site has its own totals, or one is chosen', () => {
  const sales = [
    sold('a', '2026-01-02', [line('pan', 10, 0)]),
    sold('b', '2026-01-02', [line('pan', 30, 0)], { locationId: 'norte-1' }),
    sold('c', '2026-01-02', [line('pan', 5, 0)], { locationId: 'gone' }),
  ];
  const siteByLocation = new Map([
    ['tienda', 'centro'],
    ['norte-1', 'norte'],
  ]);
  const { bySite } = report({ sales }, { siteByLocation });
  expect(bySite?.map(({ siteId, totals }) => [siteId, totals.revenue])).toEqual([
    ['norte', 30],
    ['centro', 10],
    ['', 5],
  ]);
  const chosen = report({ sales }, { siteByLocation, siteId: 'centro' });
  expect([chosen.summary.revenue, chosen.bySite]).toEqual([10, undefined]);
});
