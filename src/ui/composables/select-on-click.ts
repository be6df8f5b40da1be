/**
 * Whatever is typed next takes the place of the whole amount. The browser puts its cursor into a text that is clicked
 * again only after the click, so the selection waits for that.
 */
export function selectOnClick({ target }: Event) {
  if (target instanceof HTMLInputElement) setTimeout(() => target === document.activeElement && target.select());
}
