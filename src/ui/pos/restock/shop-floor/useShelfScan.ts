import { computed, proxyRefs, ref, shallowRef, watch } from 'vue';
import { productByCode } from '../../../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../../../core/types/products';
import { useCatalogue } from '../../../composables/useCatalogue';
import { confirmar } from '../../../composables/usePrompt';

/** As long as what was scanned last is taken for what somebody holds in his hands. */
const IN_HAND_MS = 600_000;

type Named = Pick<ProductReadModel, 'productId' | 'name'>;

/** The field over the list: words narrow it, a scan shows the one product and remembers that it is in hand. */
export function useShelfScan(isListed: (productId: string) => boolean) {
  const { fullIndex } = useCatalogue();
  const text = ref('');
  const notice = ref('');
  const narrowedTo = shallowRef<Named>();
  /** The scanned product to which the list is narrowed, until it has been brought. */
  const only = computed(() =>
    narrowedTo.value && isListed(narrowedTo.value.productId) ? narrowedTo.value : undefined,
  );
  let inHand: (Named & { at: number }) | undefined;

  watch(
    text,
    (typed) => {
      if (!typed) return;
      narrowedTo.value = undefined;
      notice.value = '';
    },
    { flush: 'sync' },
  );

  function found({ productId, name }: ProductReadModel) {
    inHand = { productId, name, at: Date.now() };
    text.value = '';
    narrowedTo.value = isListed(productId) ? { productId, name } : undefined;
    notice.value = only.value ? '' : `${name} no está en la lista: en la tienda no le falta nada.`;
  }

  function look(code = text.value) {
    const scanned = code.trim();
    notice.value = '';
    if (!scanned) return;
    const product = productByCode(fullIndex.value, scanned);
    if (product) return found(product);
    // Words stay as a search.
    if (!/^\d{8,}$/.test(scanned)) return;
    text.value = '';
    notice.value = `El código ${scanned} no es de ningún producto.`;
  }

  function clear() {
    text.value = '';
    notice.value = '';
    narrowedTo.value = undefined;
  }

  /** Asks when somebody marks another product than the one scanned a moment ago. */
  async function isMeant({ productId, name }: Named) {
    if (!inHand || inHand.productId === productId || Date.now() - inHand.at > IN_HAND_MS) return true;
    const sure = await confirmar({
      title: '¿Es este producto?',
      message: `Escaneaste ${inHand.name} y vas a marcar ${name}.`,
      confirmLabel: `Sí, es ${name}`,
      cancelLabel: 'No, revisar',
    });
    if (sure) inHand = undefined;
    return sure;
  }

  return proxyRefs({ text, notice, only, look, clear, isMeant });
}
