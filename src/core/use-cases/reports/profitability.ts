import {
  computeProfitabilityReport,
  type IgvCreditAt,
  type KnownProducts,
  previousPeriod,
} from '../../domain/reports/profitability';
import { siteOf } from '../../domain/settings/sites';
import { uncoveredQuantity } from '../../domain/stock/negative-sales';
import { igvCreditActiveFor, paidFromStored } from '../../domain/tax';
import type { CoreContext } from '../../types/context';
import type { ProfitabilityReport, ProfitabilityRequest } from '../../types/profitability';
import type { SaleLine, SaleReadModel } from '../../types/sales';
import type { TenantConfig } from '../../types/tenant-config';
import { originalsOf } from '../documents/returned-sales';
import { weeksOf } from './time-slices';

/** What the business earned in a period, compared with the period before. */
export async function getProfitability(
  core: CoreContext,
  tenantId: string,
  request: ProfitabilityRequest = {},
): Promise<ProfitabilityReport> {
  const store = core.readModelStore;
  const locations = await store.listLocations(tenantId, true);
  const igvCreditAt = await igvCreditOverTime(core, tenantId);
  const costMethod = (await core.tenantConfigStore.getByTenantId(tenantId))?.costMethod;
  // What was paid can't be worked out from a standard cost.
  const known = (sales: SaleReadModel[]) =>
    costMethod === 'STANDARD' ? sales : sales.map((sale) => withPaidCosts(sale, igvCreditAt));
  const report = computeProfitabilityReport({
    ...request,
    igvCreditAt,
    siteByLocation: new Map(locations.map((location) => [location.locationId, siteOf(location)])),
  });
  const before = previousPeriod(request);
  for (const { from, to } of weeksOf(before ? [before, request] : [request], core.clock.nowISO())) {
    const sales = await store.listSalesBetween(tenantId, from, to);
    const returns = await store.listSaleReturnsBetween(tenantId, from, to);
    const variances = await store.listCostVariancesBetween(tenantId, from, to);
    const originals = await originalsOf(core, returns, sales);
    report.add({ sales: known(sales), returns, variances }, known(originals));
  }
  return report.result(await knownProducts(core, tenantId, report.productIds()));
}

/**
 * Older sales don't tell what was paid for goods that had been entered by hand. People had typed that amount, so it can
 * be worked out from the stored cost and the IGV. For goods that haven't arrived yet, nobody knows it.
 */
function withPaidCosts(sale: SaleReadModel, igvCreditAt: IgvCreditAt): SaleReadModel {
  const isLost = ({ lineCost, lineCostGross, ...line }: SaleLine) =>
    lineCost !== undefined && lineCostGross === undefined && uncoveredQuantity(line) <= 0;
  if (!sale.items.some(isLost)) return sale;
  const igvCredit = igvCreditAt(sale.createdAt);
  const items = sale.items.map((line): SaleLine => {
    if (!isLost(line)) return line;
    const { lineCost = 0, taxRate, costDifference } = line;
    const paid = (cost: number) => paidFromStored(cost, taxRate, igvCredit);
    return {
      ...line,
      lineCostGross: paid(lineCost),
      ...(costDifference && { costDifference: { ...costDifference, gross: paid(costDifference.net) } }),
    };
  });
  return { ...sale, items };
}

/** Whether the business got IGV back at a given time. The event log has every change of its tax regime. */
async function igvCreditOverTime(core: CoreContext, tenantId: string): Promise<IgvCreditAt> {
  const log = await core.eventStore.listByAggregate(tenantId);
  const changes = log
    .filter(({ type }) => type === 'TenantConfigUpdated')
    .map(({ deviceTs, payload }) => ({
      since: deviceTs,
      regime: (payload as Partial<TenantConfig> | null)?.taxRegime,
    }));
  if (changes.length === 0) {
    const credit = igvCreditActiveFor((await core.tenantConfigStore.getByTenantId(tenantId))?.taxRegime);
    return () => credit;
  }
  return (at) => igvCreditActiveFor(changes.findLast(({ since }) => since <= at)?.regime);
}

/** Names of the products and of their categories. */
async function knownProducts(
  core: CoreContext,
  tenantId: string,
  productIds: Iterable<string>,
): Promise<KnownProducts> {
  const categories = await core.readModelStore.listCategories(tenantId, true);
  const names = new Map(categories.map(({ categoryId, name }) => [categoryId, name]));
  const products = new Map<string, { name: string; sku: string; category: string }>();
  for (const productId of productIds) {
    const product = await core.readModelStore.getProductById(productId);
    if (!product) continue;
    const { name, sku, categoryId = '' } = product;
    products.set(productId, { name, sku, category: names.get(categoryId) ?? '' });
  }
  return products;
}
