import { looksScanned } from './scanned-code';

/** For a form's `@submit.capture`. A scanner types wherever the cursor stands, and its Enter submits: a barcode is no amount. */
export function refuseScan(event: Event) {
  if (!(event.currentTarget instanceof HTMLElement)) return;
  const numbers = event.currentTarget.querySelectorAll<HTMLInputElement>('input[type="number"]');
  const field = [...numbers].find(({ value }) => looksScanned(value));
  if (!field) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  field.setCustomValidity('Esto es un código de barras: escribe el número.');
  field.addEventListener('input', () => field.setCustomValidity(''), { once: true });
  field.reportValidity();
  field.select();
}
