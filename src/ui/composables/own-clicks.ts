const pressed = new WeakSet<EventTarget>();

function keepToOwn(event: MouseEvent) {
  const { currentTarget, detail } = event;
  if (!currentTarget || pressed.has(currentTarget)) return;
  if (detail < 2) pressed.add(currentTarget);
  else {
    event.stopPropagation();
    event.preventDefault();
  }
}

/**
 * Some people press every button twice. The second press would hit whatever the first one has opened there: it would close
 * the question unread, answer it, or take the cursor out of its field. For what covers the window: `v-on="ownClicks"`.
 */
export const ownClicks = { mousedownCapture: keepToOwn, clickCapture: keepToOwn };
