/** Rules of the balance that must hold for every class. */

import { FOE } from '../../src/core/codes/foes';
import { CLASSES } from '../../src/rules/character/classes';
import { simulateCareer } from './careers';
import { oddsAgainst, STRONGEST_FOE } from './duels';

/**
 * The limit itself already breaks a rule: of 1000 fights, 9 may go wrong, but not 10.
 */
const RARELY = 0.01;
const LEVEL_AFTER_SIX_DUNGEONS = 5;
/** Fraction of lives that may be slower: with hundreds of them, one is always unlucky. */
const MAX_SLOW_LIVES = 0.02;

/**
 * Collects one sentence for each broken rule of each class; an empty list means that all of them
 * hold.
 */
export function brokenRules({
  fights,
  lives,
}: {
  readonly fights: number;
  readonly lives: number;
}): string[] {
  return CLASSES.flatMap((career) => {
    const broken: string[] = [];
    const rat = oddsAgainst(career, 1, FOE.GiantRat, fights);
    if (rat.lost >= RARELY) broken.push(`${career.name}: loses ${rat.lost * 100}% of its fights to a rat`);
    const strongest = oddsAgainst(career, 3, STRONGEST_FOE, fights);
    if (strongest.won >= RARELY) {
      broken.push(
        `${career.name}: beats the strongest foe at level 3 in ${strongest.won * 100}% of its fights`,
      );
    }
    // Each life gets its own seed, and classes share none while their indexes stay below 31: life
    // 2 of class 3 uses 65. A career without levels counts as 0, thus as slow.
    const levels = Array.from(
      { length: lives },
      (_, seed) => simulateCareer(career, seed * 31 + career.index).levels.at(-1) ?? 0,
    );
    const slow = levels.filter((level) => level < LEVEL_AFTER_SIX_DUNGEONS);
    // Of 100 lives, 2 may be slow; the third breaks the rule.
    if (slow.length > lives * MAX_SLOW_LIVES)
      broken.push(`${career.name}: only level ${slow.join(', ')} after six dungeons`);
    return broken;
  });
}
