/** Whether a blow lands. Four rows make the chance, and the combat card shows the same four. */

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

/** A whole number from 1 to 100. */
export const dice100 = (random: RandomSource = Math.random): number => 1 + Math.floor(random() * 100);

/** What every blow has going for it before anything else counts. */
const BASE_TO_HIT = 40;
const LEAST_CHANCE = 3;
const MOST_CHANCE = 97;

export const ADRENALINE_RUSH_MODIFIER = 10;
export const IMPROVED_ADRENALINE_RUSH_MODIFIER = 15;
/** The rush comes when less than this part of the health is left. */
const RUSH_BELOW = 0.25;
const IMPROVED_RUSH_LEVEL = 10;

/** Percent for each level that a class is an expert with a weapon. */
const EXPERT_HIT = 1;
const EXPERT_DAMAGE = 0.25;

/** Part of its value that Dodging takes off an attacker's chance. */
export const dodgingShare = (): number => (inForce('armorHitFormulaRedone') ? 0.5 : 0.25);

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

/** What an attacker's class gives or takes against the kind of its target, in percent. */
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
      // Orcs and the like are humanoid, but no people: nobody has trained against them.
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

/** Agility, luck and speed against the target's. */
export const statsToHit = formula('statsToHit', (attacker: Entity, target: Entity): number => {
  const ahead = (attribute: 'luck' | 'speed') =>
    (attributeOf(attacker, attribute) - attributeOf(target, attribute)) / 10;
  const agility =
    toHitModifier(attributeOf(attacker, 'agility')) - toHitModifier(attributeOf(target, 'agility'));
  return Math.round(agility + ahead('luck') + ahead('speed') / 2);
});

/** What the target's Dodging takes off, and what a back turned adds. */
export const skillsToHit = formula('skillsToHit', (attacker: Entity, target: Entity, blow: Blow): number => {
  const dodging = Math.floor(skillOf(target, 'Dodging') * dodgingShare());
  return (blow.behind ? skillOf(attacker, 'Backstabbing') : 0) - dodging;
});

export const adjustmentsToHit = formula('adjustmentsToHit', (attacker: Entity, target: Entity): number => {
  const unseen = attacker.activeEffects.some(({ kind, ended }) => kind === 'invisibility' && !ended) ? 15 : 0;
  return BASE_TO_HIT + bonusOrPenaltyByEnemyType(attacker, target) + unseen;
});

/** A last word on what a weapon itself does to the chance; others replace it. */
export const adjustWeaponHitChanceMod = formula(
  'adjustWeaponHitChanceMod',
  (_attacker: Entity, _target: Entity, modifier: number, _weapon: ItemRecord | null): number => modifier,
);

export interface Modifiers {
  readonly hit: number;
  readonly damage: number;
}

/** What the class's expertise with a weapon gives. */
export const proficiencyModifiers = formula(
  'proficiencyModifiers',
  (attacker: Entity, weapon: ItemRecord | null): Modifiers => {
    const expert = attacker.career.expertIn.includes(weaponSkillOf(weapon));
    return expert
      ? { hit: EXPERT_HIT * attacker.level, damage: Math.ceil(EXPERT_DAMAGE * attacker.level) }
      : { hit: 0, damage: 0 };
  },
);

/** What the attacker's race gives with that kind of weapon. */
export const racialModifiers = formula(
  'racialModifiers',
  (attacker: Entity, weapon: ItemRecord | null): Modifiers => {
    const skill = weaponSkillOf(weapon);
    const hit = raceOf(attacker)?.hit.find((bonus) => bonus.skill === skill)?.points ?? 0;
    return { hit, damage: Math.floor(hit / 5) };
  },
);

export interface HitChance {
  /** Skill, gear, swing, expertise and race. */
  readonly attack: number;
  /** Attributes against the target's, and what the rules give everybody. */
  readonly adjustments: number;
  /** What the target's armour takes off, 0 or below. */
  readonly foeArmour: number;
  readonly foeDodging: number;
  /** The four rows together, held between 3 and 97. */
  readonly total: number;
}

/** The chance that a blow lands on a part of the body, row by row. */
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
  const total = Math.round(Math.max(LEAST_CHANCE, Math.min(MOST_CHANCE, sum)));
  return { attack, adjustments, foeArmour, foeDodging, total };
}

/** Part of Critical Strike that is the chance of a critical blow, and what one adds to the chance to hit. */
const CRITICAL_CHANCE = 0.5;
const CRITICAL_TO_HIT = 0.2;
const CRITICAL_DAMAGE = 1.5;

export interface CriticalStrike {
  /** In percent. */
  readonly chance: number;
  /** Added to the chance to hit. */
  readonly hit: number;
  /** How many times its damage a critical blow does. */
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
    const chance = Math.min(MOST_CHANCE, hitChance(attacker, target, blow, part).total + extra);
    return dice100(random) <= chance;
  },
);
