/** Enchantments that work when an item is used, hits a target, or is worn. Using them wears the item down. */

import { pick, type RandomSource } from '../../core/random';
import { raiseSkill } from '../character/practise';
import type { Entity, SpellRecord } from '../entity';
import { powerType } from '../items/artifacts';
import { isBroken, wearOut } from '../items/condition';
import type { ItemRecord } from '../items/item';
import { takeOut } from '../items/pack';
import { wornItems } from '../items/worn';
import { applySpell, needlessOn, type SpellOutcome } from './cast';
import { type KnownSpell, spellOf } from './spells';
import { changeCondition, powersOf } from './wornEffects';

const WHEN_USED = powerType('CastWhenUsed');
const WHEN_STRIKES = powerType('CastWhenStrikes');
const TEACHES = powerType('Teaches');
const MENDS = powerType('Mends');

/** Condition that casting a spell costs; more for expensive spells. */
const wearOf = (spell: KnownSpell) => Math.max(5, Math.round(spell.price / 10));

function spellsIn(item: ItemRecord, when: number): KnownSpell[] {
  return powersOf(item).flatMap(({ type, param }) => (type === when ? (spellOf(param) ?? []) : []));
}

/** Whether an item can be used. */
export const hasUse = (item: ItemRecord): boolean =>
  powersOf(item).some(({ type }) => type === WHEN_USED || type === TEACHES);

/** How many times an item can be used before it breaks; null if it casts no spell. */
export function usesLeft(item: ItemRecord): number | null {
  const wear = spellsIn(item, WHEN_USED).reduce((sum, spell) => sum + wearOf(spell), 0);
  return wear > 0 ? Math.ceil((item.currentCondition ?? 0) / wear) : null;
}

export interface Used {
  /** Spells that the item casts now, for free. The caller finds the targets. */
  readonly spells: readonly SpellRecord[];
  /** Those of them that have something to do. */
  readonly needed: readonly SpellRecord[];
  /** The item broke or was used up. */
  readonly spent: boolean;
}

function teach(entity: Entity, item: ItemRecord, points: number, random: RandomSource): void {
  const { primarySkills, majorSkills, minorSkills } = entity.career;
  const skills = [...primarySkills, ...majorSkills, ...minorSkills];
  for (let left = points; left > 0; left--) raiseSkill(entity, pick(random, skills));
  takeOut(entity, item);
}

/** Uses an enchanted item; null if it is broken or cannot be used. */
export function useItem(entity: Entity, item: ItemRecord, random: RandomSource = Math.random): Used | null {
  if (isBroken(item)) return null;
  const lesson = powersOf(item).find(({ type }) => type === TEACHES);
  if (lesson) {
    teach(entity, item, lesson.param, random);
    return { spells: [], needed: [], spent: true };
  }
  const spells = spellsIn(item, WHEN_USED);
  if (spells.length === 0) return null;
  // A spell with nothing to do costs nothing here, either.
  const needed = spells.filter((spell) => !needlessOn(entity, spell));
  const spent = needed
    .map((spell) => changeCondition(entity, item, () => wearOut(item, wearOf(spell))))
    .some(Boolean);
  return { spells, needed, spent };
}

/** Applies a weapon's spells to a target that it has wounded. */
export function strikeSpells(
  attacker: Entity,
  target: Entity,
  weapon: ItemRecord,
  random: RandomSource,
): readonly SpellOutcome[] {
  if (isBroken(weapon)) return [];
  return spellsIn(weapon, WHEN_STRIKES).map((spell) => {
    const outcome = applySpell(attacker, target, spell, random);
    changeCondition(attacker, weapon, () => wearOut(weapon, Math.ceil(wearOf(spell) / 10)));
    return outcome;
  });
}

/** Repairs worn items that mend themselves, by game minutes. */
export function mendWorn(entity: Entity, minutes: number): void {
  if (minutes <= 0) return;
  for (const item of wornItems(entity)) {
    if (!item.enchantments && !item.customEnchantments) continue;
    const power = powersOf(item).find(({ type }) => type === MENDS);
    const full = item.maxCondition ?? 0;
    if (!power) continue;
    changeCondition(entity, item, () => {
      item.currentCondition = Math.min(full, (item.currentCondition ?? 0) + power.param * minutes);
    });
  }
}
