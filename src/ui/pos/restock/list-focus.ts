import { nextTick } from 'vue';
import { nextFrame, pause } from '../../composables/rests';

/*
 * Where the cursor goes while products are ordered with a scanner in hand: from the search to the quantity of what was
 * found, and back. The order itself has no search: there it is the first supplier's part.
 */

const startOf = (part: Element | null | undefined) =>
  part?.closest('.reab')?.querySelector<HTMLElement>('.field-search input, .reab__order-head');

/** The next scan takes the place of the last one. `change` may take away the part that has the cursor. */
export async function backToStart(part: Element | null | undefined, change?: () => void) {
  const start = startOf(part);
  change?.();
  await nextTick();
  start?.focus();
  if (start instanceof HTMLInputElement) start.select();
}

/** New proposals can move a row or take it away: they wait while somebody types its quantity. */
export async function onceTyped() {
  while (document.activeElement?.matches('.reab__qty')) await pause(200);
}

/** Enter in the search: on to the quantity, once a single product is left. */
export async function onToQuantity({ target }: Event, found: () => number) {
  if (!(target instanceof HTMLInputElement)) return;
  target.select();
  // A scanner's Enter arrives before its code has been looked for, and the row is drawn a frame later.
  await nextFrame();
  await nextFrame();
  if (found() === 1) target.closest('.reab')?.querySelector<HTMLInputElement>('.reab__qty')?.focus();
}
