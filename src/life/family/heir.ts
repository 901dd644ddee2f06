/** Whoever takes over the tale: a life of their own, with the purse and the pack of the one before. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { addItemToList } from '../../rules/items/stacks';
import { type Family, type FamilyMember, memberOf, PLAYER_ID } from './family';
import { memberName } from './familyTalk';

/** The grown and living who can take over: the player's own children before brothers and sisters. */
export const heirsOf = ({ members }: Family): FamilyMember[] =>
  members
    .filter(({ kind, minor, died }) => kind === 'child' && !minor && died === undefined)
    .sort((a, b) => Number(a.kin ?? false) - Number(b.kin ?? false));

/**
 * An heir begins with brothers, sisters and whoever still lives at home, and with nobody's hand. The player of before is
 * one of them, or is remembered; `died` is the day of their death.
 */
export function familyOfHeir(family: Family, heir: FamilyMember, died: number | null): Family {
  const parent = memberOf(family, PLAYER_ID);
  const others = family.members.filter(({ id }) => id !== heir.id && id !== PLAYER_ID);
  const parents = parent && {
    ...parent,
    // Every generation has one.
    id: `parent${others.filter(({ id }) => id.startsWith('parent')).length + 1}`,
    kind: 'resident' as const,
    movedIn: true,
    ...(died === null ? { home: heir.home } : { home: null, died }),
  };
  return {
    members: [
      { ...heir, id: PLAYER_ID, kind: 'player', home: null },
      ...[...(parents ? [parents] : []), ...others].map((member) => ({ ...member, kin: true })),
    ],
    bond: null,
    others: [],
  };
}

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
