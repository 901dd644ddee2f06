/**
 * The AI of one foe. It runs in steps of fixed length, independent of the frame rate. Its state is the
 * `Intent`: what it is doing, with all data for that, so that nothing is left over when it changes.
 * `FightStage` updates it, `FoeWalker` moves it, `EnemyAttack` and `EnemyCaster` attack, and `enemyTargets`
 * chooses its target.
 */

import type { PositionHolder } from '../../core/floatingOrigin';
import { copyPoint, shiftPoint } from '../../core/maths/points';
import { clamp, mix } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { isAffected } from '../../rules/character/attributes';
import { blowStrikes, type TelegraphedBlow, type TellingFoe } from '../../rules/combat/tells';
import type { Entity } from '../../rules/entity';
import { type Battlefield, type FightCollider, type Fighter, isDown, type Leader } from '../battlefield';
import { ATTACK_YAW_DEG, BLOW_SWING_LATE, BOW_SHOT_CHANCE, EnemyAttack } from './enemyAttack';
import { enemyBasics } from './enemyBasics';
import { clearPathToShootSpell, EnemyCaster, hasRangedSpell, isSomebodyBetween } from './enemyCasting';
import { moveBody } from './enemyMotor';
import {
  CLASSIC_UPDATE_INTERVAL,
  canHearTarget,
  canSeeTarget,
  GIVE_UP_TICKS,
  hasLineOfSight,
  LAST_HAD_LOS_TICKS,
  SENSES_INTERVAL_UNITS,
  SIGHT_RADIUS,
} from './enemySenses';
import { CORV_WALK_BASE, enemyMoveSpeed, isFree, WALK_ARRIVE_M } from './enemySteering';
import { attackersOf, chooseTarget, isPlayerTarget, mayHarm } from './enemyTargets';
import { FoeWalker, WAITING_RING } from './enemyWalk';
import { LeaderTrack } from './leaderTrack';

export const AI_TICK_SECONDS = 1 / 30;
/** Maximum time that one frame can advance the AI. */
export const AI_FRAME_CAP_SECONDS = 0.1;

/** Archers and casters keep a distance to the target between these. */
const MIN_RANGED_DISTANCE = 4.5;
const MAX_RANGED_DISTANCE = 22;
/** Minimum and maximum distance for shooting, slightly beyond the preferred range. */
const SHOOTING_RANGE = [MIN_RANGED_DISTANCE * 0.7, MAX_RANGED_DISTANCE * 1.3] as const;
const AIMS_WITHIN_DEG = 20;
/** Averaging time of a target's retreat speed in seconds, and the minimum pursuit as a fraction of the foe's speed. */
const RETREAT_S = 2;
const MIN_PURSUIT = 0.2;
/** Seconds for which an archer stays in place after finding a line of sight, or no room beside other foes. */
const VIEW_KEPT_S = 2;

/** Maximum number of foes that attack the same target at a time; others wait around it. */
const MAX_ATTACKERS = 2;
/**
 * Near the player, low foes would be below the picture. They stay at least `away` metres off, begin a blow up to `leap`
 * metres beyond their reach, and leap in its last `seconds`, in which they rise at `rise` metres per second.
 */
const LOW = { height: 1, away: 3, leap: 1.55, seconds: 0.3, rise: 2.5 } as const;
/** Distance between the centres at the end of a leap, in metres. */
const LANDS_AT_M = 1.6;
/** Distance in metres at which a swimming foe comes to the surface. */
const SURFACE_DISTANCE = 9;
/**
 * Fleeing: fraction of health, chance, duration in seconds, and the distance at which a cornered foe fights
 * again.
 */
const FLEEING = { below: 0.22, chance: 0.6, seconds: 6, cornered: 2.5 } as const;
/** Surrender of a foe that has fled before: fraction of health, and chance. */
const SURRENDER = { below: 0.16, chance: 0.5 } as const;
/**
 * A hit is hard from this many points and this fraction of the maximum health. It interrupts a foe for some
 * seconds.
 */
const HARD_HIT = { points: 3, share: 0.14, seconds: 0.28 } as const;
/**
 * Metres to the leader at which a follower stops, and beyond which it runs. `HOME_SLACK` is the same for its
 * home position.
 */
const FOLLOW = { slack: 2.5, runs: 6 } as const;
const HOME_SLACK = 0.6;
/** Speed factors, and the radius in metres of a search around the last seen position. */
const PACE = { closingIn: 0.8, searching: 0.75 } as const;
const SEARCH_RADIUS = 10;
/** Factors on the sight radius: for targets other than the player, and once the foe has a target. */
const SIGHT_FACTORS = { others: 0.6, awake: 1.5 } as const;

/** The state of the AI. */
type Intent =
  | { readonly kind: 'rest' }
  /** `unseen` counts checks since it last saw the target. It then goes to where the target was last seen. */
  | { readonly kind: 'fight'; readonly target: Fighter; readonly lastSeen: MutableVec3; unseen: number }
  | { readonly kind: 'flee'; from: Fighter; secondsLeft: number }
  /** Released: it walks away and does nothing else. */
  | { readonly kind: 'leave'; readonly from: Fighter };

const REST: Intent = { kind: 'rest' };

/** State of a foe that another player's game controls, as received from there. */
export interface Seat {
  readonly feet: Vec3;
  readonly yaw: number;
  target: Fighter | null;
  /** It was attacked here, staggered or put to flight, since this was last sent to the game that controls it. */
  struck: boolean;
  staggered: boolean;
  afraid: boolean;
}

export class EnemyAI extends FoeWalker implements TellingFoe, PositionHolder {
  _acc = 0;
  #seat: Seat | null = null;
  sightRadius = SIGHT_RADIUS;
  /** Key of a closed door in its way. */
  doorKey: string | null = null;
  /** Other players see it as well, so it attacks them, too. */
  meetsOthers = true;
  /** Chooses its own targets by the rules of the scene. */
  _armedTargeting = true;

  /** Elite foes strike faster, and each rank a little faster. */
  elite = false;
  /** Changes to the blows of revenants. */
  revenant: NonNullable<TellingFoe['revenant']> = {};
  get rank(): number {
    return this.entity.rank ?? 0;
  }
  publishedBlow: TelegraphedBlow | null = null;

  /** Fights for the player, as a guard or companion. */
  ourSide = false;
  companion: NonNullable<Fighter['companion']> | null = null;
  team: number | null = null;
  feuds = false;
  isAwaited = false;
  isSpared = false;
  /** Calmed by the player's words until the player attacks. */
  calmed = false;
  readonly attack: EnemyAttack;
  readonly caster: EnemyCaster;
  /** Seconds left in which it is staggered. */
  hurtTime = 0;
  #intent: Intent = REST;
  #grudge: Fighter | null = null;
  /** Talking and fleeing are tried only once. */
  #met = false;
  #fled = false;
  /** What a blow that nothing stops has delayed: flight or surrender. */
  #afterBlow: ((field: Battlefield) => void) | null = null;
  #untilCheck: number;
  turnOn: Fighter | null = null;
  #staysFor = 0;
  /** Metres per second at which the target moves away, on average. */
  #retreat = 0;
  readonly #track = new LeaderTrack();

  constructor(
    entity: Entity,
    feet: Vec3,
    yaw: number,
    readonly collider: FightCollider,
    readonly key: string,
    random: RandomSource = Math.random,
  ) {
    const untilLook = random() * SENSES_INTERVAL_UNITS * CLASSIC_UPDATE_INTERVAL;
    super(entity, feet, yaw, random() < 0.5);
    this.#untilCheck = untilLook;
    this.attack = new EnemyAttack(this);
    this.caster = new EnemyCaster(this);
  }

  /** Set while another player's game controls it. */
  get seat(): Seat | null {
    return this.#seat;
  }

  set seat(seat: Seat | null) {
    this.#seat = seat;
    this.attack.cancel();
    this.caster.cancel();
  }

  get isPuppet(): boolean {
    return this.#seat !== null;
  }

  /** The fighter that it attacks or flees from. */
  get target(): Fighter | null {
    if (this.#seat) return this.#seat.target;
    const intent = this.#intent;
    return intent.kind === 'fight' ? intent.target : intent.kind === 'flee' ? intent.from : null;
  }

  /** It has lost sight of its target and is searching. */
  get searches(): boolean {
    return this.#intent.kind === 'fight' && this.#intent.unseen > LAST_HAD_LOS_TICKS;
  }

  get flees(): boolean {
    return this.#intent.kind === 'flee';
  }

  get detected(): boolean {
    return this.target !== null;
  }

  /** It is leaving, and will not come back. */
  get leaves(): boolean {
    return this.#intent.kind === 'leave';
  }

  override offsetOrigin(dx: number, dz: number): void {
    super.offsetOrigin(dx, dz);
    this.#track.offsetOrigin(dx, dz);
    if (this.publishedBlow) shiftPoint(this.publishedBlow.origin, dx, 0, dz);
    if (this.#intent.kind === 'fight') shiftPoint(this.#intent.lastSeen, dx, 0, dz);
  }

  /** Updates the foe. `leader` is whom it follows; `held` stops it from moving, `calm` from fighting. */
  update(
    seconds: number,
    field: Battlefield,
    leader: Leader | null = null,
    held = false,
    calm = false,
  ): void {
    if (this.#seat) {
      this.#sit(this.#seat);
      this.hurtTime = Math.max(0, this.hurtTime - seconds);
      this.attack.step(seconds, this.#seat.target, field);
      this.caster.step(seconds, this.#seat.target, field);
      return;
    }
    // A frame time of NaN would stop this foe for good.
    const passed = Number.isFinite(seconds) ? clamp(seconds, 0, AI_FRAME_CAP_SECONDS) : 0;
    this._acc = (this._acc || 0) + passed;
    // The tolerance is for rounding errors in the sum of frame times.
    while (this._acc >= AI_TICK_SECONDS - 1e-9) {
      this._acc -= AI_TICK_SECONDS;
      this._step(AI_TICK_SECONDS, field, leader, held, calm);
      this._heightAdjust(AI_TICK_SECONDS);
    }
    const share = clamp(this._acc / AI_TICK_SECONDS, 0, 1);
    for (const axis of [0, 1, 2] as const) {
      this.shown[axis] = mix(this.before[axis], this.feet[axis], share);
    }
  }

  #sit({ feet, yaw }: Seat): void {
    for (const point of [this.feet, this.shown, this.before]) copyPoint(point, feet);
    this.yaw = yaw;
    this.velY = 0;
    this.moving = false;
    this.isGrounded = true;
    this.groundKey = null;
    this._acc = 0;
  }

  _step(seconds: number, field: Battlefield, leader: Leader | null, held: boolean, calm: boolean): void {
    copyPoint(this.before, this.feet);
    this.hurtTime = Math.max(0, this.hurtTime - seconds);
    const bound = held || isAffected(this.entity, 'paralyze');
    if (this.#afterBlow && !this.attack.isIron) {
      const act = this.#afterBlow;
      this.#afterBlow = null;
      act(field);
    }
    this.#untilCheck -= seconds;
    // A blow that nothing stops falls first, even if the foe is calmed or its target dies.
    if (this.#untilCheck <= 0 && !this.attack.isIron) {
      this.#untilCheck += SENSES_INTERVAL_UNITS * CLASSIC_UPDATE_INTERVAL;
      if (calm || this.isPeaceful) this.#forget();
      else if (!bound) this.#look(field);
    }
    this.moving = false;
    if (!this.reels(seconds)) {
      if (bound) {
        // Others attack in its place.
        this.turnOn = null;
        this.attack.cancel();
        this.caster.cancel();
        this.stop(seconds);
      } else this.#act(seconds, leader, field);
    }
    moveBody(this, seconds, field);
    // Does not apply to flying foes, which keep their animation while hovering.
    if (this.moving && Math.hypot(this.velX, this.velZ) < 0.12 && !this.flies) this.moving = false;
  }

  get isPeaceful(): boolean {
    return this.calmed || isAffected(this.entity, 'pacify') || isAffected(this.entity, 'charm');
  }

  #act(seconds: number, leader: Leader | null, field: Battlefield): void {
    const intent = this.#intent;
    switch (intent.kind) {
      case 'rest':
        this.#rest(seconds, leader, field);
        return;
      case 'fight':
        this.#fight(seconds, intent, field);
        return;
      case 'flee':
        intent.secondsLeft -= seconds;
        if (intent.secondsLeft > 0 && !this.#isCornered(intent.from)) {
          this.runFrom(seconds, intent.from, field);
        } else this.#setTarget(intent.from);
        return;
      case 'leave':
        this.runFrom(seconds, intent.from, field);
    }
  }

  #isCornered({ feet }: Fighter): boolean {
    return this.collidedSides && this.distanceTo(feet) < FLEEING.cornered;
  }

  // --- Perception

  #notices(candidate: Fighter, field: Battlefield): boolean {
    const { seen = SIGHT_FACTORS.others, heard = 0 } = candidate;
    const awake = this.detected ? SIGHT_FACTORS.awake : 1;
    const sight = this.detected ? Math.max(SIGHT_RADIUS, this.sightRadius) : this.sightRadius;
    if (canSeeTarget(field.cover, this, candidate, sight * seen * awake)) return true;
    return heard > 0 && canHearTarget(field.collider, this, candidate, heard * awake);
  }

  #look(field: Battlefield): void {
    const intent = this.#intent;
    if (intent.kind === 'leave') return;
    const found = this._armedTargeting
      ? chooseTarget(this, this.target, this.#grudge, field, (candidate) => this.#notices(candidate, field))
      : null;
    if (found) this.#meet(found, field);
    else if (intent.kind === 'fight') this.#pursue(intent, field);
    else if (intent.kind === 'flee' && isDown(intent.from)) this.#forget();
  }

  #meet(found: Fighter, field: Battlefield): void {
    if (!this.detected && isPlayerTarget(found)) {
      field.cry(this, 1);
      if (!this.#met) {
        this.#met = true;
        this.calmed = field.parley(this);
        if (this.calmed) return;
      }
    }
    if (this.#intent.kind === 'flee') {
      this.#intent.from = found;
      return;
    }
    this.#setTarget(found);
    this.#consider(found, field);
  }

  /** Continues a fight without a new target. Companions never choose one: `Company` does it for them. */
  #pursue(fight: Intent & { kind: 'fight' }, field: Battlefield): void {
    const isTold = !this._armedTargeting;
    // A blow would end the calm effect.
    if (isTold && fight.target.isPeaceful) {
      this.#forget();
      return;
    }
    this.#lose(fight);
    if (isTold && this.target && !this.searches && this.#notices(fight.target, field))
      this.#consider(fight.target, field);
  }

  /** Attacks a target that it can see. */
  #setTarget(target: Fighter): void {
    const intent = this.#intent;
    if (intent.kind === 'fight' && intent.target === target) {
      copyPoint(intent.lastSeen, target.feet);
      intent.unseen = 0;
      return;
    }
    this.turnOn = null;
    this.#intent = { kind: 'fight', target, lastSeen: [...target.feet], unseen: 0 };
  }

  /** The target is out of sight: its position is still known for a short time, then the foe searches. */
  #lose(fight: Intent & { kind: 'fight' }): void {
    fight.unseen++;
    if (isDown(fight.target) || fight.unseen > GIVE_UP_TICKS) this.#forget();
    else if (fight.unseen <= LAST_HAD_LOS_TICKS) copyPoint(fight.lastSeen, fight.target.feet);
    else this.turnOn = null;
  }

  /** Starts a shot or spell if possible. */
  #consider(target: Fighter, field: Battlefield): void {
    if (this.attack.busy || this.caster.busy || this.hurtTime > 0) return;
    const distance = this.distanceTo(target.feet);
    this.caster.consider(target, distance, field);
    if (this.caster.busy || !this.attack.bow) return;
    const inRange = distance > SHOOTING_RANGE[0] && distance < SHOOTING_RANGE[1];
    if (!inRange || !this.faces(target.feet, AIMS_WITHIN_DEG) || field.random() >= BOW_SHOT_CHANCE) return;
    if (clearPathToShootSpell(this, target, field)) this.attack.beginShot();
  }

  #forget(): void {
    this.turnOn = null;
    this.attack.cancel();
    this.caster.cancel();
    this.#grudge = null;
    this.#afterBlow = null;
    if (this.#intent.kind !== 'leave') this.#intent = REST;
  }

  /** It was hit: attacks the attacker. */
  struckBy(attacker: Fighter, lost: number, field: Battlefield): void {
    if (this.#seat) {
      if (attacker.entity.isPlayer) this.#seat.struck = true;
      return;
    }
    if (this.#intent.kind === 'leave') return;
    if (!isDown(attacker) && attacker !== this && mayHarm(attacker, this, field)) {
      this.#grudge = attacker;
      if (isPlayerTarget(attacker)) this.ourSide = false;
      this.calmed = false;
      this.#met = true;
      if (this.#intent.kind === 'flee') this.#intent.from = attacker;
      else this.#setTarget(attacker);
    }
    this.#reelFromHardHit(lost);
    if (lost > 0) this.#considerFleeing(attacker, field);
  }

  /** Interrupts its current action, unless that cannot be interrupted. */
  reel(): void {
    if (!this.attack.stagger()) return;
    if (this.#seat) this.#seat.staggered = true;
    this.turnOn = null;
    this.caster.cancel();
    this.hurtTime = HARD_HIT.seconds;
  }

  #reelFromHardHit(lost: number): void {
    if (lost >= Math.max(HARD_HIT.points, this.entity.maxHealth * HARD_HIT.share)) this.reel();
  }

  override push(speed: number, x: number, z: number): void {
    if (!this.attack.isIron) super.push(speed, x, z);
  }

  /** May flee once, and later surrender. */
  #considerFleeing(attacker: Fighter, field: Battlefield): void {
    if (this.attack.isIron) {
      this.#afterBlow = (later) => this.#considerFleeing(attacker, later);
      return;
    }
    const { health, maxHealth, careerIndex } = this.entity;
    const { fearless, yields } = enemyBasics[careerIndex]!;
    const isBeaten = this.#fled && health > 0 && health < maxHealth * SURRENDER.below;
    const begs = isBeaten && yields && isPlayerTarget(attacker) && field.random() < SURRENDER.chance;
    if (begs && field.yields(this)) {
      this.#forget();
      return;
    }
    const { target } = this;
    const isAfraid = field.enhanced && !this.#fled && health < maxHealth * FLEEING.below;
    if (!target || !isAfraid || fearless || field.random() >= FLEEING.chance) return;
    this.panic(target);
  }

  /** Flees for some seconds. */
  panic(from: Fighter): void {
    if (this.#seat) {
      this.#seat.afraid = true;
      return;
    }
    if (this.attack.isIron) {
      this.#afterBlow = () => this.panic(from);
      return;
    }
    this.#fled = true;
    this.turnOn = null;
    this.attack.cancel();
    this.caster.cancel();
    this.#intent = { kind: 'flee', from, secondsLeft: FLEEING.seconds };
  }

  // --- Attacking

  #fight(
    seconds: number,
    { target, lastSeen, unseen }: Intent & { kind: 'fight' },
    field: Battlefield,
  ): void {
    const { attack, caster } = this;
    this.#watchRetreat(seconds, target);
    if (attack.busy || caster.busy) {
      this.#holdAim(seconds, target, field);
      if (attack.step(seconds, target, field)) this.turnOn = null;
      caster.step(seconds, target, field);
      return;
    }
    attack.step(seconds, target, field);
    if (unseen > LAST_HAD_LOS_TICKS) this.#search(seconds, lastSeen, field);
    else if (this.hurtTime > 0) this.stop(seconds);
    else this.#close(seconds, target, field);
  }

  /** Moves into reach, and strikes when it is its turn. */
  #close(seconds: number, target: Fighter, field: Battlefield): void {
    if (this.#makesRoom(seconds, field)) return;
    const distance = this.distanceTo(target.feet);
    this.breaches = this.swims && distance < SURFACE_DISTANCE;
    this.#staysFor -= seconds;
    const ranged = this.attack.bow !== null || hasRangedSpell(this.entity);
    if (ranged && field.enhanced && distance < MAX_RANGED_DISTANCE) {
      if (this.#isBelow(target, distance, field) || hasLineOfSight(field.cover, this, target)) {
        this.#keepDistance(seconds, target, distance, field);
        return;
      }
      // Without a line of sight it approaches the target.
      this.#staysFor = VIEW_KEPT_S;
    }
    if (this.#strikes(target, field)) return;
    const waits = field.enhanced && this.turnOn !== target && attackersOf(target, field) >= MAX_ATTACKERS;
    if (waits && distance < WAITING_RING + 1.5) this.circle(seconds, target, field);
    else if (!this.#canReach(target)) this.goTo(seconds, target.feet, 1, field);
    else if (this.#leap > 0 && distance < LOW.away) this.backOff(seconds, target, field);
    else this.faceOnly(seconds, target.feet, field);
  }

  /** At the foot of a wall on which the target stands: only a few steps back can it be seen. */
  #isBelow(target: Fighter, distance: number, { collider }: Battlefield): boolean {
    const [x, y, z] = this.feet;
    const above = target.feet[1] - y;
    if (distance >= MIN_RANGED_DISTANCE || above <= this.height) return false;
    return !Number.isFinite(collider.raycast([x, y + 1, z], [0, 1, 0], above));
  }

  /** Steps out of the mark of a blow of its own side. */
  #makesRoom(seconds: number, field: Battlefield): boolean {
    const striker = field.fighters.find(
      (other) =>
        other.publishedBlow &&
        other !== this &&
        !mayHarm(other, this, field) &&
        blowStrikes(other.publishedBlow, this.feet),
    );
    if (striker) this.runFrom(seconds, striker, field);
    return striker !== undefined;
  }

  /** Starts a blow if possible. */
  #strikes(target: Fighter, field: Battlefield): boolean {
    const { attack } = this;
    const isReady = attack.meleeTimer <= 0 && this.#canReach(target);
    if (!isReady || !this.faces(target.feet, ATTACK_YAW_DEG) || !this.#takeTurn(target, field)) return false;
    attack.begin(target, field, !attack.reaches(target));
    return true;
  }

  /** Whether a blow that begins now would still reach the target if it walks on. */
  #canReach(target: Fighter): boolean {
    const { windup } = enemyBasics[this.entity.careerIndex]!;
    const gain = Math.max(0, this.#retreat) * windup * (1 - BLOW_SWING_LATE);
    return this.attack.reaches(target, this.#leap - gain);
  }

  /** Updates the average retreat speed. Single steps back and forth cancel out. */
  #watchRetreat(seconds: number, { feet, velX, velZ }: Fighter): void {
    const yaw = this.yawTo(feet);
    const speed = velX * Math.sin(yaw) + velZ * Math.cos(yaw);
    this.#retreat += (speed - this.#retreat) * Math.min(1, seconds / RETREAT_S);
  }

  #takeTurn(target: Fighter, field: Battlefield): boolean {
    if (this.turnOn === target) return true;
    if (field.enhanced && attackersOf(target, field) >= MAX_ATTACKERS) return false;
    this.turnOn = target;
    return true;
  }

  /** Metres that it leaps for a blow. */
  get #leap(): number {
    return this.height < LOW.height && !this.flies && !this.swims ? LOW.leap : 0;
  }

  /** Returns whether it is in the air. */
  #leapAt({ feet }: Fighter): boolean {
    const { attack } = this;
    if (this.#leap === 0) return false;
    if (!this.isGrounded) return true;
    const left = attack.length - attack.time;
    const isNow = attack.phase === 'windup' && left <= LOW.seconds && left > LOW.seconds / 2;
    const distance = this.distanceTo(feet);
    const speed = (distance - LANDS_AT_M) / LOW.seconds + Math.max(0, this.#retreat);
    if (!isNow || speed <= 0) return false;
    // Uphill, the ground rises with the leap.
    const slope = Math.max(0, feet[1] - this.feet[1]) / distance;
    this.isGrounded = false;
    this.groundKey = null;
    this.velX = Math.sin(this.yaw) * speed;
    this.velZ = Math.cos(this.yaw) * speed;
    this.velY = LOW.rise + speed * slope;
    return true;
  }

  /** Turns towards the target during the windup, but no longer once the blow falls. */
  #holdAim(seconds: number, target: Fighter, field: Battlefield): void {
    const { attack } = this;
    if (this.#leapAt(target)) return;
    const isLate =
      attack.phase === 'after' || (attack.phase === 'windup' && attack.progress > BLOW_SWING_LATE);
    if (!isLate && !this.publishedBlow) {
      // Follow a target that keeps walking away, but let a single step back avoid the blow.
      const pace = Math.min(1, this.#retreat / enemyMoveSpeed(this.entity));
      if (pace > MIN_PURSUIT && attack.busy && this.action?.does === 'strike' && this.#leap === 0) {
        this.goTo(seconds, target.feet, pace, field);
        return;
      }
      this.turnTo(target.feet, seconds, 0.6);
    }
    this.stop(seconds, field);
  }

  #keepDistance(seconds: number, target: Fighter, distance: number, field: Battlefield): void {
    if (distance < MIN_RANGED_DISTANCE) {
      if (this.#strikes(target, field)) return;
      if (this.#staysFor > 0) this.faceOnly(seconds, target.feet, field);
      else this.backOff(seconds, target, field);
    } else if (distance > MAX_RANGED_DISTANCE * 0.75) {
      this.goTo(seconds, target.feet, PACE.closingIn, field);
    } else if (this.#staysFor <= 0 && isSomebodyBetween(this, target, field)) {
      if (!this.stepAside(seconds, target, field)) this.#staysFor = VIEW_KEPT_S;
    } else this.faceOnly(seconds, target.feet, field);
  }

  /** Releases the foe: it walks away. */
  leave(from: Fighter): void {
    this.#forget();
    this.#intent = { kind: 'leave', from };
  }

  #search(seconds: number, lastSeen: MutableVec3, field: Battlefield): void {
    if (this.distanceTo(lastSeen) > WALK_ARRIVE_M + this.radius) {
      this.goTo(seconds, lastSeen, PACE.searching, field);
      return;
    }
    // Nobody is here: search nearby.
    lastSeen[0] += (field.random() - 0.5) * SEARCH_RADIUS;
    lastSeen[2] += (field.random() - 0.5) * SEARCH_RADIUS;
  }

  #rest(seconds: number, leader: Leader | null, field: Battlefield): void {
    this.attack.step(seconds, null, field);
    const place = leader ? leader.feet : this.home;
    const away = this.distanceTo(place);
    const pace = leader && away > FOLLOW.runs ? 1 : CORV_WALK_BASE;
    if (away <= (leader ? FOLLOW.slack : HOME_SLACK)) this.stop(seconds);
    else this.goTo(seconds, leader ? this.#after(leader, field) : place, pace, field);
  }

  /** The next point towards the leader: along the scene's ways, straight ahead, or on the leader's track. */
  #after(leader: Leader, field: Battlefield): Vec3 {
    const [x, , z] = leader.feet;
    const isClear = () =>
      isFree(this, this.yawTo(leader.feet), Math.hypot(x - this.feet[0], z - this.feet[2]) - 0.8, field);
    const knowsWay = field.ways !== null && field.ways.covers?.(this.feet) !== false;
    return this.#track.next(leader, this.feet, knowsWay || isClear());
  }

  /** Removes all references to a fighter who has left the fight. */
  dropFighter(fighter: Fighter): void {
    if (this.#grudge === fighter) this.#grudge = null;
    if (this.#seat?.target === fighter) this.#seat.target = null;
    else if (this.target === fighter || this.turnOn === fighter) this.#forget();
  }

  /** Ends its own part in the fight. `FightStage.endFight` also removes it from all others. */
  end(): void {
    this.#forget();
    this.#intent = REST;
    this.velX = 0;
    this.velZ = 0;
  }
}
