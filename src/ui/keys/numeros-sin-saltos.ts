const isNumberField = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === 'number';

/** An amount changes only when somebody types it, never by an arrow key or by scrolling past its field. */
export function instalarNumerosSinSaltos() {
  document.addEventListener(
    'keydown',
    (event) => {
      if ((event.key === 'ArrowUp' || event.key === 'ArrowDown') && isNumberField(event.target)) event.preventDefault();
    },
    true,
  );
  document.addEventListener(
    'wheel',
    () => {
      if (isNumberField(document.activeElement)) document.activeElement.blur();
    },
    { capture: true, passive: true },
  );
}
