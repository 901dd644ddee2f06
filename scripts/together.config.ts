import { defineConfig } from 'vitest/config';

/** What two friends play of an evening: too long for every day. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: { include: ['tools/live/*.trial.ts'], fileParallelism: false, retry: 1, hookTimeout: 60_000 },
});
