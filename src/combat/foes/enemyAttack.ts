/** Blows and shots of foes: windup, strike in the direction aimed at, and a pause. */

import { yawBetween } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import {
  BLOW_TUNING,
  type BlowGuard,
  blowStrikes,
  buildBlow,
  publishBlow,
  startRingBlow,
  type TacticalState,
  type TellingFoe,
  tellWindup,
} from '../../rules/combat/tells';
import { foeSecondsBetweenBlows } from '../../rules/combat/tempo';
import type { Entity } from '../../rules/entity';
import { isArrow } from '../../rules/items/condition';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { takeFromList } from '../../rules/items/stacks';
import { isBow } from '../../rules/items/weapons';
import type { Battlefield, Fighter } from '../battlefield';
import { ARROW_DROP } from '../missiles';
import { enemyBasics } from './enemyBasics';
import { enemyArrowOrigin, missileAimDirection } from './enemyTargets';

export const MELEE_TIMER_MIN_MS = 350;
export const MELEE_TIMER_MAX_MS = 1100;
/** Milliseconds that each level takes off the pause. */
export const MELEE_TIMER_LEVEL_MS = 15;
/** Maximum angle in degrees to the target at the start of a blow. */
export const ATTACK_YAW_DEG = 32;
/**
 * Fraction of the windup after which a foe stops turning towards its target. From then on the target can step
 * aside.
 */
export const BLOW_SWING_LATE = 0.55;
/** Chance per check that an archer with a clear line shoots. */
export const BOW_SHOT_CHANCE = 0.3;

/** Seconds in the attack animation from the raised arm to the hit, and from there to the end. */
const STRIKE_ANIMATION = 0.3;
const AFTER_BLOW = 0.32;
const DRAW_SECONDS = 0.95;
export const ARROW_SPEED = 32;
/** Factors for telegraphed blows: windup, damage, additional reach in metres, and arc in radians. */
const HEAVY_WINDUP = 1.7;
const HEAVY_FORCE = 1.6;
const HEAVY_REACH = 0.8;
const HEAVY_SWEEP = 2.4;
const RING_FORCE = 1.4;
/** Foes from this level can strike all around them, most often if the target is behind. */
const RING_BLOW_MIN_LEVEL = 11;

interface StrikingFoe extends Fighter, TellingFoe {
  readonly _tac: TacticalState;
}

export type AttackPhase = 'ready' | 'windup' | 'after';

/** Seconds until the next blow. */
export function resetMeleeTimer(entity: Entity, random: RandomSource): number {
  const span = MELEE_TIMER_MAX_MS - MELEE_TIMER_MIN_MS;
  const pause = MELEE_TIMER_MIN_MS + random() * span - entity.level * MELEE_TIMER_LEVEL_MS;
  return Math.max(MELEE_TIMER_MIN_MS, pause) / 1000 + foeSecondsBetweenBlows(entity) * 0.35;
}

export class EnemyAttack {
  phase: AttackPhase = 'ready';
  /** Seconds since the start of the phase, and its duration. */
  time = 0;
  length = 0;
  /** Seconds until the next blow is possible. */
  meleeTimer = 0;
  readonly #bow: ItemRecord | null;
  #shoots = false;
  #force = 1;
  #heavy = false;

  constructor(private readonly foe: StrikingFoe) {
    const held = foe.entity.equip.slots[SLOT.RightHand] ?? null;
    this.#bow = isBow(held) ? held : null;
  }

  get busy(): boolean {
    return this.phase !== 'ready';
  }

  /** Melee weapon; null for bare hands. */
  get weapon(): ItemRecord | null {
    return this.#bow ? null : (this.foe.entity.equip.slots[SLOT.RightHand] ?? null);
  }

  /** The bow, while there are arrows. An archer's melee blows are always with bare hands. */
  get bow(): ItemRecord | null {
    return this.foe.entity.items.some(isArrow) ? this.#bow : null;
  }

  /** Fraction of the windup that has passed. */
  get progress(): number {
    return this.phase === 'windup' ? Math.min(1, this.time / this.length) : 1;
  }

  /** Time in the attack animation, which is slow during the windup and fast during the strike. */
  get animationTime(): number {
    if (this.phase === 'windup') return this.progress * STRIKE_ANIMATION * 0.98;
    return STRIKE_ANIMATION + this.time * 0.62;
  }

  /** Whether a blow would reach the target. */
  reaches(target: Fighter): boolean {
    const { feet, entity } = this.foe;
    const dx = target.feet[0] - feet[0];
    const dz = target.feet[2] - feet[2];
    const { reach } = enemyBasics[entity.careerIndex]!;
    const above = target.feet[1] - feet[1];
    return (
      Math.hypot(dx, dz) <= reach + target.radius && above < this.foe.height + 0.4 && above > -target.height
    );
  }

  begin(target: Fighter, field: Battlefield): void {
    const { foe } = this;
    const { windup } = enemyBasics[foe.entity.careerIndex]!;
    const { random } = field;
    this.phase = 'windup';
    this.time = 0;
    this.#shoots = false;
    this.#heavy = false;
    this.#force = 1;
    this.length = field.enhanced ? tellWindup(windup, foe, { roll: random() }) : windup * 0.75;
    if (!field.enhanced || !BLOW_TUNING.enabled) return;
    const behind = Math.abs(yawBetween(foe.yaw, yawTo(foe, target))) > 1.2;
    if (foe.entity.level >= RING_BLOW_MIN_LEVEL && random() < (behind ? 0.8 : 0.12)) {
      if (startRingBlow(foe, target, RING_FORCE, field.seconds)) {
        this.#announce(HEAVY_WINDUP * windup, 'iron', RING_FORCE, random);
        field.cry(foe, 1);
      }
    } else if (random() < HEAVY_CHANCE) {
      const { reach } = enemyBasics[foe.entity.careerIndex]!;
      const shape = { inner: 0, outer: reach + HEAVY_REACH, sweep: HEAVY_SWEEP };
      const guard = foe.entity.level >= RING_BLOW_MIN_LEVEL && random() < 0.3 ? 'iron' : 'poise';
      buildBlow(foe, foe._tac, 'arc', shape, guard, HEAVY_FORCE, field.seconds);
      this.#announce(HEAVY_WINDUP * windup, guard, HEAVY_FORCE, random);
    }
  }

  #announce(base: number, guard: BlowGuard, force: number, random: RandomSource): void {
    this.length = tellWindup(base, this.foe, { guard, roll: random() });
    this.#force = force;
    this.#heavy = true;
  }

  /** Starts drawing the bow. */
  beginShot(): void {
    this.phase = 'windup';
    this.time = 0;
    this.length = DRAW_SECONDS;
    this.#shoots = true;
    this.#heavy = false;
  }

  /** Interrupts the current action; false if that is not possible. */
  stagger(): boolean {
    if (this.phase === 'windup' && this.foe._tac.blow?.guard === 'iron') return false;
    this.cancel();
    this.meleeTimer = Math.max(this.meleeTimer, 0.45);
    return true;
  }

  cancel(): void {
    this.#withdraw();
    this.phase = 'ready';
    this.time = 0;
  }

  #withdraw(): void {
    const { foe } = this;
    if (!foe._tac.blow) return;
    publishBlow(foe, null);
    foe._tac.blow = null;
    foe._tac.state = '';
    foe._blowHold = false;
    foe._blowWind = false;
  }

  /** Advances the time. Returns true in the step in which a blow or shot ends. */
  step(seconds: number, target: Fighter | null, field: Battlefield): boolean {
    if (this.phase === 'ready') {
      this.meleeTimer -= seconds;
      return false;
    }
    this.time += seconds;
    if (this.time < this.length) return false;
    if (this.phase === 'after') {
      this.phase = 'ready';
      this.time = 0;
      this.meleeTimer = resetMeleeTimer(this.foe.entity, field.random);
      return true;
    }
    if (this.#shoots) this.#shootArrow(target, field);
    else this.#strike(target, field);
    this.phase = 'after';
    this.time = 0;
    this.length = AFTER_BLOW * (this.#heavy ? 1.8 : 1);
    return false;
  }

  #strike(target: Fighter | null, field: Battlefield): void {
    const { foe } = this;
    const { blow } = foe._tac;
    const hit =
      target !== null &&
      (blow
        ? blowStrikes(blow, target.feet) && Math.abs(target.feet[1] - foe.feet[1]) < foe.height
        : this.reaches(target) && Math.abs(yawBetween(foe.yaw, yawTo(foe, target))) < 0.62);
    field.cry(foe, 2);
    field.strike(foe, hit ? target : null, { weapon: this.weapon, force: this.#force });
    this.#withdraw();
  }

  #shootArrow(target: Fighter | null, field: Battlefield): void {
    const { foe, bow } = this;
    const { items } = foe.entity;
    const arrows = items.find(isArrow);
    if (!target || !bow || !arrows) return;
    takeFromList(items, arrows, 1);
    const from = enemyArrowOrigin(foe, foe.yaw);
    const lead = Math.min(0.9, 0.3 + foe.entity.level * 0.04);
    const direction = missileAimDirection(from, target, ARROW_SPEED, lead, ARROW_DROP);
    // Random spread, smaller for higher levels.
    const spread = 0.05 / (1 + foe.entity.level * 0.1);
    direction[0] += (field.random() - 0.5) * spread;
    direction[1] += (field.random() - 0.5) * spread;
    direction[2] += (field.random() - 0.5) * spread;
    field.shoot(foe, from, direction, bow);
  }
}

const HEAVY_CHANCE = 0.3;

const yawTo = (from: Fighter, to: Fighter): number =>
  Math.atan2(to.feet[0] - from.feet[0], to.feet[2] - from.feet[2]);
