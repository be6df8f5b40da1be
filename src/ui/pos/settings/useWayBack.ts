import { onUnmounted } from 'vue';

/** Whoever works by keyboard goes on where they opened this form, once it is closed. */
export function useWayBack() {
  const opener = document.activeElement;
  onUnmounted(() => {
    if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus();
  });
}
