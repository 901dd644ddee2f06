// Hosts the shared world: npm run online [options of the service]. With `--windows 2` two games open beside it.
import { buildAll } from './build.mjs';
import { installPackages, installService } from './install.mjs';
import { keepOpen } from './restart.mjs';
import { buildTool } from './run.mjs';
import { fail, run, writeProvince } from './steps.mjs';

const args = process.argv.slice(2);
try {
  await installPackages();
  await installService();
  const service = await buildTool('service/main.ts');
  if (args.includes('--windows')) {
    await buildAll();
    await writeProvince();
    await run(process.execPath, ['--enable-source-maps', await buildTool('tools/online/main.ts'), ...args]);
  } else await keepOpen(['--enable-source-maps', service, ...args]);
} catch (error) {
  fail(error);
}
