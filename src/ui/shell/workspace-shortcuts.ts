import { onMounted, onUnmounted } from 'vue';
import { useTabActions } from '../tabs/useTabActions';
import { useTabsStore } from '../tabs/useTabsStore';

/** Ctrl+K, Ctrl+Tab, Ctrl+T and Ctrl+W, wherever the focus is. Cmd serves the palette only. */
export function useWorkspaceShortcuts(togglePalette: () => void) {
  const tabs = useTabsStore();
  const { newDoc, select, close } = useTabActions();

  function step(by: 1 | -1) {
    const position = tabs.tabs.findIndex(({ id }) => id === tabs.activeId);
    const next = tabs.tabs.at((position + by) % tabs.tabs.length);
    if (next && next.id !== tabs.activeId) select(next.id);
  }

  /** What the keys ask for; none when they are somebody else's. */
  function commandFor({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) {
    const letter = key.toLowerCase();
    if (altKey || !(ctrlKey || metaKey)) return undefined;
    if (letter === 'k' && !shiftKey) return togglePalette;
    if (metaKey) return undefined;
    if (key === 'Tab') return () => step(shiftKey ? -1 : 1);
    if (shiftKey) return undefined;
    if (letter === 't') return () => newDoc('venta');
    if (letter === 'w') return () => tabs.activeId && close(tabs.activeId);
    return undefined;
  }

  function onKeydown(event: KeyboardEvent) {
    const command = commandFor(event);
    if (!command) return;
    event.preventDefault();
    // A key held a moment too long closes one tab, not every tab behind it.
    if (!event.repeat) command();
  }

  onMounted(() => window.addEventListener('keydown', onKeydown));
  onUnmounted(() => window.removeEventListener('keydown', onKeydown));
}
