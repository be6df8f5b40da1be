import { onBeforeUnmount, type Ref, ref, watch } from 'vue';
import { isMobileWidth } from '../shell/useRailDrawer';

/** In pixels: what the smallest window leaves a table beside the open menu is less. */
const ROOM_FOR_ALL_COLUMNS = 700;

/** Whether the table in this panel has to do without the columns that matter least; `room` is what all of them take. */
export function useNarrowTable(panel: Readonly<Ref<HTMLElement | null>>, room = ROOM_FOR_ALL_COLUMNS) {
  const isNarrow = ref(false);
  const resizes = new ResizeObserver(([entry]) => {
    const width = entry?.contentRect.width ?? 0;
    // A tab that isn't in front has no width. Cards have room for every column.
    if (width > 0) isNarrow.value = width < room && !isMobileWidth();
  });
  watch(panel, (element) => {
    resizes.disconnect();
    if (element) resizes.observe(element);
  });
  onBeforeUnmount(() => resizes.disconnect());
  return isNarrow;
}
