import type { PriceListReadModel } from '../../types/price-lists';
import type { PriceTier, ProductReadModel } from '../../types/products';
import { applyPriceList } from '../catalogue/price-lists';
import { keptUnits } from './line-quantities';

/** What pricing reads of a product. */
export type PricedProduct = Pick<ProductReadModel, 'productId' | 'categoryId' | 'presentations' | 'priceTiers'>;

/** The products by id. The till works out the price of every line at every key press, so it must find them quickly. */
export type PriceCatalogue = ReadonlyMap<string, PricedProduct>;

export interface LineToPrice {
  productId: string;
  unitCode: string;
  /** The line's own price, for a product that isn't in the catalogue. */
  unitPrice: number;
}

export const priceCatalogue = <Product extends PricedProduct>(products: readonly Product[]) =>
  new Map(products.map((product) => [product.productId, product]));

/**
 * The volume price that applies: the one with the highest threshold reached. A volume price is only for its own unit.
 */
export function reachedTier(tiers: readonly PriceTier[] = [], unitCode: string, baseQuantity: number) {
  let reached: PriceTier | undefined;
  if (!(baseQuantity > 0)) return reached;
  for (const tier of tiers) {
    if (tier.unitCode !== unitCode || tier.minBaseQuantity > baseQuantity) continue;
    if (!reached || tier.minBaseQuantity > reached.minBaseQuantity) reached = tier;
  }
  return reached;
}

export const resolveTierPrice = (
  tiers: readonly PriceTier[] | undefined,
  unitCode: string,
  baseQuantity: number,
  fallback: number,
) => reachedTier(tiers, unitCode, baseQuantity)?.salePrice ?? fallback;

/** The price of one line unit before promotions: presentation, then volume price, then price list. */
export function resolveLinePrice(
  products: PriceCatalogue,
  line: LineToPrice,
  quantity: number,
  priceList?: PriceListReadModel | null,
): number {
  const product = products.get(line.productId);
  if (!product) return line.unitPrice;
  const presentation = product.presentations.find(({ unitCode }) => unitCode === line.unitCode);
  const baseQuantity = keptUnits({ quantity, conversionFactor: presentation?.conversionFactor });
  const tierPrice = resolveTierPrice(
    product.priceTiers,
    line.unitCode,
    baseQuantity,
    presentation?.salePrice ?? line.unitPrice,
  );
  return applyPriceList(priceList, line.productId, line.unitCode, tierPrice);
}
