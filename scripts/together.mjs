// Plays an evening in the shared world with two real games, by keyboard: npm run together -- [WORD]
import { installService } from './install.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

// Only the parts with this word in their name.
const parts = process.argv.slice(2).flatMap((word) => ['-t', word]);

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
    ...parts,
  ]);
} catch (error) {
  fail(error);
}
