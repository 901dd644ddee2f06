/**
 * Writes the sample province: npm run province -- --out build/province
 * Draws what it holds, from the folder of --out or the usual one: npm run province -- --sheet build/sheets
 * Brings the tables of docs/data-formats.md up to date: npm run province -- --formats
 */

import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { showProgress } from './folder/progress';
import { writeFolder } from './folder/writeFolder';
import { fillIn } from './formats/describe';
import { LAYOUTS } from './formats/layouts';
import { writeSheets } from './sheet/sheets';

const { values } = parseArgs({
  options: { out: { type: 'string' }, sheet: { type: 'string' }, formats: { type: 'boolean' } },
});
if (!values.out && !values.sheet && !values.formats) {
  console.error('Say where to: npm run province -- --out build/province, or --sheet build/sheets');
  process.exit(1);
}

if (values.out) {
  const start = performance.now();
  const bytes = await writeFolder(path.resolve(values.out), showProgress());
  const seconds = (performance.now() - start) / 1000;
  console.log(`${(bytes / 1e6).toFixed(1)} MB in ${seconds.toFixed(1)} s: ${values.out}`);
}
if (values.sheet) writeSheets(path.resolve(values.out ?? 'build/province'), path.resolve(values.sheet));
if (values.formats) {
  const text = readFileSync('docs/data-formats.md', 'utf8');
  writeFileSync('docs/data-formats.md', fillIn(text, LAYOUTS));
}
