import { type InjectionKey, inject } from 'vue';
import { useTabsStore } from './useTabsStore';

export const OWN_TAB: InjectionKey<string> = Symbol('own tab');

/** The tab that holds the calling screen, whichever tab is in front by the time its answer arrives. */
export function useOwnTab() {
  const tabs = useTabsStore();
  const id = inject(OWN_TAB, '');
  return { id, rename: (title: string) => tabs.rename(id, title), close: () => tabs.close(id) };
}
