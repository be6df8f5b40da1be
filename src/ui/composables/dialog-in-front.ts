/** Dialogs are drawn at the end of the page when they open, so the last one lies in front. */
export const dialogInFront = () =>
  [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')].findLast((dialog) => dialog.checkVisibility());
