import { strip } from '../tabs/tab-model';

const looksOf = (button: Element) => `${button.className} ${button.textContent}`;

/**
 * What lies at a point of the window: the surface (a dialog, the open tab or the frame around it), and the button on
 * it.
 */
function placeAt(x: number, y: number) {
  const target = document.elementFromPoint(x, y);
  const button = target?.closest('button, a');
  const looks = button && looksOf(button);
  return {
    surface: target?.closest(':has(> [aria-modal="true"])') ?? (target?.closest('.content') && strip.activeId),
    button,
    looks,
    /** How many buttons look like this one. In a list there is one in each line. */
    alike: [...document.getElementsByClassName(button?.className ?? '')].filter((one) => looksOf(one) === looks).length,
  };
}

/**
 * Some people click every button twice. The second click would hit whatever the first one has opened or uncovered in
 * that place: it would answer a question that nobody has read, or choose a product that nobody wants. So it only counts
 * on the same button, or on one like it that was drawn in its place. After the first click has removed a line it never
 * counts, or it would remove the next line too.
 */
export function keepSecondClicks() {
  let first = { x: 0, y: 0, ...placeAt(0, 0) };

  function isMeant({ clientX, clientY }: MouseEvent) {
    const now = placeAt(first.x, first.y);
    if (now.alike < first.alike) return false;
    if (now.surface === first.surface && now.button === first.button) return true;
    // If the first button is still on the page, it has moved or something covers it: another one lies here now. If it
    // was drawn anew, one like it may lie in its place.
    if (first.button?.isConnected) return false;
    const hit = placeAt(clientX, clientY);
    return hit.surface === first.surface && hit.looks === first.looks;
  }

  function keepToOwn(event: MouseEvent) {
    const { type, detail, clientX: x, clientY: y } = event;
    if (detail > 1) {
      if (isMeant(event)) return;
      event.stopPropagation();
      event.preventDefault();
    } else if (type === 'mousedown') first = { x, y, ...placeAt(x, y) };
  }
  for (const name of ['mousedown', 'click'] as const) window.addEventListener(name, keepToOwn, true);
}
