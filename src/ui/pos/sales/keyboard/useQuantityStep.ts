import { computed, proxyRefs, ref, watch } from 'vue';
import type { ProductReadModel } from '../../../../core/types/products';
import type { SaleTab } from '../sale-tab';
import { type NumberField, type QuantityWords, useLineEntry } from '../shared/useLineEntry';
import type { CartLines } from './useCartLines';

const WORDS: QuantityWords = {
  none: 'La cantidad debe ser mayor a cero.',
  notMultiple: (step, { baseUnitCode }) =>
    step === 1
      ? 'Este producto se vende en unidades enteras.'
      : `La cantidad debe ser múltiplo de ${step} ${baseUnitCode}.`,
};

/** Between the search and the cart: the chosen product waits for its quantity, and Enter adds it. */
export function useQuantityStep(sale: SaleTab, cart: CartLines) {
  const entry = useLineEntry(sale, WORDS);
  const hints = computed(() => (entry.product ? sale.pricing.hintsFor(entry.product.productId) : []));
  /** The promotion whose sum is shown. */
  const openHint = ref(-1);
  watch(
    () => entry.product,
    () => {
      openHint.value = -1;
    },
  );

  /** True as well when nothing waits: the cart is complete. */
  function confirm() {
    if (!entry.product) return true;
    const problem = entry.problem();
    if (problem) sale.error = problem;
    else if (cart.add(entry.lines())) entry.close();
    return !entry.product;
  }

  /** Whoever chooses the next product is done with the waiting one. */
  function goOnTo(product: ProductReadModel, presIndex?: number) {
    if (confirm()) entry.open(product, 1, presIndex);
  }

  return proxyRefs({
    entry,
    hints,
    openHint,
    /** Without one: the first that has a sum. */
    toggleHint(index = hints.value.findIndex(({ detail }) => detail)) {
      openHint.value = openHint.value === index || !hints.value[index]?.detail ? -1 : index;
    },
    confirm,
    goOnTo,
    /** Enter in a field for a number, where the next product may have been scanned. */
    enter(field: NumberField) {
      const next = entry.takeScan(field);
      if (next) goOnTo(next.product, next.presIndex);
      else confirm();
    },
    cancel() {
      if (openHint.value >= 0) {
        openHint.value = -1;
        return;
      }
      entry.close();
      sale.error = '';
    },
  });
}

export type QuantityStep = ReturnType<typeof useQuantityStep>;
