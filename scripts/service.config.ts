import { defineConfig } from 'vitest/config';

/** Cases of the shared world's service. They need its own packages, a database above all: see scripts/test.mjs. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: ['service/**/*.test.ts'],
    exclude: ['**/node_modules/**', 'build/**'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
