// Makes a release of the current sources: npm run release Run the result with: node build/release/app/main.mjs
import { buildAll, writeProvince } from './build.mjs';
import { installPackers } from './install.mjs';
import { buildTool } from './run.mjs';
import { fail, run } from './steps.mjs';

try {
  const args = process.argv.slice(2);
  if (args[0] === 'trial') {
    await buildAll();
    const vitest = 'node_modules/vitest/vitest.mjs';
    await run(process.execPath, [vitest, 'run', '--config', 'scripts/long.config.ts', 'wholeUpdate']);
    process.exit();
  }
  if (!args.includes('serve') && !args.includes('check')) {
    await buildAll();
    await writeProvince();
    if (!args.includes('--quick')) installPackers();
  }
  await run(process.execPath, ['--enable-source-maps', await buildTool('tools/release/main.ts'), ...args]);
} catch (error) {
  fail(error);
}
