/** Items that the arena lends to prisoners. They have no value and are taken back. */

import { CLASSES } from '../character/classes';
import { armsFor, clothingNamed } from '../character/createCharacter';
import type { Entity } from '../entity';
import { equipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { makeByName, makeItem } from '../items/makeItem';
import { takeOut } from '../items/pack';
import { isBow } from '../items/weapons';

const CLOTHES = { male: ['Linen Shirt', 'Breeches'], female: ['Peasant Blouse', 'Breeches'] } as const;
const ARMOUR = ['Leather:Cuirass', 'Leather:Helm'] as const;
const PLAIN = 'Shortsword';

function lend(character: Entity, item: ItemRecord, lent: NonNullable<ItemRecord['lent']>): ItemRecord {
  Object.assign(item, { lent, value: 0 });
  character.items.push(item);
  equipItem(character, item);
  return item;
}

export function lendPitClothes(character: Entity): ItemRecord[] {
  return CLOTHES[character.gender].map((name) =>
    lend(character, { ...makeItem(clothingNamed(name, character.gender)), variant: 0 }, true),
  );
}

/** For a bout: the class's own weapon or another one that the character can wield, and some armour. */
export function lendPitArms(character: Entity): ItemRecord[] {
  const own = CLASSES[character.careerIndex]?.startingWeapon ?? PLAIN;
  // The court keeps the arrows of an archer as well.
  const weapon = armsFor(character, [isBow(makeByName(own)) ? PLAIN : own, PLAIN]);
  return [weapon, ...ARMOUR.map(makeByName)].map((item) => lend(character, item, 'arms'));
}

/** Takes back the lent arms after a bout, or everything at the end. */
export function takeBackLent(character: Entity, what: 'arms' | 'all'): void {
  const isLent = ({ lent }: ItemRecord) => (what === 'all' ? lent !== undefined : lent === 'arms');
  for (const item of character.items.filter(isLent)) takeOut(character, item);
}
