/**
 * Moves one body as its owner moves: legs that go as fast as they really walk, arms that strike over them, a head that
 * looks where its owner looks. Time passes in `step`; bones are only reckoned in `pose`, for whoever is seen.
 */

import type { BodyStock, Clip } from '../../assets/tarnwick/body';
import { animGroupFor } from '../../assets/tarnwick/tarnAnim';
import { MATRIX, mixPose, type Pose, restBones, restPose, standBones } from '../../assets/tarnwick/tarnSkin';
import { turnBone } from '../../assets/tarnwick/turnBone';
import type { ArmWork, Footing, PlayerLayer } from '../../core/codes/players';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { FADES, Movement } from './movement';

/** What somebody does. Whoever moves them keeps it true. */
export interface Bearing {
  footing: Footing;
  crouches: boolean;
  /** Metres a second eastwards, upwards and northwards. */
  readonly velocity: [x: number, y: number, z: number];
  /** Where the body faces. */
  yaw: number;
  /** Metres by which a horse's back lifts them. */
  raised: number;
  /** Where the eyes look, and how far up. */
  lookYaw: number;
  lookPitch: number;
  arms: ArmWork;
  /** Share of a blow or a gesture that is done; null lets it run by itself. */
  done: number | null;
  /** What strikes. */
  weapon: PlayerLayer | null;
  /** The light that the left hand holds up, by its name. */
  light: string | null;
}

export const atRest = (): Bearing => ({
  footing: 'ground',
  crouches: false,
  velocity: [0, 0, 0],
  yaw: 0,
  raised: 0,
  lookYaw: 0,
  lookPitch: 0,
  arms: 'rest',
  done: null,
  weapon: null,
  light: null,
});

/** Metres a second from which one is seen to walk. */
const WALKS_FROM = 0.35;
/** The same in water, where one drifts upwards without doing anything. */
const SWIMS_FROM = 0.6;
/** Radians from where one faces to where one goes: from the first on one walks backwards, to the second still. */
const [BACKWARDS, STILL_BACKWARDS] = [2, 1.75];
/** How much faster or slower than its own pace a stride is taken before another one suits better. */
const KEEPS_STRIDE = 1.12;
const [SLOWEST, QUICKEST] = [0.4, 2.4];
/** Seconds in which one falls, and in which the arms leave the legs' rhythm or find it again. */
const [FALLS, ARMS_FADE] = [0.1, 0.12];
/** Seconds in which a light is held up. */
const LIGHT_RISES = 0.3;
/** How quickly hips, head and a swimmer turn, by the second, and how quickly one stands upright who stops swimming. */
const [HIPS_TURN, HEAD_TURNS, DIVER_TURNS, DIVER_RISES] = [9, 10, 4, 16];
/** How steeply a swimmer's body lies in the water, at most. */
const STEEPEST = 1.2;
/** Shares of the hips' turn that waist and chest take back: the shoulders face ahead while the legs go aside. */
const [WAIST_BACK, CHEST_BACK] = [0.45, 0.35];
/** From there on the head no longer follows what is behind. */
const BEHIND = 2.4;
/** How far a head turns and nods, and the share that the neck has in it. */
const [HEAD_SIDE, HEAD_UP, NECK] = [1.1, 0.75, 0.4];

/** How the left arm holds a light: close to the body, its hand before the shoulder. */
const LIGHT_ARM = [
  ['leftUpperArm', 2, -0.6],
  ['leftUpperArm', 0, -0.35],
  ['leftForearm', 0, -1.35],
] as const;

export class BodyRig {
  /** False until it stands as its owner does; what was reckoned before they were set down elsewhere counts no more. */
  thirdActive = false;
  /** Steps that the feet have taken. */
  steps = 0;
  readonly #legs: Movement;
  readonly #arms: Movement;
  readonly #pose: Pose;
  readonly #bones: Readonly<Record<'waist' | 'chest' | 'neck' | 'head' | 'leftUpperArm' | 'held', number>>;
  /** Where the left hand is, as seen from the body. */
  readonly leftHand: MutableVec3 = [0, 0, 0];
  /** The same at rest. */
  readonly #grip: Vec3;
  readonly #lightPose: Pose;
  #lit = 0;
  /** Shares of the arms' movement in the upper body, and in all of it. */
  #above = 0;
  #whole = 0;
  #backwards = false;
  #hips = 0;
  #side = 0;
  #nod = 0;
  /** How far a swimmer's way leads up. */
  #climb = 0;
  #worked: ArmWork = 'rest';

  constructor(
    private readonly stock: BodyStock,
    private readonly does: Readonly<Bearing>,
  ) {
    const { skeleton } = stock;
    this.#legs = new Movement(skeleton);
    this.#arms = new Movement(skeleton);
    this.#pose = restPose(skeleton);
    const placeOf = (bone: string) => skeleton.bones.findIndex(({ name }) => name === bone);
    this.#bones = {
      waist: placeOf('waist'),
      chest: placeOf('chest'),
      neck: placeOf('neck'),
      head: placeOf('head'),
      leftUpperArm: placeOf('leftUpperArm'),
      held: placeOf('held'),
    };
    const grip = Math.max(0, this.#bones.held) * MATRIX;
    const rest = restBones(skeleton);
    this.#grip = [rest[grip + 3]!, rest[grip + 7]!, rest[grip + 11]!];
    this.#lightPose = restPose(skeleton);
    for (const [bone, axis, radians] of LIGHT_ARM)
      if (placeOf(bone) >= 0) turnBone(this.#lightPose, placeOf(bone), axis, radians);
  }

  /** Has been set down anew: nothing of how it stood before is left. */
  leap(): void {
    this.thirdActive = false;
    this.#legs.clip = null;
    this.#arms.clip = null;
    this.#above = 0;
    this.#whole = 0;
  }

  step(seconds: number): void {
    const { does } = this;
    const [x, y, z] = does.velocity;
    const speed = Math.hypot(x, z);
    const walks = speed > WALKS_FROM && does.footing === 'ground';
    const aside = walks ? yawBetween(does.yaw, Math.atan2(x, z)) : 0;
    this.#backwards = walks && Math.abs(aside) > (this.#backwards ? STILL_BACKWARDS : BACKWARDS);
    const hips = this.#backwards ? yawBetween(Math.PI, aside) : aside;
    this.#hips += (hips - this.#hips) * (1 - Math.exp(-seconds * HIPS_TURN));

    const swims = does.footing === 'water' && Math.hypot(speed, y) > SWIMS_FROM;
    const legs = this.stock.clips.get(this.#legsDo(speed, walks, swims)) ?? null;
    this.#legs.become(legs, does.footing === 'air' || does.footing === 'down' ? FALLS : FADES);
    const before = this.#stepsIn(legs);
    this.#legs.step(seconds, this.#paceOf(legs, speed, y));
    if (walks && this.#stepsIn(legs) !== before) this.steps++;

    const climb = swims ? clamp(Math.atan2(y, speed), -STEEPEST, STEEPEST) : 0;
    this.#climb += (climb - this.#climb) * (1 - Math.exp(-seconds * (swims ? DIVER_TURNS : DIVER_RISES)));

    this.#work(seconds, walks);
    const holds = does.light !== null && does.footing !== 'down' && does.footing !== 'wall';
    this.#lit = clamp(this.#lit + (holds ? seconds : -seconds) / LIGHT_RISES, 0, 1);
    const turns = 1 - Math.exp(-seconds * HEAD_TURNS);
    const isFree = does.footing !== 'down' && does.footing !== 'water';
    const looks = yawBetween(does.yaw, does.lookYaw);
    // Nobody looks behind themselves by the neck alone.
    const side = isFree && Math.abs(looks) < BEHIND ? clamp(looks, -HEAD_SIDE, HEAD_SIDE) : 0;
    const nod = isFree ? clamp(does.lookPitch, -HEAD_UP, HEAD_UP) : 0;
    this.#side += (side - this.#side) * turns;
    this.#nod += (nod - this.#nod) * turns;
  }

  #legsDo(speed: number, walks: boolean, swims: boolean): string {
    const { footing, crouches } = this.does;
    if (footing === 'down') return 'dead';
    if (footing === 'saddle') return 'ride';
    if (footing === 'seat') return 'sit';
    if (footing === 'wall') return 'climb';
    if (footing === 'water') return swims ? 'swim' : this.#orElse('float', 'swim');
    if (footing === 'air') return 'jump';
    if (!walks) return crouches ? this.#orElse('crouch', 'sneak') : 'idle';
    if (this.#backwards) return 'back';
    if (crouches) return 'sneak';
    const { clips } = this.stock;
    const between = Math.sqrt((clips.get('walk')?.pace ?? 1) * (clips.get('run')?.pace ?? 1));
    const runs = this.#legs.clip?.name === 'run';
    return speed > (runs ? between / KEEPS_STRIDE : between * KEEPS_STRIDE) ? 'run' : 'walk';
  }

  /** Not every player's files have all movements. */
  #orElse(wished: string, otherwise: string): string {
    return this.stock.clips.has(wished) ? wished : otherwise;
  }

  #stepsIn(legs: Clip | null): number {
    return legs ? Math.floor((this.#legs.seconds / legs.seconds) * 2) : 0;
  }

  /** How quickly the legs' movement runs: feet that touch the ground stay where they are. */
  #paceOf(legs: Clip | null, speed: number, rises: number): number {
    const { footing } = this.does;
    if (footing === 'wall') return clamp(Math.hypot(speed, rises), 0, QUICKEST);
    if (footing === 'water') return clamp(0.5 + speed / 2.4, 0.5, QUICKEST);
    if (!legs || legs.pace === 0) return 1;
    // Whoever crouches and stays has stopped in the middle of a step.
    return speed > WALKS_FROM ? clamp(speed / legs.pace, SLOWEST, QUICKEST) : 0;
  }

  /** Arms that are at work do it over legs that go on walking; whoever stands puts their whole body into it. */
  #work(seconds: number, walks: boolean): void {
    const { arms, footing, crouches, done, weapon } = this.does;
    const isFree = footing !== 'down' && footing !== 'wall';
    const { clips } = this.stock;
    const { group } =
      isFree && arms !== 'rest' ? animGroupFor(arms, weapon, (name) => clips.has(name)) : NONE;
    const clip = group === null ? null : (clips.get(group) ?? null);
    if (clip) {
      this.#arms.become(clip, ARMS_FADE);
      // A blow begins anew, also for whoever has just struck.
      if (arms !== this.#worked && !clip.repeats) this.#arms.seconds = 0;
      this.#arms.step(seconds, 1);
      if (done !== null) this.#arms.seconds = done * clip.seconds;
      // Whoever goes on striking does it again.
      else if (!clip.repeats && arms === 'attack') this.#arms.seconds %= clip.seconds;
    }
    this.#worked = arms;
    const step = seconds / ARMS_FADE;
    const stands = footing === 'ground' && !walks && !crouches;
    this.#above = clamp(this.#above + (clip ? step : -step), 0, 1);
    this.#whole = clamp(this.#whole + (clip && stands ? step : -step), 0, 1);
    if (!clip && this.#above === 0) this.#arms.clip = null;
  }

  /** Reckons the bones as they are now, in the twelve numbers of each. */
  pose(matrices: Float32Array): void {
    const pose = this.#pose;
    const { waist, chest, neck, head } = this.#bones;
    this.#legs.reckon();
    pose.turns.set(this.#legs.pose.turns);
    pose.place.set(this.#legs.pose.place);
    if (this.#above > 0) {
      this.#arms.reckon();
      if (this.#whole > 0) mixPose(pose, this.#arms.pose, this.#whole);
      const more = this.#above < 1 ? (this.#above - this.#whole) / (1 - this.#whole) : 1;
      if (more > 0) mixPose(pose, this.#arms.pose, more, waist);
    }
    if (Math.abs(this.#hips) > 0.01) {
      // Yaws grow to the right, and turns about a body's own axes to its left.
      turnBone(pose, 0, 1, -this.#hips);
      turnBone(pose, waist, 1, this.#hips * WAIST_BACK);
      turnBone(pose, chest, 1, this.#hips * CHEST_BACK);
    }
    if (Math.abs(this.#climb) > 0.01) turnBone(pose, 0, 0, -this.#climb);
    this.#turnHead(pose, neck, NECK);
    this.#turnHead(pose, head, 1 - NECK);
    if (this.does.footing === 'saddle') pose.place[1]! += this.does.raised;
    if (this.#lit > 0) mixPose(pose, this.#lightPose, this.#lit, this.#bones.leftUpperArm);
    standBones(this.stock.skeleton, pose, matrices);
    const grip = Math.max(0, this.#bones.held) * MATRIX;
    const [x, y, z] = this.#grip;
    for (let axis = 0; axis < 3; axis++) {
      const row = grip + axis * 4;
      this.leftHand[axis] =
        matrices[row]! * x + matrices[row + 1]! * y + matrices[row + 2]! * z + matrices[row + 3]!;
    }
    this.thirdActive = true;
  }

  #turnHead(pose: Pose, bone: number, share: number): void {
    turnBone(pose, bone, 0, -this.#nod * share);
    turnBone(pose, bone, 1, -this.#side * share);
  }
}

const NONE = { group: null } as const;
