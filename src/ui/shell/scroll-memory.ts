import { onMounted, type ShallowRef, watch } from 'vue';
import type { Tab } from '../tabs/tab-model';
import { useTabsStore } from '../tabs/useTabsStore';

type Scrolled = Map<Element, { left: number; top: number }>;

/**
 * Brings every tab back as far scrolled as it was left: an element out of the page forgets that, and the region around
 * the screens is the same for all of them.
 */
export function useScrollMemory(region: Readonly<ShallowRef<HTMLElement | null>>) {
  const tabs = useTabsStore();
  const remembered = new WeakMap<Tab, Scrolled>();

  function remember({ target }: Event) {
    const tab = tabs.activeTab;
    if (!tab || !(target instanceof Element)) return;
    const scrolled: Scrolled = remembered.get(tab) ?? new Map();
    // Its screen is in the page: what isn't was a dialog or a list that has gone, and would be kept for good.
    if (target !== region.value)
      for (const element of scrolled.keys()) if (!element.isConnected) scrolled.delete(element);
    remembered.set(tab, scrolled.set(target, { left: target.scrollLeft, top: target.scrollTop }));
  }

  onMounted(() => region.value?.addEventListener('scroll', remember, { capture: true, passive: true }));

  // Before the page changes: afterwards the browser would have to lay all of it out for this.
  watch(
    () => tabs.activeTab,
    () => region.value?.scrollTo(0, 0),
  );
  watch(
    () => tabs.activeTab,
    (tab) => {
      for (const [element, place] of (tab && remembered.get(tab)) ?? []) element.scrollTo(place);
    },
    { flush: 'post' },
  );
}
