import { dialogInFront } from '../composables/dialog-in-front';

const WHERE_TAB_STOPS = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]';

/**
 * While a dialog is open, the Tab key stays in it: behind the last field it goes to the first one. What the dialog
 * covers can't be reached by mouse either.
 */
export function keepTabKeyInDialogs() {
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' || event.ctrlKey || event.altKey || event.defaultPrevented) return;
    const dialog = dialogInFront();
    const current = document.activeElement;
    if (!dialog || current?.closest('[role="menu"]')) return;
    const stops = [...dialog.querySelectorAll<HTMLElement>(WHERE_TAB_STOPS)].filter(
      (element) => element.tabIndex >= 0 && element.checkVisibility(),
    );
    const [start, end] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
    if (dialog.contains(current) && current !== dialog && current !== end) return;
    event.preventDefault();
    start?.focus();
  });
}
