import type { PromotionNudge } from '../../../../core/domain/catalogue/promotion-hints';
import { useCatalogue } from '../../../composables/useCatalogue';
import { cartLineOf } from '../sale-draft';
import type { SaleTab } from '../sale-tab';
import type { CartLines } from './useCartLines';

/** One press takes up what the sale proposes to the customer. */
export function useNudges({ pricing }: SaleTab, cart: CartLines) {
  const { productsById } = useCatalogue();

  function apply({ add = [] }: PromotionNudge) {
    const lines = add.flatMap(({ productId, quantity }) => {
      const product = productsById.value.get(productId);
      if (!product?.active) return [];
      const unit = product.presentations.findIndex(({ conversionFactor }) => conversionFactor === 1);
      return [cartLineOf(product, Math.max(0, unit), quantity)];
    });
    if (lines.length > 0) cart.add(lines);
  }

  return {
    apply,
    /** The first promotion within reach, else the larger pack. */
    applyFirst() {
      const within = pricing.nudges.find(({ add }) => add?.length);
      if (within) apply(within);
      else pricing.swap.applySwap();
    },
  };
}
