/** Souls: catching them as their owners die, and spending what holds them. */

import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import { artifactOf, powerType } from '../items/artifacts';
import type { ItemRecord } from '../items/item';
import { countOf } from '../items/stacks';

const SOUL_TRAP = 274;
const HOLDS_SOULS = powerType('HoldsSouls');

export interface VesselTests {
  /** The star that is emptied and kept. */
  readonly isAzurasStar?: (item: ItemRecord) => boolean;
  readonly isSoulTrap?: (item: ItemRecord) => boolean;
}

const TESTS = {
  isAzurasStar: (item: ItemRecord) =>
    artifactOf(item)?.powers.some(({ type }) => type === HOLDS_SOULS) === true,
  isSoulTrap: (item: ItemRecord) => item.group === 'MiscItems' && item.templateIndex === SOUL_TRAP,
};

export interface Soul {
  /** The kind of foe that it was. */
  readonly kind: number;
  readonly name: string;
  /** Enchantment points that it adds to a thing. */
  readonly points: number;
}

/** The soul that a vessel holds. */
export function soulIn({ trappedSoulType: kind }: ItemRecord): Soul | null {
  if (typeof kind !== 'number') return null;
  const { name, soul } = foeRow(kind);
  return { kind, name, points: soul };
}

/** Spends a soul of a kind: one soul trap is used up, or else the star that holds it is emptied. */
export function consumeSoulVessel(
  items: ItemRecord[] | null | undefined,
  soulType: number | null | undefined,
  options: VesselTests = {},
): ItemRecord | null {
  const tests = { ...TESTS, ...options };
  if (!Array.isArray(items) || typeof soulType !== 'number') return null;
  const holding = items.filter((item) => item.trappedSoulType === soulType);
  const trap = holding.find(tests.isSoulTrap);
  if (trap) {
    if (countOf(trap) > 1) {
      trap.stackCount = countOf(trap) - 1;
      return { ...trap, stackCount: 1 };
    }
    items.splice(items.indexOf(trap), 1);
    return trap;
  }
  const stars = holding.filter(tests.isAzurasStar);
  for (const star of stars) star.trappedSoulType = null;
  return stars[0] ?? null;
}

/** Catches the soul of a slain foe in an empty vessel of the player's, when a soul trap lay on it. */
export function catchSoul(player: Entity, foe: Entity): ItemRecord | null {
  const trapped = foe.activeEffects.some(({ kind, ended, by }) => kind === 'soulTrap' && !ended && !by);
  if (!trapped || foeRow(foe.careerIndex).soul === 0) return null;
  const empty = (item: ItemRecord) => typeof item.trappedSoulType !== 'number';
  const vessel =
    player.items.find((item) => TESTS.isAzurasStar(item) && empty(item)) ??
    player.items.find((item) => TESTS.isSoulTrap(item) && empty(item));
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
