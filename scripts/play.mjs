// From a fresh clone into the game: npm run play
import { prepare, start } from './start.mjs';
import { fail, run, writeProvince } from './steps.mjs';

try {
  await prepare();
  await writeProvince();
  // Only where no data folder is chosen yet.
  await run(process.execPath, ['build/shell/useSample.mjs', 'build/province']);
  await start(['--play', ...process.argv.slice(2)]);
} catch (error) {
  fail(error);
}
