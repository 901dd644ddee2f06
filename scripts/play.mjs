// From a fresh clone into the game: npm run play
import { prepareWithProvince, start } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  await prepareWithProvince();
  // Only where no data folder is chosen yet.
  await run(process.execPath, ['build/shell/useSample.mjs', 'build/province']);
  await start(['--play', ...process.argv.slice(2)]);
} catch (error) {
  fail(error);
}
