import { promotionUnitsLeft } from '../../../../core/domain/catalogue/promotions';
import { oldestFirst } from '../../../../core/domain/text';
import type { ExpiringLotRow } from '../../../../core/types/inventory-views';
import type { PromotionReadModel } from '../../../../core/types/promotions';

/*
 * Which markdown reaches a lot that is about to expire, and for how many of its units. Promotions know products and
 * places, no lots; what expires first is sold first.
 */

export interface LotMarkdown {
  promotion: PromotionReadModel;
  /** Units of the lot that sell at its price. */
  covered: number;
}

type Lot = Pick<ExpiringLotRow, 'productId' | 'locationId' | 'expiresAt' | 'remainingQuantity'>;

/** What runs for the product in that place, the furthest reaching first. */
export const currentMarkdowns = (
  promotions: readonly PromotionReadModel[],
  { productId, locationId }: Pick<Lot, 'productId' | 'locationId'>,
  nowISO: string,
) =>
  promotions
    .filter(({ active, startsAt, endsAt }) => active && startsAt <= nowISO && nowISO <= endsAt)
    .filter(({ scope, productIds }) => scope === 'products' && productIds.includes(productId))
    .filter(({ locationIds }) => locationIds.length === 0 || locationIds.includes(locationId))
    .sort((one, other) => {
      const [left, otherLeft] = [promotionUnitsLeft(one), promotionUnitsLeft(other)];
      return left === otherLeft ? 0 : otherLeft - left;
    });

/** By the lots themselves: two of them may be alike in everything. Lots without a markdown aren't there. */
export function markdownsByLot<Row extends Lot>(
  lots: readonly Row[],
  promotions: readonly PromotionReadModel[],
  nowISO: string,
): Map<Row, LotMarkdown> {
  const together = new Map<string, Row[]>();
  for (const lot of lots) {
    const key = JSON.stringify([lot.productId, lot.locationId]);
    const group = together.get(key);
    if (group) group.push(lot);
    else together.set(key, [lot]);
  }
  const reached = new Map<Row, LotMarkdown>();
  for (const group of together.values()) {
    const [first] = group;
    const [promotion] = first ? currentMarkdowns(promotions, first, nowISO) : [];
    if (!promotion) continue;
    let left = promotionUnitsLeft(promotion);
    for (const lot of group.sort(oldestFirst('expiresAt'))) {
      const covered = Math.min(left, Math.max(0, lot.remainingQuantity));
      reached.set(lot, { promotion, covered });
      left -= covered;
    }
  }
  return reached;
}

/**
 * Whether the promotion is the liquidation of this product in this shop, which its dialog may change and end: a
 * campaign of several products or shops, or a price by the box, is none.
 */
export const isLiquidationOf = (
  { benefit, fixedPriceFactor = 1, productIds, locationIds }: PromotionReadModel,
  productId: string,
  placesOfShop: readonly string[],
) =>
  benefit === 'fixed_price' &&
  fixedPriceFactor === 1 &&
  productIds.every((id) => id === productId) &&
  locationIds.length > 0 &&
  locationIds.every((id) => placesOfShop.includes(id));
