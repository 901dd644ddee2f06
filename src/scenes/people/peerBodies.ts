/**
 * Other players in the round. All of them live in each frame, but only so many are posed in one: the nearest most often,
 * and whoever had to wait goes first the next time.
 */

import type { PlayerLayer } from '../../core/codes/players';
import { copyPoint } from '../../core/maths/points';
import { yawBetween } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { ShownPose } from '../../net/relay/trail';
import { type ArmsKept, peerBuildOpts, peerWeaponOf } from '../../rules/online/buildOptions';
import { ARMED, CARRIES_LIGHT, MOVE_LOOKS, moveOf, RIDES } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import { readLayers } from '../../rules/online/wornLook';
import type { BodyWardrobe } from './bodyWardrobe';
import { RoundBody } from './roundBody';

/** Bodies that are posed in one frame, beside those that have no pose at all yet. */
const SKIN_BUDGET = 10;
/** Metres up to which a body is posed in every frame, in every second one, and so on. */
const POSE_CADENCE: readonly (readonly [metres: number, frames: number])[] = [
  [12, 1],
  [25, 2],
  [45, 3],
];
const RARELY = 5;

/** Every how many frames a body at that distance is posed when none is owed to it. */
export const poseCadenceFor = (d2: number): number =>
  POSE_CADENCE.find(([metres]) => d2 < metres * metres)?.[1] ?? RARELY;

/** What the choice of a frame has to know of a body. */
export interface DueBody {
  /** From 0, which may wait, to 3, which may not. */
  rank: number;
  posed: boolean;
  readonly rig: { readonly thirdActive?: boolean } | null;
  readonly inView: boolean;
  /** Was due in view, and there was no room for it. */
  owed: boolean;
  /** Moved on unseen: its pose is an old one. */
  stale: boolean;
  /** Keeps those of one cadence from falling due together. */
  readonly phase: number;
  /** From the eye, squared. */
  d2: number;
  /** The frame in which it was posed last. */
  posedIn: number;
}

/** How quickly they turn, by the second; and radians from which whoever stands does, and within which they have. */
const [TURNS, TURNS_FROM, TURNED] = [9, 0.9, 0.08];

const TWO_HANDED: readonly PlayerLayer[] = ['greatsword', 'staff', 'bow'];

/** Metres that nobody goes in a frame: they have come another way. */
const LEAP = 3;
/** How soon a changed pace is seen, by the second: the places that are heard come unevenly. */
const PACE_SETTLES = 10;

export class PeerBody extends RoundBody implements DueBody {
  rank = 0;
  posed = false;
  owed = false;
  stale = false;
  d2 = 0;
  posedIn = 0;
  /** Where they were last, in the metres of their room. */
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

  /** In each frame; what they wear is looked into when they have changed it. */
  dress(look: PeerLook, kept: ArmsKept): void {
    if (look === this.#look && kept === this.#kept && !this.isOutworn) return;
    if (look !== this.#look) {
      this.does.weapon = peerWeaponOf(look);
      this.#hasShield = readLayers(look.worn).some(({ layer }) => layer === 'shield');
    }
    this.#look = look;
    this.#kept = kept;
    this.wear(peerBuildOpts(look, kept));
  }

  /** Whoever just stands looks around with their head first, and then turns all of themselves. */
  #turnTo(yaw: number, atOnce: boolean, share: number): void {
    const { does } = this;
    const left = yawBetween(does.yaw, yaw);
    if (atOnce || Math.abs(left) > TURNS_FROM) this.#turns = true;
    else if (Math.abs(left) < TURNED) this.#turns = false;
    if (this.#turns) does.yaw += left * share;
  }

  /** Shields and long grips leave no hand for a light: it hangs at the belt. */
  #hasHandFree(isArmed: boolean): boolean {
    return !this.#hasShield && !(isArmed && TWO_HANDED.includes(this.does.weapon ?? 'sword'));
  }

  /** Does as somebody does of whom one hears where they are, where they look and how they move. */
  follow({ x, y, z, a, mv }: ShownPose, seconds: number): void {
    const { does } = this;
    const move = moveOf(mv);
    const { footing, arms } = MOVE_LOOKS[move];
    const [dx, dy, dz] = [x - this.#x, y - this.#y, z - this.#z];
    this.#x = x;
    this.#y = y;
    this.#z = z;
    const far = Math.hypot(dx, dy, dz);
    if (far < LEAP && seconds > 0) {
      const share = (1 - Math.exp(-seconds * PACE_SETTLES)) / seconds;
      const rest = 1 - share * seconds;
      does.velocity[0] = does.velocity[0] * rest + dx * share;
      does.velocity[1] = does.velocity[1] * rest + dy * share;
      does.velocity[2] = does.velocity[2] * rest + dz * share;
    } else if (far >= LEAP) this.rig?.leap();
    const isNew = !(far < LEAP);
    does.footing = (mv & RIDES) === 0 ? footing : 'saddle';
    does.crouches = move === 'sneak';
    does.lookYaw = a;
    const isArmed = (mv & ARMED) !== 0;
    does.light = (mv & CARRIES_LIGHT) !== 0 && this.#hasHandFree(isArmed) ? 'Torch' : null;
    const stays = does.footing === 'ground' && !isArmed && move === 'stand';
    this.#turnTo(a, isNew || !stays, isNew ? 1 : 1 - Math.exp(-seconds * TURNS));
    does.arms = arms === 'rest' && isArmed ? 'ready' : arms;
  }
}

export class PeerBodies {
  /** Whoever is to be stepped in this frame: filled before `update`, emptied by it. */
  readonly _due: PeerBody[] = [];
  _frame = 0;
  _skinBudget = SKIN_BUDGET;
  #made = 0;
  readonly #eye: MutableVec3 = [0, 0, 0];

  constructor(private readonly wardrobe: BodyWardrobe) {}

  bring(): PeerBody {
    return new PeerBody(this.wardrobe, this.#made++);
  }

  /** In each frame in which somebody is shown, `away` metres from the eye; true once there is a body to see. */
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

/** Of equals, whoever has waited longest: in a crowd that is always too large nobody is forgotten. */
const byRank = (a: DueBody, b: DueBody): number => b.rank - a.rank || a.posedIn - b.posedIn;
