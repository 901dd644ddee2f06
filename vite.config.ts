import { defineConfig } from 'vitest/config';

export default defineConfig({
  root: '.',
  base: './',
  cacheDir: 'build/.vite',
  worker: { format: 'es' },
  oxc: {
    jsx: { runtime: 'automatic', importSource: 'preact' },
    // A field that begins as undefined and becomes a fraction costs garbage at each change, for good.
    typescript: { removeClassFieldsWithoutInitializer: true },
  },
  build: {
    outDir: 'build/dist',
    emptyOutDir: true,
    target: 'es2023',
    sourcemap: true,
    rolldownOptions: { input: ['play/index.html'] },
  },
  test: {
    // Room for a machine that builds something else meanwhile.
    testTimeout: 60_000,
    include: ['src/**/*.test.{ts,tsx}', 'app/**/*.test.ts', 'tools/**/*.test.ts'],
    // Cases that start the real application run by themselves: see scripts/test.mjs.
    exclude: ['**/*.live.test.ts', 'node_modules/**', 'build/**'],
  },
});
