// Hosts the shared world, writes and restores its backups, and tries it with hostile players: npm run online
import { parseArgs } from 'node:util';
import { online } from './commands.mjs';
import { installBrowser, installPackages, installService } from './install.mjs';
import { runWithRestarts } from './restart.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

const args = process.argv.slice(2);
try {
  // The bundle takes in the service's dependencies, so they must be installed before it is built.
  await installService();
  const service = await buildTool('service/main.ts');
  // For example, `trial 5` gives the command 'trial' and the words '5'. Without positional words
  // the command is undefined, and the options decide below.
  const [command, words] = parseArgs({ args, ...online, allowPositionals: true }).positionals;
  if (command === 'trial') {
    await installPackages(true);
    // A child gets this object instead of the inherited environment, so it starts from
    // process.env.
    const env = { ...process.env, CORVEL_MINUTES: words ?? '60' };
    const vitest = ['node_modules/vitest/vitest.mjs', 'run', '--config', 'scripts/trial.config.ts'];
    await run(process.execPath, vitest, { env });
  } else if (command)
    // The service has said what went wrong.
    await run(process.execPath, ['--enable-source-maps', service, ...args]).catch(() => process.exit(1));
  else if (args.includes('--windows')) {
    installBrowser();
    await prepareWithProvince();
    // This bundle goes to build/tools/online and the service's to build/tools/service, so neither
    // build empties the other's folder.
    await run(process.execPath, ['--enable-source-maps', await buildTool('tools/online/main.ts'), ...args]);
  } else await runWithRestarts(['--enable-source-maps', service, ...args]);
} catch (error) {
  fail(error);
}
