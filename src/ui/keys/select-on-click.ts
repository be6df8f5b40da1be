/**
 * Whatever is typed next takes the place of the whole amount. The browser puts its cursor into a text that is clicked
 * again only after the click, so the text is selected then too, unless somebody has typed already.
 */
export function selectOnClick({ target }: Event) {
  if (!(target instanceof HTMLInputElement)) return;
  const { value } = target;
  target.select();
  setTimeout(() => target === document.activeElement && target.value === value && target.select());
}
