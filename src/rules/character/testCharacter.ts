/**
 * Characters for trying things out, with one of every weapon, armour of all materials, every shield and a set
 * of clothes.
 */

import { seededRandom } from '../../core/random';
import type { Entity } from '../entity';
import { makeArmour, makeArrows, makeClothing, makeWeapon } from '../items/makeItem';
import { MATERIALS } from '../items/materials';
import { ITEM_TEMPLATES } from '../items/templates';
import { CLASSES, className } from './classes';
import { createCharacter } from './createCharacter';
import { RACES } from './races';

export const TEST_PRESETS = ['Knight', 'Battlemage', 'Archer', 'Thief'] as const;
export type TestPreset = (typeof TEST_PRESETS)[number];

const GOLD = 2000;
const ARROWS = 60;

export function testCharacter(preset: TestPreset): Entity {
  const career = CLASSES.find(({ name }) => name === preset)!;
  const random = seededRandom(1);
  const entity = createCharacter(
    {
      name: className(career),
      gender: 'female',
      race: RACES[0]!,
      career,
      face: 0,
      // A weaker character could not walk with this load.
      attributes: { ...career.attributes, strength: 100 },
    },
    random,
  );
  const weapons = MATERIALS.filter(({ weapon }) => weapon !== null);
  const armours = MATERIALS.filter(({ armour }) => armour !== null);
  for (const [place, { group, index, worn }] of ITEM_TEMPLATES.entries()) {
    if (!worn) continue;
    // Cycles through the materials, so that together the items show all of them.
    if (group === 'Weapons') entity.items.push(makeWeapon(index, weapons[place % weapons.length]!.weapon!));
    if (group === 'Armor') entity.items.push(makeArmour(index, armours[place % armours.length]!.armour!));
  }
  const clothes = ITEM_TEMPLATES.filter(({ group, worn }) => group === 'WomensClothing' && worn);
  const places = new Map(clothes.map((template) => [String(template.worn), template]));
  for (const { index } of places.values()) entity.items.push(makeClothing(index, random));
  entity.items.push(makeArrows(ARROWS));
  entity.gold += GOLD;
  return entity;
}
