/** Which spells a foe casts, and when. */

import type { RandomSource } from '../../core/random';
import type { FoeAction } from '../../rules/combat/tells';
import { type Entity, RANGE, type SpellRecord } from '../../rules/entity';
import { castRefusal } from '../../rules/magic/cast';
import { EFFECTS } from '../../rules/magic/effects';
import type { Battlefield, Fighter } from '../battlefield';
import type { FoeBody } from './enemyBody';
import { hasLineOfSight } from './enemySenses';
import { withinYaw, yawOf } from './enemySteering';
import { enemyArrowOrigin, missileAimDirection } from './enemyTargets';

/** Chance per check that a caster with a clear line casts. */
export const RANGED_SPELL_CHANCE = 0.16;
export const SPELL_YAW_DEG = 25;
export const SPELL_SPEED = 16;
/** Maximum distance in metres for area and touch spells. */
const AREA_RANGE = 4;
const HEAL_BELOW = 0.45;
const HEAL_CHANCE = 0.1;
/** Seconds of casting before the spell is released. */
const CASTING_SECONDS = 0.8;

const spellsOf = (entity: Entity, range: number) =>
  entity.spells.filter((spell) => spell.rangeType === range && castRefusal(entity, spell) === null);

export const hasMagickaToCast = (entity: Entity): boolean =>
  entity.spells.some((spell) => castRefusal(entity, spell) === null);

export const hasRangedSpell = (entity: Entity): boolean => spellsOf(entity, RANGE.target).length > 0;

const pickOne = (spells: readonly SpellRecord[], random: RandomSource): SpellRecord | null =>
  spells[Math.floor(random() * spells.length)] ?? null;

export const pickRangedSpell = (entity: Entity, random: RandomSource): SpellRecord | null =>
  pickOne(spellsOf(entity, RANGE.target), random);

/** A touch or area spell. */
export const pickTouchSpell = (entity: Entity, random: RandomSource): SpellRecord | null =>
  pickOne([...spellsOf(entity, RANGE.touch), ...spellsOf(entity, RANGE.around)], random);

const helps = (spell: SpellRecord): boolean =>
  spell.effects.every((effect) => EFFECTS[effect.type]?.helps === true);

/** Whether another fighter is in the way of a projectile. It passes through unarmed companions, whom nobody attacks. */
export function isSomebodyBetween(foe: Fighter, target: Fighter, { fighters }: Battlefield): boolean {
  const dx = target.feet[0] - foe.feet[0];
  const dz = target.feet[2] - foe.feet[2];
  const distance = Math.hypot(dx, dz) || 1;
  return fighters.some((other) => {
    if (other === foe || other === target || other.companion === 'unarmed') return false;
    const x = other.feet[0] - foe.feet[0];
    const z = other.feet[2] - foe.feet[2];
    const along = (x * dx + z * dz) / distance;
    const aside = Math.abs(x * dz - z * dx) / distance;
    return along >= 0 && along <= distance && aside <= other.radius + 0.3;
  });
}

/** Whether a projectile's path is free of walls and other fighters. */
export const clearPathToShootSpell = (foe: Fighter, target: Fighter, field: Battlefield): boolean =>
  hasLineOfSight(field.cover, foe, target) && !isSomebodyBetween(foe, target, field);

/** Releases the spell. The scene takes the spell points and applies the effects. */
export function castEnemySpell(foe: FoeBody, target: Fighter, spell: SpellRecord, field: Battlefield): void {
  const from = enemyArrowOrigin(foe, foe.yaw);
  const direction = missileAimDirection(from, target, SPELL_SPEED, 0.6);
  field.cast(foe, target, spell, from, direction);
}

export class EnemyCaster {
  /** The spell that is being cast. */
  spell: SpellRecord | null = null;
  time = 0;

  constructor(private readonly foe: FoeBody) {}

  get busy(): boolean {
    return this.spell !== null;
  }

  get animationTime(): number {
    return Math.min(0.29, (this.time / CASTING_SECONDS) * 0.3);
  }

  cancel(): void {
    if (!this.spell) return;
    this.spell = null;
    this.foe.action = null;
  }

  /** Called at each check: may start a spell. */
  consider(target: Fighter, distance: number, field: Battlefield): void {
    const { entity } = this.foe;
    const { random } = field;
    if (entity.spells.length === 0 || !hasMagickaToCast(entity)) return;
    if (entity.health < entity.maxHealth * HEAL_BELOW && random() < HEAL_CHANCE) {
      this.#begin(pickOne(spellsOf(entity, RANGE.self).filter(helps), random));
      if (this.spell) return;
    }
    const yaw = yawOf(target.feet[0] - this.foe.feet[0], target.feet[2] - this.foe.feet[2]);
    if (random() >= RANGED_SPELL_CHANCE || !withinYaw(this.foe.yaw, yaw, SPELL_YAW_DEG)) return;
    if (distance > AREA_RANGE) {
      if (clearPathToShootSpell(this.foe, target, field)) this.#begin(pickRangedSpell(entity, random));
    } else if (hasLineOfSight(field.cover, this.foe, target)) this.#begin(pickTouchSpell(entity, random));
  }

  #begin(spell: SpellRecord | null): void {
    if (!spell) return;
    const { yaw } = this.foe;
    this.play({ does: 'cast', guard: 'poise', yaw, seconds: CASTING_SECONDS, spell: spell.name });
  }

  /** Starts to cast a spell that the foe knows. */
  play(action: FoeAction): void {
    this.foe.action = action;
    this.spell = this.foe.entity.spells.find(({ name }) => name === action.spell) ?? null;
    this.time = CASTING_SECONDS - action.seconds;
  }

  step(seconds: number, target: Fighter | null, field: Battlefield): void {
    if (!this.spell) return;
    this.time += seconds;
    if (this.time < CASTING_SECONDS) return;
    const { spell, foe } = this;
    this.spell = null;
    if (spell.rangeType === RANGE.self) castEnemySpell(foe, foe, spell, field);
    else if (target) castEnemySpell(foe, target, spell, field);
  }
}
