import { defineConfig } from 'vitest/config';

/** Tests that start the real application. One at a time, or they would slow each other down until they time out. */
export default defineConfig({
  cacheDir: 'build/.vite',
  oxc: { jsx: { runtime: 'automatic', importSource: 'preact' } },
  test: {
    include: ['**/*.live.test.ts'],
    exclude: ['node_modules/**', 'build/**'],
    fileParallelism: false,
    // Fights depend on chance, and timing on the machine's load.
    retry: 2,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
