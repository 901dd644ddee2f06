/** Data of the combat card: a weapon's chances and damage against a foe, and the player's armour. */

import { skillOf, totalOf } from '../character/attributes';
import type { Entity, Skill } from '../entity';
import type { ItemRecord } from '../items/item';
import { materialOf } from '../items/materials';
import { isTwoHanded } from '../items/weapons';
import { type Blow, SWINGS, type Swing } from './blow';
import { armourValueAt, meanArmourValue, STRUCK_BODY_PARTS, struckBodyPartTable } from './body';
import { entityMaxEncumbrance } from './characterValues';
import {
  baseDamageMax,
  baseDamageMin,
  damageSpan,
  handToHandMaxDamage,
  handToHandMinDamage,
  strengthDamage,
} from './damageRules';
import {
  type CriticalStrike,
  criticalStrike,
  dodgingFactor,
  type HitChance,
  hitChance,
  proficiencyModifiers,
  racialModifiers,
  weaponSkillOf,
} from './hitRules';
import { inForce } from './overhaul';

export interface CombatCard {
  /** The rules used. Damage is always shown before the foe's armour. */
  readonly rules: 'classic' | 'overhaul';
  readonly weapon: ItemRecord | null;
  readonly skill: Skill;
  readonly skillValue: number;
  /** Parts of the hit chance, averaged over body parts. The total includes the critical roll. */
  readonly hit: HitChance;
  /** The total without the critical roll. */
  readonly plainHit: number;
  readonly damage: { readonly min: number; readonly max: number; readonly average: number };
  /** Expected damage of one swing, misses included. */
  readonly perSwing: number;
  readonly critical: CriticalStrike & { readonly damage: { readonly min: number; readonly max: number } };
  /** Percent chance of triple damage from behind; null if the skill is too low. */
  readonly backstab: number | null;
  readonly swings: readonly {
    readonly swing: Exclude<Swing, 'side'>;
    readonly damage: number;
    readonly hit: number;
  }[];
  /** Parts of the damage. */
  readonly parts: {
    readonly roll: { readonly min: number; readonly max: number };
    readonly strength: number;
    readonly material: number;
    readonly proficiency: number;
    readonly race: number;
    readonly twoHanded: boolean;
  };
  readonly armour: { readonly mean: number; readonly byPart: readonly { part: string; value: number }[] };
  /** Percent that Dodging and the past take off an attacker's chance to hit. */
  readonly avoids: number;
  readonly carryLimit: number;
}

const BACKSTAB_FROM = 2;

/**
 * The average hit chance over all body parts, and the fraction of its damage that a swing does on average.
 */
function averageHit(
  attacker: Entity,
  target: Entity,
  blow: Blow,
): { hit: HitChance; plainHit: number; swing: number } {
  const rows = struckBodyPartTable.map((part) => hitChance(attacker, target, blow, part));
  const mean = (of: (row: HitChance) => number) => rows.reduce((sum, row) => sum + of(row), 0) / rows.length;
  const { chance, hit, times } = criticalStrike(attacker);
  const often = Math.min(1, chance / 100);
  const withCriticals = (row: HitChance, force: number) =>
    row.total * (1 - often) + Math.min(97, row.total + hit) * often * force;
  return {
    hit: {
      attack: Math.round(mean((row) => row.attack)),
      adjustments: Math.round(mean((row) => row.adjustments)),
      foeArmour: Math.round(mean((row) => row.foeArmour)),
      foeDodging: Math.round(mean((row) => row.foeDodging)),
      total: Math.round(mean((row) => withCriticals(row, 1))),
    },
    plainHit: Math.round(mean((row) => row.total)),
    swing: mean((row) => withCriticals(row, times)),
  };
}

export function combatCard(attacker: Entity, target: Entity, weapon: ItemRecord | null): CombatCard {
  const blow: Blow = { weapon };
  const skill = weaponSkillOf(weapon);
  const span = damageSpan(attacker, blow);
  const damage = { min: Math.max(1, span.min), max: Math.max(1, span.max), average: 0 };
  damage.average = (damage.min + damage.max) / 2;
  const { hit, plainHit, swing: average } = averageHit(attacker, target, blow);
  const critical = criticalStrike(attacker);
  const fists = skillOf(attacker, 'HandToHand');
  const backstab = skillOf(attacker, 'Backstabbing');
  // The keenness of the weapon is a part of its roll.
  const keen = totalOf(attacker, 'Sharp');
  const bySwing = Object.entries(SWINGS) as [Swing, (typeof SWINGS)[Swing]][];
  return {
    rules: inForce('armorHitFormulaRedone') ? 'overhaul' : 'classic',
    weapon,
    skill,
    skillValue: skillOf(attacker, skill),
    hit,
    plainHit,
    damage,
    perSwing: (damage.average * average) / 100,
    critical: {
      ...critical,
      damage: {
        min: Math.round(damage.min * critical.times),
        max: Math.round(damage.max * critical.times),
      },
    },
    backstab: backstab >= BACKSTAB_FROM ? Math.min(100, backstab) : null,
    swings: bySwing.flatMap(([swing, modifiers]) => (swing === 'side' ? [] : [{ swing, ...modifiers }])),
    parts: {
      roll: weapon
        ? { min: baseDamageMin(weapon) + keen, max: baseDamageMax(weapon) + keen }
        : { min: handToHandMinDamage(fists) + keen, max: handToHandMaxDamage(fists) + keen },
      strength: strengthDamage(attacker, weapon),
      material: weapon ? (materialOf(weapon)?.damage ?? 0) : 0,
      proficiency: proficiencyModifiers(attacker, weapon).damage,
      race: racialModifiers(attacker, weapon).damage,
      twoHanded: weapon !== null && isTwoHanded(weapon),
    },
    armour: {
      mean: meanArmourValue(attacker),
      byPart: STRUCK_BODY_PARTS.map((part, index) => ({ part, value: armourValueAt(attacker, index) })),
    },
    avoids: Math.floor(skillOf(attacker, 'Dodging') * dodgingFactor()) + (attacker.avoidsHit ?? 0),
    carryLimit: entityMaxEncumbrance(attacker),
  };
}
