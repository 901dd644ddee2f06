/**
 * The mind and the body of one foe: it notices, turns, comes, strikes, draws back and gives up, in steps of one
 * length whatever the frame rate.
 */

import type { PositionHolder } from '../../core/floatingOrigin';
import { clamp, mix } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { isAffected } from '../../rules/character/attributes';
import type { TacticalState, TelegraphedBlow, TellingFoe } from '../../rules/combat/tells';
import type { Entity } from '../../rules/entity';
import { type Battlefield, type FightCollider, type Fighter, isDown, type Leader } from '../battlefield';
import { ATTACK_YAW_DEG, BLOW_SWING_LATE, BOW_SHOT_CHANCE, EnemyAttack } from './enemyAttack';
import { enemyBasics } from './enemyBasics';
import { FoeBody } from './enemyBody';
import { clearPathToShootSpell, EnemyCaster, hasRangedSpell } from './enemyCasting';
import { moveBody } from './enemyMotor';
import {
  CLASSIC_UPDATE_INTERVAL,
  canHearTarget,
  canSeeTarget,
  GIVE_UP_TICKS,
  LAST_HAD_LOS_TICKS,
  SENSES_INTERVAL_UNITS,
  SIGHT_RADIUS,
} from './enemySenses';
import {
  CORV_WALK_BASE,
  enemyMoveSpeed,
  MOVE_YAW_GATE_DEG,
  turnTowards,
  WALK_ARRIVE_M,
  withinYaw,
} from './enemySteering';
import { attackersOf, bumpAtkCount, chooseTarget, isPlayerTarget, mayHarm } from './enemyTargets';
import { FoeWay } from './enemyWay';

export * from './enemyBody';
export * from './enemyDoors';
export * from './enemyMotor';
export * from './enemySenses';
export * from './enemySteering';

export const AI_TICK_SECONDS = 1 / 30;
/** However long a frame took, no more than this is made up for. */
export const AI_FRAME_CAP_SECONDS = 0.1;

/** Archers and casters keep their distance between these. */
export const MIN_RANGED_DISTANCE = 4.5;
export const MAX_RANGED_DISTANCE = 22;

/** Foes that strike at one and the same target at a time; the others wait around it. */
const AT_ONCE = 2;
const WAITING_RING = 3.1;
/** Metres from which a swimmer comes up to whoever it hunts. */
const BREACHES_FROM = 9;
/** Below this part of its health a foe that knows fear runs. */
const AFRAID_BELOW = 0.22;
const FLEE_SECONDS = 6;
/** Whoever has run already and is struck down to this part of its health may throw down its arms. */
const BEATEN_BELOW = 0.16;
const YIELDS = 0.5;
/** Whoever follows somebody keeps this near, and runs when left farther behind. */
export const FOLLOW_SLACK = 2.5;
export const FOLLOW_RUN_M = 6;
const HURT_SECONDS = 0.28;
export type FoeMood = 'resting' | 'fighting' | 'searching' | 'fleeing';

export interface Seat {
  readonly feet: Vec3;
  readonly yaw: number;
}

export class EnemyAI extends FoeBody implements TellingFoe, PositionHolder {
  _acc = 0;
  /** Where it sits, while it is bound to a seat. */
  seat: (() => Seat | null) | null = null;

  target: Fighter | null = null;
  detected = false;
  sightRadius = SIGHT_RADIUS;
  /** The door that it stands at and would go through. */
  doorKey: string | null = null;
  /** It fights by itself whomever the rules of the scene let it. */
  _armedTargeting = true;

  /** A champion of its kind strikes sooner, and each rank a little sooner still. */
  elite = false;
  /** How one strikes who has come back for the player. */
  revenant: NonNullable<TellingFoe['revenant']> = {};
  rank = 0;
  readonly _tac: TacticalState = { blow: null, dash: null, state: '' };
  _blowN = 0;
  _blowHold = false;
  _blowWind = false;
  publishedBlow: TelegraphedBlow | null = null;

  /** Where its picture stands between two steps. */
  readonly shown: MutableVec3;
  mood: FoeMood = 'resting';
  /** It fights for the player: a guard, a companion. */
  ourSide = false;
  team: number | null = null;
  feuds = false;
  /** The player's words have calmed it, until he strikes. */
  calmed = false;
  readonly attack: EnemyAttack;
  readonly caster: EnemyCaster;
  /** Seconds for which it still reels from a blow. */
  hurtTime = 0;
  readonly #before: MutableVec3;
  readonly #home: MutableVec3;
  readonly #known: MutableVec3;
  readonly #way: FoeWay;
  #grudge: Fighter | null = null;
  /** Words are tried once. */
  #met = false;
  #looks: number;
  #sinceSeen = Infinity;
  #fleeing = 0;
  #fled = false;
  /** It was let go, and wants nothing but to be away from this one. */
  #leaves: Fighter | null = null;
  /** The one whose attackers it is counted among. */
  #turnOn: Fighter | null = null;
  #aside: number;

  constructor(
    entity: Entity,
    feet: Vec3,
    yaw: number,
    readonly collider: FightCollider,
    readonly key: string,
    random: RandomSource = Math.random,
  ) {
    super(entity, feet, yaw);
    this.shown = [...feet];
    this.#before = [...feet];
    this.#home = [...feet];
    this.#known = [...feet];
    this.attack = new EnemyAttack(this);
    this.caster = new EnemyCaster(this);
    this.#way = new FoeWay(this);
    this.#looks = random() * SENSES_INTERVAL_UNITS * CLASSIC_UPDATE_INTERVAL;
    this.#aside = random() < 0.5 ? 1 : -1;
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    const points = [this.feet, this.shown, this.#before, this.#home, this.#known];
    if (this._tac.blow) points.push(this._tac.blow.origin);
    for (const point of points) {
      point[0] += dx;
      point[1] += dy;
      point[2] += dz;
    }
    this.#way.offsetOrigin(dx, dy, dz);
  }

  /**
   * Lets a frame pass. `leader` is whom it follows; `held` keeps it where it is, `calm` keeps it from fighting.
   */
  update(
    seconds: number,
    field: Battlefield,
    leader: Leader | null = null,
    held = false,
    calm = false,
  ): void {
    const pose = this.seat?.() ?? null;
    if (pose) {
      this.#sit(pose);
      return;
    }
    // A frame time that is no number would stop this foe for good.
    const passed = Number.isFinite(seconds) ? clamp(seconds, 0, AI_FRAME_CAP_SECONDS) : 0;
    this._acc = (this._acc || 0) + passed;
    // A frame is rarely a whole number of steps to the last digit.
    while (this._acc >= AI_TICK_SECONDS - 1e-9) {
      this._acc -= AI_TICK_SECONDS;
      this._step(AI_TICK_SECONDS, field, leader, held, calm);
      this._heightAdjust(AI_TICK_SECONDS);
    }
    const share = clamp(this._acc / AI_TICK_SECONDS, 0, 1);
    for (const axis of [0, 1, 2] as const) {
      this.shown[axis] = mix(this.#before[axis], this.feet[axis], share);
    }
  }

  #sit({ feet, yaw }: Seat): void {
    for (const point of [this.feet, this.shown, this.#before]) {
      point[0] = feet[0];
      point[1] = feet[1];
      point[2] = feet[2];
    }
    this.yaw = yaw;
    this.velY = 0;
    this.moving = false;
    this.isGrounded = true;
    this._acc = 0;
  }

  _step(seconds: number, field: Battlefield, leader: Leader | null, held: boolean, calm: boolean): void {
    this.#before[0] = this.feet[0];
    this.#before[1] = this.feet[1];
    this.#before[2] = this.feet[2];
    this.hurtTime = Math.max(0, this.hurtTime - seconds);
    const bound = held || isAffected(this.entity, 'paralyze');
    const peaceful =
      calm || this.calmed || isAffected(this.entity, 'pacify') || isAffected(this.entity, 'charm');
    this.#looks -= seconds;
    if (this.#looks <= 0) {
      this.#looks += SENSES_INTERVAL_UNITS * CLASSIC_UPDATE_INTERVAL;
      if (peaceful) this.#forget();
      else if (!bound) this.#look(field);
    }
    this.moving = false;
    if (this.reels(seconds)) {
      moveBody(this, seconds, field);
      return;
    }
    if (bound) {
      this.attack.cancel();
      this.caster.cancel();
      this.stop(seconds);
    } else if (this.#leaves) this.#runFrom(seconds, this.#leaves, field);
    else if (this.target && this.mood !== 'resting') this.#fight(seconds, this.target, field);
    else this.#rest(seconds, leader, field);
    moveBody(this, seconds, field);
    // Without wings it falls; with them it hangs where it is.
    if (this.moving && Math.hypot(this.velX, this.velZ) < 0.12 && !this.flies) this.moving = false;
  }

  // --- Noticing

  #notices(candidate: Fighter, field: Battlefield): boolean {
    const isPlayer = isPlayerTarget(candidate);
    const seen = isPlayer ? field.player.seen : 0.6;
    const awake = this.detected ? 1.5 : 1;
    if (canSeeTarget(field.collider, this, candidate, this.sightRadius * seen * awake)) return true;
    return isPlayer && canHearTarget(field.collider, this, candidate, field.player.heard * awake);
  }

  #look(field: Battlefield): void {
    const { target } = this;
    const found = this._armedTargeting
      ? chooseTarget(this, target, this.#grudge, field, (candidate) => this.#notices(candidate, field))
      : null;
    if (found) {
      if (!this.detected && isPlayerTarget(found)) {
        field.cry(this, 1);
        if (!this.#met) {
          this.#met = true;
          this.calmed = field.parley(this);
          if (this.calmed) return;
        }
      }
      if (found !== target) this.#dropTurn();
      this.target = found;
      this.detected = true;
      this.#sinceSeen = 0;
      this.#remember(found);
      if (this.mood !== 'fleeing') this.mood = 'fighting';
      if (this.#mayAct) this.#consider(found, field);
      return;
    }
    if (!target) return;
    this.#sinceSeen++;
    if (isDown(target) || this.#sinceSeen > GIVE_UP_TICKS) this.#forget();
    else if (this.#sinceSeen <= LAST_HAD_LOS_TICKS) this.#remember(target);
    else if (this.mood === 'fighting') {
      this.mood = 'searching';
      this.#dropTurn();
    }
  }

  get #mayAct(): boolean {
    return !this.attack.busy && !this.caster.busy && this.hurtTime === 0 && this.mood === 'fighting';
  }

  /** Begins a shot or a spell when there is a chance for one. */
  #consider(target: Fighter, field: Battlefield): void {
    const distance = this.distanceTo(target.feet);
    this.caster.consider(target, distance, field);
    if (this.caster.busy || !this.attack.bow) return;
    const inRange = distance > MIN_RANGED_DISTANCE * 0.7 && distance < MAX_RANGED_DISTANCE * 1.3;
    if (!inRange || !this.faces(target.feet, 20) || field.random() >= BOW_SHOT_CHANCE) return;
    if (clearPathToShootSpell(this, target, field)) this.attack.beginShot();
  }

  #remember({ feet }: Fighter): void {
    this.#known[0] = feet[0];
    this.#known[1] = feet[1];
    this.#known[2] = feet[2];
  }

  #forget(): void {
    this.#dropTurn();
    this.attack.cancel();
    this.caster.cancel();
    this.target = null;
    this.#grudge = null;
    this.detected = false;
    this.#sinceSeen = Infinity;
    this.mood = 'resting';
  }

  /** Somebody has hurt it: it turns on them, whoever they are. */
  struckBy(attacker: Fighter, lost: number, field: Battlefield): void {
    if (!isDown(attacker) && attacker !== this && mayHarm(attacker, this, field)) {
      this.#grudge = attacker;
      if (isPlayerTarget(attacker)) this.ourSide = false;
      this.calmed = false;
      this.#met = true;
      if (!this.target || this.target !== attacker) {
        this.#dropTurn();
        this.target = attacker;
      }
      this.detected = true;
      this.#sinceSeen = 0;
      this.#remember(attacker);
      if (this.mood !== 'fleeing') this.mood = 'fighting';
    }
    const { health, maxHealth } = this.entity;
    const hard = lost >= Math.max(3, maxHealth * 0.14);
    if (hard && this.attack.stagger()) {
      this.#dropTurn();
      this.caster.cancel();
      this.hurtTime = HURT_SECONDS;
    }
    const { fearless, yields } = enemyBasics[this.entity.careerIndex]!;
    const beaten = this.#fled && lost > 0 && health > 0 && health < maxHealth * BEATEN_BELOW;
    if (beaten && yields && isPlayerTarget(attacker) && field.random() < YIELDS) {
      this.#forget();
      field.yields(this);
      return;
    }
    const afraid = field.enhanced && !this.#fled && health < maxHealth * AFRAID_BELOW;
    if (afraid && !fearless && field.random() < 0.6) {
      this.#fled = true;
      this.#fleeing = FLEE_SECONDS;
      this.mood = 'fleeing';
      this.#dropTurn();
      this.attack.cancel();
    }
  }

  // --- Fighting

  #fight(seconds: number, target: Fighter, field: Battlefield): void {
    if (this.mood === 'fleeing') {
      this.#flee(seconds, target, field);
      return;
    }
    const seen = this.#sinceSeen <= LAST_HAD_LOS_TICKS;
    if (this.attack.busy || this.caster.busy) {
      this.#holdAim(seconds, target, field);
      if (this.attack.step(seconds, target, field)) this.#dropTurn();
      this.caster.step(seconds, target, field);
      return;
    }
    this.attack.step(seconds, target, field);
    if (!seen) {
      this.#search(seconds, field);
      return;
    }
    if (this.hurtTime > 0) {
      this.stop(seconds);
      return;
    }
    const { entity, attack } = this;
    const distance = this.distanceTo(target.feet);
    this.breaches = this.swims && distance < BREACHES_FROM;
    const ranged = attack.bow !== null || hasRangedSpell(entity);
    if (ranged && field.enhanced && distance < MAX_RANGED_DISTANCE) {
      this.#keepDistance(seconds, target, distance, field);
      return;
    }
    const within = attack.reaches(target);
    if (
      within &&
      attack.meleeTimer <= 0 &&
      this.faces(target.feet, ATTACK_YAW_DEG) &&
      this.#takeTurn(target, field)
    ) {
      attack.begin(target, field);
      return;
    }
    const waits = field.enhanced && this.#turnOn !== target && attackersOf(target) >= AT_ONCE;
    if (waits && distance < WAITING_RING + 1.5) this.#circle(seconds, target, distance, field);
    else if (within) this.#faceOnly(seconds, target.feet, field);
    else this.#go(seconds, target.feet, 1, field);
  }

  #takeTurn(target: Fighter, field: Battlefield): boolean {
    if (this.#turnOn === target) return true;
    if (field.enhanced && attackersOf(target) >= AT_ONCE) return false;
    this.#dropTurn();
    this.#turnOn = target;
    bumpAtkCount(target, 1);
    return true;
  }

  #dropTurn(): void {
    if (this.#turnOn) bumpAtkCount(this.#turnOn, -1);
    this.#turnOn = null;
  }

  /** It follows its target while the arm rises, and no more once the blow is on its way. */
  #holdAim(seconds: number, target: Fighter, field: Battlefield): void {
    const { attack } = this;
    const late = attack.phase === 'after' || (attack.phase === 'windup' && attack.progress > BLOW_SWING_LATE);
    if (!late && !this._tac.blow) {
      this.yaw = turnTowards(this.yaw, this.yawTo(target.feet), seconds, 0.6);
    }
    this.stop(seconds, field);
  }

  #keepDistance(seconds: number, target: Fighter, distance: number, field: Battlefield): void {
    const cornered = distance < MIN_RANGED_DISTANCE;
    if (cornered && this.attack.reaches(target) && this.attack.meleeTimer <= 0) {
      if (this.faces(target.feet, ATTACK_YAW_DEG) && this.#takeTurn(target, field)) {
        this.attack.begin(target, field);
        return;
      }
    }
    if (cornered) this.#backOff(seconds, target, field);
    else if (distance > MAX_RANGED_DISTANCE * 0.75) this.#go(seconds, target.feet, 0.8, field);
    else this.#faceOnly(seconds, target.feet, field);
  }

  /** Steps back with the eyes on the target. */
  #backOff(seconds: number, target: Fighter, field: Battlefield): void {
    this.yaw = turnTowards(this.yaw, this.yawTo(target.feet), seconds);
    const away = this.yawTo(target.feet) + Math.PI;
    const free = this.#way.freeYaw(away, seconds, field);
    this.drive(seconds, free, enemyMoveSpeed(this.entity) * 0.55, 0, field);
  }

  /** Waits for its turn, sidling around the target. */
  #circle(seconds: number, target: Fighter, distance: number, field: Battlefield): void {
    const towards = this.yawTo(target.feet);
    this.yaw = turnTowards(this.yaw, towards, seconds);
    if (this.collidedSides) this.#aside = -this.#aside;
    const near = clamp((distance - WAITING_RING) / 1.2, -1, 1);
    const yaw = towards + this.#aside * (Math.PI / 2) * (1 - near * 0.8);
    this.drive(seconds, yaw, enemyMoveSpeed(this.entity) * 0.4, 0, field);
  }

  #flee(seconds: number, target: Fighter, field: Battlefield): void {
    this.#fleeing -= seconds;
    const cornered = this.collidedSides && this.distanceTo(target.feet) < 2.5;
    if (this.#fleeing <= 0 || cornered) {
      this.mood = 'fighting';
      return;
    }
    this.#runFrom(seconds, target, field);
  }

  #runFrom(seconds: number, { feet }: Fighter, field: Battlefield): void {
    const away = this.#way.freeYaw(this.yawTo(feet) + Math.PI, seconds, field);
    this.yaw = turnTowards(this.yaw, away, seconds);
    this.drive(seconds, this.yaw, enemyMoveSpeed(this.entity), 0, field);
  }

  /** It may go, and does. */
  leave(from: Fighter): void {
    this.#leaves = from;
  }

  #search(seconds: number, field: Battlefield): void {
    if (this.distanceTo(this.#known) > WALK_ARRIVE_M + this.radius) {
      this.#go(seconds, this.#known, 0.75, field);
      return;
    }
    // Nobody here: it looks about and tries places near by.
    this.#known[0] += (field.random() - 0.5) * 10;
    this.#known[2] += (field.random() - 0.5) * 10;
  }

  #rest(seconds: number, leader: Leader | null, field: Battlefield): void {
    this.attack.step(seconds, null, field);
    const place = leader ? leader.feet : this.#home;
    const slack = leader ? FOLLOW_SLACK : 0.6;
    const away = this.distanceTo(place);
    const pace = leader && away > FOLLOW_RUN_M ? 1 : CORV_WALK_BASE;
    if (away > slack) this.#go(seconds, place, pace, field);
    else this.stop(seconds);
  }

  // --- Moving

  #faceOnly(seconds: number, place: Vec3, field: Battlefield): void {
    this.yaw = turnTowards(this.yaw, this.yawTo(place), seconds);
    this.stop(seconds, field);
  }

  /** Goes to a place by the way that it knows; `share` of its full speed. */
  #go(seconds: number, place: Vec3, share: number, field: Battlefield): void {
    const next = this.#way.next(place, seconds, field);
    const yaw = this.#way.freeYaw(this.yawTo(next), seconds, field);
    this.yaw = turnTowards(this.yaw, yaw, seconds);
    if (!withinYaw(this.yaw, yaw, MOVE_YAW_GATE_DEG)) {
      this.stop(seconds);
      return;
    }
    const rise = this.flies
      ? place[1] + 0.5 - this.feet[1]
      : this.swims
        ? place[1] - this.feet[1] + (this.breaches ? 1.6 : 0.4)
        : 0;
    this.drive(seconds, this.yaw, enemyMoveSpeed(this.entity) * share, rise, field);
  }

  /** It has died, or leaves the scene. */
  end(): void {
    this.#forget();
    this.velX = 0;
    this.velZ = 0;
  }
}
