import { computed, proxyRefs, reactive, ref, toRefs } from 'vue';
import { presentacionDelCodigo } from '../../../../core/domain/catalogue/product-model';
import { productByCode, searchProducts } from '../../../../core/domain/catalogue/product-search';
import { roundQuantity } from '../../../../core/domain/rounding';
import type { ProductPresentation, ProductReadModel } from '../../../../core/types/products';
import { useCatalogue } from '../../../composables/useCatalogue';
import { productList, useScanBox } from '../../../composables/useScanBox';
import { useWaitingProduct } from '../../../composables/waiting-product';
import { isNumber, numberIn } from '../../../keys/scanned-code';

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
  /** Why none of it can be counted here, or nothing. That there is none left can be. */
  uncountable?: (product: ProductReadModel) => string | undefined;
  /** Where codes that the catalogue lacks are written down. */
  notesUnknown?: () => boolean;
  /** True once the one that stands in the box is: the next follows. */
  noteUnknown?: () => Promise<boolean>;
}

const untouched = { presIndex: 0, quantity: '1', place: '' };

const signedNumber = (text: string) => (/^\s*[-−]/.test(text) ? -numberIn(text.replace(/[-−]/, '')) : numberIn(text));

const isSignedNumber = (text: string) => text.trim() !== '' && isNumber(text.replace(/^\s*[-−]/, ''));

/**
 * A product is scanned or searched, and waits for its quantity until Enter. Whoever scans the next one needs no Enter:
 * that adds the one that waits.
 */
export function useCountEntry(rules: CountEntryRules) {
  const { counts, add, uncountable, notesUnknown = () => false, noteUnknown } = rules;
  const { index, ready } = useCatalogue();
  const typed = reactive({ ...untouched });
  const error = ref('');
  /** Found by the code of a box or a pack, and not looked at yet. */
  let foundAsPack = false;
  /** The quantity as long as nobody types one. */
  let counted = '';
  /** Opened from the list, where somebody has yet to say how many there are. */
  let isOnlyOpened = false;

  function problem(chosen: ProductReadModel) {
    if (!isSignedNumber(typed.quantity)) return 'Escribe la cantidad como número.';
    const quantity = signedNumber(typed.quantity);
    if (counts() && quantity < 0) return 'La cantidad contada no puede ser negativa.';
    return quantity === 0 ? '' : uncountable?.(chosen);
  }

  const waiting = useWaitingProduct({
    error,
    problem,
    add(product) {
      const { unitCode, conversionFactor } = presentations.value[typed.presIndex] ?? PIECE[0];
      add({
        product,
        unitCode,
        conversionFactor,
        quantity: signedNumber(typed.quantity),
        location: typed.place.trim() || undefined,
      });
    },
    unseen: () =>
      foundAsPack ? 'Escaneaste un empaque: revisa la presentación y confirma esta línea con Enter.' : undefined,
  });
  const { product } = waiting;
  const presentations = computed(() => presentationsOf(product.value));

  /** A line starts with loose units, also when it was found by the code of a box: then somebody must look at it. */
  function open(chosen: ProductReadModel, quantity = 1, presIndex = 0) {
    waiting.open(chosen);
    error.value = uncountable?.(chosen) ?? '';
    foundAsPack = presIndex > 0;
    isOnlyOpened = false;
    counted = String(quantity);
    Object.assign(typed, untouched, { quantity: counted });
  }

  /** Whoever goes on to another product is done with the one that waits. */
  const openNext = (...next: Parameters<typeof open>) => waiting.confirm() && open(...next);

  /** One touched by mistake, or twice, gives way to the next: none of it was counted yet. */
  function openFromList(chosen: ProductReadModel) {
    const isUntouched = isOnlyOpened && typed.quantity === counted && !typed.place && typed.presIndex === 0;
    if (!isUntouched && !waiting.confirm()) return;
    open(chosen);
    isOnlyOpened = true;
  }

  function step(by: 1 | -1) {
    isOnlyOpened = false;
    const least = counts() ? 0 : -9999;
    counted = String(Math.max(least, roundQuantity(signedNumber(typed.quantity) + by)));
    typed.quantity = counted;
  }

  const box = useScanBox({
    list: productList(index),
    limit: 20,
    enterTakes: ['code', 'highlighted'],
    take: (found, { quantity, term }) => openNext(found, quantity, presentacionDelCodigo(found, term)),
    unknown: notesUnknown,
  });

  /** What stands in the box though nothing has that name or code. The list tells it a frame later. */
  function unknownCode() {
    const term = box.text.trim();
    return notesUnknown() && ready.value && !product.value && searchProducts(index.value, term, 1).total === 0
      ? term
      : '';
  }

  const take = (code: string) => (isOneMore(code) ? step(1) : waiting.scan(code, box.takeScan));
  const takeBehindUnknown = async (code: string) => ((await noteUnknown?.()) ? take(code) : waiting.hold(code));

  /** The same goods once more are one more of them, unless somebody has typed how many. */
  function isOneMore(code: string) {
    const found = productByCode(index.value, code);
    if (!found || found.productId !== product.value?.productId || foundAsPack) return false;
    return typed.quantity === counted && presentacionDelCodigo(found, code) < 1;
  }

  return proxyRefs({
    ...toRefs(typed),
    ...{ box, ready, product, presentations, error, step },
    ...{ codes: waiting.codes, confirm: waiting.confirm, cancel: waiting.close },
    open: openFromList,
    ...{ unknownCode, takeHeld: waiting.takeHeld },
    scan: (code: string) => (unknownCode() ? takeBehindUnknown(code) : take(code)),
  });
}

export type CountEntry = ReturnType<typeof useCountEntry>;
