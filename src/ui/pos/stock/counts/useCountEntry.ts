import { computed, proxyRefs, reactive, ref, shallowRef, toRefs } from 'vue';
import { presentacionDelCodigo } from '../../../../core/domain/catalogue/product-model';
import { roundQuantity } from '../../../../core/domain/rounding';
import type { ProductPresentation, ProductReadModel } from '../../../../core/types/products';
import { isNumber, looksScanned, numberIn, scannedInto, unknownCode } from '../../../composables/scanned-code';
import { useCatalogue } from '../../../composables/useCatalogue';
import { productList, useScanBox } from '../../../composables/useScanBox';

type Unit = Pick<ProductPresentation, 'unitCode' | 'conversionFactor'>;

const PIECE: readonly [Unit] = [{ unitCode: 'unit', conversionFactor: 1 }];

/** In what a product can be counted, its base unit first. */
export const presentationsOf = (product?: ProductReadModel): readonly Unit[] =>
  product?.presentations.length ? product.presentations : PIECE;

/** A product with what was found of it. */
export interface Counted extends Unit {
  product: ProductReadModel;
  quantity: number;
  /** The spot: a shelf, a fridge. */
  location?: string;
}

interface CountEntryRules {
  /** A count says what is there, an adjustment what comes or goes. */
  counts: () => boolean;
  add: (counted: Counted) => void;
}

const untouched = { presIndex: 0, quantity: '1', place: '' };

const signedNumber = (text: string) => (/^\s*[-−]/.test(text) ? -numberIn(text.replace(/[-−]/, '')) : numberIn(text));

const isSignedNumber = (text: string) => text.trim() !== '' && isNumber(text.replace(/^\s*[-−]/, ''));

/**
 * A product is scanned or searched, and waits for its quantity until Enter. Whoever scans the next one needs no Enter:
 * that adds the one that waits.
 */
export function useCountEntry({ counts, add }: CountEntryRules) {
  const { index, ready } = useCatalogue();
  const product = shallowRef<ProductReadModel>();
  const typed = reactive({ ...untouched });
  const error = ref('');
  /** What the fields said before a scanner typed into one of them. */
  let settled = { ...typed };
  const settle = () => {
    settled = { ...typed };
  };
  let foundAsPack = false;
  const presentations = computed(() => presentationsOf(product.value));

  /** A line starts with loose units, also when it was found by the code of a box: then somebody must look at it. */
  function open(chosen: ProductReadModel, quantity = 1, presIndex = 0) {
    product.value = chosen;
    foundAsPack = presIndex > 0;
    Object.assign(typed, untouched, { quantity: String(quantity) });
    error.value = '';
    settle();
  }

  function problem() {
    if (!isSignedNumber(typed.quantity) || looksScanned(typed.quantity)) return 'Escribe la cantidad como número.';
    return counts() && signedNumber(typed.quantity) < 0 ? 'La cantidad contada no puede ser negativa.' : '';
  }

  /** True as well when nothing waits. */
  function confirm() {
    const { value: chosen } = product;
    if (!chosen) return true;
    error.value = problem();
    if (error.value) return false;
    const { unitCode, conversionFactor } = presentations.value[typed.presIndex] ?? PIECE[0];
    product.value = undefined;
    add({
      ...{ product: chosen, unitCode, conversionFactor },
      quantity: signedNumber(typed.quantity),
      location: typed.place.trim() || undefined,
    });
    return true;
  }

  function step(by: 1 | -1) {
    const least = counts() ? 0 : -9999;
    typed.quantity = String(Math.max(least, roundQuantity(signedNumber(typed.quantity) + by)));
    settle();
  }

  const box = useScanBox({
    list: productList(index),
    limit: 20,
    enterTakes: ['code', 'highlighted'],
    take: (found, { quantity, term }) => confirm() && open(found, quantity, presentacionDelCodigo(found, term)),
  });

  return proxyRefs({
    ...toRefs(typed),
    ...{ box, ready, product, presentations, error, settle, open, confirm },
    /** Whoever takes the next product is done with the one that waits. */
    goOnTo(next: ProductReadModel) {
      if (confirm()) open(next);
    },
    /**
     * Enter in a field, where the next product may have been scanned: the field then says again what it said. The same
     * product once more is one more of it.
     */
    enter(field: 'quantity' | 'place') {
      const text = typed[field].trim();
      const scan = scannedInto(index.value, text);
      if (!scan && !looksScanned(text)) return void confirm();
      Object.assign(typed, settled, scan?.typedBefore && { [field]: scan.typedBefore });
      if (!scan) error.value = `${unknownCode(text)} Termina esta línea y vuelve a escanearlo.`;
      else if (foundAsPack)
        error.value = 'Escaneaste un empaque: revisa la presentación y confirma esta línea con Enter.';
      else if (scan.product.productId === product.value?.productId && !scan.typedBefore) step(1);
      else if (confirm()) open(scan.product, 1, scan.presIndex);
    },
    step,
    cancel() {
      product.value = undefined;
      error.value = '';
    },
  });
}

export type CountEntry = ReturnType<typeof useCountEntry>;
