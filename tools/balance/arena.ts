/** Lets every class fight the arena's foes, in equipment that fits the level, and reports foes that are too strong. */

import { pick, type RandomSource, seededRandom } from '../../src/core/random';
import { TIERS } from '../../src/rules/arena/ladder';
import { CLASSES, type PlayerClass } from '../../src/rules/character/classes';
import type { Entity } from '../../src/rules/entity';
import { createFoe } from '../../src/rules/foes/createFoe';
import { foeRow } from '../../src/rules/foes/foeTable';
import { drawMaterial } from '../../src/rules/items/drawMaterial';
import { equipItem, wearRefusal } from '../../src/rules/items/equip';
import { makeArmour, makeWeapon } from '../../src/rules/items/makeItem';
import { templateNamed } from '../../src/rules/items/templates';
import { makePotion, POTIONS } from '../../src/rules/magic/potions';
import { fight } from './fight';
import { growTo, makePerson } from './people';

const LEVELS = [1, 5, 10, 20] as const;
const ARMOUR = ['Helm', 'Cuirass', 'Greaves', 'Gauntlets', 'Boots'] as const;
/** Random finds per equipment slot. The character wears the best one. */
const FINDS_PER_SLOT = 4;
const POTIONS_CARRIED = 2;
/** A foe is too strong for a class that loses more than this fraction of the fights, at the bout's level or above. */
const MAX_LOSSES = 0.75;

/** Equips the best of a few random finds that the class may use. */
function equip(person: Entity, random: RandomSource): void {
  const best = (make: () => Entity['items'][number]) => {
    const finds = Array.from({ length: FINDS_PER_SLOT }, make).filter((item) => !wearRefusal(person, item));
    const item = finds.sort((a, b) => b.value - a.value)[0];
    if (!item) return;
    person.items.push(item);
    equipItem(person, item);
  };
  for (const name of ARMOUR) {
    const { index } = templateNamed(name);
    best(() => makeArmour(index, drawMaterial('armour', person.level, random)));
  }
  const weapon = templateNamed((person.career as PlayerClass).startingWeapon).index;
  best(() => makeWeapon(weapon, drawMaterial('weapon', person.level, random)));
  const healing = POTIONS.filter(({ key }) => key.startsWith('heal'));
  for (let left = POTIONS_CARRIED; left > 0 && healing.length > 0; left--)
    person.items.push(makePotion(pick(random, healing).key));
}

/** Fraction of the fights that a class loses at a level. */
function lossRate(career: PlayerClass, level: number, foe: number, bouts: number): number {
  let lost = 0;
  for (let seed = 0; seed < bouts; seed++) {
    const random = seededRandom(seed * 7919 + career.index * 31 + level);
    const person = makePerson(career, random);
    growTo(person, level, random);
    equip(person, random);
    if (fight(person, createFoe(foe, level, random), seed).winner !== 'player') lost++;
  }
  return lost / bouts;
}

export function* arena(bouts: number): Generator<string> {
  yield `arena foe          from level   lost at ${LEVELS.map((level) => String(level).padStart(4)).join('  ')}   too strong for`;
  for (const { level: from, foes, champion } of TIERS) {
    for (const foe of new Set([...foes, champion])) {
      const byLevel = LEVELS.map((level) =>
        CLASSES.map((career) => ({ name: career.name, level, lost: lossRate(career, level, foe, bouts) })),
      );
      const beaten = byLevel.flat().filter(({ level, lost }) => level >= from && lost > MAX_LOSSES);
      const means = byLevel.map((row) => row.reduce((sum, { lost }) => sum + lost, 0) / row.length);
      yield [
        `${foeRow(foe).name}${foe === champion ? ' *' : ''}`.padEnd(20),
        String(from).padStart(8),
        '           ',
        means.map((mean) => `${Math.round(mean * 100)}%`.padStart(6)).join(''),
        '  ',
        beaten.map(({ name, level }) => `${name} ${level}`).join(', ') || '-',
      ].join(' ');
    }
  }
}
