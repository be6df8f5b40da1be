import { strip } from '../tabs/tab-model';

/** What a press falls on: a dialog with all that it covers, the open tab, or the frame around it; and there which button. */
function placeOf(target: Element) {
  const button = target.closest('button, a');
  return {
    surface: target.closest(':has(> [aria-modal="true"])') ?? (target.closest('.content') && strip.activeId),
    button,
    looks: button && `${button.className} ${button.textContent}`,
  };
}

/**
 * Some people press every button twice. The second press would hit whatever the first one has opened or uncovered there:
 * it would answer a question unread, or choose a product that nobody wants. It belongs to the button that the first one
 * fell on, or to one like it: of several lines that are taken out, the next comes under the cursor.
 */
export function keepSecondClicks() {
  let first: ReturnType<typeof placeOf> | undefined;
  function keepToOwn(event: MouseEvent) {
    if (!(event.target instanceof Element)) return;
    if (event.detail < 2) {
      if (event.type === 'mousedown') first = placeOf(event.target);
      return;
    }
    const { surface, button, looks } = placeOf(event.target);
    if (surface === first?.surface && (button === first?.button || looks === first?.looks)) return;
    event.stopPropagation();
    event.preventDefault();
  }
  for (const name of ['mousedown', 'click'] as const) window.addEventListener(name, keepToOwn, true);
}
