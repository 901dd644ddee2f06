// No two features answer the same question of the world: the world would not open.
import { readdirSync, readFileSync } from 'node:fs';

const RANKED = /\b(\w+)\.add\(\s*'(own|danger|quest|event|town|usual)'/g;
const ONCE = /\bhooks\.(\w+) = /g;

const answered = new Map();
let faults = 0;
for (const name of readdirSync('src/world', { recursive: true })) {
  if (!/\.ts$/.test(name) || /\.test\.ts$/.test(name)) continue;
  const source = readFileSync(`src/world/${name}`, 'utf8');
  // ONCE has no second group, so its rank is empty and the key is the bare name. With ranks,
  // `x.add('own'` and `x.add('quest'` are different keys and do not collide.
  for (const [, question, rank = ''] of [...source.matchAll(RANKED), ...source.matchAll(ONCE)]) {
    const key = `${question} ${rank}`.trim();
    const other = answered.get(key);
    if (other !== undefined) {
      faults++;
      console.error(`${name} and ${other} both answer "${key}"`);
    }
    answered.set(key, name);
  }
}
// Set only at the end, so that one run prints all collisions.
process.exitCode = faults > 0 ? 1 : 0;
