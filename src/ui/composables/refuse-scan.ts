import { looksScanned } from './scanned-code';

/** Whether one of these fields for a number holds a barcode. The user is told so, and goes on in that field. */
export function holdsScan(form: HTMLElement) {
  const numbers = form.querySelectorAll<HTMLInputElement>('input[type="number"]');
  const field = [...numbers].find(({ value }) => looksScanned(value));
  if (!field) return false;
  field.setCustomValidity('Esto es un código de barras: escribe el número.');
  field.addEventListener('input', () => field.setCustomValidity(''), { once: true });
  field.reportValidity();
  field.select();
  return true;
}

/** For a form's `@submit.capture`. A scanner types wherever the cursor stands, and its Enter submits: a barcode is no amount. */
export function refuseScan(event: Event) {
  if (!(event.currentTarget instanceof HTMLElement) || !holdsScan(event.currentTarget)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}
