/** All solids of one picture, turned towards the viewer and packed for fast questions about distance. */

import type { Vec3 } from '../../../../src/core/units';
import { distanceTo } from './distance';
import { between, type Frame } from './frame';
import type { Part, Solid } from './solid';

const FRAME_SIZE = 12;
const MOST_SIZES = 12;

/** The viewer's own axes: x to the right, y up the picture, z towards the eye. */
export interface View {
  readonly right: Vec3;
  readonly up: Vec3;
  readonly towards: Vec3;
}

/** Seen from the front after the figure has turned to its left by `yaw`, the eye raised by `pitch`. */
export function viewFrom(yaw: number, pitch: number): View {
  const front: Vec3 = [-Math.sin(yaw), 0, Math.cos(yaw)];
  return {
    right: [Math.cos(yaw), 0, Math.sin(yaw)],
    up: [-front[0] * Math.sin(pitch), Math.cos(pitch), -front[2] * Math.sin(pitch)],
    towards: [front[0] * Math.cos(pitch), Math.sin(pitch), front[2] * Math.cos(pitch)],
  };
}

export function see(view: View, point: Vec3): Vec3 {
  return [dot(view.right, point), dot(view.up, point), dot(view.towards, point)];
}

function dot(a: Vec3, b: Vec3): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

export class SolidField {
  readonly solids: Solid[] = [];
  readonly left: number;
  readonly right: number;
  readonly bottom: number;
  readonly top: number;
  /** Where a ray towards the figure may start, and where it has missed. */
  near = 0;
  far = 0;

  private readonly frames: Float64Array;
  private readonly sizes: Float64Array;
  private readonly point = new Float64Array(4);
  private readonly kinds: Uint8Array;
  private readonly groups: Uint16Array;
  private readonly softness: Float64Array;
  /** From x, y, z to x, y, z and the radius around that line. */
  private readonly reaches: Float64Array;
  /** Middle and radius of a ball around each solid. */
  private readonly balls: Float64Array;
  /** The solids near the ray that is being followed, in order of their groups. */
  private readonly candidates: Uint16Array;
  private candidateCount = 0;
  /** Those of a whole block of rays, among which the ray's own are sought. */
  private readonly block: Uint16Array;
  private blockCount = 0;

  constructor(parts: readonly Part[], view: View) {
    const groups: number[] = [];
    const softness: number[] = [];
    for (const [group, part] of parts.entries()) {
      const members = 'parts' in part ? part.parts : [part];
      for (const solid of members) {
        this.solids.push(solid);
        groups.push(group);
        softness.push('parts' in part ? part.softness : 0);
      }
    }
    const count = this.solids.length;
    this.groups = Uint16Array.from(groups);
    this.softness = Float64Array.from(softness);
    this.kinds = Uint8Array.from(this.solids, ({ kind }) => kind);
    this.frames = new Float64Array(count * FRAME_SIZE);
    this.sizes = new Float64Array(count * MOST_SIZES);
    this.reaches = new Float64Array(count * 7);
    this.balls = new Float64Array(count * 4);
    this.candidates = new Uint16Array(count);
    this.block = new Uint16Array(count);
    const edges = { left: 1e6, right: -1e6, bottom: 1e6, top: -1e6 };
    for (const [index, solid] of this.solids.entries()) {
      this.pack(index, solid.frame, view);
      this.sizes.set(solid.sizes, index * MOST_SIZES);
      const from = see(view, solid.reach.from);
      const to = see(view, solid.reach.to);
      const { radius } = solid.reach;
      this.reaches.set([...from, ...to, radius], index * 7);
      const half = Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]) / 2;
      this.balls.set([...between(from, to, 0.5), half + radius], index * 4);
      edges.left = Math.min(edges.left, from[0] - radius, to[0] - radius);
      edges.right = Math.max(edges.right, from[0] + radius, to[0] + radius);
      edges.bottom = Math.min(edges.bottom, from[1] - radius, to[1] - radius);
      edges.top = Math.max(edges.top, from[1] + radius, to[1] + radius);
    }
    this.left = edges.left;
    this.right = edges.right;
    this.bottom = edges.bottom;
    this.top = edges.top;
  }

  private pack(index: number, frame: Frame, view: View): void {
    const axes = [frame.origin, frame.x, frame.y, frame.z].flatMap((axis) => see(view, axis));
    this.frames.set(axes, index * FRAME_SIZE);
  }

  /** Keeps to the solids within `radius` of the middle of a block of rays; answers whether there are any. */
  enterBlock(x: number, y: number, radius: number): boolean {
    const { block, candidates } = this;
    for (let solid = 0; solid < this.kinds.length; solid++) block[solid] = solid;
    this.blockCount = this.kinds.length;
    this.lookAt(x, y, radius);
    block.set(candidates.subarray(0, this.candidateCount));
    this.blockCount = this.candidateCount;
    return this.blockCount > 0;
  }

  /** Keeps to those of the block's solids that lie within `radius` of a spot on the picture. */
  lookAt(x: number, y: number, radius: number): boolean {
    const { reaches, block, candidates } = this;
    let count = 0;
    let near = Number.NEGATIVE_INFINITY;
    let far = Number.POSITIVE_INFINITY;
    for (let i = 0; i < this.blockCount; i++) {
      const solid = block[i]!;
      const at = solid * 7;
      const ax = reaches[at]!;
      const ay = reaches[at + 1]!;
      const dx = reaches[at + 3]! - ax;
      const dy = reaches[at + 4]! - ay;
      const long = dx * dx + dy * dy;
      const share = long > 0 ? Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / long)) : 0;
      const own = reaches[at + 6]!;
      const limit = own + radius + this.softness[solid]!;
      const ox = x - ax - dx * share;
      const oy = y - ay - dy * share;
      if (ox * ox + oy * oy > limit * limit) continue;
      candidates[count++] = solid;
      const az = reaches[at + 2]!;
      const bz = reaches[at + 5]!;
      near = Math.max(near, az + own, bz + own);
      far = Math.min(far, az - own, bz - own);
    }
    this.candidateCount = count;
    this.near = near + 0.02;
    this.far = far;
    return count > 0;
  }

  /** Distance from the nearest surface, seams between the members of a blend rounded off. */
  distance(spot: Float64Array): number {
    const { candidates, groups, balls } = this;
    const x = spot[0]!;
    const y = spot[1]!;
    const z = spot[2]!;
    let nearest = 1e9;
    let blended = 1e9;
    let group = -1;
    for (let i = 0; i < this.candidateCount; i++) {
      const solid = candidates[i]!;
      const softness = this.softness[solid]!;
      if (groups[solid] !== group) {
        if (blended < nearest) nearest = blended;
        blended = 1e9;
        group = groups[solid]!;
      }
      // Whoever is farther off by the ball around them alone need not be asked.
      const dx = x - balls[solid * 4]!;
      const dy = y - balls[solid * 4 + 1]!;
      const dz = z - balls[solid * 4 + 2]!;
      const limit = balls[solid * 4 + 3]! + softness + Math.min(nearest, blended);
      if (dx * dx + dy * dy + dz * dz > limit * limit) continue;
      this.measure(solid, spot);
      const own = this.point[3]!;
      const close = softness - Math.abs(blended - own);
      blended = Math.min(blended, own) - (close > 0 ? (close * close) / (4 * softness) : 0);
    }
    return Math.min(nearest, blended);
  }

  /** The solid whose surface a point lies on. */
  nearest(spot: Float64Array): number {
    let best = 0;
    let least = 1e9;
    for (let i = 0; i < this.candidateCount; i++) {
      const solid = this.candidates[i]!;
      this.measure(solid, spot);
      const own = this.point[3]!;
      if (own < least) {
        least = own;
        best = solid;
      }
    }
    return best;
  }

  /** The place in the solid's own frame. */
  within(solid: number, spot: Float64Array, out: Float64Array): void {
    const f = this.frames;
    const at = solid * FRAME_SIZE;
    const dx = spot[0]! - f[at]!;
    const dy = spot[1]! - f[at + 1]!;
    const dz = spot[2]! - f[at + 2]!;
    out[0] = dx * f[at + 3]! + dy * f[at + 4]! + dz * f[at + 5]!;
    out[1] = dx * f[at + 6]! + dy * f[at + 7]! + dz * f[at + 8]!;
    out[2] = dx * f[at + 9]! + dy * f[at + 10]! + dz * f[at + 11]!;
  }

  /** Leaves the distance in `point[3]`. */
  private measure(solid: number, spot: Float64Array): void {
    this.within(solid, spot, this.point);
    distanceTo(this.kinds[solid]!, this.sizes, solid * MOST_SIZES, this.point);
  }
}
