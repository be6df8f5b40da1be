const isDate = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'date';

/** Packages say "31 01 27". Typed like that, the browser takes it for the year 27, and the goods had expired long ago. */
export function readShortYears() {
  function complete({ target }: Event) {
    if (!isDate(target) || !target.value.startsWith('00')) return;
    target.value = `20${target.value.slice(2)}`;
    for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }));
  }
  // Only then is the year typed whole: the first two digits of 2027 are a short year too. And before the field's own
  // screen hears that the cursor leaves: it may store the date then.
  document.addEventListener('blur', complete, true);

  let digits = 0;
  // A click begins another field, or this one anew.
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
      // After two digits the cursor stands in the month or the year already; the blank would open the calendar over it.
      if (event.key === ' ' && digits === 2 && isDate(event.target)) event.preventDefault();
      digits = /^\d$/.test(event.key) ? digits + 1 : 0;
    },
    true,
  );
}
