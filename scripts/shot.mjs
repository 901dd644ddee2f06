// A picture of the real page: npm run shot -- --out FILE.png [wishes]
//   --place NAME      where to look from (?place=NAME)     --query a=b   any other wish in the page's address
//   --size WxH        1280x800 by default                  --keys 'Escape KeyW:800'  keys once it is loaded (held ms)
//   --wait SECONDS    before the picture                   --timeout SECONDS  60 by default
// Ends with one line of figures as JSON; fails when the page had an error.
import { buildAll } from './build.mjs';
import { buildTool } from './run.mjs';
import { fail, run, writeProvince } from './steps.mjs';

try {
  await buildAll();
  await writeProvince();
  const tool = await buildTool('tools/shot/main.ts');
  await run(process.execPath, ['--enable-source-maps', tool, ...process.argv.slice(2)]);
} catch (error) {
  fail(error);
}
