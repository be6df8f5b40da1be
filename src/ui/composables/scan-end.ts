/** Between the keys of one scan. Nobody types that fast. */
const GAP_MS = 60;
const SHORTEST_CODE = 4;

/**
 * A scanner ends every code with Enter. Where no field took the code, that Enter must not press the button that happens
 * to have the focus: a question would be answered, or a refund handed out.
 */
export function keepScansFromButtons() {
  let length = 0;
  let last = 0;
  document.addEventListener(
    'keydown',
    (event) => {
      const { key, target, timeStamp } = event;
      if (timeStamp - last > GAP_MS) length = 0;
      last = timeStamp;
      if (key === 'Enter' && length >= SHORTEST_CODE && target instanceof HTMLButtonElement) event.preventDefault();
      if (key !== 'Shift') length = key.length === 1 ? length + 1 : 0;
    },
    true,
  );
}
