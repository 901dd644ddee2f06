import { defineConfig } from 'vitest/config';

const FILES = ['hostile', 'nonsense', 'requests', 'roomChanges', 'sums', 'years'];

/** The service's tests with a long form: CORVEL_MINUTES says how long. All run at the same time. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: FILES.map((name) => `service/${name}.test.ts`),
    maxWorkers: FILES.length,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    disableConsoleIntercept: true,
  },
});
