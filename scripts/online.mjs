// Hosts the shared world, and writes and restores its backups: npm run online
import { parseArgs } from 'node:util';
import { online } from './commands.mjs';
import { installBrowser, installService } from './install.mjs';
import { runWithRestarts } from './restart.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

const args = process.argv.slice(2);
try {
  await installService();
  const service = await buildTool('service/main.ts');
  const [command] = parseArgs({ args, ...online, allowPositionals: true }).positionals;
  if (command)
    // The service has said what went wrong.
    await run(process.execPath, ['--enable-source-maps', service, ...args]).catch(() => process.exit(1));
  else if (args.includes('--windows')) {
    installBrowser();
    await prepareWithProvince();
    await run(process.execPath, ['--enable-source-maps', await buildTool('tools/online/main.ts'), ...args]);
  } else await runWithRestarts(['--enable-source-maps', service, ...args]);
} catch (error) {
  fail(error);
}
