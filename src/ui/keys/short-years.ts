const isDate = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'date';

/**
 * Packages say "31 01 27". Typed like that, the browser takes it for the year 27, and the goods had expired long ago.
 */
export function readShortYears() {
  function complete({ target }: Event) {
    if (!isDate(target) || !target.value.startsWith('00')) return;
    target.value = `20${target.value.slice(2)}`;
    for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }));
  }
  // Only when the cursor leaves the field is the year complete: the first two digits of 2027 look like a short year
  // too. This runs before the screen hears of it, since the screen may save the date then.
  document.addEventListener('blur', complete, true);

  let digits = 0;
  // After a click, typing begins again, in this field or in another one.
  document.addEventListener(
    'pointerdown',
    () => {
      digits = 0;
    },
    true,
  );
  document.addEventListener(
    'keydown',
    (event) => {
      if (/^(Enter|F\d+)$/.test(event.key)) complete(event);
      // After two digits the browser has moved on to the month or the year by itself. The blank that people type there
      // would open the calendar.
      if (event.key === ' ' && digits === 2 && isDate(event.target)) event.preventDefault();
      digits = /^\d$/.test(event.key) ? digits + 1 : 0;
    },
    true,
  );
}
