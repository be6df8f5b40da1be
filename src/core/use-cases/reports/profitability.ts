import { computeProfitabilityReport, previousPeriod } from '../../domain/reports/profitability';
import { siteOf } from '../../domain/settings/sites';
import type { CoreContext } from '../../types/context';
import type { ProfitabilityReport, ProfitabilityRequest } from '../../types/profitability';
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
    siteByLocation: new Map(locations.map((location) => [location.locationId, siteOf(location)])),
  });
  const before = previousPeriod(request);
  for (const { from, to } of weeksOf(before ? [before, request] : [request], core.clock.nowISO())) {
    const sales = await store.listSalesBetween(tenantId, from, to);
    const returns = await store.listSaleReturnsBetween(tenantId, from, to);
    const variances = await store.listCostVariancesBetween(tenantId, from, to);
    report.add({ sales, returns, variances }, await originalsOf(core, returns, sales));
  }
  return report.result(await categoriesOf(core, tenantId, report.productIds()));
}

/** Names of the products' categories. */
async function categoriesOf(core: CoreContext, tenantId: string, productIds: Iterable<string>) {
  const categories = await core.readModelStore.listCategories(tenantId, true);
  const names = new Map(categories.map(({ categoryId, name }) => [categoryId, name]));
  const byProduct = new Map<string, string>();
  for (const productId of productIds) {
    const product = await core.readModelStore.getProductById(productId);
    if (product?.categoryId) byProduct.set(productId, names.get(product.categoryId) ?? '');
  }
  return byProduct;
}
