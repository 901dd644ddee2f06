/** `npm run newcomers`: simulates the first hours of new players, who only follow the screen. */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { newcomers } from '../../scripts/commands.mjs';
import { CALLINGS, type Calling, Newcomer } from '../drive/newcomer';
import { livesThreeDays } from '../drive/threeDays';

const NINE_OF_TEN = 0.9;
/** Limits in minutes of play: until the first payment, and lost by one death. */
const LONGEST = 60;
const MOST_LOST = 5;

const { values } = parseArgs(newcomers);
const each = Number(values.each);
const start = { dataFolder: path.resolve('build/province') };
const tell = values.tell ? console.log : undefined;
const callings = CALLINGS.filter((calling) => !values.calling || calling === values.calling);

/** Plays once. Returns whether the result is good enough, and its description. */
async function plays(calling: Calling, seed: number): Promise<readonly [isGood: boolean, told: string]> {
  if (values.days) {
    await livesThreeDays(start, calling, seed, tell);
    return [true, 'the third day has come, and nothing is lost'];
  }
  const { minutes, deaths, lost, earned } = await Newcomer.play(start, calling, seed, tell);
  const price = deaths === 0 ? 'no death' : `${deaths} deaths, ${lost.toFixed(1)} minutes lost at worst`;
  return [
    minutes <= LONGEST && lost <= MOST_LOST,
    `${earned} gold after ${minutes.toFixed(0)} minutes, ${price}`,
  ];
}

let failed = callings.length === 0;
for (const calling of callings) {
  let good = 0;
  for (let run = 0; run < each; run++) {
    const seed = Number(values.seed) + run;
    const [isGood, told] = await plays(calling, seed).catch(
      (error: Error) => [false, error.message] as const,
    );
    if (isGood) good++;
    console.log(`${calling} ${seed}: ${told}`);
  }
  console.log(`${calling}: ${good} of ${each}`);
  if (good < each * NINE_OF_TEN) failed = true;
}
process.exit(failed ? 1 : 0);
