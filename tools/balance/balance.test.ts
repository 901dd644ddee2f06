/*
 * Runs the balance checks with small samples, so that they fit into the normal tests. Most checks
 * expect a list of broken rules to be empty, so a failure prints the rules that broke. The last
 * test instead compares fight logs, since repeatable results depend on the seed alone deciding the
 * course.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { FOE } from '../../src/core/codes/foes';
import { seededRandom } from '../../src/core/random';
import { CLASSES } from '../../src/rules/character/classes';
import { useCombatModules } from '../../src/rules/combat/overhaul';
import { createFoe } from '../../src/rules/foes/createFoe';
import { brokenCurves } from './encounters';
import { fight } from './fight';
import { brokenLoot } from './loot';
import { makePerson } from './people';
import { brokenRules } from './rules';
import { brokenWages, wages } from './wages';

describe('balance', () => {
  // `npm run balance` checks the same with a thousand fights and a hundred careers.
  afterEach(() => useCombatModules(() => false));

  it.each(['classic', 'overhaul'])('holds for every class: %s rules', { timeout: 60_000 }, (rules) => {
    // This switch outlasts the test, so `afterEach` turns the modules off again.
    useCombatModules(() => rules === 'overhaul');
    expect(brokenRules({ fights: 60, lives: 1 })).toEqual([]);
  });

  it('an hour of work pays about as well as an hour of adventure', { timeout: 60_000 }, () => {
    expect(brokenWages(wages())).toEqual([]);
  });

  it('foes of a dungeon never become weaker when the player gains a level', () => {
    expect(brokenCurves()).toEqual([]);
  });

  it('loot is as often magic, rare and legendary as docs/rules.md says', { timeout: 60_000 }, () => {
    expect(brokenLoot(500)).toEqual([]);
  });

  it('a fight with the same seed has the same course', () => {
    const tell = (seed: number) => {
      // Seed 5 rebuilds the same person and foe for each call, so only the fight's own seed
      // differs.
      const random = seededRandom(5);
      const person = makePerson(CLASSES[1]!, random);
      return fight(person, createFoe(FOE.OrcShaman, 1, random), seed).log;
    };
    expect(tell(42)).toEqual(tell(42));
    // Without this, a fight that ignored its seed would pass too.
    expect(tell(42)).not.toEqual(tell(43));
  });
});
