/** All solids of one picture, turned towards the viewer and packed for fast questions about distance. */

import type { Vec3 } from '../../../../src/core/units';
import { DEPTH, FOUND, FRAME_SIZE, measure, SOLID_SIZE, steepest } from './distance';
import { between, type Frame } from './frame';
import { NEVER, pass } from './passing';
import type { Part, Solid } from './solid';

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

const FAR = 1e9;
/** Numbers of each solid that tell where on the picture it is. */
const REACH_SIZE = 8;
/** How far a seam may stand out from the members that it joins, as a share of its softness. */
const BULGE = 0.3;

/** Metres from the ball around a solid beyond which no surface is its own, however roughly its distance is known. */
const OUTSIDE = 0.032;

const local = new Float64Array(3);

export class SolidField {
  readonly solids: Solid[] = [];
  readonly left: number;
  readonly right: number;
  readonly bottom: number;
  readonly top: number;
  /** Where a ray towards the figure may start, and where it has missed. */
  near = 0;
  far = 0;

  /** The numbers of all solids, in a row. */
  private readonly list: Float64Array;
  /** Where the ray stands on the picture. */
  private readonly spot = new Float64Array(2);
  /** That point in each candidate's own frame, but for what the depth along the ray adds to it. */
  private readonly turned: Float64Array;
  /**
   * How deep along the ray one asks, and how far from there the nearest surface is. Numbers that functions hand each
   * other would be put into a box each, a hundred million times.
   */
  readonly asked = new Float64Array(2);
  private readonly kinds: Uint8Array;
  private readonly groups: Uint16Array;
  private readonly softness: Float64Array;
  /**
   * On the picture each solid lies around a line: where that begins, how it runs on, one by its length squared, and how
   * far the solid reaches from it; then between which depths it lies.
   */
  private readonly reaches: Float64Array;
  /** Middle of a ball around each solid, and how near to it one has to be for the solid to count. */
  private readonly balls: Float64Array;
  /** The solids near the ray that is being followed, in order of their groups. */
  private readonly candidates: Uint16Array;
  private candidateCount = 0;
  /** For each candidate how far the ray passes the middle of its ball, squared. */
  private readonly passes: Float64Array;
  /** For each candidate how far off it was when last asked; FAR for whoever was not. */
  private readonly owns: Float64Array;
  /** Those of a whole block of rays, among which the ray's own are sought. */
  private readonly block: Uint16Array;
  private blockCount = 0;
  /** Those that are seen, where others only hide what lies behind them; null where all are seen. */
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

  /** Whether anything that is seen lies within `radius` of a spot on the picture. */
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

  /** Turns to the ray through this spot of the picture: distances are measured along it. */
  aim(x: number, y: number): void {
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
   * Keeps to the solids that the ray comes as near as `enough`, and to their neighbours in a blend, and lets it start
   * just before the first of them; answers whether there are any.
   */
  meet(enough: number): boolean {
    const { candidates, groups, softness, kinds, list, turned, passes, asked } = this;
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
        asked[FOUND] = enough;
        pass(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, asked);
        if (asked[FOUND]! <= NEVER && soft > 0) {
          asked[FOUND] = enough + soft * BULGE;
          pass(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, asked);
        }
        first = Math.max(first, asked[FOUND]!);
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

  /** From the ray at the depth that is asked about to the nearest surface, seams between the members of a blend rounded off. */
  measure(): void {
    const { candidates, groups, balls, passes, softness, kinds, list, turned, asked, owns } = this;
    const z = asked[DEPTH]!;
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
      // Whoever is farther off by the ball around them alone need not be asked.
      const least = Math.min(blended, nearest);
      const dz = z - balls[solid * 4 + 2]!;
      const limit = balls[solid * 4 + 3]! + least;
      if (passes[i]! + dz * dz > limit * limit) {
        owns[i] = FAR;
        continue;
      }
      measure(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, asked);
      const own = asked[FOUND]!;
      owns[i] = own;
      const soft = softness[solid]!;
      const close = soft - Math.abs(blended - own);
      if (own < blended) blended = own;
      if (close > 0) blended -= (close * close) / (4 * soft);
    }
    asked[FOUND] = Math.min(blended, nearest);
  }

  /** The solid whose surface was met where the distance was asked last. */
  nearest(): number {
    const { candidates, owns, balls, passes, kinds, list, turned, asked } = this;
    const z = asked[DEPTH]!;
    let best = 0;
    let least = 1e9;
    for (let i = 0; i < this.candidateCount; i++) {
      const solid = candidates[i]!;
      if (owns[i] === FAR) {
        const dz = z - balls[solid * 4 + 2]!;
        const limit = balls[solid * 4 + 3]! + OUTSIDE;
        if (passes[i]! + dz * dz > limit * limit) continue;
        measure(kinds[solid]!, list, solid * SOLID_SIZE, turned, i * 3, asked);
        owns[i] = asked[FOUND]!;
      }
      if (owns[i]! >= least) continue;
      least = owns[i]!;
      best = solid;
    }
    return best;
  }

  /** After `nearest`: which way the surface looks there, in the viewer's axes. */
  facing(out: Float64Array): void {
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
        // Along a seam both sides have their share.
        const less = close > 0 ? close / (2 * soft) : 0;
        const share = own < blended ? 1 - less : less;
        blended = Math.min(own, blended) - less * close * 0.5;
        this.within(solid, local);
        steepest(kinds[solid]!, list, solid * SOLID_SIZE, local);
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

  /** That point in the solid's own frame. */
  within(solid: number, out: Float64Array): void {
    const z = this.asked[DEPTH]!;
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
