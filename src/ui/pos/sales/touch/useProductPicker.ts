import { computed, proxyRefs, ref, watch } from 'vue';
import { presentacionDelCodigo } from '../../../../core/domain/catalogue/product-model';
import { productByCode, searchProducts } from '../../../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../../../core/types/products';
import { unknownCode } from '../../../composables/unknown-code';
import { useCatalogue } from '../../../composables/useCatalogue';
import { tellOfScan } from '../../../keys/scans';
import type { SaleTab } from '../sale-tab';
import { addToCart } from '../shared/add-to-cart';
import { useSerialLookup } from '../shared/sale-serials';
import type { LineForm } from './useLineForm';

const LISTED = 500;

/** The search box and the products under it: all of them until something is typed. */
export function useProductPicker(sale: SaleTab, form: LineForm) {
  const { products, index, ready, error } = useCatalogue();
  const lineBySerial = useSerialLookup(sale);
  const text = ref('');
  const term = computed(() => text.value.trim());

  /** By what the product was found that waits for its quantity. */
  let foundBy = '';
  watch([() => form.entry.product, () => sale.draft.cart.length], ([product, lines], [, before]) => {
    // In the sale now: the next one is looked for among all products. By now its code may be coming in.
    if (lines > before && text.value === foundBy) text.value = '';
    foundBy = product ? text.value : '';
  });

  const presentationOf = (product: ProductReadModel, code: string) => Math.max(0, presentacionDelCodigo(product, code));

  /** A code, or a text that only one product has. */
  function meant(typed: string) {
    const found = searchProducts(index.value, typed, 2);
    return productByCode(index.value, typed) ?? (found.total === 1 ? found.items[0] : undefined);
  }

  function open(product: ProductReadModel, code: string) {
    if (form.goOnTo(product, presentationOf(product, code))) text.value = '';
  }

  async function addDevice(typed: string) {
    const line = await lineBySerial(typed);
    if (!line) return sale.error !== '';
    // By now something else may stand there.
    if (form.entry.confirm() && addToCart(sale, [line]) && term.value === typed) text.value = '';
    return true;
  }

  async function takeScan(code: string) {
    text.value = code;
    const product = productByCode(index.value, code);
    if (product) open(product, code);
    else if (!(await addDevice(code))) tellOfScan(unknownCode(code));
  }

  const shown = computed(() => (term.value ? searchProducts(index.value, text.value, LISTED).items : products.value));

  return proxyRefs({
    text,
    term,
    shown,
    /** Until the catalogue is there, nothing that is scanned could be found. */
    isLoading: computed(() => !ready.value && !error.value),
    /** Why nothing is shown. */
    emptyText: computed(() => {
      if (!ready.value || shown.value.length > 0) return '';
      return term.value ? `No hay «${term.value}» en tus productos.` : 'Todavía no hay productos en tu catálogo.';
    }),
    pick: (product: ProductReadModel) => form.pick(product, presentationOf(product, term.value)),
    scan: (code: string) => form.entry.scan(code, takeScan),
    /** False when nothing that the shop sells has that name or code. */
    enter() {
      const typed = term.value;
      const product = meant(typed);
      if (product) open(product, typed);
      else void addDevice(typed);
      return product !== undefined;
    },
  });
}
