/** `npm run newcomers`: simulates the first hours of new players, who only follow the screen. */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { newcomers } from '../../scripts/commands.mjs';
import { CALLINGS, type Calling, Newcomer } from '../drive/newcomer';
import { playRandomly, RANDOM_PLACES, type RandomPlace } from '../drive/randomPlayer';
import { playThreeDays } from '../drive/threeDays';

const MIN_SUCCESS = 0.9;
/** Limits in minutes of play: until the first payment, and lost by one death. */
const MAX_MINUTES = 60;
const MAX_LOST_MINUTES = 5;

const { values } = parseArgs(newcomers);
const each = Number(values.each);
const start = { dataFolder: path.resolve('build/province') };
const tell = values.tell ? console.log : undefined;
const callings = CALLINGS.filter((calling) => !values.calling || calling === values.calling);

/** Plays once. Returns whether the result is good enough, and its description. */
async function playOnce(calling: Calling, seed: number): Promise<readonly [isGood: boolean, told: string]> {
  if (values.days) {
    await playThreeDays(start, calling, seed, tell);
    return [true, 'the third day has come, and nothing is lost'];
  }
  const { minutes, deaths, lost, earned } = await Newcomer.play(start, calling, seed, tell);
  const price = deaths === 0 ? 'no death' : `${deaths} deaths, ${lost.toFixed(1)} minutes lost at worst`;
  return [
    minutes <= MAX_MINUTES && lost <= MAX_LOST_MINUTES,
    `${earned} gold after ${minutes.toFixed(0)} minutes, ${price}`,
  ];
}

/** Returns whether all places were free of errors. */
async function playAllRandomly(minutes: number): Promise<boolean> {
  const all = Object.keys(RANDOM_PLACES) as RandomPlace[];
  const places = all.filter((place) => !values.place || place === values.place);
  let isGood = places.length > 0;
  for (const [index, place] of places.entries()) {
    const seed = Number(values.seed) + index;
    console.log(`${place}: seed ${seed}`);
    const play = { place, seed, seconds: (minutes * 60) / places.length, tell: console.log };
    await playRandomly(start, play).catch((error: Error) => {
      isGood = false;
      console.log(`${place}, seed ${seed}: ${error.message}`);
    });
  }
  return isGood;
}

if (values.random) process.exit((await playAllRandomly(Number(values.random))) ? 0 : 1);

let failed = callings.length === 0;
for (const calling of callings) {
  let good = 0;
  for (let run = 0; run < each; run++) {
    const seed = Number(values.seed) + run;
    const [isGood, told] = await playOnce(calling, seed).catch(
      (error: Error) => [false, error.message] as const,
    );
    if (isGood) good++;
    console.log(`${calling} ${seed}: ${told}`);
  }
  console.log(`${calling}: ${good} of ${each}`);
  if (good < each * MIN_SUCCESS) failed = true;
}
process.exit(failed ? 1 : 0);
