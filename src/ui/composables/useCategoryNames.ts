import { computed } from 'vue';
import type { ProductReadModel } from '../../core/types/products';
import { useCatalogue } from './useCatalogue';

const inSpanish = new Intl.Collator('es');

/** Categories as people look for goods by them: by name, so two that are called the same are one. */
export function useCategoryNames() {
  const { products, categories } = useCatalogue();
  const names = computed(() => new Map(categories.value.map(({ categoryId, name }) => [categoryId, name])));
  /** Empty for goods without one. */
  const categoryOf = ({ categoryId = '' }: ProductReadModel) => names.value.get(categoryId) ?? '';

  return {
    categoryOf,
    /** For a select that narrows a list of products. */
    categoryOptions: computed(() => {
      const used = [...new Set(products.value.map(categoryOf))].filter(Boolean).sort(inSpanish.compare);
      return [{ value: '', label: 'Todas las categorías' }, ...used.map((name) => ({ value: name, label: name }))];
    }),
  };
}
