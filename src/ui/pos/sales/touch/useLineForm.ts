import { computed, proxyRefs } from 'vue';
import { unitLabel } from '../../../../core/domain/catalogue/unit-catalog';
import type { ProductReadModel } from '../../../../core/types/products';
import { numberIn } from '../../../composables/scanned-code';
import { useMoney } from '../../../composables/useMoney';
import type { SaleTab } from '../sale-tab';
import { addToCart } from '../shared/add-to-cart';
import { discountNote, type NumberField, type QuantityWords, useLineEntry } from '../shared/useLineEntry';
import { promotionNote, volumeNote } from './price-notes';

const WORDS: QuantityWords = {
  none: 'Cantidad inválida.',
  notMultiple: (step, { baseUnitCode }) => `La cantidad debe ser múltiplo de ${step} ${unitLabel(baseUnitCode)}.`,
};

/** The form under the tiles, where a picked product waits for its quantity. Every pick becomes a line of its own. */
export function useLineForm(sale: SaleTab) {
  const entry = useLineEntry(sale, WORDS);
  const { sym } = useMoney();

  /** True as well when nothing waits: the cart is complete. */
  function add() {
    if (!entry.product) return true;
    const problem = entry.problem();
    if (problem) sale.error = problem;
    else if (addToCart(sale, entry.lines())) entry.close();
    return !entry.product;
  }

  function open(product: ProductReadModel, presIndex?: number) {
    sale.error = '';
    entry.open(product, 1, presIndex);
  }

  /** The next goods are scanned, so those in the form are complete as they are. */
  function goOnTo(product: ProductReadModel, presIndex?: number) {
    if (!add()) return false;
    open(product, presIndex);
    return true;
  }

  return proxyRefs({
    entry,
    add,
    open,
    goOnTo,
    cancel() {
      entry.close();
      sale.error = '';
    },
    /** Enter in a field for a number. */
    enter(field: NumberField) {
      const next = entry.takeScan(field);
      if (next) goOnTo(next.product, next.presIndex);
      else add();
    },
    /** Why the price is what it is. */
    notes: computed(() => {
      const { product, presentation, offer, unitPrice } = entry;
      if (!product || !presentation) return undefined;
      const quantity = entry.byAmount ? 0 : numberIn(entry.quantity);
      return {
        volume: volumeNote(product, presentation, quantity, offer.basePrice),
        promotion: promotionNote(offer, sym.value),
        discount: discountNote(unitPrice, offer.basePrice),
      };
    }),
  });
}

export type LineForm = ReturnType<typeof useLineForm>;
