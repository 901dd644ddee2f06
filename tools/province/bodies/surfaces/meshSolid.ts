/** Low-poly meshes of single solids. */

import type { Vec3 } from '../../../../src/core/units';
import { type Frame, unit } from '../../art/solids/frame';
import { KIND, type Solid } from '../../art/solids/solid';
import { addCorner, addTriangle, emptyHull, type Hull, type Patch } from './hull';

/** Distance between rings of vertices in parts that bend, in metres. */
const MAX_RING_DISTANCE_M = 0.17;
const MIN_SIDES = 4;
const MAX_SIDES = 16;
/** Two segments of an outline with a smaller cosine between them form a hard edge. */
const SOFT = 0.72;

/** Parts that bend with the body get more rings along their length. */
export function meshSolid(solid: Solid, patch: Patch, coarse: number, bends: boolean): Hull {
  // With an infinite ring distance, a length divided by it gives 0, which the mesher raises to one
  // piece, so parts that do not bend get no extra rings.
  const carver = new SolidMesher(
    solid.frame,
    patch,
    coarse,
    bends ? MAX_RING_DISTANCE_M : Number.POSITIVE_INFINITY,
  );
  const sizes = solid.sizes as readonly number[];
  switch (solid.kind) {
    case KIND.ball:
      carver.ball(sizes[0]!, sizes[1]!, sizes[2]!);
      break;
    case KIND.limb:
      carver.limb(sizes);
      break;
    case KIND.box:
      // The fourth size is added to all three half extents, since `box` places its faces at plus
      // and minus the values it receives.
      carver.box(sizes[0]! + sizes[3]!, sizes[1]! + sizes[3]!, sizes[2]! + sizes[3]!);
      break;
    case KIND.ring:
      carver.ring(sizes[0]!, sizes[1]!);
      break;
    case KIND.turned:
      carver.turned(sizes);
      break;
    case KIND.plate:
      carver.plate(sizes);
      break;
  }
  return carver.hull;
}

/**
 * `rise` is the y component of the outline's unit normal: -1 faces down, 0 sideways, 1 up. It has
 * to stay within -1 and 1, because `rings` takes the root of 1 - rise².
 */
type Outline = readonly (readonly [height: number, radius: number, rise: number])[];

/**
 * Meshes one solid in the coordinates of its frame. The shape methods append to the shared `hull`,
 * and every vertex goes through `corner`, which is where local coordinates become those of the
 * frame's surroundings.
 */
class SolidMesher {
  readonly hull = emptyHull();

  constructor(
    private readonly frame: Frame,
    private readonly patch: Patch,
    private readonly coarse: number,
    private readonly longest: number,
  ) {}

  /**
   * The normal is turned by the three axes only, without the frame's origin, and brought to length
   * 1 here, so callers may pass normals of other lengths.
   */
  private corner(point: Vec3, normal: Vec3): number {
    const { x, y, z } = this.frame;
    const facing: Vec3 = [
      x[0] * normal[0] + y[0] * normal[1] + z[0] * normal[2],
      x[1] * normal[0] + y[1] * normal[1] + z[1] * normal[2],
      x[2] * normal[0] + y[2] * normal[1] + z[2] * normal[2],
    ];
    return addCorner(this.hull, this.frame.point(...point), unit(facing));
  }

  private sidesFor(radius: number): number {
    // A chord of a circle with n sides lies at most radius * (1 - cos(π / n)) inside it; this
    // solves for n. With `coarse` 0.002 and radius 0.05 the ratio is 0.04, which gives 11.07 and,
    // rounded up to an even number, 12 sides. The limit of 0.5 and the smallest radius keep the
    // argument of `acos` valid for tiny or zero radii.
    const sides = Math.PI / Math.acos(1 - Math.min(0.5, this.coarse / Math.max(radius, 1e-4)));
    return Math.min(MAX_SIDES, Math.max(MIN_SIDES, Math.ceil(sides / 2) * 2));
  }

  /**
   * Rings around the y axis, lowest first. A ring with radius 0 is a single vertex. `flat` is the depth relative to the
   * width.
   */
  private rings(outline: Outline, sides: number, flat = 1): void {
    const rows = outline.map(([height, radius, rise]) => {
      if (radius < 1e-6) return [this.corner([0, height, 0], [0, rise < 0 ? -1 : 1, 0])];
      return Array.from({ length: sides }, (_, side) => {
        // The half step turns the sides towards the axes: with four sides the vertices lie at 45°,
        // 135° and so on.
        const angle = ((side + 0.5) / sides) * Math.PI * 2;
        const [x, z] = [Math.cos(angle), Math.sin(angle)];
        const out = Math.sqrt(1 - rise * rise);
        // Depth is multiplied by `flat` but the normal is divided by it, as the normal of an
        // ellipse requires. `corner` restores its length.
        return this.corner([x * radius, height, z * radius * flat], [x * out, rise, (z * out) / flat]);
      });
    });
    for (let row = 1; row < rows.length; row++) this.band(rows[row - 1]!, rows[row]!);
  }

  /**
   * Joins two rings, wrapping around at the last side. A row with one vertex acts as the tip of a
   * fan, and the triangle that would use that tip twice is left out. Two single vertices give no
   * triangles. The order of corners is free, since `addTriangle` orients them by their normals.
   */
  private band(low: readonly number[], high: readonly number[]): void {
    const sides = Math.max(low.length, high.length);
    const at = (row: readonly number[], side: number) => row[side % row.length]!;
    for (let side = 0; side < sides; side++) {
      if (low.length > 1)
        addTriangle(this.hull, at(low, side), at(low, side + 1), at(high, side), this.patch);
      if (high.length > 1)
        addTriangle(this.hull, at(low, side + 1), at(high, side + 1), at(high, side), this.patch);
    }
  }

  ball(rx: number, ry: number, rz: number): void {
    const sides = this.sidesFor(Math.max(rx, rz));
    const rows = Math.max(2, Math.round(this.sidesFor(ry) / 2));
    const rings = Array.from({ length: rows + 1 }, (_, row) => {
      const angle = (row / rows - 0.5) * Math.PI;
      const [across, up] = [Math.cos(angle), Math.sin(angle)];
      // The normal of an ellipsoid is proportional to (across / rx, up / ry), so dividing by this
      // length gives the `rise` that `rings` expects.
      const slope = Math.hypot(across / rx, up / ry);
      return [up * ry, row === 0 || row === rows ? 0 : across * rx, up / ry / slope] as const;
    });
    this.rings(rings, sides, rz / rx);
  }

  limb([long, start, end, swell, top, flat]: readonly number[]): void {
    const widest = Math.max(start!, end!) + Math.max(0, swell!);
    // The radius runs evenly from `start` to `end`, plus a parabolic bulge that is 0 at both ends
    // and reaches `swell` at `top`. With start 0.05, end 0.03, swell 0.01 and top 0.4, a share of
    // 0.2 gives 0.046 + 0.01 * 0.75 = 0.0535.
    const radiusAt = (share: number) => {
      const rise = share < top! ? share / top! : (1 - share) / (1 - top!);
      return start! + (end! - start!) * share + swell! * rise * (2 - rise);
    };
    const pieces = Math.max(1, Math.ceil(long! / this.longest));
    // A noticeable swelling gets five fixed positions, so that one ring lies on its peak.
    // Otherwise the length is divided evenly: 0.4 m with rings at most 0.17 m apart makes three
    // pieces and four rings.
    const shares =
      Math.abs(swell!) > this.coarse
        ? [0, top! / 2, top!, (1 + top!) / 2, 1]
        : Array.from({ length: pieces + 1 }, (_, piece) => piece / pieces);
    /** Angles of the rings on a round end, from its base. */
    const cap = (radius: number): readonly number[] => {
      // Small ends get no ring between base and tip and become plain cones.
      if (radius < this.coarse * 2.5) return [];
      return radius < this.coarse * 60 ? [0.75] : [0.4, 0.8, 1.2];
    };
    // Heights have to ascend, so the start cap, which is listed from its base, is reversed to run
    // from the tip upwards.
    const outline: (readonly [number, number, number])[] = [
      [-start!, 0, -1],
      ...cap(start!)
        .toReversed()
        .map((turn) => [-Math.sin(turn) * start!, Math.cos(turn) * start!, -Math.sin(turn)] as const),
      ...shares.map((share) => {
        // The slope is measured between two points 4% of the length apart. It is positive where
        // the limb narrows upwards, which tilts the normal up. A length of 0 divides by 1 instead.
        const slope = (radiusAt(share - 0.02) - radiusAt(share + 0.02)) / (long! * 0.04 || 1);
        return [share * long!, radiusAt(share), slope / Math.hypot(1, slope)] as const;
      }),
      ...cap(end!).map(
        (turn) => [long! + Math.sin(turn) * end!, Math.cos(turn) * end!, Math.sin(turn)] as const,
      ),
      [long! + end!, 0, 1],
    ];
    this.rings(outline, this.sidesFor(widest * Math.max(1, flat!)), flat!);
  }

  /** Solids of revolution: smooth where the outline bends slightly, with a hard edge where it bends strongly. */
  turned(sizes: readonly number[]): void {
    const points: [number, number][] = [];
    for (let at = 0; at < 12; at += 2) {
      const [height, radius] = [sizes[at]!, sizes[at + 1]!];
      const [low, inner] = points.at(-1) ?? [height, Number.NaN];
      // A repeated pair adds nothing and would form a segment without direction. The first pair is
      // compared with a radius of NaN, which equals nothing, so it is kept.
      if (low === height && inner === radius) continue;
      const pieces = Math.max(1, Math.ceil((height - low) / this.longest));
      for (let piece = 1; piece <= pieces; piece++) {
        const share = piece / pieces;
        // At share 1 the radius is taken directly, because interpolating from the NaN of the first
        // pair would give NaN.
        points.push([low + (height - low) * share, share === 1 ? radius : inner + (radius - inner) * share]);
      }
    }
    // Points on the axis close the outline at the bottom and top. Their segments are the flat end
    // faces, hence the fixed rises of -1 and 1 below.
    const whole: [number, number][] = [[points[0]![0], 0], ...points, [points.at(-1)![0], 0]];
    const sides = this.sidesFor(Math.max(...points.map(([, radius]) => radius)));
    const rises = whole.slice(1).map(([height, radius], at) => {
      const [low, inner] = whole[at]!;
      const long = Math.hypot(height - low, radius - inner) || 1;
      return at === 0 ? -1 : at === whole.length - 2 ? 1 : (inner - radius) / long;
    });
    // This is the cosine between two segment normals. Rises of 0 and 0.6 give 0.8 and stay smooth;
    // an end face at -1 against an upright wall at 0 gives 0 and makes a hard edge.
    const soft = (a: number, b: number) => a * b + Math.sqrt((1 - a * a) * (1 - b * b)) > SOFT;
    for (let from = 0; from < rises.length; ) {
      let to = from + 1;
      while (to < rises.length && soft(rises[to - 1]!, rises[to]!)) to++;
      // Each run of smooth segments gets its own rings. The point where two runs meet belongs to
      // both, so its vertices exist twice with different normals, which makes the edge hard.
      const rings = whole.slice(from, to + 1).map(([height, radius], at) => {
        // A ring averages the rises of the segments below and above it; at the ends of a run both
        // indices are held to the one segment inside.
        const one = rises[Math.max(from, from + at - 1)]!;
        const other = rises[Math.min(to - 1, from + at)]!;
        return [height, radius, (one + other) / 2] as const;
      });
      this.rings(rings, sides);
      from = to;
    }
  }

  box(x: number, y: number, z: number): void {
    const half = [x, y, z];
    for (let axis = 0; axis < 3; axis++) {
      for (const side of [1, -1]) {
        // Every face has four vertices of its own, because the shared normals of neighbouring
        // faces would round off the edges. They go around the face, so 0-1-2 and 0-2-3 fill it.
        const corners = [
          [-1, -1],
          [1, -1],
          [1, 1],
          [-1, 1],
        ].map(([a, b]) => {
          const spot: [number, number, number] = [0, 0, 0];
          const facing: [number, number, number] = [0, 0, 0];
          spot[axis] = half[axis]! * side;
          spot[(axis + 1) % 3] = half[(axis + 1) % 3]! * a!;
          spot[(axis + 2) % 3] = half[(axis + 2) % 3]! * b!;
          facing[axis] = side;
          return this.corner(spot, facing);
        });
        addTriangle(this.hull, corners[0]!, corners[1]!, corners[2]!, this.patch);
        addTriangle(this.hull, corners[0]!, corners[2]!, corners[3]!, this.patch);
      }
    }
  }

  ring(radius: number, thickness: number): void {
    const sides = this.sidesFor(radius);
    const around = thickness < this.coarse * 6 ? 4 : 6;
    const rows = Array.from({ length: around }, (_, row) => {
      const turn = (row / around) * Math.PI * 2;
      const reach = radius + Math.cos(turn) * thickness;
      return Array.from({ length: sides }, (_, side) => {
        const angle = (side / sides) * Math.PI * 2;
        const [x, z] = [Math.cos(angle), Math.sin(angle)];
        return this.corner(
          [x * reach, Math.sin(turn) * thickness, z * reach],
          [x * Math.cos(turn), Math.sin(turn), z * Math.cos(turn)],
        );
      });
    });
    // The last row is joined to the first again, which closes the tube.
    for (let row = 0; row < around; row++) this.band(rows[row]!, rows[(row + 1) % around]!);
  }

  /** Both faces of the plate, and its narrow sides. */
  plate(sizes: readonly number[]): void {
    const corners = [0, 3, 6].map((at): Vec3 => [sizes[at]!, sizes[at + 1]!, sizes[at + 2]!]);
    const [a, b, c] = corners as [Vec3, Vec3, Vec3];
    const [u, v] = [b, c].map((point): Vec3 => [point[0] - a[0], point[1] - a[1], point[2] - a[2]]);
    const away = unit([
      u![1] * v![2] - u![2] * v![1],
      u![2] * v![0] - u![0] * v![2],
      u![0] * v![1] - u![1] * v![0],
    ]);
    // The corners are moved this far to both sides, so the plate is twice as thick as this value.
    const thick = sizes[9]!;
    const middle: Vec3 = [(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3, (a[2] + b[2] + c[2]) / 3];
    const put = (point: Vec3, side: number, facing: Vec3) =>
      this.corner(
        [
          point[0] + away[0] * thick * side,
          point[1] + away[1] * thick * side,
          point[2] + away[2] * thick * side,
        ],
        facing,
      );
    for (const side of [1, -1]) {
      const facing: Vec3 = [away[0] * side, away[1] * side, away[2] * side];
      const [i, j, k] = corners.map((point) => put(point, side, facing));
      addTriangle(this.hull, i!, j!, k!, this.patch);
    }
    for (let from = 0; from < 3; from++) {
      const [one, next] = [corners[from]!, corners[(from + 1) % 3]!];
      // Points from the centre of the triangle to the middle of the edge, so each narrow side
      // faces outwards with its own vertices.
      const out = unit([
        (one[0] + next[0]) / 2 - middle[0],
        (one[1] + next[1]) / 2 - middle[1],
        (one[2] + next[2]) / 2 - middle[2],
      ]);
      const [i, j, k, l] = [put(one, 1, out), put(next, 1, out), put(next, -1, out), put(one, -1, out)];
      addTriangle(this.hull, i, j, k, this.patch);
      addTriangle(this.hull, i, k, l, this.patch);
    }
  }
}
