import { nextTick } from 'vue';

/** `v-focus`: whoever opens a dialog types at once. */
export const vFocus = {
  mounted(element: HTMLElement) {
    const field = element.matches('input') ? element : element.querySelector('input');
    field?.focus();
  },
};

/** Who is told that something is missing types it at once. */
export const focusMissing = (form: HTMLElement | null) =>
  form?.querySelector<HTMLInputElement>('input[aria-required="true"]:placeholder-shown')?.focus();

/** Who adds a row to a form fills it in next. */
export async function fillAddedRow(form: HTMLElement | null, rows = 'tbody tr:has(input)') {
  await nextTick();
  const added = [...(form?.querySelectorAll(rows) ?? [])].at(-1);
  const field = added?.querySelector('input');
  field?.focus();
  // A figure that the row begins with gives way to what is typed.
  field?.select();
}
