import type { Page } from 'playwright-core';

/** Opens a tool from the rail, whose groups may be folded. */
export async function openTool(page: Page, group: string, name: string) {
  const rail = page.getByRole('navigation');
  const entry = rail.getByText(name, { exact: true });
  if (!(await entry.isVisible())) await rail.getByText(group, { exact: true }).click();
  await entry.click();
}

/** Once the window has drawn what was pressed, which nobody outruns. */
export const drawn = (page: Page) =>
  page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
