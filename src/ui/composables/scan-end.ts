import { looksScanned } from './scanned-code';

/** Between the keys of one scan. Nobody types that fast. */
const GAP_MS = 60;
const SHORTEST_CODE = 4;

const WITHOUT_TEXT = new Set(['checkbox', 'radio', 'button', 'submit']);

export const takesText = (target: EventTarget | null) =>
  (target instanceof HTMLInputElement && !WITHOUT_TEXT.has(target.type) && !target.readOnly) ||
  (target instanceof HTMLTextAreaElement && !target.readOnly);

/** Whether a code stands where a name or a reason belongs. What takes a number says itself that a code is none. */
const isCodeAmongWords = (target: EventTarget | null) =>
  target instanceof HTMLInputElement &&
  !target.matches('[type="number"], [inputmode="decimal"]') &&
  looksScanned(target.value);

/** The Enter with which the last scan ended. */
let scanEnd: KeyboardEvent | undefined;

/** Whether a scanner sent this Enter, not a hand: it ends a code, and means neither "yes" nor "charge". */
export const endsScan = (event: KeyboardEvent) => event === scanEnd;

/**
 * A scanner ends every code with Enter. Where no field took the code, that Enter must not press the button that happens
 * to have the focus, nor send the form around a box that was ticked last: a question would be answered, or a sale
 * charged. Nor is a form sent that the code landed in: what was filled in by half would be saved with it.
 */
export function watchScans() {
  let length = 0;
  let last = 0;
  document.addEventListener(
    'keydown',
    (event) => {
      const { key, target, timeStamp } = event;
      if (timeStamp - last > GAP_MS) length = 0;
      last = timeStamp;
      scanEnd = key === 'Enter' && length >= SHORTEST_CODE ? event : undefined;
      if (scanEnd && !takesText(target)) event.preventDefault();
      if (key !== 'Shift') length = key.length === 1 ? length + 1 : 0;
    },
    true,
  );
  // After the field and its form, which may want the code.
  document.addEventListener('keydown', (event) => {
    if (endsScan(event) && isCodeAmongWords(event.target)) event.preventDefault();
  });
}
