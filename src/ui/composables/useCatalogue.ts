import { computed, shallowRef } from 'vue';
import { indexCategories } from '../../core/domain/categories';
import { indexProducts } from '../../core/domain/product-search';
import type { CategoryReadModel } from '../../core/types/categories';
import type { ProductReadModel } from '../../core/types/products';
import { usePos } from '../stores/pos-store';
import { sharedReading } from './shared-reading';
import { useReload } from './useReload';

const allProducts = shallowRef<readonly ProductReadModel[]>([]);
const allCategories = shallowRef<readonly CategoryReadModel[]>([]);
/** The company and revision of which the products were read. */
const known = shallowRef('');

const ready = computed(() => known.value !== '');
const products = computed(() => allProducts.value.filter(({ active }) => active));
const productsById = computed(() => new Map(allProducts.value.map((product) => [product.productId, product])));
const index = computed(() => indexProducts(products.value));
const categories = computed(() => allCategories.value.filter(({ active }) => active));
const categoriesById = computed(() => indexCategories(allCategories.value));

const refresh = sharedReading(async () => {
  const pos = usePos();
  const [revision, categoryList] = await Promise.all([pos.catalogueRevision(), pos.listCategories(true)]);
  allCategories.value = categoryList;
  const current = `${pos.tenantId}/${revision}`;
  // A large catalogue takes a second to arrive, and most changes of the core's data don't touch it.
  if (current === known.value) return;
  allProducts.value = await pos.listProducts(true);
  known.value = current;
  // Sorting and folding thousands of names is done before somebody types the first letter.
  requestIdleCallback(() => index.value);
});

/**
 * The window's one copy of the catalogue: all screens read it, and it is read from the core only when a product has
 * changed. `products`, `categories` and `index` hold the active ones, the rest the inactive ones too.
 */
export function useCatalogue() {
  const { loading, error, reload } = useReload(refresh, { areas: ['catalog'] });
  return { products, allProducts, productsById, index, categories, categoriesById, ready, loading, error, reload };
}
