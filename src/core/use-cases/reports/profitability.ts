import {
  computeProfitabilityReport,
  type IgvCreditAt,
  type KnownProducts,
  previousPeriod,
} from '../../domain/reports/profitability';
import { siteOf } from '../../domain/settings/sites';
import { igvCreditActiveFor } from '../../domain/tax';
import type { CoreContext } from '../../types/context';
import type { ProfitabilityReport, ProfitabilityRequest } from '../../types/profitability';
import type { TenantConfig } from '../../types/tenant-config';
import { originalsOf } from '../documents/returned-sales';
import { weeksOf } from './time-slices';

/** What the business earned in a period, beside the period before. */
export async function getProfitability(
  core: CoreContext,
  tenantId: string,
  request: ProfitabilityRequest = {},
): Promise<ProfitabilityReport> {
  const store = core.readModelStore;
  const locations = await store.listLocations(tenantId, true);
  const report = computeProfitabilityReport({
    ...request,
    igvCreditAt: await igvCreditOverTime(core, tenantId),
    siteByLocation: new Map(locations.map((location) => [location.locationId, siteOf(location)])),
  });
  const before = previousPeriod(request);
  for (const { from, to } of weeksOf(before ? [before, request] : [request], core.clock.nowISO())) {
    const sales = await store.listSalesBetween(tenantId, from, to);
    const returns = await store.listSaleReturnsBetween(tenantId, from, to);
    const variances = await store.listCostVariancesBetween(tenantId, from, to);
    report.add({ sales, returns, variances }, await originalsOf(core, returns, sales));
  }
  return report.result(await knownProducts(core, tenantId, report.productIds()));
}

/** The regime that the business had at each moment: its log keeps every change of the configuration. */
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
