import { computed, proxyRefs, type Ref, ref, shallowRef, watch } from 'vue';
import { type ProductIndex, productByCode, searchProducts } from '../../core/domain/catalogue/product-search';
import type { ProductReadModel } from '../../core/types/products';
import { readScan, type Scan } from '../keys/scan-text';
import { tellOfScan } from '../keys/scans';
import { unknownCode } from './unknown-code';

/** What a scan box looks through. */
export interface ScanList<Item> {
  /** The best matches first; `total` counts those beyond the limit too. */
  search: (term: string, limit: number) => { items: readonly Item[]; total: number };
  /** What has exactly this SKU or barcode. */
  byCode: (code: string) => Item | undefined;
}

interface ScanBoxRules<Item> {
  /** `productList(useCatalogue().index)`, or that of an index of the document's own products. */
  list: ScanList<Item>;
  /** How many matches are shown. */
  limit?: number;
  /**
   * What Enter takes: the first of these that there is. `code` is what has exactly the text as its SKU or barcode,
   * `only` what alone matches it.
   */
  enterTakes?: readonly ('code' | 'highlighted' | 'only')[];
  /** From the last match the arrow keys go on to the first. */
  wraps?: boolean;
  /**
   * With the quantity typed before it, and the code or text by which it was found. False leaves the text standing. What
   * was taken before may still wait for its quantity.
   */
  take: (item: Item, scan: Scan) => unknown;
  /** Nothing was found. The text stays, and the next scan replaces it. False: it is to be told that the code is unknown. */
  unknown?: (scan: Scan) => unknown;
}

/** `source` as the last frame showed it: a scanner types a whole code in less, and nobody reads what comes in between. */
export function eachFrame<Value>(source: Ref<Value>) {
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

/** The products of an index, as a scan box looks through them. */
export const productList = (index: Readonly<Ref<ProductIndex>>): ScanList<ProductReadModel> => ({
  search: (term, limit) => searchProducts(index.value, term, limit),
  byCode: (code) => productByCode(index.value, code),
});

/**
 * The box into which people scan or type what they hold in their hands: "arroz", a barcode, "3*arroz". It finds while
 * they type, and an Enter means what was typed, also when a scanner sends it before the matches are drawn.
 *
 * ```ts
 * const { index, ready } = useCatalogue();
 * const box = useScanBox({
 *   list: productList(index),
 *   enterTakes: ['code', 'highlighted'],
 *   take: (product, { quantity }) => entry.open(product, quantity),
 * });
 * ```
 *
 * `ScanBox` draws it. The composable stays with the screen where the box itself goes while a quantity is asked.
 */
export function useScanBox<Item>(rules: ScanBoxRules<Item>) {
  const { list, limit = 8, enterTakes = ['highlighted'], wraps = false, take, unknown } = rules;
  const text = ref('');
  const highlight = ref(0);
  watch(
    text,
    () => {
      highlight.value = 0;
    },
    { flush: 'sync' },
  );

  const read = (typed: string) => readScan(typed, (code) => list.byCode(code) !== undefined);
  const scan = computed(() => read(text.value));
  const shownText = eachFrame(text);
  const shownTerm = computed(() => read(shownText.value).term);
  const found = computed(() => list.search(shownTerm.value, limit));

  const meant = {
    code: (term: string) => list.byCode(term),
    /** Or what would stand first if there had been time to draw it. */
    highlighted: (term: string) =>
      shownText.value === text.value
        ? found.value.items[highlight.value]
        : (list.byCode(term) ?? list.search(term, 1).items[0]),
    only(term: string) {
      const { items, total } = list.search(term, 2);
      return total === 1 ? items[0] : undefined;
    },
  };

  function takeItem(item: Item | undefined) {
    if (item !== undefined && take(item, scan.value) !== false) text.value = '';
  }

  function enter() {
    const { term } = scan.value;
    if (!term) return;
    for (const way of enterTakes) {
      const item = meant[way](term);
      if (item !== undefined) return takeItem(item);
    }
    unknown?.(scan.value);
  }

  function moveHighlight(by: 1 | -1) {
    const { length } = found.value.items;
    const next = highlight.value + by;
    if (wraps && length > 0) highlight.value = (next + length) % length;
    else if (next >= 0 && next < length) highlight.value = next;
  }

  const keys = new Map([
    ['ArrowDown', () => moveHighlight(1)],
    ['ArrowUp', () => moveHighlight(-1)],
    ['Enter', enter],
    ['Escape', clear],
  ]);

  function clear() {
    text.value = '';
  }

  return proxyRefs({
    text,
    highlight,
    hasText: computed(() => text.value.trim() !== ''),
    quantity: computed(() => scan.value.quantity),
    /** What is looked for, as the matches show it. */
    term: shownTerm,
    found,
    enter,
    /** The match at this place of the list. */
    takeAt: (position: number) => takeItem(found.value.items[position]),
    /** A scanned code, in place of what was begun: only a quantity before it counts. What comes close to it is shown. */
    async takeScan(code: string) {
      const [many = ''] = /^\s*\d+\s*[*x]\s*$/i.exec(text.value) ?? [];
      text.value = many + code.trim();
      const item = list.byCode(scan.value.term);
      if (item !== undefined) takeItem(item);
      else if (!unknown || (await unknown(scan.value)) === false) tellOfScan(unknownCode(code));
    },
    /** True when the key was the box's own. Enter always is: a scan ends with it, and must not submit a form. */
    onKey(event: KeyboardEvent) {
      const act = text.value.trim() || event.key === 'Enter' ? keys.get(event.key) : undefined;
      if (!act) return false;
      event.preventDefault();
      act();
      return true;
    },
  });
}

/** What drawing the box takes, whatever is looked for in it. */
export type ScanBoxState = Pick<
  ReturnType<typeof useScanBox<unknown>>,
  'text' | 'highlight' | 'hasText' | 'quantity' | 'term' | 'found' | 'enter' | 'takeAt' | 'takeScan' | 'onKey'
>;
