import { computeProfitabilityReport, previousPeriod } from '../../domain/reports/profitability';
import { siteOf } from '../../domain/settings/sites';
import type { CoreContext } from '../../types/context';
import type { ProfitabilityReport, ProfitabilityRequest } from '../../types/profitability';
import { originalsOf } from '../documents/returned-sales';

/** What the business earned in a period, beside the period before. */
export async function getProfitability(
  core: CoreContext,
  tenantId: string,
  request: ProfitabilityRequest = {},
): Promise<ProfitabilityReport> {
  const store = core.readModelStore;
  const before = previousPeriod(request);
  const periods = before ? [before, request] : [request];
  /** Only these two periods, which may overlap: the one before may lie years back. */
  const created = async <Found>(
    list: (tenantId: string, from: string, to?: string) => Promise<Found[]>,
    idOf: (record: Found) => string,
  ) => {
    const found = await Promise.all(periods.map(({ from = '', to }) => list(tenantId, from, to)));
    return [...new Map(found.flat().map((record) => [idOf(record), record])).values()];
  };
  const periodSales = await created(store.listSalesBetween, ({ saleId }) => saleId);
  const returns = await created(store.listSaleReturnsBetween, ({ returnId }) => returnId);
  const variances = await created(store.listCostVariancesBetween, ({ varianceId }) => varianceId);
  const sales = [...periodSales, ...(await originalsOf(core, returns, periodSales))];

  const locations = await store.listLocations(tenantId, true);
  const productIds = [...sales.flatMap(({ items }) => items), ...variances].map(({ productId }) => productId);
  return computeProfitabilityReport(
    { sales, returns, variances },
    {
      ...request,
      categoryByProduct: await categoriesOf(core, tenantId, new Set(productIds)),
      siteByLocation: new Map(locations.map((location) => [location.locationId, siteOf(location)])),
    },
  );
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
