import type { CoreContext } from '../../types/context';
import type { SaleReturnReadModel } from '../../types/returns';
import type { SaleReadModel } from '../../types/sales';

/** The original sales of some returns, except those that the caller has already read. */
export async function originalsOf(
  core: CoreContext,
  returns: readonly SaleReturnReadModel[],
  known: readonly SaleReadModel[],
): Promise<SaleReadModel[]> {
  const missing = new Set(returns.map(({ originalSaleId }) => originalSaleId));
  for (const { saleId } of known) missing.delete(saleId);
  const found = await Promise.all([...missing].map((saleId) => core.readModelStore.getSaleById(saleId)));
  return found.filter((sale) => sale !== null);
}
