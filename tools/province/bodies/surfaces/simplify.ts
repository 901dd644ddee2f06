/**
 * Simplifies a mesh by edge collapses with quadric error metrics, cheapest first, up to a maximum deviation. Borders
 * between patches and open edges keep their shape.
 */

import { emptyHull, type Hull } from './hull';

/** Numbers per vertex: the sums of its quadric, which gives the squared distances to the surrounding planes. */
const SUMS = 10;
/** Weight of borders relative to the surface. */
const BORDER_WEIGHT = 50;
/** Smallest cosine between a triangle's normal before and after a collapse. */
const MIN_NORMAL_COSINE = 0.2;

/** Simplifies a surface, with a deviation of at most `within` metres. */
export function simplify(hull: Hull, within: number): Hull {
  // The limit is squared because a candidate is judged by a mean squared distance: 0.002 metres
  // becomes 4e-6. The simplifier works on copies of the points and triangles, so the hull passed
  // in keeps its own.
  const thinner = new Simplifier(hull, within * within);
  thinner.run();
  return thinner.result();
}

/**
 * Vertices and triangles keep their numbers during the whole run. Collapsing the edge from a to b
 * moves a, empties the triangle list of b and writes -1 into the triangles that had both. That is
 * why the hull's patches and normals can still be looked up by the old numbers in `result`.
 */
class Simplifier {
  private readonly points: Float64Array;
  /**
   * Filled by `weigh`. A collapse adds the sums of the vanished vertex to the surviving one, so
   * deviation is measured against the original planes, not against the already simplified surface.
   */
  private readonly sums: Float64Array;
  private readonly triangles: Int32Array;
  /**
   * Triangles at each vertex. An empty list marks a vertex that has been collapsed into another.
   */
  private readonly around: number[][];
  /** Increased whenever a vertex moves, which makes older heap entries for its edges invalid. */
  private readonly version: Int32Array;
  private readonly heap = new EdgeHeap();
  /**
   * A vertex is marked while its entry equals the current `mark`, so raising `mark` unmarks all
   * vertices at once. Zero means unmarked, because `gather` raises `mark` before it uses it.
   */
  private readonly marks: Int32Array;
  private readonly near: Int32Array;
  private mark = 0;
  /**
   * Written by `cost`, read by `lookMoved` and `join`. It holds good only until the next call of
   * `cost`.
   */
  private readonly target = new Float64Array(3);
  /** Squared deviation caused by the last candidate. */
  private lost = 0;

  constructor(
    private readonly hull: Hull,
    private readonly most: number,
  ) {
    const count = hull.points.length / 3;
    this.points = Float64Array.from(hull.points);
    this.triangles = Int32Array.from(hull.triangles);
    this.sums = new Float64Array(count * SUMS);
    this.version = new Int32Array(count);
    this.marks = new Int32Array(count);
    this.near = new Int32Array(count);
    this.around = Array.from({ length: count }, () => []);
    for (let at = 0; at < this.triangles.length; at++)
      this.around[this.triangles[at]!]!.push(Math.floor(at / 3));
    this.weigh();
  }

  private weigh(): void {
    const { triangles, hull } = this;
    const { patches } = hull;
    // Edges seen in one triangle so far, with that triangle. The second triangle takes the edge
    // out again, so what is left after the loop are the open edges.
    const edges = new Map<number, number>();
    const count = this.around.length;
    const normal = new Float64Array(4);
    for (let triangle = 0; triangle < triangles.length / 3; triangle++) {
      const corners = triangles.subarray(triangle * 3, triangle * 3 + 3);
      this.look(corners[0]!, corners[1]!, corners[2]!, normal);
      const [nx, ny, nz] = normal as unknown as [number, number, number];
      const area = normal[3]!;
      // The first corner serves as the point on the plane for all three. Weighting by area keeps
      // many small triangles from outvoting a large one.
      for (const corner of corners) this.addPlane(corner, nx, ny, nz, corners[0]! * 3, area);
      for (let side = 0; side < 3; side++) {
        const from = corners[side]!;
        const to = corners[(side + 1) % 3]!;
        // The smaller number comes first, so both triangles find the same key whichever way they
        // run along the edge. With 100 vertices, the edge from 7 to 3 gives 307, which is taken
        // apart below into 3 and 7.
        const key = Math.min(from, to) * count + Math.max(from, to);
        const other = edges.get(key);
        if (other === undefined) {
          edges.set(key, triangle);
          continue;
        }
        edges.delete(key);
        if (patches[other] !== patches[triangle]) this.addLine(from, to, nx, ny, nz);
      }
    }
    // The direction of the edge is lost in the key, which may flip the normal of the border plane.
    // That does no harm, because a quadric contains only products of two plane numbers, and both
    // change sign.
    for (const [key, triangle] of edges) {
      const from = Math.floor(key / count);
      const to = key % count;
      this.look(triangles[triangle * 3]!, triangles[triangle * 3 + 1]!, triangles[triangle * 3 + 2]!, normal);
      this.addLine(from, to, normal[0]!, normal[1]!, normal[2]!);
    }
  }

  /** Normal and area of a triangle. */
  private look(a: number, b: number, c: number, out: Float64Array): void {
    const { points: p } = this;
    const ux = p[b * 3]! - p[a * 3]!;
    const uy = p[b * 3 + 1]! - p[a * 3 + 1]!;
    const uz = p[b * 3 + 2]! - p[a * 3 + 2]!;
    const vx = p[c * 3]! - p[a * 3]!;
    const vy = p[c * 3 + 1]! - p[a * 3 + 1]!;
    const vz = p[c * 3 + 2]! - p[a * 3 + 2]!;
    const x = uy * vz - uz * vy;
    const y = uz * vx - ux * vz;
    const z = ux * vy - uy * vx;
    // A triangle without area gets a zero normal instead of NaN. In `mayJoin` its cosine is then
    // 0, below the minimum, so it blocks a collapse that would keep it.
    const size = Math.sqrt(x * x + y * y + z * z) || 1e-12;
    out[0] = x / size;
    out[1] = y / size;
    out[2] = z / size;
    out[3] = size / 2;
  }

  private addPlane(corner: number, x: number, y: number, z: number, on: number, weight: number): void {
    const { sums, points: p } = this;
    // Makes x, y, z and `off` a plane equation that is 0 on the plane. The ten sums are the upper
    // half of the symmetric 4 by 4 matrix of their products, row by row.
    const off = -(x * p[on]! + y * p[on + 1]! + z * p[on + 2]!);
    const at = corner * SUMS;
    sums[at]! += x * x * weight;
    sums[at + 1]! += x * y * weight;
    sums[at + 2]! += x * z * weight;
    sums[at + 3]! += x * off * weight;
    sums[at + 4]! += y * y * weight;
    sums[at + 5]! += y * z * weight;
    sums[at + 6]! += y * off * weight;
    sums[at + 7]! += z * z * weight;
    sums[at + 8]! += z * off * weight;
    sums[at + 9]! += off * off * weight;
  }

  /** Adds a plane through the border, perpendicular to the surface. */
  private addLine(from: number, to: number, nx: number, ny: number, nz: number): void {
    const { points: p } = this;
    const dx = p[to * 3]! - p[from * 3]!;
    const dy = p[to * 3 + 1]! - p[from * 3 + 1]!;
    const dz = p[to * 3 + 2]! - p[from * 3 + 2]!;
    const x = dy * nz - dz * ny;
    const y = dz * nx - dx * nz;
    const z = dx * ny - dy * nx;
    const size = Math.sqrt(x * x + y * y + z * z) || 1e-12;
    // The squared length has the unit of an area, so it can be added to the triangles' weights. An
    // edge of 0.1 gives 0.01 * 50 = 0.5, against 0.005 for a right triangle with two such sides.
    const weight = (dx * dx + dy * dy + dz * dz) * BORDER_WEIGHT;
    for (const corner of [from, to]) this.addPlane(corner, x / size, y / size, z / size, from * 3, weight);
  }

  run(): void {
    const { heap, version, around } = this;
    for (let corner = 0; corner < around.length; corner++) {
      const count = this.gather(corner);
      // Taking only higher neighbours enters each edge once. `wish` leaves `near` alone, so the
      // list stays valid during the loop.
      for (let at = 0; at < count; at++) if (this.near[at]! > corner) this.wish(corner, this.near[at]!);
    }
    while (heap.size > 0) {
      const wish = heap.take();
      const a = heap.from[wish]!;
      const b = heap.to[wish]!;
      // One end has been collapsed already. Its version was not raised, so the stamp alone would
      // not show this.
      if (around[a]!.length === 0 || around[b]!.length === 0) continue;
      // Versions only grow, so an equal sum means that neither end has moved since the entry was
      // made.
      if (version[a]! + version[b]! !== heap.stamps[wish]) continue;
      // Called again for `target`, which other candidates have overwritten since. The limit needs
      // no second check, because points and sums of both ends are unchanged.
      this.cost(a, b);
      if (this.mayJoin(a, b)) this.join(a, b);
    }
  }

  /** Writes the vertices that share a triangle with this one to `near` and marks them. Returns their number. */
  private gather(corner: number): number {
    const { triangles, marks, near } = this;
    const mark = ++this.mark;
    marks[corner] = mark;
    let count = 0;
    for (const triangle of this.around[corner]!) {
      for (let at = triangle * 3; at < triangle * 3 + 3; at++) {
        const other = triangles[at]!;
        if (marks[other] === mark) continue;
        marks[other] = mark;
        near[count++] = other;
      }
    }
    return count;
  }

  private wish(a: number, b: number): void {
    const cost = this.cost(a, b);
    // If neither vertex has any weight, `lost` is 0 / 0, and the comparison with NaN keeps the
    // edge out of the heap.
    if (this.lost <= this.most) this.heap.add(cost, a, b, this.version[a]! + this.version[b]!);
  }

  /** Cost of collapsing an edge. Writes the position of the merged vertex to `target`. */
  private cost(a: number, b: number): number {
    const { sums, points: p, target } = this;
    const q = joinedSums;
    for (let at = 0; at < SUMS; at++) q[at] = sums[a * SUMS + at]! + sums[b * SUMS + at]!;
    const mx = (p[a * 3]! + p[b * 3]!) / 2;
    const my = (p[a * 3 + 1]! + p[b * 3 + 1]!) / 2;
    const mz = (p[a * 3 + 2]! + p[b * 3 + 2]!) / 2;
    // `Math.hypot` is several times slower.
    const long = Math.sqrt((p[a * 3]! - mx) ** 2 + (p[a * 3 + 1]! - my) ** 2 + (p[a * 3 + 2]! - mz) ** 2);
    // A small pull towards the edge's middle keeps vertices in flat areas from moving arbitrarily.
    const pull = (q[0]! + q[4]! + q[7]!) * 2e-3;
    // The best position solves a symmetric 3 by 3 system, in which the pull is added to the
    // diagonal and, times the middle, to the right side. It is solved with cofactors, and `whole`
    // is the determinant.
    const xx = q[0]! + pull;
    const xy = q[1]!;
    const xz = q[2]!;
    const yy = q[4]! + pull;
    const yz = q[5]!;
    const zz = q[7]! + pull;
    const rx = pull * mx - q[3]!;
    const ry = pull * my - q[6]!;
    const rz = pull * mz - q[8]!;
    const ax = yy * zz - yz * yz;
    const ay = xz * yz - xy * zz;
    const az = xy * yz - xz * yy;
    const whole = xx * ax + xy * ay + xz * az;
    let x = (ax * rx + ay * ry + az * rz) / whole;
    let y = (ay * rx + (xx * zz - xz * xz) * ry + (xy * xz - xx * yz) * rz) / whole;
    let z = (az * rx + (xy * xz - xx * yz) * ry + (xx * yy - xy * xy) * rz) / whole;
    // Accepts a position only within 1.5 half lengths of the middle, as 2.25 is 1.5 squared: for
    // an edge of 0.02, within 0.015. The negated form also catches NaN from a zero determinant,
    // and the middle is used instead.
    if (!((x - mx) ** 2 + (y - my) ** 2 + (z - mz) ** 2 < long * long * 2.25)) {
      x = mx;
      y = my;
      z = mz;
    }
    target[0] = x;
    target[1] = y;
    target[2] = z;
    // A sum of squared distances cannot be negative, but rounding can bring it slightly below 0.
    const lost = Math.max(
      0,
      q[0]! * x * x +
        2 * q[1]! * x * y +
        2 * q[2]! * x * z +
        2 * q[3]! * x +
        q[4]! * y * y +
        2 * q[5]! * y * z +
        2 * q[6]! * y +
        q[7]! * z * z +
        2 * q[8]! * z +
        q[9]!,
    );
    // The squares of a unit normal add up to 1, so these three sums give the total weight.
    // Dividing by it turns the loss into a mean squared distance that can be compared with `most`.
    const size = q[0]! + q[4]! + q[7]!;
    this.lost = lost / size;
    // Among equal costs prefer short edges, which gives evenly shaped triangles.
    return lost + size * long * long * 1e-3;
  }

  /** Whether a collapse neither pinches nor folds the surface. */
  private mayJoin(a: number, b: number): boolean {
    const { around, triangles } = this;
    this.gather(b);
    // Otherwise b itself would count as a shared neighbour.
    this.marks[b] = 0;
    let both = 0;
    for (const triangle of around[a]!) if (this.has(triangle, b)) both++;
    // Each triangle on the edge accounts for one shared neighbour, so an inner edge with two
    // triangles must have exactly two. A third would mean a loop of three edges without a
    // triangle, which the collapse would pinch shut.
    if (both === 0 || this.countShared(a, this.mark) !== both) return false;
    for (let side = 0; side < 2; side++) {
      const corner = side === 0 ? a : b;
      const gone = side === 0 ? b : a;
      for (const triangle of around[corner]!) {
        if (this.has(triangle, gone)) continue;
        const first = triangle * 3;
        this.look(triangles[first]!, triangles[first + 1]!, triangles[first + 2]!, before);
        this.lookMoved(first, corner, after);
        // Refuses turns of more than about 78 degrees. Triangles with both ends are skipped above,
        // because they vanish.
        if (before[0]! * after[0]! + before[1]! * after[1]! + before[2]! * after[2]! < MIN_NORMAL_COSINE)
          return false;
      }
    }
    return true;
  }

  private has(triangle: number, corner: number): boolean {
    const { triangles } = this;
    const at = triangle * 3;
    return triangles[at] === corner || triangles[at + 1] === corner || triangles[at + 2] === corner;
  }

  /** Counts a vertex's marked neighbours and clears their marks. */
  private countShared(corner: number, mark: number): number {
    const { triangles, marks } = this;
    let count = 0;
    for (const triangle of this.around[corner]!) {
      for (let at = triangle * 3; at < triangle * 3 + 3; at++) {
        const other = triangles[at]!;
        if (marks[other] !== mark || other === corner) continue;
        marks[other] = 0;
        count++;
      }
    }
    return count;
  }

  private lookMoved(first: number, corner: number, out: Float64Array): void {
    // Moves the vertex in place for one measurement and puts it back, so that `look` can read all
    // corners from `points`.
    const { points: p, target, triangles } = this;
    const [x, y, z] = [p[corner * 3]!, p[corner * 3 + 1]!, p[corner * 3 + 2]!];
    p.set(target, corner * 3);
    this.look(triangles[first]!, triangles[first + 1]!, triangles[first + 2]!, out);
    p[corner * 3] = x;
    p[corner * 3 + 1] = y;
    p[corner * 3 + 2] = z;
  }

  private join(a: number, b: number): void {
    const { around, triangles, points, sums, version, target } = this;
    points.set(target, a * 3);
    for (let at = 0; at < SUMS; at++) sums[a * SUMS + at]! += sums[b * SUMS + at]!;
    for (const triangle of around[b]!) {
      const first = triangle * 3;
      if (this.has(triangle, a)) {
        for (let at = first; at < first + 3; at++) {
          const corner = triangles[at]!;
          // The list of b is left out because the loop above is running over it; it is replaced as
          // a whole afterwards.
          if (corner !== b) around[corner]!.splice(around[corner]!.indexOf(triangle), 1);
          triangles[at] = -1;
        }
        continue;
      }
      for (let at = first; at < first + 3; at++) if (triangles[at] === b) triangles[at] = a;
      around[a]!.push(triangle);
    }
    around[b] = [];
    // Must come before the new wishes, which take their stamps from it. Older entries for edges at
    // a are now stale and get dropped when taken.
    version[a]!++;
    const count = this.gather(a);
    for (let at = 0; at < count; at++) this.wish(a, this.near[at]!);
  }

  result(): Hull {
    const out = emptyHull();
    const places = new Map<number, number>();
    for (let triangle = 0; triangle < this.triangles.length / 3; triangle++) {
      if (this.triangles[triangle * 3]! < 0) continue;
      for (let side = 0; side < 3; side++) {
        const corner = this.triangles[triangle * 3 + side]!;
        let place = places.get(corner);
        if (place === undefined) {
          // Vertices are numbered anew in the order of first use, so those that no remaining
          // triangle uses drop out.
          place = places.size;
          places.set(corner, place);
          for (let axis = 0; axis < 3; axis++) {
            out.points.push(this.points[corner * 3 + axis]!);
            out.normals.push(this.hull.normals[corner * 3 + axis]!);
          }
        }
        out.triangles.push(place);
      }
      out.patches.push(this.hull.patches[triangle]!);
    }
    return out;
  }
}

/**
 * Scratch space shared by all simplifiers, to avoid allocating in the inner loops. The contents
 * last only until the next call that fills them.
 */
const joinedSums = new Float64Array(SUMS);
const before = new Float64Array(4);
const after = new Float64Array(4);

/** A binary heap of edges by cost, in parallel arrays. */
class EdgeHeap {
  /**
   * Entries are appended and their slots are not reused, so an index from `take` can still be
   * looked up here. `order` holds the heap itself, as indices into these arrays.
   */
  from = new Int32Array(4096);
  to = new Int32Array(4096);
  stamps = new Int32Array(4096);
  private costs = new Float64Array(4096);
  private order = new Int32Array(4096);
  private count = 0;
  size = 0;

  add(cost: number, from: number, to: number, stamp: number): void {
    // Growing replaces the arrays, so it has to happen before they are read into locals.
    if (this.count === this.costs.length) this.grow();
    const { costs, order } = this;
    const edge = this.count++;
    costs[edge] = cost;
    this.from[edge] = from;
    this.to[edge] = to;
    this.stamps[edge] = stamp;
    let at = this.size++;
    while (at > 0) {
      const above = (at - 1) >> 1;
      if (costs[order[above]!]! <= cost) break;
      order[at] = order[above]!;
      at = above;
    }
    order[at] = edge;
  }

  /**
   * Needs at least one entry. The last one fills the gap at the root, and cheaper children move up
   * until it fits: below position 2, for example, are 5 and 6.
   */
  take(): number {
    const { costs, order } = this;
    const first = order[0]!;
    const last = order[--this.size]!;
    const { size } = this;
    const cost = costs[last]!;
    let at = 0;
    for (let below = 1; below < size; below = at * 2 + 1) {
      if (below + 1 < size && costs[order[below + 1]!]! < costs[order[below]!]!) below++;
      if (costs[order[below]!]! >= cost) break;
      order[at] = order[below]!;
      at = below;
    }
    order[at] = last;
    return first;
  }

  private grow(): void {
    const twice = (list: Int32Array<ArrayBuffer>) => {
      const longer = new Int32Array(list.length * 2);
      longer.set(list);
      return longer;
    };
    this.from = twice(this.from);
    this.to = twice(this.to);
    this.stamps = twice(this.stamps);
    this.order = twice(this.order);
    const costs = new Float64Array(this.costs.length * 2);
    costs.set(this.costs);
    this.costs = costs;
  }
}
