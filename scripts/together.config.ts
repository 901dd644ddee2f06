import { defineConfig } from 'vitest/config';

/** A whole evening of two players: too long for `npm test`. */
export default defineConfig({
  cacheDir: 'build/.vite',
  test: { include: ['tools/live/*.trial.ts'], fileParallelism: false, retry: 1, hookTimeout: 60_000 },
});
