import { computed, onBeforeUnmount, type Ref, ref, watch } from 'vue';
import { isMobileWidth } from '../shell/useRailDrawer';

/** In pixels. Beside the open menu the smallest window leaves a table less, and so does a laptop that draws all larger. */
export const ROOM_FOR_ALL_COLUMNS = 780;

/** What the first window leaves a table beside the open menu. */
export const FIRST_ROOM = 826;

/** How wide the table in this panel may be. On a narrow screen cards take its place: they have room for every column. */
export function useTableRoom(panel: Readonly<Ref<HTMLElement | null>>) {
  const room = ref(Number.POSITIVE_INFINITY);
  const resizes = new ResizeObserver(([entry]) => {
    const width = entry?.contentRect.width ?? 0;
    // A tab that isn't in front has no width.
    if (width > 0) room.value = isMobileWidth() ? Number.POSITIVE_INFINITY : width;
  });
  watch(panel, (element) => {
    resizes.disconnect();
    if (element) resizes.observe(element);
  });
  onBeforeUnmount(() => resizes.disconnect());
  return room;
}

/** Whether the table in this panel has to do without the columns that matter least; `needed` is what all of them take. */
export function useNarrowTable(panel: Readonly<Ref<HTMLElement | null>>, needed = ROOM_FOR_ALL_COLUMNS) {
  const room = useTableRoom(panel);
  return computed(() => room.value < needed);
}
