/** `npm run province`: writes the sample province, or shows its contents. */

import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { province } from '../../scripts/commands.mjs';
import { showProgress } from './folder/progress';
import { writeFolder } from './folder/writeFolder';
import { fillIn, formatPages } from './formats/describe';
import { LAYOUTS } from './formats/layouts';
import { writeSheets } from './sheet/sheets';

const { values } = parseArgs(province);

if (values.out) {
  const start = performance.now();
  const bytes = await writeFolder(path.resolve(values.out), showProgress());
  const seconds = (performance.now() - start) / 1000;
  console.log(`${(bytes / 1e6).toFixed(1)} MB in ${seconds.toFixed(1)} s: ${values.out}`);
}
if (values.sheet) writeSheets(path.resolve(values.out ?? 'build/province'), path.resolve(values.sheet));
if (values.formats) {
  for (const [file, text] of formatPages()) writeFileSync(file, fillIn(text, LAYOUTS));
}
