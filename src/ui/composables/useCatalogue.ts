import { computed, shallowRef } from 'vue';
import { indexCategories } from '../../core/domain/catalogue/categories';
import { foldProducts, indexProducts } from '../../core/domain/catalogue/product-search';
import { compareText } from '../../core/domain/text';
import type { CategoryReadModel } from '../../core/types/categories';
import type { ProductReadModel } from '../../core/types/products';
import { usePos } from '../stores/pos-store';
import { inSteps } from './rests';
import { sharedReading } from './shared-reading';
import { useReload } from './useReload';

const allProducts = shallowRef<readonly ProductReadModel[]>([]);
const allCategories = shallowRef<readonly CategoryReadModel[]>([]);
const ready = shallowRef(false);

/** Whose products they are and up to which change; the core tells only what came after it. */
let known: { tenantId: string; revision: number } | undefined;

const products = computed(() => allProducts.value.filter(({ active }) => active));
const productsById = computed(() => new Map(allProducts.value.map((product) => [product.productId, product])));
const index = computed(() => indexProducts(products.value));
const fullIndex = computed(() => indexProducts(allProducts.value));
/** Those of active products; undefined for products without one. */
const usedCategoryIds = computed(() => new Set(products.value.map(({ categoryId }) => categoryId)));
const categories = computed(() => allCategories.value.filter(({ active }) => active));
const categoriesById = computed(() => indexCategories(allCategories.value));

/** While somebody writes thousands of products, one after the other, the window learns of them now and then. */
const REST_MS = 5000;
let readAt = 0;
let writing: Promise<unknown> | undefined;

const refresh = sharedReading(async () => {
  if (writing) {
    const rest = new Promise((resolve) => setTimeout(resolve, readAt + REST_MS - Date.now()));
    await Promise.race([rest, writing]);
  }
  readAt = Date.now();
  const pos = usePos();
  const { tenantId } = pos;
  const [answer, categoryList] = await Promise.all([
    pos.listCatalogue(known?.tenantId === tenantId ? known.revision : undefined),
    pos.listCategories(true),
  ]);
  // The first time nobody can sell before all are ready, so there is nobody to rest for.
  if (!ready.value) foldProducts(answer.products);
  else if (answer.complete) for await (const part of inSteps(answer.products)) foldProducts(part);
  allCategories.value = categoryList;
  if (answer.complete || answer.products.length > 0) {
    allProducts.value = answer.complete ? answer.products : withChanges(allProducts.value, answer.products);
    // Thousands of names and codes are made ready before somebody types or scans, with room for a key in between.
    requestIdleCallback(() => {
      const { value } = index;
      requestIdleCallback(() => value.byName);
      requestIdleCallback(() => value.byCode);
    });
  }
  known = { tenantId, revision: answer.revision };
  ready.value = true;
});

/** In the core's order, by name. */
function withChanges(products: readonly ProductReadModel[], changed: readonly ProductReadModel[]) {
  const byId = new Map([...products, ...changed].map((product) => [product.productId, product]));
  return [...byId.values()].sort((one, other) => compareText(one.name, other.name));
}

/**
 * For a job that writes a large part of the catalogue: screens in front would otherwise sort and index all of it again
 * after each product, and nobody could sell meanwhile.
 */
export async function whileWritingProducts(job: () => Promise<void>) {
  const ended = job();
  writing = ended.catch(() => undefined);
  await ended.finally(() => {
    writing = undefined;
  });
}

/** For whoever needs the whole catalogue once; `products` and `categories` hold the inactive ones too. */
export async function catalogueNow() {
  await refresh();
  return { products: allProducts.value, categories: allCategories.value };
}

/** For the start of the window: the first screen finds a large catalogue already on its way. */
export const readCatalogueAhead = () => refresh().catch(() => undefined);

/** For the fields of a long list: its screen follows the catalogue, and scrolling reads nothing. */
export const knownProducts = index;

export const switchedOffProducts = computed(() => indexProducts(allProducts.value.filter(({ active }) => !active)));

/**
 * The window's one copy of the catalogue: all screens read it, and it is read from the core only when a product has
 * changed. `products`, `categories` and `index` hold the active ones, the rest the inactive ones too.
 */
export function useCatalogue() {
  const { loading, error, reload } = useReload(refresh, { areas: ['product', 'category'] });
  return {
    ...{ products, index, categories, usedCategoryIds },
    ...{ allProducts, fullIndex, productsById, categoriesById },
    ...{ ready, loading, error, reload },
  };
}
