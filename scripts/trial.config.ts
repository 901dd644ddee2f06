import { defineConfig } from 'vitest/config';

/** The service's tests that have a long form: CORVEL_MINUTES says how long. They run side by side. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: ['hostile', 'nonsense', 'requests', 'roomChanges', 'sums', 'years'].map(
      (name) => `service/${name}.test.ts`,
    ),
    testTimeout: 60_000,
    hookTimeout: 60_000,
    disableConsoleIntercept: true,
  },
});
