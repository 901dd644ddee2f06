/** `npm run journeys`: walks between towns in the real game. Fails if one does not arrive. */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { journeys } from '../../scripts/commands.mjs';
import { App } from '../drive/app';

/** Seconds for each walk on a busy computer without a graphics card. */
const SECONDS_EACH = 240;

const { values: wishes } = parseArgs(journeys);
const seed = wishes.seed ?? `${Math.floor(Math.random() * 100_000)}`;
console.log(`${wishes.count} walks, --seed ${seed}`);
const query = new URLSearchParams({ place: 'square', trial: 'journeys', count: wishes.count, seed });
if (wishes.only) query.set('only', wishes.only);
const app = await App.start({
  play: true,
  dataFolder: path.resolve('build/province'),
  query: query.toString(),
});
try {
  const { figures } = await app.loaded(await app.window('game'), Number(wishes.count) * SECONDS_EACH);
  console.log(`${figures['arrived']} of ${figures['played']} arrived`);
  if (!figures['played']) throw new Error('There is no such walk.');
} finally {
  await app.close();
}
