import { computed, onActivated, proxyRefs, ref, shallowRef, watch } from 'vue';
import type { Area } from '../../../core/types/areas';
import type { ProductReadModel } from '../../../core/types/products';
import type { ReorderSuggestionRow } from '../../../core/types/reorder';
import type { SupplierReadModel } from '../../../core/types/suppliers';
import { inSteps } from '../../composables/rests';
import { useCatalogue } from '../../composables/useCatalogue';
import { useReload } from '../../composables/useReload';
import { useSupplierPrices } from '../../composables/useSupplierPrices';
import { usePos } from '../../stores/pos-store';
import { type BoardRow, boardRow, callsForAction } from './board-rows';
import { onceTyped } from './list-focus';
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

/** What the proposals follow from: goods that came or went, and the rules by which they are bought. */
const SOURCES: readonly Area[] = ['inventory', 'sale', 'reorder_rule', 'site', 'tenant'];

/** A board that is opened again begins with what the last one knew, if nothing has changed since. */
let lastKnown = { tenantId: '', place: '', changes: -1, suggestions: NONE };

/**
 * What the board's ways of ordering have in common: what the warehouse needs, who sells it and at what price. Read once
 * for all of them; rows come first, their prices follow.
 */
export function useBoardSupply(board: ReabStore) {
  const pos = usePos();
  const { productsById, ready: catalogueReady, error: catalogueError } = useCatalogue();

  const changesSoFar = () => SOURCES.reduce((sum, area) => sum + (pos.areaVersions[area] ?? 0), 0);
  const changesWhenShown = ref(changesSoFar());
  onActivated(() => {
    changesWhenShown.value = changesSoFar();
  });

  const answer = shallowRef(lastKnown);
  const { error, reload } = useReload(
    async () => {
      const { tenantId } = pos;
      const place = board.locationId;
      if (!place) return;
      const changes = changesSoFar();
      const suggestions = await pos.getReorderSuggestions(place);
      await onceTyped();
      await workOutRows(suggestions, productsById.value);
      lastKnown = { tenantId, place, changes, suggestions };
      answer.value = lastKnown;
    },
    { areas: SOURCES },
  );
  watch(
    () => board.locationId,
    () => void reload(),
  );
  /** Of this warehouse, and no older than the screen: goods that came while it was hidden aren't proposed again. */
  const holds = computed(() => {
    const { place, tenantId, changes } = answer.value;
    return place === board.locationId && tenantId === pos.tenantId && changes >= changesWhenShown.value;
  });
  const suggestions = computed(() => (holds.value ? answer.value.suggestions : NONE));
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
    loading: computed(() => !((holds.value || !board.locationId) && catalogueReady.value) && !failure.value),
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
