import { computed, proxyRefs, ref, shallowRef, watch } from 'vue';
import type { ProductReadModel } from '../../../core/types/products';
import type { ReorderSuggestionRow } from '../../../core/types/reorder';
import type { SupplierReadModel } from '../../../core/types/suppliers';
import { inSteps } from '../../composables/rests';
import { useCatalogue } from '../../composables/useCatalogue';
import { useReload } from '../../composables/useReload';
import { useSupplierPrices } from '../../composables/useSupplierPrices';
import { usePos } from '../../stores/pos-store';
import { type BoardRow, boardRow, callsForAction } from './board-rows';
import type { ReabStore } from './reab-store';

const NONE: readonly ReorderSuggestionRow[] = [];

type Suggestions = readonly ReorderSuggestionRow[];
type Products = ReadonlyMap<string, ProductReadModel>;

/** Of products on sale. */
function boardRows(suggestions: Suggestions, products: Products) {
  const rows: BoardRow[] = [];
  for (const suggestion of suggestions) {
    const product = products.get(suggestion.productId);
    if (product?.active) rows.push(boardRow(product, suggestion.onHand, suggestion));
  }
  return rows;
}

/** Thousands of them take longer than a frame: the next board begins with those of the last one. */
let lastRows: { suggestions: Suggestions; products: Products; rows: readonly BoardRow[] } | undefined;

function knownRows(suggestions: Suggestions, products: Products) {
  if (suggestions.length === 0) return [];
  if (lastRows?.suggestions !== suggestions || lastRows.products !== products) {
    lastRows = { suggestions, products, rows: boardRows(suggestions, products) };
  }
  return lastRows.rows;
}

/** Makes them known before their screen is drawn: a scan at the till waits for one step of the work only. */
async function workOutRows(suggestions: Suggestions, products: Products) {
  const rows: BoardRow[] = [];
  for await (const part of inSteps(suggestions)) rows.push(...boardRows(part, products));
  lastRows = { suggestions, products, rows };
}

/** A board that is opened again shows what the last one knew until its own reading is there. */
let lastKnown = { tenantId: '', place: '', suggestions: NONE };

/**
 * What the board's ways of ordering have in common: what the warehouse needs, who sells it and at what price. Read once
 * for all of them; rows come first, their prices follow.
 */
export function useBoardSupply(board: ReabStore) {
  const pos = usePos();
  const { productsById, ready: catalogueReady, error: catalogueError } = useCatalogue();

  const answer = shallowRef(lastKnown);
  const { error, reload } = useReload(async () => {
    const { tenantId } = pos;
    const place = board.locationId;
    if (!place) return;
    const suggestions = await pos.getReorderSuggestions(place);
    await workOutRows(suggestions, productsById.value);
    lastKnown = { tenantId, place, suggestions };
    answer.value = lastKnown;
  });
  watch(
    () => board.locationId,
    () => void reload(),
  );
  const isOfPlace = computed(() => answer.value.place === board.locationId && answer.value.tenantId === pos.tenantId);
  const suggestions = computed(() => (isOfPlace.value ? answer.value.suggestions : NONE));
  const suggestionOf = computed(() => new Map(suggestions.value.map((row) => [row.productId, row])));

  const failure = computed(() => error.value || catalogueError.value);

  const rows = computed(() => knownRows(suggestions.value, productsById.value));

  const pricesAll = ref(false);
  /** What must be bought is asked for first, and what lasts only once somebody looks at it. */
  const prices = useSupplierPrices(() => {
    const listed = pricesAll.value ? rows.value : rows.value.filter(callsForAction);
    const isNeeded = ({ needsReorder }: BoardRow) => needsReorder;
    const ordered = [...listed.filter(isNeeded), ...listed.filter((row) => !isNeeded(row))];
    return ordered.map(({ productId }) => productId);
  });

  const suppliers = shallowRef<readonly SupplierReadModel[]>([]);
  useReload(
    async () => {
      suppliers.value = await pos.listSuppliers(true);
    },
    { areas: ['supplier'] },
  );
  const suppliersById = computed(() => new Map(suppliers.value.map((supplier) => [supplier.supplierId, supplier])));

  return proxyRefs({
    rows,
    suggestions,
    suggestionOf: (productId: string) => suggestionOf.value.get(productId),
    loading: computed(() => !((isOfPlace.value || !board.locationId) && catalogueReady.value) && !failure.value),
    error: failure,

    quotesOf: prices.quotesOf,
    isPriced: prices.isKnown,
    readingPrices: prices.reading,
    priceAll(all: boolean) {
      pricesAll.value = all;
    },
    /** For a product about to be ordered. Without an answer it counts as never bought. */
    quotesFor: async (productId: string) =>
      prices.isKnown(productId)
        ? prices.quotesOf(productId)
        : ((await pos.listSupplierPrices({ productIds: [productId] }).catch(() => []))[0]?.quotes ?? []),

    /** Inactive ones too: an order may still name them. */
    supplierOf: (supplierId: string | undefined) => suppliersById.value.get(supplierId ?? ''),
    terms: computed(() => Object.fromEntries(suppliersById.value)),
    /** Those that can be ordered from, by name. */
    activeSuppliers: computed(() =>
      suppliers.value.filter(({ active }) => active).toSorted((one, other) => one.name.localeCompare(other.name, 'es')),
    ),
  });
}

export type BoardSupply = ReturnType<typeof useBoardSupply>;
