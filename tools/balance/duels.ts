/** Fights of new characters against single foes: the rat must almost never win, the strongest foe almost always. */

import { seededRandom } from '../../src/core/random';
import { CLASSES, type PlayerClass } from '../../src/rules/character/classes';
import { createFoe } from '../../src/rules/foes/createFoe';
import { FOES } from '../../src/rules/foes/foeTable';
import { fight } from './fight';
import { growTo, makePerson } from './people';

/** Results for new characters of a class, raised to a level, against one foe. All but `seconds` are fractions. */
export function oddsAgainst(career: PlayerClass, level: number, foe: number, fights: number) {
  // The totals are divided by `fights` at the end, so `fights` must be at least 1.
  let won = 0;
  let lost = 0;
  let seconds = 0;
  let wounds = 0;
  for (let seed = 0; seed < fights; seed++) {
    // Neither foe nor level enters the seed, so a class starts from the same random sequences
    // against each foe. Seed 2 with class index 3 gives 15841.
    const random = seededRandom(seed * 7919 + career.index);
    const person = makePerson(career, random);
    growTo(person, level, random);
    // Read after `growTo`, so that wounds are measured against the health the fight begins with.
    const before = person.health;
    const result = fight(person, createFoe(foe, level, random), seed);
    if (result.winner === 'player') won++;
    // Counted apart from the wins: a fight with neither winner adds to neither, so `won` and
    // `lost` need not add up to 1.
    if (result.winner === 'foe') lost++;
    seconds += result.seconds;
    // Health below zero counts as zero, so a death is a wound of exactly 1. Ending at 30 of 40
    // adds 0.25.
    wounds += 1 - Math.max(0, person.health) / before;
  }
  return { won: won / fights, lost: lost / fights, seconds: seconds / fights, wounds: wounds / fights };
}

/**
 * Among foes of the same highest level the first in the table is taken.
 */
export const STRONGEST_FOE = FOES.reduce((best, foe) => (foe.level > best.level ? foe : best)).id;
const SKELETON = 15;

export function* duels(fights: number): Generator<string> {
  yield 'class          rat: lost  secs wounds | skeleton: lost  secs wounds | strongest at 3: won';
  for (const career of CLASSES) {
    const rat = oddsAgainst(career, 1, 0, fights);
    const bones = oddsAgainst(career, 1, SKELETON, fights);
    const strongest = oddsAgainst(career, 3, STRONGEST_FOE, fights);
    const percent = (part: number) => `${(part * 100).toFixed(1)}%`.padStart(7);
    yield [
      career.name.padEnd(14),
      percent(rat.lost),
      rat.seconds.toFixed(1).padStart(6),
      percent(rat.wounds),
      ' | ',
      percent(bones.lost),
      bones.seconds.toFixed(1).padStart(6),
      percent(bones.wounds),
      ' | ',
      percent(strongest.won),
    ].join(' ');
  }
}
