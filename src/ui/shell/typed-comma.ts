/**
 * The browser leaves a comma out of a number: who types 12,50 would enter 1250. Here it stands before the cents, unless
 * three digits follow it in an amount of money: 1,250 soles are more than a thousand.
 */
export function readTypedCommas() {
  /** The field whose point was typed as a comma. */
  let field: EventTarget | null = null;
  document.addEventListener('beforeinput', (event) => {
    const { data, target } = event;
    if (!(target instanceof HTMLInputElement) || target.type !== 'number') return;
    if (data === '.') field = null;
    if (data !== ',') return;
    event.preventDefault();
    document.execCommand('insertText', false, '.');
    field = target;
  });
  // Before the field's own screen reads it, and whoever watches what is typed.
  window.addEventListener(
    'input',
    ({ target }) => {
      if (!(target instanceof HTMLInputElement) || target !== field || target.step !== '0.01') return;
      if (/\.\d{3}$/.test(target.value)) target.value = target.value.replace('.', '');
    },
    true,
  );
}
