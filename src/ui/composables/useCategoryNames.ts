import { computed } from 'vue';
import type { ProductReadModel } from '../../core/types/products';
import { useCatalogue } from './useCatalogue';

const inSpanish = new Intl.Collator('es');

/** Categories as people look for goods by them: by name, so two that are called the same are one. */
export function useCategoryNames() {
  const { categories, usedCategoryIds } = useCatalogue();
  const names = computed(() => new Map(categories.value.map(({ categoryId, name }) => [categoryId, name])));
  const nameOf = (categoryId = '') => names.value.get(categoryId) ?? '';

  return {
    /** Empty for goods without one. */
    categoryOf: ({ categoryId }: ProductReadModel) => nameOf(categoryId),
    /** For a select that narrows a list of products. */
    categoryOptions: computed(() => {
      const used = [...new Set([...usedCategoryIds.value].map(nameOf))].filter(Boolean).sort(inSpanish.compare);
      return [{ value: '', label: 'Todas las categorías' }, ...used.map((name) => ({ value: name, label: name }))];
    }),
  };
}
