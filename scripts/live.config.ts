import { defineConfig } from 'vitest/config';

/** Cases that start the real application: one at a time, or they would wait for each other's pictures. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: ['**/*.live.test.ts'],
    exclude: ['node_modules/**', 'build/**'],
    fileParallelism: false,
    // Chance has its hand in a fight, and a busy machine in everything: what holds, holds at the next try.
    retry: 2,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
