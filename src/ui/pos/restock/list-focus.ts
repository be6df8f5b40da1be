import { nextTick } from 'vue';

/*
 * Where the cursor goes while products are ordered with a scanner in hand: from the search to the quantity of what was
 * found, and back.
 */

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

const searchOf = (part: Element | null | undefined) =>
  part?.closest('.reab')?.querySelector<HTMLInputElement>('.field-search input');

/** The next scan takes the place of the last one. `change` may take away the part that has the cursor. */
export async function backToSearch(part: Element | null | undefined, change?: () => void) {
  const search = searchOf(part);
  change?.();
  await nextTick();
  search?.focus();
  search?.select();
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
