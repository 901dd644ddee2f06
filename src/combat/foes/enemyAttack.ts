/** Blows and shots of foes: windup, strike in the direction aimed at, and a pause. */

import { yawBetween } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import {
  announceBlow,
  type BlowGuard,
  type BlowShape,
  blowStrikes,
  type FoeAction,
  RING_BLOW_SHAPE,
  type TelegraphedBlow,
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
import { type Battlefield, type FightCollider, type Fighter, isDown } from '../battlefield';
import { ARROW_DROP } from '../missiles';
import { enemyBasics } from './enemyBasics';
import { hasLineOfSight } from './enemySenses';
import { enemyArrowOrigin, isHitInMark, missileAimDirection } from './enemyTargets';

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
/** Factors on the damage. */
const FORCE = { strike: 1, sweep: 1.6, ring: 1.4, shoot: 1, cast: 1 } as const;
/** For telegraphed blows: factor on the windup, additional reach in metres, and arc in radians. */
const HEAVY_WINDUP = 1.7;
const HEAVY_REACH = 0.8;
const HEAVY_SWEEP = 2.4;
/** Foes from this level can strike all around them, most often if the target is behind. */
const RING_BLOW_MIN_LEVEL = 11;

interface StrikingFoe extends Fighter, TellingFoe {
  readonly yaw: number;
  readonly collider: FightCollider;
  action: FoeAction | null;
  publishedBlow: TelegraphedBlow | null;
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
  #does: FoeAction['does'] = 'strike';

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

  /** Whether a blow would reach the target, after a leap of some metres. */
  reaches(target: Fighter, leap = 0): boolean {
    const { feet, entity } = this.foe;
    const dx = target.feet[0] - feet[0];
    const dz = target.feet[2] - feet[2];
    const { reach } = enemyBasics[entity.careerIndex]!;
    return Math.hypot(dx, dz) <= reach + leap + target.radius && this.#isOpenTo(target);
  }

  /** Whether the target is at a reachable height, without a wall, closed door or floor between. */
  #isOpenTo(target: Fighter): boolean {
    const { foe } = this;
    const above = target.feet[1] - foe.feet[1];
    const isLevel = above < foe.height + 0.4 && above > -target.height;
    return isLevel && hasLineOfSight(foe.collider, foe, target);
  }

  begin(target: Fighter, field: Battlefield, leaps = false): void {
    const { foe } = this;
    const { windup } = enemyBasics[foe.entity.careerIndex]!;
    const { random } = field;
    const seconds = field.enhanced ? tellWindup(windup, foe, { roll: random() }) : windup * 0.75;
    // The mark of a telegraphed blow would stay where the leap begins.
    if (!field.enhanced || leaps) {
      this.play({ does: 'strike', guard: 'poise', yaw: foe.yaw, seconds });
      return;
    }
    const isStrong = foe.entity.level >= RING_BLOW_MIN_LEVEL;
    const behind = Math.abs(yawBetween(foe.yaw, yawTo(foe, target))) > 1.2;
    const telegraph = (does: 'sweep' | 'ring', guard: BlowGuard) =>
      this.play({
        does,
        guard,
        yaw: foe.yaw,
        seconds: tellWindup(HEAVY_WINDUP * windup, foe, { guard, roll: random() }),
      });
    if (isStrong && random() < (behind ? 0.8 : 0.12)) {
      telegraph('ring', 'iron');
      field.cry(foe, 1);
    } else if (random() < HEAVY_CHANCE) telegraph('sweep', isStrong && random() < 0.3 ? 'iron' : 'poise');
    else this.play({ does: 'strike', guard: 'poise', yaw: foe.yaw, seconds });
  }

  get #sweep(): BlowShape {
    const { reach } = enemyBasics[this.foe.entity.careerIndex]!;
    return { inner: 0, outer: reach + HEAVY_REACH, sweep: HEAVY_SWEEP };
  }

  /** Starts drawing the bow. */
  beginShot(): void {
    this.play({ does: 'shoot', guard: 'poise', yaw: this.foe.yaw, seconds: DRAW_SECONDS });
  }

  /** Starts an attack that was chosen here, or by the game that controls the foe. */
  play(action: FoeAction): void {
    const { foe } = this;
    const { does, guard, seconds } = action;
    foe.action = action;
    this.phase = 'windup';
    this.time = 0;
    this.length = seconds;
    this.#does = does;
    const shape = does === 'ring' ? RING_BLOW_SHAPE : does === 'sweep' ? this.#sweep : null;
    foe.publishedBlow = shape ? announceBlow(foe, shape, guard) : null;
  }

  /** A blow that nothing stops. */
  get isIron(): boolean {
    return this.phase === 'windup' && this.foe.publishedBlow?.guard === 'iron';
  }

  /** Interrupts the current action; false if that is not possible. */
  stagger(): boolean {
    if (this.isIron) return false;
    this.cancel();
    this.meleeTimer = Math.max(this.meleeTimer, 0.45);
    return true;
  }

  cancel(): void {
    this.foe.publishedBlow = null;
    if (this.phase === 'windup') this.foe.action = null;
    this.phase = 'ready';
    this.time = 0;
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
    if (this.#does === 'shoot') this.#shootArrow(target, field);
    else this.#strike(target, field);
    this.phase = 'after';
    this.time = 0;
    this.length = AFTER_BLOW * (FORCE[this.#does] > 1 ? 1.8 : 1);
    return false;
  }

  #strike(target: Fighter | null, field: Battlefield): void {
    const { foe } = this;
    const blow = foe.publishedBlow;
    const hit = blow
      ? [...this.#standingIn(blow, target, field)]
      : target && this.reaches(target) && Math.abs(yawBetween(foe.yaw, yawTo(foe, target))) < 0.62
        ? [target]
        : [];
    foe.publishedBlow = null;
    field.cry(foe, 2);
    const dealt = { weapon: this.weapon, force: FORCE[this.#does] };
    if (hit.length === 0) field.strike(foe, null, dealt);
    for (const one of hit) field.strike(foe, one, dealt);
  }

  /** All who stand in the mark of a telegraphed blow, also other foes. */
  *#standingIn(blow: TelegraphedBlow, target: Fighter | null, field: Battlefield): Generator<Fighter> {
    const { foe } = this;
    for (const one of [field.player, ...field.fighters, ...field.otherPlayers]) {
      if (one === foe || isDown(one) || (one !== target && !isHitInMark(foe, one, field))) continue;
      if (blowStrikes(blow, one.feet) && this.#isOpenTo(one)) yield one;
    }
  }

  #shootArrow(target: Fighter | null, field: Battlefield): void {
    const { foe, bow } = this;
    const { items } = foe.entity;
    const arrows = items.find(isArrow);
    if (!target || !bow || !arrows) return;
    if (!foe.isPuppet) takeFromList(items, arrows, 1);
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
