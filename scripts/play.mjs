// Builds everything that is missing and starts the game: npm run play
import { prepareWithProvince, start } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  await prepareWithProvince();
  // Does nothing if a data folder is already chosen.
  await run(process.execPath, ['build/shell/useSample.mjs', 'build/province']);
  await start(['--play', ...process.argv.slice(2)]);
} catch (error) {
  fail(error);
}
