import { defineConfig } from 'vitest/config';

/** Tests of the shared world's service. They need its own packages, which scripts/test.mjs installs. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: {
    include: ['service/**/*.test.ts'],
    exclude: ['**/node_modules/**', 'build/**'],
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
