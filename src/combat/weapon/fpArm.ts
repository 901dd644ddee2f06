/**
 * First-person arms, made from the body's mesh. The caller sets the position of the hands and the direction
 * of what they hold; forearms and elbows follow. Positions are in metres to the right of the eye, above it
 * and ahead of it.
 */

import { quat, vec3 } from 'gl-matrix';
import type { Skeleton } from '../../assets/tarnwick/body';
import { MATRIX, type Pose, restBones, restPose, standBones } from '../../assets/tarnwick/tarnSkin';
import type { MutableVec3, Vec3 } from '../../core/units';

/** Vertical field of view for which the positions are defined. `lookFrom` compensates for other values. */
export const FP_FIELD_OF_VIEW = 1.1;

export const SIDES = ['right', 'left'] as const;
export type Side = (typeof SIDES)[number];

/** One hand: position of its grip, and direction of what it holds. */
export interface HandHold {
  readonly place: MutableVec3;
  readonly tip: MutableVec3;
  /** Direction from the hand to the elbow. */
  readonly elbow: MutableVec3;
  /** Direction in which a shield on the forearm faces; null without a shield. */
  faces: Vec3 | null;
  isSeen: boolean;
  /** Hides what the hand or the arm holds. */
  isEmpty: boolean;
}

/** View rotation other than yaw, which the body already has. */
export interface ArmView {
  readonly pitch: number;
  readonly roll: number;
  readonly fieldOfView: number;
}

const SHOULDERS: Readonly<Record<Side, Vec3>> = { right: [0.19, -0.3, -0.02], left: [-0.19, -0.3, -0.02] };
/** Axes of the arm's own frame. The joints bend around the first. */
const ACROSS = vec3.fromValues(1, 0, 0);
const ALONG = vec3.fromValues(0, 1, 0);
const AHEAD = vec3.fromValues(0, 0, 1);

interface Arm {
  readonly upper: number;
  readonly forearm: number;
  readonly hand: number;
  readonly grip: number;
  readonly shield: number;
  /** Bones that move with the arm. */
  readonly chain: ReadonlySet<number>;
}

const hold = (): HandHold => ({
  place: [0, 0, 0],
  tip: [0, 1, 0],
  elbow: [0, 0, 0],
  faces: null,
  isSeen: false,
  isEmpty: false,
});

export class FpArm {
  readonly hands: Readonly<Record<Side, HandHold>> = { right: hold(), left: hold() };
  readonly #arms: Readonly<Record<Side, Arm>>;
  readonly #pose: Pose;
  readonly #rest: Float32Array;

  constructor(private readonly skeleton: Skeleton) {
    const placeOf = (bone: string): number => {
      const place = skeleton.bones.findIndex(({ name }) => name === bone);
      if (place < 0) throw new Error(`[tarn] the arms lack the bone "${bone}"`);
      return place;
    };
    const shield = placeOf('shield');
    const arm = (side: Side, grip: string): Arm => {
      const upper = placeOf(`${side}UpperArm`);
      const chain = new Set([upper]);
      for (const [place, { parent }] of skeleton.bones.entries()) if (chain.has(parent)) chain.add(place);
      const forearm = placeOf(`${side}Forearm`);
      return { upper, forearm, hand: placeOf(`${side}Hand`), grip: placeOf(grip), shield, chain };
    };
    this.#arms = { right: arm('right', 'weapon'), left: arm('left', 'held') };
    this.#pose = restPose(skeleton);
    this.#rest = restBones(skeleton);
  }

  /** Writes all bone matrices relative to the eye. Everything except visible arms is shrunk to a point. */
  pack(out: Float32Array, view: ArmView): void {
    for (const side of SIDES) if (this.hands[side].isSeen) this.#bend(side);
    standBones(this.skeleton, this.#pose, out);
    for (const side of SIDES) {
      const { chain, grip, shield } = this.#arms[side];
      const { place, isSeen, isEmpty, faces } = this.hands[side];
      for (let axis = 0; axis < 3; axis++) {
        // The body's x axis points the other way.
        const wished = axis === 0 ? -place[0] : place[axis]!;
        const moved = wished - placed(out, this.#rest, grip, axis);
        for (const bone of chain) out[bone * MATRIX + axis * 4 + 3]! += moved;
      }
      if (!isSeen) for (const bone of chain) shrink(out, bone * MATRIX);
      if (isEmpty) shrink(out, grip * MATRIX);
      // A shield that is not held up hangs out of view.
      if (chain.has(shield) && (isEmpty || !faces)) shrink(out, shield * MATRIX);
    }
    const { right, left } = this.#arms;
    for (let bone = 0; bone < this.skeleton.bones.length; bone++) {
      if (!right.chain.has(bone) && !left.chain.has(bone)) shrink(out, bone * MATRIX);
      lookFrom(view, out, bone * MATRIX);
    }
  }

  /**
   * Writes the matrices of a held object, upright towards its tip. Its second bone is a flame that grows and
   * bends, by fractions of its height, or a bowstring that is drawn towards the eye.
   */
  packThing(
    out: Float32Array,
    { place, tip }: HandHold,
    size: number,
    second: { readonly foot: number; readonly grows: number; readonly bends: number; readonly drawn: number },
    view: ArmView,
  ): void {
    vec3.set(pointing, -tip[0], tip[1], tip[2]);
    frame(to, pointing, AHEAD);
    for (const bone of [0, 1]) {
      const at = bone * MATRIX;
      for (let row = 0; row < 3; row++) {
        // `frame` returns the up axis first, then the forward axis.
        const [up, ahead, aside] = [to[row]! * size, to[3 + row]! * size, to[6 + row]! * size];
        const more = bone === 0 ? 0 : up * second.grows + aside * second.bends;
        out[at + row * 4] = aside;
        out[at + row * 4 + 1] = up + more;
        out[at + row * 4 + 2] = ahead;
        out[at + row * 4 + 3] =
          (row === 0 ? -place[0] : place[row]!) -
          more * second.foot -
          (bone === 0 ? 0 : ahead * second.drawn);
      }
      lookFrom(view, out, at);
    }
  }

  /** Calculates the rotations of an arm's bones, each relative to its parent. */
  #bend(side: Side): void {
    const { bones } = this.skeleton;
    const { upper, forearm, hand, grip, shield } = this.#arms[side];
    const { place, tip, elbow, faces } = this.hands[side];
    const shoulder = SHOULDERS[side];
    vec3.set(pointing, -tip[0], tip[1], tip[2]);
    vec3.normalize(pointing, pointing);
    vec3.set(fore, elbow[0], -elbow[1], -elbow[2]);
    vec3.normalize(fore, fore);
    vec3.set(
      above,
      -(place[0] + elbow[0] - shoulder[0]),
      place[1] + elbow[1] - shoulder[1],
      place[2] + elbow[2] - shoulder[2],
    );
    vec3.normalize(above, above);
    vec3.cross(hinge, fore, above);
    vec3.normalize(hinge, hinge);

    if (faces) {
      vec3.transformQuat(own, AHEAD, bones[shield]!.turn as unknown as quat);
      vec3.set(pointing, -faces[0], faces[1], faces[2]);
      turnOver(foreTurn, bones[hand]!.position, own, fore, pointing);
      quat.copy(handTurn, foreTurn);
      // The forearm lies across the shield, and the shield stays upright.
      vec3.transformQuat(own, own, foreTurn);
      turnOver(shieldTurn, AHEAD, ALONG, own, ALONG);
      quat.conjugate(carrier, foreTurn);
      quat.multiply(carrier, carrier, shieldTurn);
      for (let part = 0; part < 4; part++) this.#pose.turns[shield * 4 + part] = carrier[part]!;
    } else {
      // The grip must point in the given direction; the hand continues the forearm as far as possible.
      vec3.transformQuat(own, ALONG, bones[grip]!.turn as unknown as quat);
      turnOver(handTurn, own, bones[grip]!.position, pointing, fore);
      // The forearm takes half of the wrist's twist.
      vec3.transformQuat(own, ACROSS, handTurn);
      vec3.add(own, own, hinge);
      turnOver(foreTurn, bones[hand]!.position, ACROSS, fore, own);
    }
    // Upper arm and forearm have the same twist, so that sleeves are not distorted at the elbow.
    vec3.transformQuat(own, ACROSS, foreTurn);
    turnOver(upperTurn, bones[forearm]!.position, ACROSS, above, own);

    const { turns } = this.#pose;
    quat.identity(carrier);
    for (const [bone, turn] of [
      [upper, upperTurn],
      [forearm, foreTurn],
      [hand, handTurn],
    ] as const) {
      quat.conjugate(carrier, carrier);
      quat.multiply(carrier, carrier, turn);
      for (let part = 0; part < 4; part++) turns[bone * 4 + part] = carrier[part]!;
      quat.copy(carrier, turn);
    }
  }
}

const pointing = vec3.create();
const fore = vec3.create();
const above = vec3.create();
const hinge = vec3.create();
const own = vec3.create();
const [carrier, handTurn, foreTurn, upperTurn] = [quat.create(), quat.create(), quat.create(), quat.create()];
const shieldTurn = quat.create();
const [first, second, third] = [vec3.create(), vec3.create(), vec3.create()];
const [from, to] = [new Float32Array(9), new Float32Array(9)];
const turning = new Float32Array(9);

/** The rotation that maps one direction to another, and a second one as closely as possible. */
function turnOver(
  out: quat,
  fromFirst: Vec3 | vec3,
  fromSecond: Vec3 | vec3,
  toFirst: vec3,
  toSecond: vec3,
): void {
  frame(from, fromFirst, fromSecond);
  frame(to, toFirst, toSecond);
  for (let column = 0; column < 3; column++)
    for (let row = 0; row < 3; row++) {
      turning[column * 3 + row] =
        to[row]! * from[column]! + to[3 + row]! * from[3 + column]! + to[6 + row]! * from[6 + column]!;
    }
  quat.fromMat3(out, turning as unknown as Parameters<typeof quat.fromMat3>[1]);
  quat.normalize(out, out);
}

/** Writes an orthonormal basis as three axes. */
function frame(axes: Float32Array, along: Vec3 | vec3, aside: Vec3 | vec3): void {
  vec3.normalize(first, along as vec3);
  vec3.scaleAndAdd(second, aside as vec3, first, -vec3.dot(first, aside as vec3));
  vec3.normalize(second, second);
  vec3.cross(third, first, second);
  axes.set(first, 0);
  axes.set(second, 3);
  axes.set(third, 6);
}

/** Position of a bone along one axis. */
function placed(matrices: Float32Array, rest: Float32Array, bone: number, axis: number): number {
  const at = bone * MATRIX + axis * 4;
  const home = bone * MATRIX + 3;
  return (
    matrices[at]! * rest[home]! +
    matrices[at + 1]! * rest[home + 4]! +
    matrices[at + 2]! * rest[home + 8]! +
    matrices[at + 3]!
  );
}

/**
 * Collapses a bone to a point behind and below the eye, where the skin that connects it to an arm is not
 * visible.
 */
function shrink(out: Float32Array, at: number): void {
  out.fill(0, at, at + MATRIX);
  out[at + 7] = -0.4;
  out[at + 11] = -0.3;
}

/** Transforms from the eye's frame to the body's, which only has yaw. */
function lookFrom({ pitch, roll, fieldOfView }: ArmView, out: Float32Array, at: number): void {
  const wide = Math.tan(fieldOfView / 2) / Math.tan(FP_FIELD_OF_VIEW / 2);
  const [sinPitch, cosPitch] = [Math.sin(pitch), Math.cos(pitch)];
  const [sinRoll, cosRoll] = [Math.sin(roll), Math.cos(roll)];
  for (let column = at; column < at + 4; column++) {
    const left = out[column]! * wide;
    const up = out[column + 4]! * wide;
    const ahead = out[column + 8]!;
    const upright = up * cosRoll + left * sinRoll;
    out[column] = left * cosRoll - up * sinRoll;
    out[column + 4] = upright * cosPitch + ahead * sinPitch;
    out[column + 8] = ahead * cosPitch - upright * sinPitch;
  }
}
