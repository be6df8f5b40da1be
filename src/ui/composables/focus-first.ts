/** `v-focus`: whoever opens a dialog types at once, in place of what is proposed there. */
export const vFocus = {
  mounted(element: HTMLElement) {
    const field = element.matches('input') ? element : element.querySelector('input');
    field?.focus();
    field?.select();
  },
};

/** Who is told that something is missing types it at once. */
export const focusMissing = (form: HTMLElement | null) =>
  form?.querySelector<HTMLInputElement>('input[aria-required="true"]:placeholder-shown')?.focus();
