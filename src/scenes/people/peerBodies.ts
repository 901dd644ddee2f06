/**
 * 3D bodies of other players. All of them are updated in each frame, but only a limited number is posed: near
 * ones most often, and those that were skipped come first in the next frame.
 */

import { type PlayerLayer, SHIELD_LAYERS } from '../../core/codes/players';
import { copyPoint } from '../../core/maths/points';
import { yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { ShownPose } from '../../net/relay/poseBuffer';
import { type ArmsKept, peerBuildOpts, peerWeaponOf } from '../../rules/online/buildOptions';
import { ARMED, CARRIES_LIGHT, MOVE_LOOKS, moveOf, RIDES } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import { readLayers } from '../../rules/online/wornLook';
import type { BodyWardrobe } from './bodyWardrobe';
import { Person3d } from './person3d';

/** Bodies posed per frame, in addition to those without any pose. */
const SKIN_BUDGET = 10;
/** Bodies up to this distance in metres are posed every so many frames. */
const POSE_CADENCE: readonly (readonly [metres: number, frames: number])[] = [
  [12, 1],
  [25, 2],
  [45, 3],
];
const FAR_CADENCE = 5;

/** Frames between two poses of a body, by its squared distance. */
export const poseCadenceFor = (d2: number): number =>
  POSE_CADENCE.find(([metres]) => d2 < metres * metres)?.[1] ?? FAR_CADENCE;

/** Data for choosing the bodies of a frame. */
export interface DueBody {
  /** Priority from 0 to 3, the highest. */
  rank: number;
  posed: boolean;
  readonly rig: { readonly thirdActive?: boolean } | null;
  readonly inView: boolean;
  /** It was visible and due, but skipped. */
  owed: boolean;
  /** It moved while it was not visible, so its pose is outdated. */
  stale: boolean;
  /** Offset that distributes bodies of one distance over several frames. */
  readonly phase: number;
  /** Squared distance to the camera. */
  d2: number;
  /** Frame of the last pose. */
  posedIn: number;
}

/** Turning rate per second; radians from which a standing body turns, and at which it stops. */
const [TURN_RATE, TURN_FROM_RADIANS, TURNED_WITHIN_RADIANS] = [9, 0.9, 0.08];

const TWO_HANDED: readonly PlayerLayer[] = ['greatsword', 'staff', 'bow'];

/** A larger movement in one frame, in metres, is a jump to another position. */
const MAX_STEP_M = 3;
/** Smoothing rate of the speed per second, because positions arrive at irregular intervals. */
const PACE_SETTLES = 10;

export class PeerBody extends Person3d implements DueBody {
  rank = 0;
  posed = false;
  owed = false;
  stale = false;
  d2 = 0;
  posedIn = 0;
  /** Last position, in metres within the room. */
  #x = Number.NaN;
  #y = 0;
  #z = 0;
  #look: PeerLook | null = null;
  #kept: ArmsKept | null = null;
  #hasShield = false;
  #turns = false;

  constructor(
    wardrobe: BodyWardrobe,
    readonly phase: number,
  ) {
    super(wardrobe);
  }

  get inView(): boolean {
    return this.body?.inSight === true;
  }

  /** Called in each frame; only builds a new outfit if something has changed. */
  dress(look: PeerLook, kept: ArmsKept): void {
    if (look === this.#look && kept === this.#kept && !this.isOutdated) return;
    if (look !== this.#look) {
      this.does.weapon = peerWeaponOf(look);
      this.#hasShield = readLayers(look.worn).some(({ layer }) => SHIELD_LAYERS.includes(layer));
    }
    this.#look = look;
    this.#kept = kept;
    this.wear(peerBuildOpts(look, kept));
  }

  /** A standing player first turns the head, and the body only for larger angles. */
  #turnTo(yaw: number, atOnce: boolean, share: number): void {
    const { does } = this;
    const left = yawBetween(does.yaw, yaw);
    if (atOnce || Math.abs(left) > TURN_FROM_RADIANS) this.#turns = true;
    else if (Math.abs(left) < TURNED_WITHIN_RADIANS) this.#turns = false;
    if (this.#turns) does.yaw += left * share;
  }

  /** With a shield or two-handed weapon, the light is worn at the belt. */
  #hasHandFree(isArmed: boolean): boolean {
    return !this.#hasShield && !(isArmed && TWO_HANDED.includes(this.does.weapon ?? 'sword'));
  }

  /** Updates the body from a received pose. */
  follow({ x, y, z, a, mv }: ShownPose, seconds: number): void {
    const { does } = this;
    const move = moveOf(mv);
    const { footing, arms } = MOVE_LOOKS[move];
    const [dx, dy, dz] = [x - this.#x, y - this.#y, z - this.#z];
    this.#x = x;
    this.#y = y;
    this.#z = z;
    const far = Math.hypot(dx, dy, dz);
    if (far < MAX_STEP_M && seconds > 0) {
      const share = (1 - Math.exp(-seconds * PACE_SETTLES)) / seconds;
      const rest = 1 - share * seconds;
      does.velocity[0] = does.velocity[0] * rest + dx * share;
      does.velocity[1] = does.velocity[1] * rest + dy * share;
      does.velocity[2] = does.velocity[2] * rest + dz * share;
    } else if (far >= MAX_STEP_M) this.rig?.leap();
    const isNew = !(far < MAX_STEP_M);
    does.footing = (mv & RIDES) === 0 ? footing : 'saddle';
    does.crouches = move === 'sneak';
    does.lookYaw = a;
    const isArmed = (mv & ARMED) !== 0;
    does.light = (mv & CARRIES_LIGHT) !== 0 && this.#hasHandFree(isArmed) ? 'Torch' : null;
    const stays = does.footing === 'ground' && !isArmed && move === 'stand';
    this.#turnTo(a, isNew || !stays, isNew ? 1 : 1 - Math.exp(-seconds * TURN_RATE));
    does.arms = arms === 'rest' && isArmed ? 'ready' : arms;
  }
}

export class PeerBodies {
  /** Bodies to update in this frame: filled before `update`, which empties it. */
  readonly _due: PeerBody[] = [];
  _frame = 0;
  _skinBudget = SKIN_BUDGET;
  #made = 0;
  readonly #eye: MutableVec3 = [0, 0, 0];

  constructor(private readonly wardrobe: BodyWardrobe) {}

  create(): PeerBody {
    return new PeerBody(this.wardrobe, this.#made++);
  }

  /**
   * Called in each frame for each visible player, `away` metres from the camera. True once the body can be
   * drawn.
   */
  show(body: PeerBody, away: number): boolean {
    if (!body.isDressed) {
      body.posed = false;
      return false;
    }
    body.d2 = away * away;
    this._due.push(body);
    return body.posed;
  }

  update(seconds: number, eye: Vec3): void {
    copyPoint(this.#eye, eye);
    this._frame++;
    this._stepDue(seconds);
  }

  _stepDue(seconds: number): void {
    const { _due: due } = this;
    for (const body of due) body.rank = this.#rankOf(body);
    if (due.length > 1) due.sort(byRank);
    let skinned = 0;
    for (const body of due) {
      const skin = body.rank === 3 || (body.rank > 0 && skinned < this._skinBudget);
      if (skin) {
        skinned++;
        body.posedIn = this._frame;
      } else if (body.rank > 0) body.owed = true;
      else if (!body.inView) body.stale = true;
      this._step(body, seconds, skin);
    }
    due.length = 0;
  }

  #rankOf(body: DueBody): number {
    if (!body.posed || body.rig?.thirdActive === false) return 3;
    if (!body.inView) return 0;
    if (body.owed || body.stale) return 2;
    return (this._frame + body.phase) % poseCadenceFor(body.d2) === 0 ? 1 : 0;
  }

  _step(body: PeerBody, seconds: number, skin: boolean): void {
    body.step(seconds);
    if (!skin) return;
    body.pose(this.#eye);
    body.posed = true;
    body.owed = false;
    body.stale = false;
  }
}

/** Highest priority first, then the one with the oldest pose, so that none is skipped for ever. */
const byRank = (a: DueBody, b: DueBody): number => b.rank - a.rank || a.posedIn - b.posedIn;
