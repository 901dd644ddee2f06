/** Continues the game with an heir: a new character with the gold and items of the previous one. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter, rollAttributes } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { type ItemGroup, mayPartWith } from '../../rules/items/item';
import { receive } from '../../rules/items/pack';
import { isPlain } from '../../rules/items/refreshItems';
import { traitOf } from './children';
import { type Family, type FamilyMember, isFormerPlayer, PLAYER_ID } from './family';
import { memberName } from './familyTalk';
import { relationTo } from './relations';

/** Adults born into the family who can take over: the player's own children before others. */
export const heirsOf = ({ members }: Family): FamilyMember[] =>
  members
    .filter(({ kind, minor, died }) => kind === 'child' && !minor && died === undefined)
    .sort((a, b) => Number(b.parent === PLAYER_ID) - Number(a.parent === PLAYER_ID));

/**
 * The family of an heir, who has no partner yet. The previous player stays as a retired member, or as a dead one if
 * `died` is a day.
 */
export function familyOfHeir(family: Family, heir: FamilyMember, died: number | null): Family {
  const others = family.members.filter(({ id }) => id !== heir.id);
  // Unique, as every generation adds one.
  const former = `parent${others.filter(({ id }) => isFormerPlayer(id)).length + 1}`;
  const renamed = (id: string) => (id === PLAYER_ID ? former : id === heir.id ? PLAYER_ID : id);
  const placed = (member: FamilyMember): FamilyMember => {
    const { id, parent, partner } = member;
    return {
      ...member,
      id: renamed(id),
      ...(parent === undefined ? {} : { parent: renamed(parent) }),
      ...(partner === undefined ? {} : { partner: renamed(partner) }),
      ...(id === PLAYER_ID ? { kind: 'resident', job: 'elder', movedIn: true } : {}),
      ...(id === PLAYER_ID
        ? died === null
          ? { home: heir.visits ?? heir.home, retired: true }
          : { died }
        : {}),
    };
  };
  const { visits: _, ...own } = placed(heir);
  const members = [{ ...own, kind: 'player' as const, home: null }, ...others.map(placed)];
  const next: Family = { members, bond: null, others: [] };
  for (const member of members)
    if (relationTo(next, member) === 'grandparent')
      member.look = member.gender === 'male' ? 'oldMan' : 'oldWoman';
  return next;
}

const CLOTHES: readonly ItemGroup[] = ['MensClothing', 'WomensClothing'];

export function heirOf(parent: Entity, heir: FamilyMember): Entity {
  // Custom classes are inherited, too.
  const career = CLASSES.find(({ name }) => name === parent.career.name) ?? parent.career;
  const race = RACES.find(({ key }) => key === parent.race) ?? RACES[0]!;
  const random = seededRandom(heir.born + 1);
  const character = createCharacter(
    {
      name: memberName(heir),
      gender: heir.gender,
      race,
      career,
      face: traitOf(heir, 10),
      attributes: rollAttributes(career, race, random),
      levelingSystem: parent.levelingSystem ?? 'classic',
    },
    random,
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
    const isOldKit = CLOTHES.includes(item.group) && isWorn && isPlain(item);
    if (mayPartWith(item) && !isOldKit) receive(character, { ...item, equipSlot: null });
  }
  // The quests of a parent are not inherited, and the heir's own would take their items for theirs.
  character.wagonItems = (parent.wagonItems ?? []).filter(mayPartWith);
  character.atSmiths = [...(parent.atSmiths ?? [])];
  // Essence and patterns are what is left of the parent's belongings.
  if (parent.forge) character.forge = structuredClone(parent.forge);
  if (parent.upkeep) character.upkeep = { ...parent.upkeep };
  return character;
}
