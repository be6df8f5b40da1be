import type { IRawProperty, Parameters } from 'fast-check';
import { vi } from 'vitest';
import { lendSchema, serverStore } from './postgres-shop';
import { chooseTestStore } from './shop';

/* Loaded before each file of the project "postgres". */

chooseTestStore(async () => serverStore(await lendSchema()));

// Tests with random data run many times on SQLite. Here they run only twice, always with the same data, to show that
// the stores agree.
vi.mock('fast-check', async (original) => {
  const { default: fc } = await original<typeof import('fast-check')>();
  const assert = <Given>(property: IRawProperty<Given>, options?: Parameters<Given>) =>
    fc.assert(property, { ...options, numRuns: 2, seed: 1 });
  return { default: { ...fc, assert } };
});
