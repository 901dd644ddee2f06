/**
 * Plays the first hours again and again, as somebody who only follows the screen:
 * npm run newcomers -- --each 10            # ten of each calling; nine of ten must be paid within an hour of play
 * npm run newcomers -- --calling Mage --seed 7 --tell
 */

import path from 'node:path';
import { parseArgs } from 'node:util';
import { CALLINGS, Newcomer } from '../drive/newcomer';

const NINE_OF_TEN = 0.9;
/** Minutes of play until the first payment, and those that a death may cost. */
const LONGEST = 60;
const MOST_LOST = 5;

const { values } = parseArgs({
  options: {
    each: { type: 'string', default: '1' },
    calling: { type: 'string' },
    seed: { type: 'string', default: '1' },
    tell: { type: 'boolean', default: false },
  },
});
const each = Number(values.each);
const dataFolder = path.resolve('build/province');
const callings = CALLINGS.filter((calling) => !values.calling || calling === values.calling);
let failed = callings.length === 0;
for (const calling of callings) {
  let paid = 0;
  for (let run = 0; run < each; run++) {
    const seed = Number(values.seed) + run;
    try {
      const { minutes, deaths, lost, earned } = await Newcomer.play(
        { dataFolder },
        calling,
        seed,
        values.tell ? console.log : undefined,
      );
      if (minutes <= LONGEST && lost <= MOST_LOST) paid++;
      const price = deaths === 0 ? 'no death' : `${deaths} deaths, ${lost.toFixed(1)} minutes lost at worst`;
      console.log(`${calling} ${seed}: ${earned} gold after ${minutes.toFixed(0)} minutes, ${price}`);
    } catch (error) {
      console.log(`${calling} ${seed}: ${(error as Error).message}`);
    }
  }
  console.log(`${calling}: ${paid} of ${each}`);
  if (paid < each * NINE_OF_TEN) failed = true;
}
process.exit(failed ? 1 : 0);
