import { computed, proxyRefs, type Ref, ref, shallowRef, watch } from 'vue';
import { presentacionDelCodigo } from '../../../../core/domain/catalogue/product-model';
import { productByCode, searchProducts } from '../../../../core/domain/catalogue/product-search';
import { fold } from '../../../../core/domain/text';
import type { ProductReadModel } from '../../../../core/types/products';
import { useCatalogue } from '../../../composables/useCatalogue';
import { useCategoryNames } from '../../../composables/useCategoryNames';
import { useOperationMode } from '../../../composables/useOperationMode';
import { useStockElsewhere } from '../../../composables/useStockElsewhere';
import type { SaleTab } from '../sale-tab';
import { useSerialLookup } from '../shared/sale-serials';
import { useSaleSearchMode } from '../useSaleSearchMode';
import { readCommand } from './command-text';
import type { CartLines } from './useCartLines';
import type { QuantityStep } from './useQuantityStep';

const LISTED = 50;

/** `source` as the last frame showed it: a scanner types a whole code in less, and nobody reads what comes in between. */
function eachFrame<Value>(source: Ref<Value>) {
  const shown = shallowRef(source.value);
  let waiting = false;
  watch(
    source,
    () => {
      if (waiting) return;
      waiting = true;
      requestAnimationFrame(() => {
        waiting = false;
        shown.value = source.value;
      });
    },
    { flush: 'sync' },
  );
  return shown;
}

/**
 * The field into which the cashier types or scans everything, and the products that it finds. All that is read from the
 * core for them is read here: the field itself is drawn anew after each product.
 */
export function useCommandBar(sale: SaleTab, cart: CartLines, step: QuantityStep) {
  const { index, ready, error: catalogueError } = useCatalogue();
  const { categoryOf } = useCategoryNames();
  const { asesorado } = useSaleSearchMode();
  const { elsewhereFor } = useStockElsewhere(asesorado);
  const { soloFacturacion } = useOperationMode();
  const lineBySerial = useSerialLookup(sale);

  const text = ref('');
  const highlight = ref(0);
  watch(
    text,
    () => {
      highlight.value = 0;
    },
    { flush: 'sync' },
  );

  const read = (typed: string) => readCommand(typed, (code) => productByCode(index.value, code) !== undefined);
  const command = computed(() => read(text.value));
  const shownText = eachFrame(text);
  const shownTerm = computed(() => read(shownText.value).term);
  const found = computed(() => searchProducts(index.value, shownTerm.value, LISTED));
  /** The name under which a product is to be created. */
  const newProductName = ref<string>();

  /** What Enter takes: the highlighted row, or what would stand first if there had been time to draw it. */
  function chosen(): ProductReadModel | undefined {
    if (shownText.value === text.value) return found.value.items[highlight.value];
    const { term } = command.value;
    return productByCode(index.value, term) ?? searchProducts(index.value, term, 1).items[0];
  }

  function take(product: ProductReadModel) {
    const { quantity, term } = command.value;
    text.value = '';
    step.entry.open(product, quantity, Math.max(0, presentacionDelCodigo(product, term)));
  }

  async function takeSerial() {
    const typed = text.value;
    const line = await lineBySerial(command.value.term);
    if (!line || !cart.add([line])) return;
    // By now the next code may stand there.
    if (text.value === typed) text.value = '';
  }

  /** True when the text stays, because nothing has that name or code. */
  function enter() {
    if (!text.value.trim()) return false;
    const product = chosen();
    if (product) take(product);
    else if (soloFacturacion.value) newProductName.value = command.value.term;
    else void takeSerial();
    return !product;
  }

  return proxyRefs({
    text,
    highlight,
    hasText: computed(() => text.value.trim() !== ''),
    quantity: computed(() => command.value.quantity),
    term: computed(() => fold(shownTerm.value)),
    found,
    categoryOf,
    elsewhereFor,
    /** Until the catalogue is there, nothing that is scanned could be found. */
    isLoading: computed(() => !ready.value && !catalogueError.value),
    newProductName,
    take,
    enter,
    moveHighlight(by: 1 | -1) {
      const { length } = found.value.items;
      if (length > 0) highlight.value = (highlight.value + by + length) % length;
    },
    createProduct() {
      newProductName.value = command.value.term;
    },
    productCreated(product: ProductReadModel) {
      newProductName.value = undefined;
      text.value = '';
      step.entry.open(product);
    },
  });
}

export type CommandBar = ReturnType<typeof useCommandBar>;
