// Plays an evening in the shared world with two real games, by keyboard: npm run together
import { installService } from './install.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  await installService();
  await prepareWithProvince();
  await buildTool('service/main.ts');
  await run(process.execPath, [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--config',
    'scripts/long.config.ts',
    'together',
  ]);
} catch (error) {
  fail(error);
}
