import { type Component, defineComponent, h } from 'vue';
import { usePos } from '../stores/pos-store';
import type { Tab } from '../tabs/tab-model';
import TabContent from './TabContent.vue';

const screens = new WeakMap<Tab, Component>();

/** Whether the tab was in front before. */
export const isLive = (tab: Tab) => screens.has(tab);

/**
 * The component that shows one tab. It bears the tab's id as its name, because by names KeepAlive is told what to keep:
 * the screens of all open tabs, however many others were opened and closed in the meantime, and no other.
 */
export function liveScreenOf(tab: Tab): Component {
  const known = screens.get(tab);
  if (known) return known;
  const screen = defineComponent({
    name: tab.id,
    setup: () => () => h(TabContent, { tab, role: usePos().currentRole }),
  });
  screens.set(tab, screen);
  return screen;
}
