/** Whoever takes over the tale: a life of their own, with the purse and the pack of the one before. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { addItemToList } from '../../rules/items/stacks';
import type { FamilyMember } from './family';
import { memberName } from './familyTalk';

export function heirOf(parent: Entity, heir: FamilyMember): Entity {
  // A class of one's own is handed on like any other.
  const career = CLASSES.find(({ name }) => name === parent.career.name) ?? parent.career;
  const character = createCharacter(
    {
      name: memberName(heir),
      gender: heir.gender,
      race: RACES.find(({ key }) => key === parent.race) ?? RACES[0]!,
      career,
      face: heir.born % 10,
      attributes: career.attributes,
    },
    seededRandom(heir.born + 1),
  );
  character.gold += parent.gold;
  for (const item of parent.items) {
    if (!item.questItem && !item.lent) addItemToList(character.items, { ...item, equipSlot: null });
  }
  character.wagonItems = [...(parent.wagonItems ?? [])];
  if (parent.upkeep) character.upkeep = { ...parent.upkeep };
  return character;
}
