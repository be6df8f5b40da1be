import { computed, ref } from 'vue';
import { fold } from '../../core/domain/text';

/**
 * Finds rows by what is typed, in any case and without accents. The rows are made ready once, not at every key, and only
 * for who searches.
 */
export function useRowSearch<Row>(rows: () => readonly Row[], textOf: (row: Row) => string) {
  const search = ref('');
  const texts = computed(() => rows().map((row) => fold(textOf(row))));
  const shown = computed(() => {
    const term = fold(search.value);
    return term ? rows().filter((_, position) => texts.value[position]?.includes(term)) : rows();
  });
  return { search, shown };
}
