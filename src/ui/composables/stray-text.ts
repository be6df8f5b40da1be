import { onActivated, onDeactivated, onMounted, onUnmounted } from 'vue';
import { takesText } from './scan-end';

/** After a click or a touch the cursor may stand nowhere, and what the scanner types would be lost. */
export const isStrayText = ({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent) =>
  key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey && !takesText(target);

/** Letters lead through these lists. */
const isListed = (target: EventTarget | null) =>
  target instanceof Element && target.closest('select, [role="menu"], [aria-expanded="true"]') !== null;

/** While its screen is in front, the field that codes are scanned into gets what is typed nowhere. */
export function useStrayText(field: () => HTMLInputElement | null | undefined) {
  function onKey(event: KeyboardEvent) {
    const input = field();
    if (!input || event.defaultPrevented || !isStrayText(event) || isListed(event.target)) return;
    const dialogs = [...document.querySelectorAll('[aria-modal="true"]')];
    if (!dialogs.every((dialog) => dialog.contains(input))) return;
    input.focus();
    input.select();
  }

  const listen = () => window.addEventListener('keydown', onKey);
  const stop = () => window.removeEventListener('keydown', onKey);
  onMounted(listen);
  onActivated(listen);
  onDeactivated(stop);
  onUnmounted(stop);
}
