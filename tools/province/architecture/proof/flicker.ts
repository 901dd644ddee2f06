/** Finds overlapping faces in the same plane, which would flicker (z-fighting). */

import type { CpuMesh, ScenePart } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import { faceNormal, placed } from '../kit/mesh';

/** Planes closer than this flicker when seen from across a street. */
const SAME_PLANE = 0.004;
/** Smallest overlap that counts, in square metres. */
const SMALL = 0.04;

type Point = readonly [number, number];
type Triangle = readonly [Vec3, Vec3, Vec3];

/**
 * Corners come out in the space of the part, so that faces of different models can be compared.
 */
function trianglesOf(part: ScenePart, models: ReadonlyMap<number, CpuMesh>): Triangle[] {
  return part.models.flatMap(({ modelId, position, yaw }) => {
    const { positions, indices } = models.get(modelId)!;
    const corner = (at: number): Vec3 => {
      const from = indices[at]! * 3;
      return placed([positions[from]!, positions[from + 1]!, positions[from + 2]!], position, yaw);
    };
    return Array.from(
      { length: indices.length / 3 },
      (_, i): Triangle => [corner(i * 3), corner(i * 3 + 1), corner(i * 3 + 2)],
    );
  });
}

/** Twice the area; positive for counter-clockwise vertices. */
function twiceArea(outline: readonly Point[]): number {
  // Shoelace sum: the square (0,0), (1,0), (1,1), (0,1) gives 0 + 1 + 1 + 0 = 2, twice its area of
  // 1.
  return outline.reduce((sum, [x, y], i) => {
    const next = outline[(i + 1) % outline.length]!;
    return sum + x * next[1] - next[0] * y;
  }, 0);
}

/**
 * Clips a against the three edges of triangle b, one after the other, and measures what is left.
 * Both must be counter-clockwise, because a point counts as inside when it lies to the left of an
 * edge or on it.
 */
function sharedArea(a: readonly Point[], b: readonly Point[]): number {
  let rest = a;
  for (let i = 0; i < 3 && rest.length > 2; i++) {
    const [from, to] = [b[i]!, b[(i + 1) % 3]!];
    const side = ([x, y]: Point): number =>
      (to[0] - from[0]) * (y - from[1]) - (to[1] - from[1]) * (x - from[0]);
    rest = rest.flatMap((point, at) => {
      const next = rest[(at + 1) % rest.length]!;
      const [here, there] = [side(point), side(next)];
      const kept = here >= 0 ? [point] : [];
      if (here >= 0 === there >= 0) return kept;
      // The edge crosses the clipping line here. With side values 3 and -1 the share is 3 / 4 of
      // the way; the signs differ, so the divisor is not zero.
      const share = here / (here - there);
      return [
        ...kept,
        [point[0] + (next[0] - point[0]) * share, point[1] + (next[1] - point[1]) * share] as const,
      ];
    });
  }
  return rest.length > 2 ? twiceArea(rest) / 2 : 0;
}

/**
 * Groups faces by plane first, so that the costly overlap test runs only within a group. A face is
 * reported with the first later face that overlaps it, not with all of them.
 */
export function findFlicker(part: ScenePart, models: ReadonlyMap<number, CpuMesh>): string[] {
  const planes = new Map<string, { flat: Point[]; at: Vec3 }[]>();
  for (const corners of trianglesOf(part, models)) {
    const normal = faceNormal(corners);
    const distance = corners[0].reduce((sum, value, i) => sum + value * normal[i]!, 0);
    // Drops an axis along which the normal is long, so that the face does not shrink to a line: a
    // floor with normal (0, 1, 0) keeps x and z.
    const axes =
      Math.abs(normal[1]) > 0.7 ? [0, 2] : Math.abs(normal[0]) > Math.abs(normal[2]) ? [1, 2] : [0, 1];
    const flat = corners.map((corner): Point => [corner[axes[0]!]!, corner[axes[1]!]!]);
    if (twiceArea(flat) < 0) flat.reverse();
    // The sign of the normal is part of the key, so faces that look in opposite directions are not
    // compared. A floor at height 1.2 gets the step 1.2 / 0.004 = 300.
    const plane = `${normal.map((value) => Math.round(value * 200))} ${Math.round(distance / SAME_PLANE)}`;
    const known = planes.get(plane);
    if (known) known.push({ flat, at: corners[0] });
    else planes.set(plane, [{ flat, at: corners[0] }]);
  }
  const found: string[] = [];
  for (const faces of planes.values()) {
    faces.forEach(({ flat, at }, index) => {
      const other = faces.slice(index + 1).find((face) => sharedArea(flat, face.flat) > SMALL);
      if (other) found.push(`${at.map((v) => v.toFixed(1))} and ${other.at.map((v) => v.toFixed(1))}`);
    });
  }
  return found;
}
