import type { Page } from 'playwright-core';

/** Types codes as a scanner does, each ended by Enter: no key waits for what the one before it did. */
export async function scanInto(page: Page, ...codes: string[]) {
  const scanner = await page.context().newCDPSession(page);
  const keys = codes.flatMap((code) => [...code, '\r']);
  await Promise.all(
    keys.flatMap((text) => {
      const key = text === '\r' ? { key: 'Enter', windowsVirtualKeyCode: 13 } : { key: text };
      return [
        scanner.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...key }),
        scanner.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key }),
      ];
    }),
  );
  await scanner.detach();
}
