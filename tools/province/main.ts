/** Writes the sample province: npm run province -- --out build/province */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { writeFolder } from './folder/writeFolder';

const { values } = parseArgs({ options: { out: { type: 'string' } } });
if (!values.out) {
  console.error('Say where to: npm run province -- --out build/province');
  process.exit(1);
}

const start = performance.now();
const files = await writeFolder(path.resolve(values.out));
const megabytes = files.reduce((sum, { bytes }) => sum + bytes, 0) / 1e6;
const seconds = (performance.now() - start) / 1000;
console.log(`${files.length} files, ${megabytes.toFixed(1)} MB, in ${seconds.toFixed(1)} s: ${values.out}`);
