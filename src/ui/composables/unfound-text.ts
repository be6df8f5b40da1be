import { nextTick } from 'vue';
import { selectOnClick } from '../keys/select-on-click';

/**
 * What nobody found stays where it was looked for, and what is typed next takes its place: else "arroz" behind an unknown
 * code would make another one.
 */
export function useUnfoundText(field: () => HTMLInputElement | null | undefined) {
  let unfound = '';

  return {
    /** To be called once it was looked for; nothing stands in the field when it was found. */
    async select() {
      await nextTick();
      const input = field();
      unfound = input?.value ?? '';
      if (unfound && input === document.activeElement) input?.select();
    },
    /** The cursor may have stood elsewhere meanwhile. */
    onFocus(event: Event) {
      if (unfound && field()?.value === unfound) selectOnClick(event);
    },
  };
}
