import { ref } from 'vue';

/** Draws a list as far as the user gets: at every key of a search, drawing all of it takes longer than finding it. */
export function useRowsAhead(scroller: () => Element | null, ahead: number) {
  const drawn = ref(ahead);
  return {
    /** How many rows to draw. */
    drawn,
    /** Another list is shown. */
    restart(highlighted = 0) {
      drawn.value = highlighted + ahead;
    },
    reach(highlighted: number) {
      drawn.value = Math.max(drawn.value, highlighted + ahead);
    },
    onScroll() {
      const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = scroller() ?? {};
      if (scrollTop + 2 * clientHeight > scrollHeight) drawn.value += ahead;
    },
  };
}
