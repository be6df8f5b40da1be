import { vi } from 'vitest';

/** Waits for what goes on in the background until the check holds: it answers neither no nor nothing, and fails no more. */
export const soon = (check: () => unknown) =>
  vi.waitFor(
    async () => {
      const outcome = await check();
      if (outcome === false || outcome === null) throw new Error('Not yet.');
    },
    // A busy machine takes its time.
    { interval: 1, timeout: 15_000 },
  );
