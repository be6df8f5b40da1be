import type {
  ProductProfitRow,
  ProfitabilityPeriod,
  ProfitabilityReport,
  ProfitabilityRequest,
  ProfitTotals,
} from '../../types/profitability';
import type { SaleReturnLine, SaleReturnReadModel } from '../../types/returns';
import type { SaleLine, SaleReadModel } from '../../types/sales';
import type { CostVarianceReadModel } from '../../types/stock';
import { roundMoney, roundQuantity, roundTo } from '../rounding';

/** From which records profit follows. Older sales may be among them: returns need the sale that they undo. */
export interface ProfitRecords {
  sales: readonly SaleReadModel[];
  returns: readonly SaleReturnReadModel[];
  variances: readonly CostVarianceReadModel[];
}

export type CategoryByProduct = ReadonlyMap<string, string>;

/** What a line adds to its product; goods that came back take it off again. */
type Figures = Pick<ProductProfitRow, 'unitsSold' | 'revenue' | 'revenueGross' | 'cost' | 'costGross'>;

const soldFigures = (line: SaleLine): Figures => ({
  unitsSold: line.quantity,
  revenue: line.lineSubtotal,
  revenueGross: line.lineTotal,
  cost: line.lineCost ?? 0,
  costGross: line.lineCostGross,
});

/** Damaged goods stay a cost of the business. */
function returnedFigures(line: SaleReturnLine, sold: SaleLine | undefined): Figures {
  const { quantity, baseQuantity, lineSubtotal, lineTotal, restockUnitCost, restocked } = line;
  const handedOver = sold?.deliveredQuantity ?? sold?.baseQuantity ?? 0;
  const paid = sold?.lineCostGross !== undefined && handedOver > 0 ? sold.lineCostGross / handedOver : undefined;
  return {
    unitsSold: -quantity,
    revenue: -lineSubtotal,
    revenueGross: -lineTotal,
    cost: restocked ? -restockUnitCost * baseQuantity : 0,
    costGross: restocked ? paid && -paid * baseQuantity : 0,
  };
}

/** The most profitable product first. */
export function computeProfitabilityByProduct(
  { sales, returns, variances }: ProfitRecords,
  categoryByProduct: CategoryByProduct = new Map(),
  soldBy: ReadonlyMap<string, SaleReadModel> = new Map(sales.map((sale) => [sale.saleId, sale])),
): ProductProfitRow[] {
  const rows = new Map<string, ProductProfitRow>();
  const rowOf = (productId: string, { sku = '', name = '' }: { sku?: string; name?: string } = {}) => {
    const row = rows.get(productId) ?? emptyRow(productId, sku, name, categoryByProduct.get(productId) ?? '');
    rows.set(productId, row);
    return row;
  };
  for (const sale of sales) {
    if (sale.status !== 'paid') continue;
    for (const line of sale.items) addFigures(rowOf(line.productId, line), soldFigures(line));
  }
  for (const { originalSaleId, items } of returns) {
    const sale = soldBy.get(originalSaleId);
    for (const line of items) {
      addFigures(rowOf(line.productId, line), returnedFigures(line, sale?.items[line.saleLineIndex]));
    }
  }
  for (const { productId, varianceAmount, grossVarianceAmount = varianceAmount } of variances) {
    const row = rowOf(productId);
    row.costAdjustment = roundMoney(row.costAdjustment + varianceAmount);
    row.costAdjustmentGross = roundMoney(row.costAdjustmentGross + grossVarianceAmount);
  }
  for (const row of rows.values()) {
    row.margin = roundMoney(row.revenue - row.cost - row.costAdjustment);
    row.marginPct = percentOf(row.margin, row.revenue);
    row.cashMargin = cashMargin(row);
  }
  return [...rows.values()].sort((one, other) => other.margin - one.margin);
}

const emptyRow = (productId: string, sku: string, name: string, category: string): ProductProfitRow => ({
  productId,
  sku,
  name,
  category,
  unitsSold: 0,
  revenue: 0,
  revenueGross: 0,
  cost: 0,
  costGross: 0,
  costAdjustment: 0,
  costAdjustmentGross: 0,
  margin: 0,
  marginPct: 0,
});

function addFigures(row: ProductProfitRow, { unitsSold, revenue, revenueGross, cost, costGross }: Figures) {
  row.unitsSold = roundQuantity(row.unitsSold + unitsSold);
  row.revenue = roundMoney(row.revenue + revenue);
  row.revenueGross = roundMoney(row.revenueGross + revenueGross);
  row.cost = roundMoney(row.cost + cost);
  row.costGross = addKnown(row.costGross, costGross);
}

/** One unknown amount makes the sum unknown. */
const addKnown = (sum: number | undefined, amount: number | undefined) =>
  sum === undefined || amount === undefined ? undefined : roundMoney(sum + amount);

/** Of sales that returns outweigh there is no share: it would show a loss as a gain. */
export const percentOf = (part: number, whole: number) => (whole > 0 ? roundTo((part / whole) * 100, 1) : 0);

const cashMargin = ({
  revenueGross,
  costGross,
  costAdjustmentGross,
}: Pick<ProductProfitRow, 'revenueGross' | 'costGross' | 'costAdjustmentGross'>) =>
  costGross === undefined ? undefined : roundMoney(revenueGross - costGross - costAdjustmentGross);

export function computeProfitabilityTotals(
  records: ProfitRecords,
  categoryByProduct?: CategoryByProduct,
  soldBy?: ReadonlyMap<string, SaleReadModel>,
): { rows: ProductProfitRow[]; totals: ProfitTotals } {
  const rows = computeProfitabilityByProduct(records, categoryByProduct, soldBy);
  const sum = (amount: 'revenue' | 'revenueGross' | 'cost' | 'costAdjustment' | 'costAdjustmentGross') =>
    roundMoney(rows.reduce((total, row) => total + row[amount], 0));
  const saleCount = records.sales.filter(({ status }) => status === 'paid').length;
  const [revenue, cost, costAdjustment] = [sum('revenue'), sum('cost'), sum('costAdjustment')];
  const grossProfit = roundMoney(revenue - cost - costAdjustment);
  const money = {
    revenueGross: sum('revenueGross'),
    costGross: rows.reduce<number | undefined>((total, row) => addKnown(total, row.costGross), 0),
    costAdjustmentGross: sum('costAdjustmentGross'),
  };
  const totals: ProfitTotals = {
    saleCount,
    revenue,
    cost,
    costAdjustment,
    ...money,
    grossProfit,
    cashMargin: cashMargin(money),
    marginPct: percentOf(grossProfit, revenue),
    costPct: percentOf(cost, revenue),
    avgTicket: saleCount > 0 ? roundMoney(revenue / saleCount) : 0,
  };
  return { rows, totals };
}

/** The period that a report compares with, if any. */
export function previousPeriod({ from, to, prevFrom, prevTo }: ProfitabilityPeriod) {
  if (prevFrom && prevTo) return { from: prevFrom, to: prevTo };
  const length = from && to ? Date.parse(to) - Date.parse(from) : 0;
  if (!from || !(length > 0)) return null;
  return { from: new Date(Date.parse(from) - length).toISOString(), to: from };
}

export interface ProfitabilityOptions extends ProfitabilityRequest {
  categoryByProduct?: CategoryByProduct;
  siteByLocation?: ReadonlyMap<string, string>;
}

export function computeProfitabilityReport(records: ProfitRecords, options: ProfitabilityOptions): ProfitabilityReport {
  const { categoryByProduct, siteByLocation, siteId } = options;
  const siteOfRecord = ({ locationId }: { locationId?: string }) => siteByLocation?.get(locationId ?? '') ?? '';
  const soldBy = new Map(records.sales.map((sale) => [sale.saleId, sale]));
  const totalsOf = (chosen: ProfitRecords) => computeProfitabilityTotals(chosen, categoryByProduct, soldBy);

  const chosen = siteId && siteByLocation ? pick(records, (record) => siteOfRecord(record) === siteId) : records;
  const current = pick(chosen, within(options));
  const { rows, totals } = totalsOf(current);
  const before = previousPeriod(options);
  const prev = before && totalsOf(pick(chosen, within(before))).totals;
  const report: ProfitabilityReport = {
    rows,
    summary: {
      ...totals,
      prev,
      revenueDeltaPct: changePct(totals.revenue, prev?.revenue),
      grossProfitDeltaPct: changePct(totals.grossProfit, prev?.grossProfit),
      avgTicketDeltaPct: changePct(totals.avgTicket, prev?.avgTicket),
    },
  };
  if (siteByLocation && !siteId) {
    const siteIds = new Set([...current.sales, ...current.returns, ...current.variances].map(siteOfRecord));
    report.bySite = [...siteIds]
      .map((id) => ({ siteId: id, totals: totalsOf(pick(current, (record) => siteOfRecord(record) === id)).totals }))
      .sort((one, other) => other.totals.revenue - one.totals.revenue);
  }
  return report;
}

type PlacedRecord = { createdAt: string; locationId?: string };

const pick = ({ sales, returns, variances }: ProfitRecords, counts: (record: PlacedRecord) => boolean) => ({
  sales: sales.filter(counts),
  returns: returns.filter(counts),
  variances: variances.filter(counts),
});

/** The upper bound belongs to the next period. */
function within({ from, to }: { from?: string; to?: string }) {
  const start = from ? Date.parse(from) : Number.NEGATIVE_INFINITY;
  const end = to ? Date.parse(to) : Number.POSITIVE_INFINITY;
  return ({ createdAt }: PlacedRecord) => {
    const at = Date.parse(createdAt);
    return start <= at && at < end;
  };
}

const changePct = (current: number, before: number | undefined) =>
  before !== undefined && before > 0 ? roundTo(((current - before) / before) * 100, 1) : null;
