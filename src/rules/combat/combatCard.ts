/** The figures of the combat card: what a weapon does against a foe, row by row, and how well one is covered. */

import { attributeOf, skillOf } from '../character/attributes';
import type { Entity, Skill } from '../entity';
import type { ItemRecord } from '../items/item';
import { materialOf } from '../items/materials';
import { isTwoHanded } from '../items/weapons';
import { type Blow, SWINGS, type Swing } from './blow';
import { armourValueAt, meanArmourValue, STRUCK_BODY_PARTS, struckBodyPartTable } from './body';
import { damageModifier, entityMaxEncumbrance } from './characterValues';
import {
  baseDamageMax,
  baseDamageMin,
  damageSpan,
  handToHandMaxDamage,
  handToHandMinDamage,
} from './damageRules';
import {
  type CriticalStrike,
  criticalStrike,
  dodgingShare,
  type HitChance,
  hitChance,
  proficiencyModifiers,
  racialModifiers,
  weaponSkillOf,
} from './hitRules';
import { inForce } from './overhaul';

export interface CombatCard {
  /** Which rules the figures follow. Damage is always told before the foe's armour. */
  readonly rules: 'classic' | 'overhaul';
  readonly weapon: ItemRecord | null;
  readonly skill: Skill;
  readonly skillValue: number;
  /** Rows of the hit chance, averaged over where blows land; the total counts the critical roll too. */
  readonly hit: HitChance;
  /** What the rows come to before the critical roll. */
  readonly plainHit: number;
  readonly damage: { readonly min: number; readonly max: number; readonly average: number };
  /** Expected damage of one swing. */
  readonly perSwing: number;
  readonly critical: CriticalStrike & { readonly damage: { readonly min: number; readonly max: number } };
  /** Chance in percent of triple damage from behind; null for whoever has not learnt it. */
  readonly backstab: number | null;
  readonly swings: readonly {
    readonly swing: Exclude<Swing, 'side'>;
    readonly damage: number;
    readonly hit: number;
  }[];
  /** What the damage is made of. */
  readonly parts: {
    readonly roll: { readonly min: number; readonly max: number };
    readonly strength: number;
    readonly material: number;
    readonly proficiency: number;
    readonly race: number;
    readonly twoHanded: boolean;
  };
  readonly armour: { readonly mean: number; readonly byPart: readonly { part: string; value: number }[] };
  /** What Dodging takes off an attacker's chance to hit. */
  readonly dodging: number;
  readonly carryLimit: number;
}

const BACKSTAB_FROM = 2;

/** The rows of the chance to hit, and the part of its damage that a swing does on average, in percent. */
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
        ? { min: baseDamageMin(weapon), max: baseDamageMax(weapon) }
        : { min: handToHandMinDamage(fists), max: handToHandMaxDamage(fists) },
      strength: damageModifier(attributeOf(attacker, 'strength')),
      material: weapon ? (materialOf(weapon)?.damage ?? 0) : 0,
      proficiency: proficiencyModifiers(attacker, weapon).damage,
      race: racialModifiers(attacker, weapon).damage,
      twoHanded: weapon !== null && isTwoHanded(weapon),
    },
    armour: {
      mean: meanArmourValue(attacker),
      byPart: STRUCK_BODY_PARTS.map((part, index) => ({ part, value: armourValueAt(attacker, index) })),
    },
    dodging: Math.floor(skillOf(attacker, 'Dodging') * dodgingShare()),
    carryLimit: entityMaxEncumbrance(attacker),
  };
}
