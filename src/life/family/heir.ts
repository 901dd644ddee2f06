/** Continues the game with an heir: a new character with the gold and items of the previous one. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import type { ItemGroup } from '../../rules/items/item';
import { addItemToList } from '../../rules/items/stacks';
import { traitOf } from './children';
import { type Family, type FamilyMember, memberOf, PLAYER_ID } from './family';
import { memberName } from './familyTalk';

/** Adult living children who can take over: the player's own before brothers and sisters. */
export const heirsOf = ({ members }: Family): FamilyMember[] =>
  members
    .filter(({ kind, minor, died }) => kind === 'child' && !minor && died === undefined)
    .sort((a, b) => Number(a.kin ?? false) - Number(b.kin ?? false));

/**
 * The family of an heir: siblings and all who live at home, without a partner. The previous player becomes one of its
 * members; `died` is the day of their death, or null.
 */
export function familyOfHeir(family: Family, heir: FamilyMember, died: number | null): Family {
  const parent = memberOf(family, PLAYER_ID);
  const others = family.members.filter(({ id }) => id !== heir.id && id !== PLAYER_ID);
  const parents = parent && {
    ...parent,
    // Unique, as every generation adds one.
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

const CLOTHES: readonly ItemGroup[] = ['MensClothing', 'WomensClothing'];

export function heirOf(parent: Entity, heir: FamilyMember): Entity {
  // Custom classes are inherited, too.
  const career = CLASSES.find(({ name }) => name === parent.career.name) ?? parent.career;
  const character = createCharacter(
    {
      name: memberName(heir),
      gender: heir.gender,
      race: RACES.find(({ key }) => key === parent.race) ?? RACES[0]!,
      career,
      face: traitOf(heir, 10),
      attributes: career.attributes,
    },
    seededRandom(heir.born + 1),
  );
  // Who inherits needs no second kit, only the clothes they wear.
  character.items = character.items.filter(
    ({ equipSlot, group }) => equipSlot !== null && CLOTHES.includes(group),
  );
  character.gold += parent.gold;
  for (const item of parent.items) {
    const isWorn = character.items.some(
      (own) => own.templateIndex === item.templateIndex && own.group === item.group,
    );
    const isOldKit = CLOTHES.includes(item.group) && isWorn && !item.enchantments?.length;
    if (!item.questItem && !item.lent && !isOldKit)
      addItemToList(character.items, { ...item, equipSlot: null });
  }
  character.wagonItems = [...(parent.wagonItems ?? [])];
  if (parent.upkeep) character.upkeep = { ...parent.upkeep };
  return character;
}
