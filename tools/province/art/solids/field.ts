/** All solids of one image, in camera coordinates and stored for fast distance queries. */

import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND, FRAME_SIZE, measureSolid, SOLID_SIZE, writeGradient } from './distance';
import { between, type Frame } from './frame';
import { boundRay, NEVER } from './rayBounds';
import type { Part, Solid } from './solid';

/** Camera axes: x to the right, y up, z towards the camera. */
export interface View {
  readonly right: Vec3;
  readonly up: Vec3;
  readonly towards: Vec3;
}

/** Camera in front of a figure that is rotated to its left by `yaw`. `pitch` raises the camera. */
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

const FAR = 1e9;
/** Numbers per solid that describe its position in the image. */
const REACH_SIZE = 8;
/** How far a smooth union may bulge beyond its solids, relative to its softness. */
const BULGE = 0.3;

/**
 * Margin in metres around a solid's bounding sphere. No surface of the solid is outside, even if its distance is
 * approximate.
 */
const OUTSIDE = 0.032;

const local = new Float64Array(3);

export class SolidField {
  readonly solids: Solid[] = [];
  readonly left: number;
  readonly right: number;
  readonly bottom: number;
  readonly top: number;
  /** Depths between which a ray can hit something. */
  near = 0;
  far = 0;

  /** The data of all solids. */
  private readonly list: Float64Array;
  /** The ray's position in the image. */
  private readonly spot = new Float64Array(2);
  /** The ray's position in each candidate's own coordinates, without the part that depends on the depth. */
  private readonly turned: Float64Array;
  /**
   * The queried depth along the ray, and the resulting distance. An array, because passing numbers as arguments would
   * allocate hundreds of millions of boxed numbers.
   */
  readonly query = new Float64Array(2);
  private readonly kinds: Uint8Array;
  private readonly groups: Uint16Array;
  private readonly softness: Float64Array;
  /**
   * Bounding capsule of each solid in the image: start, direction, inverse squared length and radius, followed by the
   * range of depths.
   */
  private readonly reaches: Float64Array;
  /** Bounding sphere of each solid, and the distance from its centre within which the solid counts. */
  private readonly balls: Float64Array;
  /** Solids near the current ray, ordered by group. */
  private readonly candidates: Uint16Array;
  private candidateCount = 0;
  /** For each candidate, the squared distance between the ray and the centre of its bounding sphere. */
  private readonly passes: Float64Array;
  /** Last distance to each candidate, or FAR if it was skipped. */
  private readonly owns: Float64Array;
  /** Solids near the current block of rays. A ray's candidates are selected from these. */
  private readonly block: Uint16Array;
  private blockCount = 0;
  /** Visible solids, if others are hidden and only occlude. Null if all are visible. */
  private readonly seen: Uint16Array | null;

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
    this.list = new Float64Array(count * SOLID_SIZE);
    this.reaches = new Float64Array(count * REACH_SIZE);
    this.balls = new Float64Array(count * 4);
    this.candidates = new Uint16Array(count);
    this.passes = new Float64Array(count);
    this.owns = new Float64Array(count);
    this.turned = new Float64Array(count * 3);
    this.block = new Uint16Array(count);
    const isSeen = (at: number) => !this.solids[at]!.material.hidden;
    const seen = Array.from({ length: count }, (_, at) => at).filter(isSeen);
    this.seen = seen.length < count ? Uint16Array.from(seen) : null;
    const edges = { left: 1e6, right: -1e6, bottom: 1e6, top: -1e6 };
    for (const [index, solid] of this.solids.entries()) {
      this.pack(index, solid.frame, view);
      this.list.set(solid.sizes, index * SOLID_SIZE + FRAME_SIZE);
      const from = see(view, solid.reach.from);
      const to = see(view, solid.reach.to);
      const { radius } = solid.reach;
      const along = [to[0] - from[0], to[1] - from[1]] as const;
      const square = along[0] * along[0] + along[1] * along[1];
      const depths = [Math.max(from[2], to[2]) + radius, Math.min(from[2], to[2]) - radius];
      this.reaches.set(
        [from[0], from[1], ...along, square > 0 ? 1 / square : 0, radius + softness[index]!, ...depths],
        index * REACH_SIZE,
      );
      const half = Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]) / 2;
      this.balls.set([...between(from, to, 0.5), half + radius + softness[index]!], index * 4);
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
    const at = index * SOLID_SIZE;
    this.list.set(see(view, frame.origin), at);
    this.list.set(see(view, frame.x), at + 3);
    this.list.set(see(view, frame.y), at + 6);
    this.list.set(see(view, frame.z), at + 9);
  }

  /** Whether anything visible is within `radius` of a point in the image. */
  showsNear(x: number, y: number, radius: number): boolean {
    return this.seen === null || this.seen.some((solid) => this.isNear(solid, x, y, radius));
  }

  private isNear(solid: number, x: number, y: number, radius: number): boolean {
    const { reaches } = this;
    const at = solid * REACH_SIZE;
    const ax = x - reaches[at]!;
    const ay = y - reaches[at + 1]!;
    const dx = reaches[at + 2]!;
    const dy = reaches[at + 3]!;
    const share = Math.min(1, Math.max(0, (ax * dx + ay * dy) * reaches[at + 4]!));
    const ox = ax - dx * share;
    const oy = ay - dy * share;
    const limit = reaches[at + 5]! + radius;
    return ox * ox + oy * oy <= limit * limit;
  }

  /** Selects the solids within `radius` of the centre of a block of rays. Returns whether there are any. */
  selectBlock(x: number, y: number, radius: number): boolean {
    const { block, candidates } = this;
    for (let solid = 0; solid < this.kinds.length; solid++) block[solid] = solid;
    this.blockCount = this.kinds.length;
    this.selectNear(x, y, radius);
    block.set(candidates.subarray(0, this.candidateCount));
    this.blockCount = this.candidateCount;
    return this.blockCount > 0;
  }

  /** Selects those of the block's solids that are within `radius` of a point in the image. */
  selectNear(x: number, y: number, radius: number): boolean {
    const { reaches, block, candidates } = this;
    let count = 0;
    let near = NEVER;
    let far = FAR;
    for (let i = 0; i < this.blockCount; i++) {
      const solid = block[i]!;
      if (!this.isNear(solid, x, y, radius)) continue;
      candidates[count++] = solid;
      near = Math.max(near, reaches[solid * REACH_SIZE + 6]!);
      far = Math.min(far, reaches[solid * REACH_SIZE + 7]!);
    }
    this.candidateCount = count;
    this.near = near + 0.02;
    this.far = far;
    return count > 0;
  }

  /** Sets the ray to a point in the image. Distances are then measured along this ray. */
  setRay(x: number, y: number): void {
    const { candidates, balls, passes, spot, turned, list } = this;
    spot[0] = x;
    spot[1] = y;
    for (let i = 0; i < this.candidateCount; i++) {
      const solid = candidates[i]!;
      const px = x - balls[solid * 4]!;
      const py = y - balls[solid * 4 + 1]!;
      passes[i] = px * px + py * py;
      const at = solid * SOLID_SIZE;
      const dx = x - list[at]!;
      const dy = y - list[at + 1]!;
      turned[i * 3] = dx * list[at + 3]! + dy * list[at + 4]!;
      turned[i * 3 + 1] = dx * list[at + 6]! + dy * list[at + 7]!;
      turned[i * 3 + 2] = dx * list[at + 9]! + dy * list[at + 10]!;
    }
  }

  /**
   * Keeps the solids that the ray approaches within `enough`, and their neighbours in a smooth union. Sets the ray's
   * start just before the first of them. Returns whether there are any.
   */
  selectOnRay(enough: number): boolean {
    const { candidates, groups, softness, kinds, list, turned, passes, query } = this;
    const count = this.candidateCount;
    let near = NEVER;
    let kept = 0;
    for (let i = 0; i < count; ) {
      const group = groups[candidates[i]!]!;
      const start = i;
      let first = NEVER;
      for (; i < count && groups[candidates[i]!] === group; i++) {
        const solid = candidates[i]!;
        const soft = softness[solid]!;
        query[FOUND] = enough;
        boundRay(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, query);
        if (query[FOUND]! <= NEVER && soft > 0) {
          query[FOUND] = enough + soft * BULGE;
          boundRay(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, query);
        }
        first = Math.max(first, query[FOUND]!);
      }
      if (first <= NEVER) continue;
      near = Math.max(near, first);
      for (let from = start; from < i; from++, kept++) {
        if (from === kept) continue;
        candidates[kept] = candidates[from]!;
        passes[kept] = passes[from]!;
        for (let axis = 0; axis < 3; axis++) turned[kept * 3 + axis] = turned[from * 3 + axis]!;
      }
    }
    this.candidateCount = kept;
    this.near = Math.min(near, this.near);
    return kept > 0;
  }

  /** Distance from the ray at the queried depth to the nearest surface, including smooth unions. */
  measureDistance(): void {
    const { candidates, groups, balls, passes, softness, kinds, list, turned, query, owns } = this;
    const z = query[DEPTH]!;
    const count = this.candidateCount;
    let nearest = 1e9;
    let blended = 1e9;
    let group = -1;
    for (let i = 0; i < count; i++) {
      const solid = candidates[i]!;
      if (groups[solid] !== group) {
        if (blended < nearest) nearest = blended;
        blended = 1e9;
        group = groups[solid]!;
      }
      // Skip solids whose bounding sphere is already too far away.
      const least = Math.min(blended, nearest);
      const dz = z - balls[solid * 4 + 2]!;
      const limit = balls[solid * 4 + 3]! + least;
      if (passes[i]! + dz * dz > limit * limit) {
        owns[i] = FAR;
        continue;
      }
      measureSolid(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, query);
      const own = query[FOUND]!;
      owns[i] = own;
      const soft = softness[solid]!;
      const close = soft - Math.abs(blended - own);
      if (own < blended) blended = own;
      if (close > 0) blended -= (close * close) / (4 * soft);
    }
    query[FOUND] = Math.min(blended, nearest);
  }

  /** The solid whose surface is nearest to the last queried point. */
  nearestSolid(): number {
    const { candidates, owns, balls, passes, kinds, list, turned, query } = this;
    const z = query[DEPTH]!;
    let best = 0;
    let least = 1e9;
    for (let i = 0; i < this.candidateCount; i++) {
      const solid = candidates[i]!;
      if (owns[i] === FAR) {
        const dz = z - balls[solid * 4 + 2]!;
        const limit = balls[solid * 4 + 3]! + OUTSIDE;
        if (passes[i]! + dz * dz > limit * limit) continue;
        measureSolid(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, query);
        owns[i] = query[FOUND]!;
      }
      if (owns[i]! >= least) continue;
      least = owns[i]!;
      best = solid;
    }
    return best;
  }

  /** Call after `nearestSolid`: the surface normal there, in camera coordinates. */
  writeNormal(out: Float64Array): void {
    const { candidates, groups, softness, kinds, list, owns } = this;
    const count = this.candidateCount;
    let nearest = FAR;
    for (let i = 0; i < count; ) {
      const group = groups[candidates[i]!]!;
      let blended = FAR;
      let x = 0;
      let y = 0;
      let z = 0;
      for (; i < count && groups[candidates[i]!] === group; i++) {
        const own = owns[i]!;
        const solid = candidates[i]!;
        const soft = softness[solid]!;
        const close = Math.max(0, soft - Math.abs(blended - own));
        if (own >= blended && close === 0) continue;
        // In a smooth union, the normals of both solids are blended.
        const less = close > 0 ? close / (2 * soft) : 0;
        const share = own < blended ? 1 - less : less;
        blended = Math.min(own, blended) - less * close * 0.5;
        this.writeLocalPoint(solid, local);
        writeGradient(kinds[solid]!, list, solid * SOLID_SIZE, local);
        const at = solid * SOLID_SIZE + 3;
        const a = local[0]! * share;
        const b = local[1]! * share;
        const c = local[2]! * share;
        x = x * (1 - share) + a * list[at]! + b * list[at + 3]! + c * list[at + 6]!;
        y = y * (1 - share) + a * list[at + 1]! + b * list[at + 4]! + c * list[at + 7]!;
        z = z * (1 - share) + a * list[at + 2]! + b * list[at + 5]! + c * list[at + 8]!;
      }
      if (blended >= nearest) continue;
      nearest = blended;
      out[0] = x;
      out[1] = y;
      out[2] = z;
    }
  }

  /** The last queried point in the solid's own coordinates. */
  writeLocalPoint(solid: number, out: Float64Array): void {
    const z = this.query[DEPTH]!;
    const f = this.list;
    const at = solid * SOLID_SIZE;
    const dx = this.spot[0]! - f[at]!;
    const dy = this.spot[1]! - f[at + 1]!;
    const dz = z - f[at + 2]!;
    out[0] = dx * f[at + 3]! + dy * f[at + 4]! + dz * f[at + 5]!;
    out[1] = dx * f[at + 6]! + dy * f[at + 7]! + dz * f[at + 8]!;
    out[2] = dx * f[at + 9]! + dy * f[at + 10]! + dz * f[at + 11]!;
  }
}
