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
    // A field that begins as undefined and becomes a fraction costs garbage at each change, for good.
    typescript: { removeClassFieldsWithoutInitializer: true },
  },
  // The development server looks for packages with a parser of its own.
  optimizeDeps: { rolldownOptions: { transform: { jsx } } },
  build: {
    outDir: 'build/dist',
    emptyOutDir: true,
    target: 'es2023',
    // Pages are read from the disk, where many small files are no quicker.
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: ['play/index.html'] },
  },
  test: {
    // Room for a machine that builds something else meanwhile.
    testTimeout: 60_000,
    include: ['src/**/*.test.{ts,tsx}', '{app,tools,scripts}/**/*.test.ts'],
    // Cases that start the real application run by themselves: see scripts/test.mjs.
    exclude: ['**/*.live.test.ts', 'node_modules/**', 'build/**'],
  },
});
