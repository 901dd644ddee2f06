/** The short form of `npm run newcomers -- --random 20`. */

import path from 'node:path';
import { test } from 'vitest';
import { playRandomly } from '../drive/randomPlayer';

// A second attempt would hide an error that appears only sometimes.
test(
  'random keys, clicks and pad buttons cause no error, and the game can be saved and continued',
  {
    retry: 0,
    timeout: 600_000,
  },
  () =>
    playRandomly(
      { dataFolder: path.resolve('build/province') },
      { place: 'town', seconds: 20, seed: 1, tell: console.log },
    ),
);
