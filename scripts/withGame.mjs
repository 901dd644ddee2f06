// Builds the game, the province and a tool that plays them, and runs the tool: node scripts/withGame.mjs ENTRY
// [arguments]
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
