/** The chance to hit, as a sum of four parts. The combat card shows the same four. */

import type { RandomSource } from '../../core/random';
import { attributeOf, skillOf } from '../character/attributes';
import { careerAttackModifier, ENEMY_GROUPS, type EnemyGroup, hasAbility } from '../character/careerBits';
import { raceOf } from '../character/races';
import type { Entity, Skill } from '../entity';
import { foeKind } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { materialOf } from '../items/materials';
import { weaponKind } from '../items/weapons';
import { type Blow, SWINGS } from './blow';
import { armourAt } from './body';
import { toHitModifier } from './characterValues';
import { inForce } from './overhaul';
import { formula } from './registry';

/** An integer from 1 to 100. */
export const dice100 = (random: RandomSource = Math.random): number => 1 + Math.floor(random() * 100);

/** Percent chance before all modifiers. */
const BASE_TO_HIT = 40;
const MIN_HIT_CHANCE = 3;
const MAX_HIT_CHANCE = 97;

export const ADRENALINE_RUSH_MODIFIER = 10;
export const IMPROVED_ADRENALINE_RUSH_MODIFIER = 15;
/** The bonus applies below this fraction of the maximum health. */
const RUSH_BELOW = 0.25;
const IMPROVED_RUSH_LEVEL = 10;

/** Percent and damage per level for a weapon that the class is an expert with. */
const EXPERT_HIT = 1;
const EXPERT_DAMAGE = 0.25;

/** Fraction of the Dodging skill that is taken off an attacker's chance. */
export const dodgingFactor = (): number => (inForce('armorHitFormulaRedone') ? 0.5 : 0.25);

export function weaponSkillOf(weapon: ItemRecord | null): Skill {
  return weaponKind(weapon)?.skill ?? 'HandToHand';
}

export function enemyEntityGroup(careerIndex: number, entity?: Entity): EnemyGroup {
  const kind = foeKind(entity ?? ({ careerIndex, isPlayer: false, race: '' } as Entity));
  const groups = {
    undead: ENEMY_GROUPS.Undead,
    daedra: ENEMY_GROUPS.Daedra,
    animal: ENEMY_GROUPS.Animals,
    humanoid: ENEMY_GROUPS.Humanoid,
    other: ENEMY_GROUPS.None,
  };
  return groups[kind];
}

export const isVampire = (entity: Entity): boolean =>
  entity.racialOverride?.kind === 'vampire' && !entity.racialOverride.ended;

/** Percent that the attacker's class adds to or takes off the chance, by the kind of the target. */
export const bonusOrPenaltyByEnemyType = formula(
  'bonusOrPenaltyByEnemyType',
  (attacker: Entity | null | undefined, target: Entity | null | undefined): number => {
    const flags = attacker?.attackModifierFlags ?? attacker?.career.attackModifierFlags;
    if (!attacker || !target || flags === undefined) return 0;
    let group: EnemyGroup;
    if (target.isPlayer) group = isVampire(target) ? ENEMY_GROUPS.Undead : ENEMY_GROUPS.Humanoid;
    else if (target.affinity === 'Human') group = ENEMY_GROUPS.Humanoid;
    else {
      group = enemyEntityGroup(target.careerIndex);
      // Orcs and other humanoid creatures are not people: the bonus against humanoids does not count.
      if (group === ENEMY_GROUPS.Humanoid) group = ENEMY_GROUPS.None;
    }
    return group === ENEMY_GROUPS.None ? 0 : careerAttackModifier(flags, group) * attacker.level;
  },
);

export const adrenalineRushToHit = formula('adrenalineRushToHit', (attacker: Entity): number => {
  if (!hasAbility(attacker.career, 'AdrenalineRush')) return 0;
  if (attacker.health >= attacker.maxHealth * RUSH_BELOW) return 0;
  return attacker.level >= IMPROVED_RUSH_LEVEL ? IMPROVED_ADRENALINE_RUSH_MODIFIER : ADRENALINE_RUSH_MODIFIER;
});

/** Attacker's agility, luck and speed compared with the target's. */
export const statsToHit = formula('statsToHit', (attacker: Entity, target: Entity): number => {
  const ahead = (attribute: 'luck' | 'speed') =>
    (attributeOf(attacker, attribute) - attributeOf(target, attribute)) / 10;
  const agility =
    toHitModifier(attributeOf(attacker, 'agility')) - toHitModifier(attributeOf(target, 'agility'));
  return Math.round(agility + ahead('luck') + ahead('speed') / 2);
});

/** Minus the target's Dodging and what its past has taught it, plus Backstabbing for a blow from behind. */
export const skillsToHit = formula('skillsToHit', (attacker: Entity, target: Entity, blow: Blow): number => {
  const dodging = Math.floor(skillOf(target, 'Dodging') * dodgingFactor());
  return (blow.behind ? skillOf(attacker, 'Backstabbing') : 0) - dodging - (target.avoidsHit ?? 0);
});

export const adjustmentsToHit = formula('adjustmentsToHit', (attacker: Entity, target: Entity): number => {
  const unseen = attacker.activeEffects.some(({ kind, ended }) => kind === 'invisibility' && !ended) ? 15 : 0;
  return BASE_TO_HIT + bonusOrPenaltyByEnemyType(attacker, target) + unseen;
});

/** Returns the modifier unchanged by default: mods override it to adjust a weapon's chance to hit. */
export const adjustWeaponHitChanceMod = formula(
  'adjustWeaponHitChanceMod',
  (_attacker: Entity, _target: Entity, modifier: number, _weapon: ItemRecord | null): number => modifier,
);

export interface Modifiers {
  readonly hit: number;
  readonly damage: number;
}

/** Bonus for a weapon that the class is an expert with. */
export const proficiencyModifiers = formula(
  'proficiencyModifiers',
  (attacker: Entity, weapon: ItemRecord | null): Modifiers => {
    const expert = attacker.career.expertIn.includes(weaponSkillOf(weapon));
    return expert
      ? { hit: EXPERT_HIT * attacker.level, damage: Math.ceil(EXPERT_DAMAGE * attacker.level) }
      : { hit: 0, damage: 0 };
  },
);

/** Bonus of the attacker's race with that kind of weapon. */
export const racialModifiers = formula(
  'racialModifiers',
  (attacker: Entity, weapon: ItemRecord | null): Modifiers => {
    const skill = weaponSkillOf(weapon);
    const hit = raceOf(attacker)?.hit.find((bonus) => bonus.skill === skill)?.points ?? 0;
    return { hit, damage: Math.floor(hit / 5) };
  },
);

export interface HitChance {
  /** Skill, weapon, swing, expertise and race. */
  readonly attack: number;
  /** Attributes compared with the target's, and the base chance. */
  readonly adjustments: number;
  /** The target's armour, 0 or negative. */
  readonly foeArmour: number;
  readonly foeDodging: number;
  /** Sum of the four parts, limited to 3 to 97. */
  readonly total: number;
}

/** The chance to hit a body part, with its parts. */
export function hitChance(attacker: Entity, target: Entity, blow: Blow, part: number): HitChance {
  const { weapon } = blow;
  const gear = adjustWeaponHitChanceMod(
    attacker,
    target,
    weapon ? (materialOf(weapon)?.hit ?? 0) : 0,
    weapon,
  );
  const attack =
    skillOf(attacker, weaponSkillOf(weapon)) +
    gear +
    SWINGS[blow.swing ?? 'side'].hit +
    (blow.aim ?? 0) +
    proficiencyModifiers(attacker, weapon).hit +
    racialModifiers(attacker, weapon).hit;
  const adjustments =
    adjustmentsToHit(attacker, target) + statsToHit(attacker, target) + adrenalineRushToHit(attacker);
  const foeArmour = inForce('armorHitFormulaRedone') ? 0 : 0 - Math.round(armourAt(target, part));
  const foeDodging = skillsToHit(attacker, target, blow);
  const sum = attack + adjustments + foeArmour + foeDodging;
  const total = Math.round(Math.max(MIN_HIT_CHANCE, Math.min(MAX_HIT_CHANCE, sum)));
  return { attack, adjustments, foeArmour, foeDodging, total };
}

/**
 * Fraction of the Critical Strike skill that is the critical chance, and fraction that a critical blow adds
 * to the chance to hit.
 */
const CRITICAL_CHANCE = 0.5;
const CRITICAL_TO_HIT = 0.2;
const CRITICAL_DAMAGE = 1.5;

export interface CriticalStrike {
  /** Percent. */
  readonly chance: number;
  /** Percent added to the chance to hit. */
  readonly hit: number;
  /** Damage factor. */
  readonly times: number;
}

export function criticalStrike(attacker: Entity): CriticalStrike {
  const skill = skillOf(attacker, 'CriticalStrike');
  return {
    chance: skill * CRITICAL_CHANCE,
    hit: Math.ceil(skill * CRITICAL_TO_HIT),
    times: inForce('criticalStrikesIncreaseDamage') ? CRITICAL_DAMAGE : 1,
  };
}

export const rollCritical = (attacker: Entity, random: RandomSource): boolean =>
  dice100(random) <= criticalStrike(attacker).chance;

export const calculateSuccessfulHit = formula(
  'calculateSuccessfulHit',
  (
    attacker: Entity,
    target: Entity,
    blow: Blow,
    part: number,
    random: RandomSource = Math.random,
  ): boolean => {
    const critical = blow.critical ?? rollCritical(attacker, random);
    const extra = critical ? criticalStrike(attacker).hit : 0;
    const chance = Math.min(MAX_HIT_CHANCE, hitChance(attacker, target, blow, part).total + extra);
    return dice100(random) <= chance;
  },
);
