import { dialogInFront } from '../composables/dialog-in-front';

const WHERE_TAB_STOPS = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]';

/** What a dialog covers is out of the pointer's reach. The Tab key doesn't get there either: it goes round the dialog. */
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
