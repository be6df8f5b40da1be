import { strip } from '../tabs/tab-model';

const looksOf = (button: Element) => `${button.className} ${button.textContent}`;

/** What lies there: a dialog with all that it covers, the open tab or the frame around it; and in it which button. */
function placeAt(x: number, y: number) {
  const target = document.elementFromPoint(x, y);
  const button = target?.closest('button, a');
  const looks = button && looksOf(button);
  return {
    surface: target?.closest(':has(> [aria-modal="true"])') ?? (target?.closest('.content') && strip.activeId),
    button,
    looks,
    /** How many there are of it: in a list, one for each line. */
    alike: [...document.getElementsByClassName(button?.className ?? '')].filter((one) => looksOf(one) === looks).length,
  };
}

/**
 * Some people press every button twice. The second press would hit whatever the first one has opened or uncovered there:
 * it would answer a question unread, or choose a product that nobody wants. Only a button like the first takes it, and
 * none once a line has gone: it would take the next one out too.
 */
export function keepSecondClicks() {
  let first = { x: 0, y: 0, ...placeAt(0, 0) };

  function isMeant({ clientX, clientY }: MouseEvent) {
    const now = placeAt(first.x, first.y);
    if (now.alike < first.alike) return false;
    if (now.surface === first.surface && now.button === first.button) return true;
    // Where it was drawn anew, its place is taken by one like it. If it only moved, by that of another line.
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
