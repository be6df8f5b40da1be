/** Packages say "31/01/27". Typed like that, the browser takes it for the year 27, and the goods had expired long ago. */
export function readShortYears() {
  function complete({ target }: Event) {
    if (!(target instanceof HTMLInputElement) || target.type !== 'date' || !target.value.startsWith('00')) return;
    target.value = `20${target.value.slice(2)}`;
    for (const type of ['input', 'change']) target.dispatchEvent(new Event(type, { bubbles: true }));
  }
  // Only then is the year typed whole: the first two digits of 2027 are a short year too.
  document.addEventListener('focusout', complete, true);
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Enter') complete(event);
    },
    true,
  );
}
