/**
 * `npm run features`: turns each feature off and on in the real game, also beside others that touch the same part of it.
 * Fails if one changes nothing, or if the game is not as before.
 */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { features } from '../../scripts/commands.mjs';
import { KeyPlayer } from '../drive/keyPlayer';

/** Seconds until a place is loaded, on a busy computer without a graphics card. */
const LOADING_S = 300;
const PLACES = ['square', 'hills', 'harbour', 'crypt', 'tavern'];

const { values: wishes } = parseArgs(features);
let count = 0;
for (const place of wishes.place ? [wishes.place] : PLACES) {
  const query = `hands&place=${place}`;
  const start = { dataFolder: path.resolve('build/province'), query, noRendering: true } as const;
  const player = await KeyPlayer.start(start, LOADING_S);
  try {
    const asked = JSON.stringify({ together: !wishes.alone, only: wishes.only });
    const faults = await player.read<readonly string[]>(`featureTrial('${place}', ${asked})`);
    for (const fault of [...faults, ...player.app.errors]) console.error(`${place}: ${fault}`);
    count += faults.length + player.app.errors.length;
  } finally {
    await player.app.close();
  }
}
console.log(count === 0 ? 'Every feature does what it promises.' : `${count} faults`);
if (count > 0) process.exitCode = 1;
