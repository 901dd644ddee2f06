/**
 * Animates a 3D body: legs at the actual walking speed, arm movements on top of them, and a head that turns
 * to the view direction. `step` advances the time; `pose` calculates the bones and is only needed for visible
 * bodies.
 */

import type { BodyStock, Clip } from '../../assets/tarnwick/body';
import { animGroupFor } from '../../assets/tarnwick/tarnAnim';
import { MATRIX, mixPose, type Pose, restBones, restPose, standBones } from '../../assets/tarnwick/tarnSkin';
import { turnBone } from '../../assets/tarnwick/turnBone';
import type { ArmWork, Footing, PlayerLayer } from '../../core/codes/players';
import { clamp, yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import { BLEND_SECONDS, Movement } from './movement';

/** What a person is doing. Its owner keeps it up to date. */
export interface BodyState {
  footing: Footing;
  crouches: boolean;
  /** Metres per second east, up and north. */
  readonly velocity: [x: number, y: number, z: number];
  /** Direction of the body. */
  yaw: number;
  /** Metres that a horse raises the rider. */
  raised: number;
  /** View direction. */
  lookYaw: number;
  lookPitch: number;
  arms: ArmWork;
  /** Progress of a blow or gesture from 0 to 1; null to play it at its own speed. */
  done: number | null;
  /** The kind of weapon in use. */
  weapon: PlayerLayer | null;
  /** Name of the light in the left hand, or at the belt. */
  light: string | null;
  lightAtBelt: boolean;
}

interface Attachment {
  /** Start of its matrix. */
  readonly bone: number;
  readonly at: Vec3;
}

export const newBodyState = (): BodyState => ({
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
  lightAtBelt: false,
});

/** Metres per second from which a walking animation plays. */
const WALKS_FROM = 0.35;
/** The same for swimming; higher, because of slow drifting. */
const SWIMS_FROM = 0.6;
/**
 * Radians between the body's and the movement's direction: walking backwards starts above the first and ends
 * below the second.
 */
const [BACKWARDS, STILL_BACKWARDS] = [2, 1.75];
/** Hysteresis between walking and running, as a factor on the speed at which they change. */
const KEEPS_STRIDE = 1.12;
/** Limits of an animation's playback speed. */
const [SLOWEST, QUICKEST] = [0.4, 2.4];
/** Seconds of blending into a fall, and of blending arm movements in and out. */
const [FALLS, ARMS_FADE] = [0.1, 0.12];
/** Seconds for raising a light. */
const LIGHT_RISES = 0.3;
/**
 * Rates per second at which hips, head and a swimming body turn, and at which a body becomes upright after
 * swimming.
 */
const [HIPS_TURN, HEAD_TURNS, DIVER_TURNS, DIVER_RISES] = [9, 10, 4, 16];
/** Maximum pitch of a swimming body in radians. */
const STEEPEST = 1.2;
/**
 * Fractions of the hips' rotation that waist and chest undo, so that the shoulders face forward while walking
 * sideways.
 */
const [WAIST_BACK, CHEST_BACK] = [0.45, 0.35];
/** Radians beyond which the head does not turn. */
const BEHIND = 2.4;
/** Maximum yaw and pitch of the head in radians, and the neck's fraction of both. */
const [HEAD_SIDE, HEAD_UP, NECK] = [1.1, 0.75, 0.4];

/** Pose of the left arm with a light: bone, axis and angle. */
const LIGHT_ARM = [
  ['leftUpperArm', 2, -0.6],
  ['leftUpperArm', 0, -0.35],
  ['leftForearm', 0, -1.35],
] as const;

export class BodyRig {
  /** False until the first step at a new position: older poses are no longer valid. */
  thirdActive = false;
  /** Number of steps taken, for footstep sounds. */
  steps = 0;
  readonly #legs: Movement;
  readonly #arms: Movement;
  readonly #pose: Pose;
  readonly #bones: Readonly<Record<'waist' | 'chest' | 'neck' | 'head' | 'leftUpperArm', number>>;
  /** Position of the light relative to the body. */
  readonly lightAt: MutableVec3 = [0, 0, 0];
  /** Where a light is held or worn: the bone, and the position in the rest pose. */
  readonly #hand: Attachment;
  readonly #belt: Attachment;
  readonly #lightPose: Pose;
  /** Head and arms, each with all bones that hang on it, and the joint's position in the rest pose. */
  readonly #limbs: readonly { readonly joint: Vec3; readonly chain: readonly number[] }[];
  #lit = 0;
  /** Blend weights of the arm movement: in the upper body, and in the whole body. */
  #above = 0;
  #whole = 0;
  #backwards = false;
  #hips = 0;
  #side = 0;
  #nod = 0;
  /** Pitch of a swimming body. */
  #climb = 0;
  #worked: ArmWork = 'rest';

  constructor(
    private readonly stock: BodyStock,
    private readonly does: Readonly<BodyState>,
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
    };
    const rest = restBones(skeleton);
    const attachment = (name: string, side: 1 | -1): Attachment => {
      const bone = Math.max(0, placeOf(name)) * MATRIX;
      return { bone, at: [rest[bone + 3]! * side, rest[bone + 7]!, rest[bone + 11]!] };
    };
    this.#hand = attachment('held', 1);
    // Weapons hang at the left hip.
    this.#belt = attachment('hip', -1);
    this.#limbs = ['head', 'leftUpperArm', 'rightUpperArm'].flatMap((bone) => {
      const first = placeOf(bone);
      if (first < 0) return [];
      const chain = [first];
      for (const [place, { parent }] of skeleton.bones.entries())
        if (chain.includes(parent)) chain.push(place);
      const [x, y, z] = [3, 7, 11].map((at) => rest[first * MATRIX + at]!) as [number, number, number];
      return [{ joint: [x, y, z], chain }];
    });
    this.#lightPose = restPose(skeleton);
    for (const [bone, axis, radians] of LIGHT_ARM)
      if (placeOf(bone) >= 0) turnBone(this.#lightPose, placeOf(bone), axis, radians);
  }

  /** Resets all movements after a jump to another position. */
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
    this.#legs.play(legs, does.footing === 'air' || does.footing === 'down' ? FALLS : BLEND_SECONDS);
    const before = this.#stepsIn(legs);
    this.#legs.step(seconds, this.#paceOf(legs, speed, y));
    if (walks && this.#stepsIn(legs) !== before) this.steps++;

    const climb = swims ? clamp(Math.atan2(y, speed), -STEEPEST, STEEPEST) : 0;
    this.#climb += (climb - this.#climb) * (1 - Math.exp(-seconds * (swims ? DIVER_TURNS : DIVER_RISES)));

    this.#work(seconds, walks);
    const holds =
      does.light !== null && !does.lightAtBelt && does.footing !== 'down' && does.footing !== 'wall';
    this.#lit = clamp(this.#lit + (holds ? seconds : -seconds) / LIGHT_RISES, 0, 1);
    const turns = 1 - Math.exp(-seconds * HEAD_TURNS);
    const isFree = does.footing !== 'down' && does.footing !== 'water';
    const looks = yawBetween(does.yaw, does.lookYaw);
    // The head does not turn to directions behind the body.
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

  /** Falls back to another animation if the player's files lack the first one. */
  #orElse(wished: string, otherwise: string): string {
    return this.stock.clips.has(wished) ? wished : otherwise;
  }

  #stepsIn(legs: Clip | null): number {
    return legs ? Math.floor((this.#legs.seconds / legs.seconds) * 2) : 0;
  }

  /** Playback speed of the leg animation, so that feet on the ground do not slide. */
  #paceOf(legs: Clip | null, speed: number, rises: number): number {
    const { footing } = this.does;
    if (footing === 'wall') return clamp(Math.hypot(speed, rises), 0, QUICKEST);
    if (footing === 'water') return clamp(0.5 + speed / 2.4, 0.5, QUICKEST);
    if (!legs || legs.pace === 0) return 1;
    // A crouching body that stops holds its pose in the middle of a step.
    return speed > WALKS_FROM ? clamp(speed / legs.pace, SLOWEST, QUICKEST) : 0;
  }

  /** Arm movements: only the upper body while walking, the whole body while standing. */
  #work(seconds: number, walks: boolean): void {
    const { arms, footing, crouches, done, weapon } = this.does;
    const isFree = footing !== 'down' && footing !== 'wall';
    const { clips } = this.stock;
    const { group } =
      isFree && arms !== 'rest' ? animGroupFor(arms, weapon, (name) => clips.has(name)) : NONE;
    const clip = group === null ? null : (clips.get(group) ?? null);
    if (clip) {
      this.#arms.play(clip, ARMS_FADE);
      // A new blow starts from the beginning, even during another one.
      if (arms !== this.#worked && !clip.repeats) this.#arms.seconds = 0;
      this.#arms.step(seconds, 1);
      if (done !== null) this.#arms.seconds = done * clip.seconds;
      // A continuing attack repeats the blow.
      else if (!clip.repeats && arms === 'attack') this.#arms.seconds %= clip.seconds;
    }
    this.#worked = arms;
    const step = seconds / ARMS_FADE;
    const stands = footing === 'ground' && !walks && !crouches;
    this.#above = clamp(this.#above + (clip ? step : -step), 0, 1);
    this.#whole = clamp(this.#whole + (clip && stands ? step : -step), 0, 1);
    if (!clip && this.#above === 0) this.#arms.clip = null;
  }

  /** Calculates the bone matrices, 12 numbers each. */
  pose(matrices: Float32Array): void {
    const pose = this.#pose;
    const { waist, chest, neck, head } = this.#bones;
    this.#legs.updatePose();
    pose.turns.set(this.#legs.pose.turns);
    pose.place.set(this.#legs.pose.place);
    if (this.#above > 0) {
      this.#arms.updatePose();
      if (this.#whole > 0) mixPose(pose, this.#arms.pose, this.#whole);
      const more = this.#above < 1 ? (this.#above - this.#whole) / (1 - this.#whole) : 1;
      if (more > 0) mixPose(pose, this.#arms.pose, more, waist);
    }
    if (Math.abs(this.#hips) > 0.01) {
      // Yaw increases to the right, rotation around the body's own axis to the left.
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
    const { bone, at } = this.does.lightAtBelt ? this.#belt : this.#hand;
    const [x, y, z] = at;
    for (let axis = 0; axis < 3; axis++) {
      const row = bone + axis * 4;
      this.lightAt[axis] =
        matrices[row]! * x + matrices[row + 1]! * y + matrices[row + 2]! * z + matrices[row + 3]!;
    }
    this.thirdActive = true;
  }

  /** Removes head and arms from the bone matrices, for a body that is seen from its own eyes. */
  hideLimbs(matrices: Float32Array): void {
    for (const { joint, chain } of this.#limbs) {
      const [x, y, z] = joint;
      const first = chain[0]! * MATRIX;
      const at = [0, 4, 8].map(
        (row) =>
          matrices[first + row]! * x +
          matrices[first + row + 1]! * y +
          matrices[first + row + 2]! * z +
          matrices[first + row + 3]!,
      );
      for (const bone of chain)
        for (let row = 0; row < 3; row++) matrices.set([0, 0, 0, at[row]!], bone * MATRIX + row * 4);
    }
  }

  #turnHead(pose: Pose, bone: number, share: number): void {
    turnBone(pose, bone, 0, -this.#nod * share);
    turnBone(pose, bone, 1, -this.#side * share);
  }
}

const NONE = { group: null } as const;
