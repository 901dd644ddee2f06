// Two games play an evening together, by keys: npm run together
import { buildAll } from './build.mjs';
import { installBrowser, installPackages, installService } from './install.mjs';
import { buildTool } from './run.mjs';
import { fail, run, writeProvince } from './steps.mjs';

try {
  await installPackages();
  await installService();
  await installBrowser();
  await buildAll();
  await writeProvince();
  await buildTool('service/main.ts');
  await run(process.execPath, [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--config',
    'scripts/together.config.ts',
  ]);
} catch (error) {
  fail(error);
}
