// Hosts the shared world: npm run online
import { installService } from './install.mjs';
import { runWithRestarts } from './restart.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

const args = process.argv.slice(2);
try {
  await installService();
  const service = await buildTool('service/main.ts');
  if (args.includes('--windows')) {
    await prepareWithProvince();
    await run(process.execPath, ['--enable-source-maps', await buildTool('tools/online/main.ts'), ...args]);
  } else await runWithRestarts(['--enable-source-maps', service, ...args]);
} catch (error) {
  fail(error);
}
