/** `v-focus`: whoever opens a dialog types at once. */
export const vFocus = {
  mounted(element: HTMLElement) {
    const field = element.matches('input') ? element : element.querySelector('input');
    field?.focus();
  },
};
