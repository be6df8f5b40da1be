import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue';

const takesText = (target: EventTarget | null) =>
  (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) && !target.readOnly;

/** After a click the cursor may stand nowhere, and what the scanner types would be lost. */
export const isStrayText = ({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey && !takesText(target);

export const isDialogOpen = () => document.querySelector('[aria-modal="true"]') !== null;

/** Keys that act wherever the cursor stands, while the calling screen is in front and no dialog lies over it. */
export function useWindowKeys(onKey: (event: KeyboardEvent) => void) {
  function listener(event: KeyboardEvent) {
    if (!isDialogOpen()) onKey(event);
  }
  const listen = () => window.addEventListener('keydown', listener);
  const stop = () => window.removeEventListener('keydown', listener);
  onMounted(listen);
  onActivated(listen);
  onDeactivated(stop);
  onUnmounted(stop);
}
