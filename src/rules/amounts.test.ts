/*
 * Checks amounts that come out of the rules for combat, magic, recovery and disease when they work
 * on whole characters. Small helpers build new entities, run one rule and return a number or a
 * pair, and the table passes them as functions, so that each runs inside its own test. Random
 * input is seeded or constantly 0, which keeps the results repeatable.
 */
import { expect, test } from 'vitest';
import { FOE } from '../core/codes/foes';
import { seededRandom } from '../core/random';
import { ABILITIES } from './character/careerBits';
import { specialisationKillRestore } from './character/specialisations';
import { calculateAttackDamage } from './combat/damageRules';
import type { Entity, SpellRecord } from './entity';
import { createFoe } from './foes/createFoe';
import { makeByName } from './items/makeItem';
import { applySpell } from './magic/cast';
import { contractDisease } from './magic/diseases';
import { effectType } from './magic/effects';
import { newEffect } from './magic/spellMaker';
import { createVampirism } from './magic/vampirism';
import { recoverHour } from './survival/recovery';
import { testCharacter } from './testCharacter';

const foe = (id: number, level = 5) => createFoe(id, level, seededRandom(1));

/** Total damage of 200 blows of a mage on the player. */
function blowsWith(weapon: string): number {
  // One generator serves all 200 blows, so that they differ; a new one for each blow would repeat
  // the same first numbers. Both weapons start from the same seed.
  const random = seededRandom(3);
  const [mage, held] = [foe(FOE.Mage), makeByName(weapon)];
  let sum = 0;
  // Each blow meets a new character, so that no earlier blow can influence it.
  for (let blow = 0; blow < 200; blow++)
    sum += calculateAttackDamage(mage, testCharacter(), { weapon: held, random });
  return sum;
}

/** Health that a caster gains by draining 50 points from a foe. */
function drunkFrom(health: number): number {
  // Equal limits fix the magnitude at 50, far more than the 2 points of health that the foe has in
  // the table.
  const effect = { ...newEffect(effectType('leech')), magnitudeMin: 50, magnitudeMax: 50 };
  const spell = {
    name: 'Drink',
    element: 4,
    rangeType: 1,
    icon: 0,
    effects: [effect],
  } as unknown as SpellRecord;
  // With 190 points of room below the maximum, only the target's health can limit the gain: 10
  // becomes 12, and the result is 2.
  const ada = testCharacter({ health: 10, maxHealth: 200 });
  applySpell(ada, Object.assign(foe(FOE.Orc), { health }), spell, () => 0);
  return ada.health - 10;
}

function restedFor(change: (entity: Entity) => void): number {
  // Starting from 0 makes the final value the gain: 80 / 8 = 10, and 40 percent of that is 4.
  const ada = Object.assign(testCharacter(), { magicka: 0, maxMagicka: 80 });
  change(ada);
  recoverHour(ada);
  return ada.magicka;
}

function restoredTo(specialisation: Entity['specialisation']): readonly number[] {
  const ada = testCharacter();
  // Different maxima show that each value gets a tenth of its own: 10 + 200 / 10 = 30 health and
  // 10 + 100 / 10 = 20 magicka.
  Object.assign(ada, { specialisation, health: 10, maxHealth: 200, magicka: 10, maxMagicka: 100 });
  specialisationKillRestore(ada, foe(FOE.Orc));
  return [ada.health, ada.magicka];
}

test.each<[what: string, is: () => unknown, expected: unknown]>([
  [
    "a greatsword of the best material does several times a dagger's damage",
    () => blowsWith('Daedric:Greatsword') / blowsWith('Iron:Dagger') > 3,
    true,
  ],
  ["draining takes at most the target's health", () => drunkFrom(2), 2],
  ['an hour of sleep restores an eighth of the spell points', () => restedFor(() => {}), 10],
  [
    'and 40 percent of that with StuntedMagicka',
    () =>
      restedFor((ada) =>
        Object.assign(ada, {
          career: {
            ...ada.career,
            abilityFlagsAndSpellPointsBitfield: 1 << ABILITIES.indexOf('StuntedMagicka'),
          },
        }),
      ),
    4,
  ],
  ['a kill restores a tenth to a necromancer', () => restoredTo('necromancer'), [30, 20]],
  ['and nothing to others', () => restoredTo(undefined), [10, 10]],
])('%s', (_, is, expected) => expect(is()).toEqual(expected));

test('a vampire catches no disease that others catch', () => {
  const [ada, vampire] = [testCharacter(), testCharacter()];
  createVampirism(vampire, 0);
  // The ordinary character proves that a roll of 0 infects, so the vampire's `false` cannot come
  // from luck.
  expect([ada, vampire].map((one) => contractDisease(one, 0, 0, () => 0))).toEqual([true, false]);
});
