// Builds the game and the province, then a tool that plays them, and runs it: node scripts/withGame.mjs ENTRY [arguments]
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  const [entry, ...args] = process.argv.slice(2);
  await prepareWithProvince();
  await run(process.execPath, ['--enable-source-maps', await buildTool(entry), ...args]);
} catch (error) {
  fail(error);
}
