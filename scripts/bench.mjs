// Prints the benchmark's results as JSON: npm run bench
import { prepareEngine } from './engine.mjs';
import { installService } from './install.mjs';
import { buildTool } from './run.mjs';
import { prepareWithProvince } from './start.mjs';
import { fail, run } from './steps.mjs';

try {
  await prepareWithProvince();
  await installService();
  await buildTool('service/main.ts');
  if (process.argv[2]?.startsWith('engine')) await prepareEngine();
  await run(process.execPath, [
    '--enable-source-maps',
    await buildTool('tools/bench/main.ts'),
    ...process.argv.slice(2),
  ]);
} catch (error) {
  fail(error);
}
