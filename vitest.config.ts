import vue from '@vitejs/plugin-vue';
import { defineConfig } from 'vitest/config';
import { typeShapes } from './scripts/type-shapes.mjs';

export default defineConfig({
  plugins: [vue(), typeShapes(import.meta.dirname)],
  test: {
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: { name: 'unit', include: ['src/**/*.test.ts'], testTimeout: 20_000, hookTimeout: 60_000 },
      },
      {
        // Whole stories in the real window; each file starts a terminal of its own.
        extends: true,
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/support/prepare.mjs',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
