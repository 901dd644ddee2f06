/// <reference types="vitest/config" />
import { defineConfig } from 'vite';

const jsx = { runtime: 'automatic', importSource: 'preact' } as const;

export default defineConfig({
  root: '.',
  base: './',
  cacheDir: 'build/.vite',
  worker: { format: 'es' },
  oxc: {
    jsx,
    // A field that starts as undefined and later holds a fraction allocates at every change.
    typescript: { removeClassFieldsWithoutInitializer: true },
  },
  // The development server scans for packages with its own parser.
  optimizeDeps: { rolldownOptions: { transform: { jsx } } },
  build: {
    target: 'es2023',
    // Pages are loaded from disk, where splitting into small files gains nothing.
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: ['play/index.html'] },
  },
  test: {
    // Enough for a machine that also builds something else.
    testTimeout: 60_000,
    include: ['src/**/*.test.{ts,tsx}', '{app,tools,scripts}/**/*.test.ts'],
    // Tests with the real application run separately: see scripts/test.mjs.
    exclude: ['**/*.live.test.ts', 'node_modules/**', 'build/**'],
  },
});
