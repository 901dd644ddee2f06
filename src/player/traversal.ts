/** Scripted climbing moves: short paths over an edge, up a wall or along a ladder, with a duration. */

import type { MutableVec3, Vec3 } from '../core/units';
import type { Ledge } from './ledges';

export interface TraversalMove {
  readonly kind: 'corner' | 'leap' | 'wallrun' | 'ladder';
  readonly from: MutableVec3;
  /** Turning point of the path: over the edge, or at the top of the wall. */
  readonly up: MutableVec3;
  readonly to: MutableVec3;
  /** Fraction of the time from `from` to `up`. */
  readonly split: number;
  /** Additional height of the curve in the second part. */
  readonly arc: number;
  /** Duration in seconds. */
  readonly dur: number;
  readonly crouch: boolean;
  readonly exit: null;
  /** The edge that the hands hold. */
  readonly hang: Grip | null;
  /** For running up a wall without a ledge. */
  readonly wall: { readonly normal: Vec3 } | null;
  readonly bill?: boolean;
  /** Key of the climbed object. */
  readonly key: string | null;
  /** Progress from 0 to 1. */
  t: number;
}

export interface Grip {
  readonly normal: Vec3;
  readonly lipY: number;
}

export interface LeapTarget extends Ledge {
  readonly up: Vec3;
  readonly split?: number;
}

export interface WallrunTarget {
  readonly up: Vec3;
  readonly to: Vec3;
  readonly normal: Vec3;
  readonly key: string | null;
  /** The ledge at the top of the wall, if there is one. */
  readonly grip?: Grip & { readonly key: string | null };
}

/** Metres per second over an edge. Increases with skill, decreases with load. */
function climbSpeed(skill: number, burden: number): number {
  return Math.max(1, 2.6 + skill * 0.026 - burden);
}

function leapSpeed(skill: number): number {
  return 4 + skill * 0.02;
}

/** Smooth start and end. */
function ease(share: number): number {
  return share * share * (3 - 2 * share);
}

/** Starts a little slower, as the hands move first. */
function progressCurve(t: number): number {
  return t * (0.85 + 0.15 * t);
}

export function traversalPoint(
  move: TraversalMove,
  progress: number,
  out: MutableVec3 = [0, 0, 0],
): MutableVec3 {
  const { from, up, to, split, arc } = move;
  const p = progressCurve(progress);
  if (p <= split) {
    const u = split === 0 ? 1 : ease(p / split);
    for (const axis of [0, 1, 2] as const) out[axis] = from[axis] + (up[axis] - from[axis]) * u;
    return out;
  }
  const s = (p - split) / (1 - split);
  const u = ease(s);
  out[0] = up[0] + (to[0] - up[0]) * u;
  out[1] = up[1] + (to[1] - up[1]) * s + arc * Math.sin(Math.PI * s);
  out[2] = up[2] + (to[2] - up[2]) * u;
  return out;
}

/** Climbs a ledge within reach. */
export function cornerMove(start: Vec3, up: Vec3, ledge: Ledge, skill: number, burden = 0): TraversalMove {
  const length = distance(up, start) + distance(ledge.feet, up);
  return {
    kind: 'corner',
    ...path(start, up, ledge.feet, 0.5),
    dur: Math.max(0.2, length / climbSpeed(skill, burden)),
    hang: { normal: ledge.normal, lipY: ledge.lipY },
    wall: null,
    bill: false,
    key: ledge.key,
  };
}

/** Jumps to a ledge. */
export function leapMove(start: Vec3, target: LeapTarget, skill: number): TraversalMove {
  const length = distance(target.up, start) + distance(target.feet, target.up);
  return {
    kind: 'leap',
    ...path(start, target.up, target.feet, target.split ?? 0.5),
    dur: 0.15 + length / leapSpeed(skill),
    hang: { normal: target.normal, lipY: target.lipY },
    wall: null,
    key: target.key,
  };
}

/** Runs up a wall. */
export function wallrunMove(start: Vec3, target: WallrunTarget): TraversalMove {
  const { up, to, grip } = target;
  const length = Math.hypot(up[0] - start[0], up[2] - start[2]) + to[1] - up[1];
  return {
    kind: 'wallrun',
    ...path(start, up, to, 0.25),
    dur: 0.1 + length / 5,
    hang: grip ? { normal: grip.normal, lipY: grip.lipY } : null,
    wall: grip ? null : { normal: target.normal },
    key: grip?.key ?? target.key,
  };
}

/** Climbs a ladder, with a step onto the floor at its end. */
export function ladderMove(start: Vec3, end: Vec3): TraversalMove {
  const upwards = end[1] > start[1];
  const up: Vec3 = upwards ? [start[0], end[1], start[2]] : [end[0], start[1], end[2]];
  const climb = Math.abs(end[1] - start[1]);
  const step = Math.hypot(end[0] - start[0], end[2] - start[2]);
  const split = upwards ? climb / (climb + step + 0.001) : step / (climb + step + 0.001);
  return {
    kind: 'ladder',
    ...path(start, up, end, split),
    dur: 0.3 + climb / 2.6 + step / 2,
    hang: null,
    wall: null,
    key: null,
  };
}

function path(from: Vec3, up: Vec3, to: Vec3, split: number) {
  return {
    from: [...from] as MutableVec3,
    up: [...up] as MutableVec3,
    to: [...to] as MutableVec3,
    split,
    arc: 0,
    crouch: false,
    exit: null,
    t: 0,
  };
}

function distance(a: Vec3, b: Vec3): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}
