import type { Ref } from 'vue';
import type { FilterChip } from './widget-types';

/** What a list is narrowed to by one of a few choices, as a chip that leads back to all of it. */
export function choiceChips<Choice extends string>(
  choice: Ref<Choice | 'all'>,
  options: readonly { value: Choice; label: string }[],
): FilterChip[] {
  const chosen = options.find(({ value }) => value === choice.value && value !== 'all');
  const clear = () => {
    choice.value = 'all';
  };
  return chosen ? [{ text: chosen.label, clear }] : [];
}
