/**
 * Surfaces of whole objects: smooth unions are meshed on a grid, single solids directly. Hidden triangles are left out.
 */

import type { Vec3 } from '../../../../src/core/units';
import { type Blend, KIND, type Material, type Part, type Solid } from '../../art/solids/solid';
import { SurfaceQuery } from '../../art/solids/surfaceQuery';
import { combineHulls, filterTriangles, type Hull, type Patch } from './hull';
import { meshSolid } from './meshSolid';
import { meshUnion } from './meshUnion';
import { simplify } from './simplify';
import { splitAt } from './splitting';

/** Limits of the grid's cell size before simplification, in metres. */
const FINEST = 0.0028;
const COARSEST = 0.013;
/** Depth inside another part at which a vertex counts as hidden, in metres. */
const HIDDEN_DEPTH_M = 0.0015;

export interface Detail {
  /** Largest deviation by simplification, in metres. */
  readonly within: number;
  /** Parts that may hide others. Default: the parts themselves. */
  readonly among?: readonly Part[];
  /** Bends with the body along its whole length. */
  readonly bends?: boolean;
}

const patchOf = (material: Material): Patch => ({ piece: '', material });

export function meshParts(parts: readonly Part[], detail: Detail): Hull {
  const { within, bends = false } = detail;
  const alone = (solid: Solid) => meshSolid(solid, patchOf(solid.material), within, bends);
  const hulls = parts.map((part) => {
    if (!('parts' in part)) return alone(part);
    const [first] = part.parts;
    if (part.parts.length === 1) return alone(first!);
    const net = meshUnion(part, stepFor(part), patchOf(first!.material));
    partByColour(net, part);
    return withExactNormals(simplify(net, within), new SurfaceQuery([part]));
  });
  return seen(combineHulls(hulls), detail.among ?? parts);
}

/** Gives each triangle the colour of the nearest solid. */
function partByColour(net: Hull, { parts }: Blend): void {
  const colourOf = ({ material: { ramp, tone } }: Solid) => `${ramp} ${tone}`;
  const colours = [...new Set(parts.map(colourOf))];
  const [first, ...others] = colours.map((colour) => parts.filter((part) => colourOf(part) === colour));
  const own = new SurfaceQuery(first!);
  for (const solids of others) {
    const other = new SurfaceQuery(solids);
    splitAt(
      net,
      net.patches[0]!,
      patchOf(solids[0]!.material),
      (point) => own.distance(...point) - other.distance(...point),
    );
  }
}

function stepFor({ parts }: Blend): number {
  return Math.min(COARSEST, Math.max(FINEST, Math.min(...parts.map(thinnest)) * 0.64));
}

function thinnest({ kind, sizes }: Solid): number {
  if (kind === KIND.ball) return Math.min(...sizes);
  if (kind === KIND.limb) return Math.max(0.006, Math.min(sizes[1]!, sizes[2]!)) * Math.min(1, sizes[5]!);
  return Math.min(...sizes.slice(0, 3));
}

/** Takes the vertex normals from the exact surface. */
export function withExactNormals(hull: Hull, question: SurfaceQuery): Hull {
  const normals = hull.points.flatMap((_, at): Vec3 | [] => {
    if (at % 3 !== 0) return [];
    return question.onSurface(hull.points.slice(at, at + 3) as unknown as Vec3)[1];
  });
  return { ...hull, normals };
}

/** Removes triangles inside other parts. */
function seen(hull: Hull, parts: readonly Part[]): Hull {
  const question = new SurfaceQuery(parts);
  const { points, triangles } = hull;
  const buried = Array.from(
    { length: points.length / 3 },
    (_, at) => question.distance(points[at * 3]!, points[at * 3 + 1]!, points[at * 3 + 2]!) < -HIDDEN_DEPTH_M,
  );
  return filterTriangles(hull, (triangle) => {
    const corners = triangles.slice(triangle * 3, triangle * 3 + 3);
    if (!corners.every((corner) => buried[corner])) return true;
    const middle = [0, 1, 2].map((axis) =>
      corners.reduce((sum, corner) => sum + points[corner * 3 + axis]! / 3, 0),
    );
    return question.distance(middle[0]!, middle[1]!, middle[2]!) >= -HIDDEN_DEPTH_M;
  });
}
