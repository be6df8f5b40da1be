import { strip } from '../tabs/tab-model';

/** What a press falls on: a dialog with all that it covers, the open tab, or the frame around it. */
const surfaceOf = (target: Element) =>
  target.closest(':has(> [aria-modal="true"])') ?? (target.closest('.content') && strip.activeId);

/**
 * Some people press every button twice. The second press would hit whatever the first one has opened or uncovered there:
 * it would answer a question unread, or press a button of the next screen. It belongs where the first one fell.
 */
export function keepSecondClicks() {
  let pressed: unknown;
  function keepToOwn(event: MouseEvent) {
    if (!(event.target instanceof Element)) return;
    const surface = surfaceOf(event.target);
    if (event.detail < 2) pressed = surface;
    else if (surface !== pressed) {
      event.stopPropagation();
      event.preventDefault();
    }
  }
  for (const name of ['mousedown', 'click'] as const) window.addEventListener(name, keepToOwn, true);
}
