// Runs all checks and tests: npm test The checks, the unit tests, the service's tests, then tests with the real
// application in a headless browser.
import { installService } from './install.mjs';
import { withOutsidePostgres } from './outsidePostgres.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

const VITEST = 'node_modules/vitest/vitest.mjs';
const vitest = (...args) => run(process.execPath, [VITEST, 'run', ...args]);

try {
  await installService();
  await run(process.execPath, ['scripts/check.mjs']);
  await vitest();
  await buildTool('service/main.ts');
  await vitest('--config', 'scripts/service.config.ts');
  await withOutsidePostgres((CORVEL_DATABASE) =>
    run(
      process.execPath,
      [VITEST, 'run', '--config', 'scripts/service.config.ts', 'service/service', 'service/crash'],
      {
        env: { ...process.env, CORVEL_DATABASE },
      },
    ),
  );
  await prepareWithProvince();
  await vitest('--config', 'scripts/live.config.ts');
} catch (error) {
  fail(error);
}
