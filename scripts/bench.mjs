// Prints the benchmark's results as JSON: npm run bench
import { prepareEngine } from './engine.mjs';
import { installService } from './install.mjs';
import { buildPageScript } from './pageScript.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  // Without an argument this is empty, and everything except the engine is prepared.
  const wanted = process.argv[2] ?? '';
  if (wanted.startsWith('sound')) {
    // Needs neither the game nor its data.
    await buildPageScript('tools/bench/sound/page.ts', 'sounds', 'build/sound');
  } else {
    await prepareWithProvince();
    await installService();
    await buildTool('service/main.ts');
    if (wanted.startsWith('engine')) await prepareEngine();
  }
  // The bench program is built before the process starts, and gets all arguments, including the
  // one tested above.
  await run(process.execPath, [
    '--enable-source-maps',
    await buildTool('tools/bench/main.ts'),
    ...process.argv.slice(2),
  ]);
} catch (error) {
  // Failures of the preparation and of the benchmark itself both end here.
  fail(error);
}
