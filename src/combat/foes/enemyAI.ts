/**
 * The mind of one foe, in steps of one length whatever the frame rate. Its one idea is the `Intent`: what it is about
 * and all that it needs for that, so that nothing of it is left behind when it is about something else. `FightStage`
 * lets it live; `FoeWalker` is its legs, `EnemyAttack` and `EnemyCaster` its arms, `enemyTargets` says whom it fights.
 */

import type { PositionHolder } from '../../core/floatingOrigin';
import { copyPoint, shiftPoint } from '../../core/maths/points';
import { clamp, mix } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import { isAffected } from '../../rules/character/attributes';
import type { TacticalState, TelegraphedBlow, TellingFoe } from '../../rules/combat/tells';
import type { Entity } from '../../rules/entity';
import { type Battlefield, type FightCollider, type Fighter, isDown, type Leader } from '../battlefield';
import { ATTACK_YAW_DEG, BLOW_SWING_LATE, BOW_SHOT_CHANCE, EnemyAttack } from './enemyAttack';
import { enemyBasics } from './enemyBasics';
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
import { CORV_WALK_BASE, isFree, WALK_ARRIVE_M } from './enemySteering';
import { attackersOf, chooseTarget, isPlayerTarget, mayHarm } from './enemyTargets';
import { FoeWalker, WAITING_RING } from './enemyWalk';
import { LeaderTrack } from './leaderTrack';

export const AI_TICK_SECONDS = 1 / 30;
/** However long a frame took, no more than this is made up for. */
export const AI_FRAME_CAP_SECONDS = 0.1;

/** Archers and casters keep their distance between these. */
const MIN_RANGED_DISTANCE = 4.5;
const MAX_RANGED_DISTANCE = 22;
/** They shoot from a little nearer and farther than they like to stand. */
const SHOOTS = [MIN_RANGED_DISTANCE * 0.7, MAX_RANGED_DISTANCE * 1.3] as const;
const AIMS_WITHIN_DEG = 20;

/** Foes that strike at one and the same target at a time; the others wait around it. */
const AT_ONCE = 2;
/** Vermin below this height strikes from where it can be seen, and not between one's feet. */
const VERMIN = 1;
const VERMIN_ROOM = 1.5;
/** Metres from which a swimmer comes up to whoever it hunts. */
const BREACHES_FROM = 9;
/** Below this part of its health a foe that knows fear may run, for so long, unless it is cornered. */
const AFRAID = { below: 0.22, chance: 0.6, seconds: 6, cornered: 2.5 } as const;
/** Whoever has run already and is struck down to this part of its health may throw down its arms. */
const BEATEN = { below: 0.16, chance: 0.5 } as const;
/** A blow is hard that takes so much, or this part of one's health: it spoils what one was about to do. */
const HARD = { points: 3, share: 0.14, seconds: 0.28 } as const;
/** Whoever follows somebody keeps this near, and runs when left farther behind; at home one stands closer. */
const FOLLOW = { slack: 2.5, runs: 6 } as const;
const HOME_SLACK = 0.6;
/** Shares of its full speed, and how far it looks about where it lost somebody. */
const PACE = { closingIn: 0.8, searching: 0.75 } as const;
const SEARCHES_WITHIN = 10;
/** How much of the player's showing counts for whoever is not the player, and how much more the wary notice. */
const SEEN = { others: 0.6, awake: 1.5 } as const;

/** What it is about. */
type Intent =
  | { readonly kind: 'rest' }
  /** `unseen` counts its looks since it last saw the target, which it then seeks where that was. */
  | { readonly kind: 'fight'; readonly target: Fighter; readonly lastSeen: MutableVec3; unseen: number }
  | { readonly kind: 'flee'; from: Fighter; secondsLeft: number }
  /** It was let go, and wants nothing but to be away. */
  | { readonly kind: 'leave'; readonly from: Fighter };

const REST: Intent = { kind: 'rest' };

export interface Seat {
  readonly feet: Vec3;
  readonly yaw: number;
}

export class EnemyAI extends FoeWalker implements TellingFoe, PositionHolder {
  _acc = 0;
  /** Where it is held, without a will of its own: another player's game moves it. */
  seat: Seat | null = null;
  sightRadius = SIGHT_RADIUS;
  /** The door that it stands at and would go through. */
  doorKey: string | null = null;
  /** It fights by itself whomever the rules of the scene let it. */
  _armedTargeting = true;

  /** A champion of its kind strikes sooner, and each rank a little sooner still. */
  elite = false;
  /** How one strikes who has come back for the player. */
  revenant: NonNullable<TellingFoe['revenant']> = {};
  get rank(): number {
    return this.entity.rank ?? 0;
  }
  readonly _tac: TacticalState = { blow: null, dash: null, state: '' };
  _blowN = 0;
  _blowHold = false;
  _blowWind = false;
  publishedBlow: TelegraphedBlow | null = null;

  /** It fights for the player: a guard, a companion. */
  ourSide = false;
  companion: NonNullable<Fighter['companion']> | null = null;
  team: number | null = null;
  feuds = false;
  /** The player's words have calmed it, until he strikes. */
  calmed = false;
  readonly attack: EnemyAttack;
  readonly caster: EnemyCaster;
  /** Seconds for which it still reels from a blow. */
  hurtTime = 0;
  #intent: Intent = REST;
  #grudge: Fighter | null = null;
  /** Words are tried once, and so is flight. */
  #met = false;
  #fled = false;
  #untilLook: number;
  turnOn: Fighter | null = null;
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
    this.#untilLook = untilLook;
    this.attack = new EnemyAttack(this);
    this.caster = new EnemyCaster(this);
  }

  /** Whom it is after, or runs from. */
  get target(): Fighter | null {
    const intent = this.#intent;
    return intent.kind === 'fight' ? intent.target : intent.kind === 'flee' ? intent.from : null;
  }

  /** It has lost sight of whom it is after, and looks for them. */
  get searches(): boolean {
    return this.#intent.kind === 'fight' && this.#intent.unseen > LAST_HAD_LOS_TICKS;
  }

  get flees(): boolean {
    return this.#intent.kind === 'flee';
  }

  get detected(): boolean {
    return this.target !== null;
  }

  override offsetOrigin(dx: number, dz: number): void {
    super.offsetOrigin(dx, dz);
    this.#track.offsetOrigin(dx, dz);
    if (this._tac.blow) shiftPoint(this._tac.blow.origin, dx, 0, dz);
    if (this.#intent.kind === 'fight') shiftPoint(this.#intent.lastSeen, dx, 0, dz);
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
    if (this.seat) {
      this.#sit(this.seat);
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
    this.#untilLook -= seconds;
    if (this.#untilLook <= 0) {
      this.#untilLook += SENSES_INTERVAL_UNITS * CLASSIC_UPDATE_INTERVAL;
      if (calm || this.#isPeaceful) this.#forget();
      else if (!bound) this.#look(field);
    }
    this.moving = false;
    if (!this.reels(seconds)) {
      if (bound) {
        this.attack.cancel();
        this.caster.cancel();
        this.stop(seconds);
      } else this.#act(seconds, leader, field);
    }
    moveBody(this, seconds, field);
    // Without wings it falls; with them it hangs where it is.
    if (this.moving && Math.hypot(this.velX, this.velZ) < 0.12 && !this.flies) this.moving = false;
  }

  get #isPeaceful(): boolean {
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
        } else this.#goFor(intent.from);
        return;
      case 'leave':
        this.runFrom(seconds, intent.from, field);
    }
  }

  #isCornered({ feet }: Fighter): boolean {
    return this.collidedSides && this.distanceTo(feet) < AFRAID.cornered;
  }

  // --- Noticing

  #notices(candidate: Fighter, field: Battlefield): boolean {
    const isPlayer = isPlayerTarget(candidate);
    const seen = isPlayer ? field.player.seen : SEEN.others;
    const awake = this.detected ? SEEN.awake : 1;
    if (canSeeTarget(field.collider, this, candidate, this.sightRadius * seen * awake)) return true;
    return isPlayer && canHearTarget(field.collider, this, candidate, field.player.heard * awake);
  }

  #look(field: Battlefield): void {
    const intent = this.#intent;
    if (intent.kind === 'leave') return;
    const found = this._armedTargeting
      ? chooseTarget(this, this.target, this.#grudge, field, (candidate) => this.#notices(candidate, field))
      : null;
    if (found) this.#meet(found, field);
    else if (intent.kind === 'fight') this.#lose(intent);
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
    this.#goFor(found);
    if (!this.attack.busy && !this.caster.busy && this.hurtTime === 0) this.#consider(found, field);
  }

  /** It fights somebody, whom it has before its eyes. */
  #goFor(target: Fighter): void {
    const intent = this.#intent;
    if (intent.kind === 'fight' && intent.target === target) {
      copyPoint(intent.lastSeen, target.feet);
      intent.unseen = 0;
      return;
    }
    this.turnOn = null;
    this.#intent = { kind: 'fight', target, lastSeen: [...target.feet], unseen: 0 };
  }

  /** Its target is out of sight: it knows for a moment where they must be, and searches then. */
  #lose(fight: Intent & { kind: 'fight' }): void {
    fight.unseen++;
    if (isDown(fight.target) || fight.unseen > GIVE_UP_TICKS) this.#forget();
    else if (fight.unseen <= LAST_HAD_LOS_TICKS) copyPoint(fight.lastSeen, fight.target.feet);
    else this.turnOn = null;
  }

  /** Begins a shot or a spell when there is a chance for one. */
  #consider(target: Fighter, field: Battlefield): void {
    const distance = this.distanceTo(target.feet);
    this.caster.consider(target, distance, field);
    if (this.caster.busy || !this.attack.bow) return;
    const inRange = distance > SHOOTS[0] && distance < SHOOTS[1];
    if (!inRange || !this.faces(target.feet, AIMS_WITHIN_DEG) || field.random() >= BOW_SHOT_CHANCE) return;
    if (clearPathToShootSpell(this, target, field)) this.attack.beginShot();
  }

  #forget(): void {
    this.turnOn = null;
    this.attack.cancel();
    this.caster.cancel();
    this.#grudge = null;
    if (this.#intent.kind !== 'leave') this.#intent = REST;
  }

  /** Somebody has hurt it: it turns on them, whoever they are. */
  struckBy(attacker: Fighter, lost: number, field: Battlefield): void {
    if (this.seat || this.#intent.kind === 'leave') return;
    if (!isDown(attacker) && attacker !== this && mayHarm(attacker, this, field)) {
      this.#grudge = attacker;
      if (isPlayerTarget(attacker)) this.ourSide = false;
      this.calmed = false;
      this.#met = true;
      if (this.#intent.kind === 'flee') this.#intent.from = attacker;
      else this.#goFor(attacker);
    }
    this.#flinch(lost);
    if (lost > 0) this.#loseHeart(attacker, field);
  }

  /** Spoils what it was about to do, unless nothing can stop that. */
  reel(): void {
    if (!this.attack.stagger()) return;
    this.turnOn = null;
    this.caster.cancel();
    this.hurtTime = HARD.seconds;
  }

  #flinch(lost: number): void {
    if (lost >= Math.max(HARD.points, this.entity.maxHealth * HARD.share)) this.reel();
  }

  /** It may run once, and then beg. */
  #loseHeart(attacker: Fighter, field: Battlefield): void {
    const { health, maxHealth, careerIndex } = this.entity;
    const { fearless, yields } = enemyBasics[careerIndex]!;
    const isBeaten = this.#fled && health > 0 && health < maxHealth * BEATEN.below;
    const begs = isBeaten && yields && isPlayerTarget(attacker) && field.random() < BEATEN.chance;
    if (begs && field.yields(this)) {
      this.#forget();
      return;
    }
    const { target } = this;
    const isAfraid = field.enhanced && !this.#fled && health < maxHealth * AFRAID.below;
    if (!target || !isAfraid || fearless || field.random() >= AFRAID.chance) return;
    this.panic(target);
  }

  /** It runs, and thinks of nothing else for a while. */
  panic(from: Fighter): void {
    this.#fled = true;
    this.turnOn = null;
    this.attack.cancel();
    this.#intent = { kind: 'flee', from, secondsLeft: AFRAID.seconds };
  }

  // --- Fighting

  #fight(
    seconds: number,
    { target, lastSeen, unseen }: Intent & { kind: 'fight' },
    field: Battlefield,
  ): void {
    const { attack, caster } = this;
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

  /** Comes as near as it strikes from, and strikes when it is its turn. */
  #close(seconds: number, target: Fighter, field: Battlefield): void {
    const distance = this.distanceTo(target.feet);
    this.breaches = this.swims && distance < BREACHES_FROM;
    const ranged = this.attack.bow !== null || hasRangedSpell(this.entity);
    if (ranged && field.enhanced && distance < MAX_RANGED_DISTANCE) {
      this.#keepDistance(seconds, target, distance, field);
      return;
    }
    if (this.#strikes(target, field)) return;
    const waits = field.enhanced && this.turnOn !== target && attackersOf(target, field) >= AT_ONCE;
    if (waits && distance < WAITING_RING + 1.5) this.circle(seconds, target, field);
    else if (!this.attack.reaches(target)) this.goTo(seconds, target.feet, 1, field);
    else if (this.height < VERMIN && distance < VERMIN_ROOM) this.backOff(seconds, target, field);
    else this.faceOnly(seconds, target.feet, field);
  }

  /** Begins a blow if it can. */
  #strikes(target: Fighter, field: Battlefield): boolean {
    const { attack } = this;
    const isReady = attack.meleeTimer <= 0 && attack.reaches(target);
    if (!isReady || !this.faces(target.feet, ATTACK_YAW_DEG) || !this.#takeTurn(target, field)) return false;
    attack.begin(target, field);
    return true;
  }

  #takeTurn(target: Fighter, field: Battlefield): boolean {
    if (this.turnOn === target) return true;
    if (field.enhanced && attackersOf(target, field) >= AT_ONCE) return false;
    this.turnOn = target;
    return true;
  }

  /** It follows its target while the arm rises, and no more once the blow is on its way. */
  #holdAim(seconds: number, target: Fighter, field: Battlefield): void {
    const { attack } = this;
    const isLate =
      attack.phase === 'after' || (attack.phase === 'windup' && attack.progress > BLOW_SWING_LATE);
    if (!isLate && !this._blowHold) this.turnTo(target.feet, seconds, 0.6);
    this.stop(seconds, field);
  }

  #keepDistance(seconds: number, target: Fighter, distance: number, field: Battlefield): void {
    if (distance < MIN_RANGED_DISTANCE) {
      if (!this.#strikes(target, field)) this.backOff(seconds, target, field);
    } else if (distance > MAX_RANGED_DISTANCE * 0.75) {
      this.goTo(seconds, target.feet, PACE.closingIn, field);
    } else this.faceOnly(seconds, target.feet, field);
  }

  /** It may go, and does. */
  leave(from: Fighter): void {
    this.#forget();
    this.#intent = { kind: 'leave', from };
  }

  #search(seconds: number, lastSeen: MutableVec3, field: Battlefield): void {
    if (this.distanceTo(lastSeen) > WALK_ARRIVE_M + this.radius) {
      this.goTo(seconds, lastSeen, PACE.searching, field);
      return;
    }
    // Nobody here: it looks about and tries places near by.
    lastSeen[0] += (field.random() - 0.5) * SEARCHES_WITHIN;
    lastSeen[2] += (field.random() - 0.5) * SEARCHES_WITHIN;
  }

  #rest(seconds: number, leader: Leader | null, field: Battlefield): void {
    this.attack.step(seconds, null, field);
    const place = leader ? leader.feet : this.home;
    const away = this.distanceTo(place);
    const pace = leader && away > FOLLOW.runs ? 1 : CORV_WALK_BASE;
    if (away <= (leader ? FOLLOW.slack : HOME_SLACK)) this.stop(seconds);
    else this.goTo(seconds, leader ? this.#after(leader, field) : place, pace, field);
  }

  /** Towards whoever leads: along the ways of the scene, straight, or in their footsteps. */
  #after(leader: Leader, field: Battlefield): Vec3 {
    const [x, , z] = leader.feet;
    const isClear = () =>
      isFree(this, this.yawTo(leader.feet), Math.hypot(x - this.feet[0], z - this.feet[2]) - 0.8, field);
    return this.#track.next(leader, this.feet, field.ways !== null || isClear());
  }

  /** Lets go of a fighter who is no longer in the fight. */
  dropFighter(fighter: Fighter): void {
    if (this.#grudge === fighter) this.#grudge = null;
    if (this.target === fighter || this.turnOn === fighter) this.#forget();
  }

  /** Ends its own part in the fight. `FightStage.endFight` also takes it out of everybody else's. */
  end(): void {
    this.#forget();
    this.#intent = REST;
    this.velX = 0;
    this.velZ = 0;
  }
}
