import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue';

/** Keys for a screen that hears them wherever the cursor stands, as long as its tab is in front. */
export function useKeysInFront(onKey: (event: KeyboardEvent) => void) {
  const listen = () => window.addEventListener('keydown', onKey);
  const stop = () => window.removeEventListener('keydown', onKey);
  onMounted(listen);
  onActivated(listen);
  onDeactivated(stop);
  onUnmounted(stop);
}
