/** Damage of a blow, and its side effects. */

import type { RandomSource } from '../../core/random';
import { t } from '../../text/textManager';
import { attributeOf, skillOf, totalOf } from '../character/attributes';
import { practise } from '../character/practise';
import type { Entity, Skill } from '../entity';
import { foeRow, grownForce } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { materialOf, WEAPON_MATERIAL } from '../items/materials';
import { isTwoHanded, weaponKind } from '../items/weapons';
import { reveal } from '../magic/activeEffects';
import { isTransformedLycanthrope, onLycanthropeHit } from '../magic/lycanthropy';
import { type Blow, SWINGS } from './blow';
import { armourAbsorption, calculateStruckBodyPart, damageEquipment } from './body';
import { damageModifier } from './characterValues';
import {
  calculateSuccessfulHit,
  criticalStrike,
  dice100,
  proficiencyModifiers,
  racialModifiers,
  rollCritical,
  weaponSkillOf,
} from './hitRules';
import { effectiveness, inForce } from './overhaul';
import { type AttackResolution, formula, reportAttack, silverForbidden, throughHooks } from './registry';

export const materialIneffectiveText = (): string => t('combat.materialIneffective');
export const successfulBackstabText = (): string => t('combat.backstab');

const BACKSTAB_MULTIPLIER = 3;
/** Minimum Backstabbing skill. */
const BACKSTAB_FROM = 2;

/** Skill points for each extra point of minimum and maximum damage with bare hands. */
const FIST_MIN_PER = 20;
const FIST_MAX_PER = 10;
export const handToHandMinDamage = formula(
  'handToHandMinDamage',
  (skill: number) => 1 + Math.floor(skill / FIST_MIN_PER),
);
export const handToHandMaxDamage = formula(
  'handToHandMaxDamage',
  (skill: number) => 3 + Math.floor(skill / FIST_MAX_PER),
);

export const baseDamageMin = formula(
  'baseDamageMin',
  (weapon: ItemRecord) => weaponKind(weapon)?.damage.min ?? 1,
);
export const baseDamageMax = formula(
  'baseDamageMax',
  (weapon: ItemRecord) => weaponKind(weapon)?.damage.max ?? 2,
);

const rollDamage = (random: RandomSource, min: number, max: number) =>
  min + Math.floor(random() * (max - min + 1));

/** Damage multiplier for a blow from behind; 1 if the backstab fails. */
export const backstabDamage = formula(
  'backstabDamage',
  (attacker: Entity, blow: Blow, random: RandomSource = Math.random): number => {
    const skill = skillOf(attacker, 'Backstabbing');
    return blow.behind && skill >= BACKSTAB_FROM && dice100(random) <= skill ? BACKSTAB_MULTIPLIER : 1;
  },
);

/** Whether silver does double damage: to undead and werebeasts. */
export const silverDoubles = formula(
  'silverDoubles',
  (attacker: Entity, target: Entity, weapon: ItemRecord | null): boolean => {
    if (!weapon || materialOf(weapon)?.weapon !== WEAPON_MATERIAL.Silver) return false;
    if (target.isPlayer || target.race) return false;
    const { kind, inflicts } = foeRow(target.careerIndex);
    return (kind === 'undead' || inflicts === 'lycanthropy') && !silverForbidden(attacker, target, weapon);
  },
);

const NEEDED = {
  steel: WEAPON_MATERIAL.Steel,
  silver: WEAPON_MATERIAL.Silver,
  mithril: WEAPON_MATERIAL.Mithril,
};

/**
 * Whether a weapon's material is too weak to hurt the target at all. Bare hands of people count as iron. The claws of a
 * player in beast form hurt everything, like those of other beasts.
 */
export function isMaterialTooWeak(attacker: Entity, target: Entity, weapon: ItemRecord | null): boolean {
  const hasClaws = !attacker.race || isTransformedLycanthrope(attacker);
  if (target.isPlayer || target.race || (hasClaws && !weapon)) return false;
  const needed = foeRow(target.careerIndex).material;
  // Young foes do not have this protection yet.
  if (needed === null || (target.grown ?? 1) < 1) return false;
  const code = weapon ? (materialOf(weapon)?.weapon ?? WEAPON_MATERIAL.Iron) : WEAPON_MATERIAL.Iron;
  return code < NEEDED[needed];
}

/** Damage factor of a weapon of too soft a material, with `softMaterialRequirements`. */
const SOFT_METAL = 0.25;

/** A foe whose weapon cannot hurt its target uses bare hands. Returns the weapon it strikes with. */
export const dropWeaponIfTargetImmune = formula(
  'dropWeaponIfTargetImmune',
  (attacker: Entity, target: Entity, weapon: ItemRecord | null): ItemRecord | null =>
    !attacker.isPlayer && isMaterialTooWeak(attacker, target, weapon) ? null : weapon,
);

/** Does nothing by default: mods override it to adjust weapon damage. */
export const adjustWeaponAttackDamage = formula(
  'adjustWeaponAttackDamage',
  (_attacker: Entity, _target: Entity, damage: number, _weapon: ItemRecord): number => damage,
);

/** Skeletal warriors take less damage from arrows and more from blunt weapons. */
export const SKELETAL_WARRIOR_INDEX = 15;
const AGAINST_BONES: Readonly<Partial<Record<Skill, number>>> = { BluntWeapon: 1.5, Archery: 0.6 };

function bonesMultiplier(target: Entity, weapon: ItemRecord): number {
  if (target.race || target.careerIndex !== SKELETAL_WARRIOR_INDEX) return 1;
  return AGAINST_BONES[weaponSkillOf(weapon)] ?? 1;
}

/** Damage factor of an arrow by how far the bow was drawn. */
const drawnForce = formula('drawnForce', (draw: number): number => draw);

const TWO_HANDED_STRENGTH = 1.5;

/** What the attacker's strength adds to a blow: more with both hands. */
export function strengthDamage(attacker: Entity, weapon: ItemRecord | null): number {
  const strength = damageModifier(attributeOf(attacker, 'strength'));
  return weapon && isTwoHanded(weapon) && strength > 0 ? Math.ceil(strength * TWO_HANDED_STRENGTH) : strength;
}

/** Minimum and maximum damage before armour, as the combat card shows it. */
export function damageSpan(attacker: Entity, blow: Blow): { readonly min: number; readonly max: number } {
  const { weapon } = blow;
  const strength = strengthDamage(attacker, weapon);
  const extra =
    SWINGS[blow.swing ?? 'side'].damage +
    proficiencyModifiers(attacker, weapon).damage +
    racialModifiers(attacker, weapon).damage +
    totalOf(attacker, 'Sharp');
  if (!weapon) {
    const skill = skillOf(attacker, 'HandToHand');
    const fists = strength + extra;
    return { min: handToHandMinDamage(skill) + fists, max: handToHandMaxDamage(skill) + fists };
  }
  const sum = strength + extra + (materialOf(weapon)?.damage ?? 0);
  const edge = effectiveness(weapon);
  return {
    min: Math.round((baseDamageMin(weapon) + sum) * edge),
    max: Math.round((baseDamageMax(weapon) + sum) * edge),
  };
}

export const weaponAttackDamage = formula(
  'weaponAttackDamage',
  (
    attacker: Entity,
    target: Entity,
    blow: Blow & { readonly weapon: ItemRecord },
    random: RandomSource,
  ): number => {
    const { min, max } = damageSpan(attacker, blow);
    const drawn = drawnForce(blow.draw ?? 1);
    const rolled = rollDamage(random, min, max) * drawn * bonesMultiplier(target, blow.weapon);
    const damage = silverDoubles(attacker, target, blow.weapon) ? rolled * 2 : rolled;
    return adjustWeaponAttackDamage(attacker, target, Math.max(1, damage), blow.weapon);
  },
);

export const handToHandAttackDamage = formula(
  'handToHandAttackDamage',
  (attacker: Entity, _target: Entity, blow: Blow, random: RandomSource): number => {
    const { min, max } = damageSpan(attacker, blow);
    return Math.max(1, rollDamage(random, min, max));
  },
);

/** A creature's damage comes from its row, whatever it holds. */
function creatureDamage(attacker: Entity, random: RandomSource): number {
  const { min, max } = foeRow(attacker.careerIndex).damage;
  return rollDamage(random, min, max);
}

/** Trains skills: the player's weapon skill for a hit, and Dodging for every attack on the player. */
function learnFromBlow({ attacker, target, blow, damage }: AttackResolution): void {
  if (attacker.isPlayer && damage > 0) {
    practise(attacker, weaponSkillOf(blow.weapon));
    practise(attacker, 'CriticalStrike');
    if (blow.behind) practise(attacker, 'Backstabbing');
  }
  if (target.isPlayer) practise(target, 'Dodging');
}

/** Damage after armour; a blow that hits does at least 1 point. */
function throughArmour(target: Entity, damage: number, part: number): number {
  return Math.max(Math.min(1, damage), Math.round(damage * (1 - armourAbsorption(target, part))));
}

export interface AttackOptions extends Omit<Blow, 'weapon'> {
  readonly weapon?: ItemRecord | null;
  /** For an aimed shot: overrides the fields of the blow. */
  readonly blowInfo?: Pick<Blow, 'behind' | 'draw'> | null;
  readonly onInflictPoison?: (attacker: Entity, target: Entity, poison: number) => void;
  /** Shows a message to the player. */
  readonly say?: (line: string) => void;
  readonly random?: RandomSource;
}

/** Resolves a blow or shot. Returns the damage, 0 for a miss. The caller takes it off the target. */
export const calculateAttackDamage = formula(
  'calculateAttackDamage',
  (attacker: Entity, target: Entity, options: AttackOptions = {}): number => {
    const { random = Math.random, say, onInflictPoison, blowInfo, ...given } = options;
    const weapon = dropWeaponIfTargetImmune(attacker, target, given.weapon ?? null);
    const part = given.part ?? calculateStruckBodyPart(random);
    let blow: Blow = { ...given, ...blowInfo, weapon, part };
    const settle = (damage: number): number => {
      // After the roll to hit: the first blow from invisibility still gets its bonus.
      reveal(attacker);
      const attack: AttackResolution = { attacker, target, blow, damage };
      const settled = throughHooks(attack);
      learnFromBlow({ ...attack, damage: settled });
      reportAttack({ ...attack, damage: settled });
      return settled;
    };
    const soft = isMaterialTooWeak(attacker, target, weapon);
    if (soft && !inForce('softMaterialRequirements')) {
      if (attacker.isPlayer) {
        say?.(materialIneffectiveText());
        say?.(t('combat.needsMetal', { metal: foeRow(target.careerIndex).material ?? '' }));
      }
      return settle(0);
    }
    blow = { ...blow, critical: blow.critical ?? rollCritical(attacker, random) };
    if (!calculateSuccessfulHit(attacker, target, blow, part, random)) return settle(0);
    const creature = !attacker.race && attacker.affinity !== 'Human';
    let damage = creature
      ? creatureDamage(attacker, random)
      : weapon
        ? weaponAttackDamage(attacker, target, { ...blow, weapon }, random)
        : handToHandAttackDamage(attacker, target, blow, random);
    const times = backstabDamage(attacker, blow, random);
    if (times > 1 && attacker.isPlayer) say?.(successfulBackstabText());
    const force = times * (blow.critical ? criticalStrike(attacker).times : 1) * (soft ? SOFT_METAL : 1);
    damage = onLycanthropeHit(attacker, Math.round(damage * force * grownForce(attacker)));
    damageEquipment(attacker, target, damage, part, weapon);
    if (weapon?.poison !== undefined) {
      onInflictPoison?.(attacker, target, weapon.poison);
      delete weapon.poison;
    }
    return settle(throughArmour(target, damage, part));
  },
);
