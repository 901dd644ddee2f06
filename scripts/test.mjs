// Everything that must hold, from a fresh clone: npm test
// Form, types and stack; the unit cases; then the real application in a real browser, without a screen.
import { buildAll } from './build.mjs';
import { installBrowser, installPackages } from './install.mjs';
import { fail, run, writeProvince } from './steps.mjs';

const vitest = (...args) => run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...args]);

try {
  await installPackages();
  await run(process.execPath, ['scripts/check.mjs']);
  await vitest();
  await buildAll();
  await installBrowser();
  await writeProvince();
  await vitest('--config', 'scripts/live.config.ts');
} catch (error) {
  fail(error);
}
