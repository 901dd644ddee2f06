/** Souls: trapping them when a foe dies, and using them up. */

import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import { artifactOf, powerType } from '../items/artifacts';
import { type ItemRecord, mayPartWith } from '../items/item';
import { countOf, takeFromList } from '../items/stacks';

const SOUL_TRAP = 274;
const HOLDS_SOULS = powerType('HoldsSouls');

/** The artifact that is emptied instead of used up. */
const isStar = (item: ItemRecord): boolean =>
  artifactOf(item)?.powers.some(({ type }) => type === HOLDS_SOULS) === true;
const isSoulTrap = (item: ItemRecord): boolean =>
  item.group === 'MiscItems' && item.templateIndex === SOUL_TRAP;

export interface Soul {
  /** Id of the foe. */
  readonly kind: number;
  readonly name: string;
  /** Enchantment points that it adds to an item. */
  readonly points: number;
}

/** The soul in an item; null if it has none. */
export function soulIn({ trappedSoulType: kind }: ItemRecord): Soul | null {
  if (typeof kind !== 'number') return null;
  const { name, soul } = foeRow(kind);
  return { kind, name, points: soul };
}

/** Uses up a soul of a kind: a soul trap if there is one, otherwise the star, which is emptied. */
export function consumeSoulVessel(
  items: ItemRecord[] | null | undefined,
  soulType: number | null | undefined,
): ItemRecord | null {
  if (!Array.isArray(items) || typeof soulType !== 'number') return null;
  const holding = items.filter((item) => item.trappedSoulType === soulType);
  const trap = holding.find(isSoulTrap);
  if (trap) return takeFromList(items, trap, 1);
  const stars = holding.filter(isStar);
  for (const star of stars) star.trappedSoulType = null;
  return stars[0] ?? null;
}

/** The vessel for the next soul: the star first. Not a quest's soul trap, as using the soul destroys it. */
export function findVessel({ items }: Entity): ItemRecord | undefined {
  const isEmpty = (item: ItemRecord) => typeof item.trappedSoulType !== 'number' && mayPartWith(item);
  return (
    items.find((item) => isStar(item) && isEmpty(item)) ??
    items.find((item) => isSoulTrap(item) && isEmpty(item))
  );
}

/** Traps the soul of a killed foe in an empty vessel, if a soul trap spell is active on it. */
export function catchSoul(player: Entity, foe: Entity): ItemRecord | null {
  const trapped = foe.activeEffects.some(({ kind, ended, by }) => kind === 'soulTrap' && !ended && !by);
  if (!trapped || foeRow(foe.careerIndex).soul === 0) return null;
  const vessel = findVessel(player);
  if (!vessel) return null;
  if (countOf(vessel) > 1) {
    vessel.stackCount = countOf(vessel) - 1;
    const filled = { ...vessel, stackCount: 1, trappedSoulType: foe.careerIndex };
    player.items.push(filled);
    return filled;
  }
  vessel.trappedSoulType = foe.careerIndex;
  return vessel;
}
