import type { Page } from 'playwright-core';

/** In seconds. What a scanner sends keeps its pace, however late a busy machine takes it in. */
const KEY_TO_KEY = 0.002;

/** Types codes as a scanner does, each ended by Enter: no key waits for what the one before it did. */
export async function scanInto(page: Page, ...codes: string[]) {
  const scanner = await page.context().newCDPSession(page);
  const keys = codes.flatMap((code) => [...code, '\r']);
  const began = Date.now() / 1000;
  await Promise.all(
    keys.flatMap((text, position) => {
      const timestamp = began + position * KEY_TO_KEY;
      const key = text === '\r' ? { key: 'Enter', windowsVirtualKeyCode: 13 } : { key: text };
      return [
        scanner.send('Input.dispatchKeyEvent', { type: 'keyDown', text, timestamp, ...key }),
        scanner.send('Input.dispatchKeyEvent', { type: 'keyUp', timestamp, ...key }),
      ];
    }),
  );
  await scanner.detach();
}
