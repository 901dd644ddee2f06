import { defineConfig } from 'vitest/config';

/** Tests with the real application that are too long for `npm test`. Each has a command of its own. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: ['tools/live/*.trial.ts'],
    fileParallelism: false,
    // Steps are printed as they begin.
    disableConsoleIntercept: true,
    retry: 1,
    hookTimeout: 60_000,
  },
});
