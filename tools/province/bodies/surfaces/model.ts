/** Surfaces of whole things: what flows together gets a net, what stands alone is carved, what nobody sees is left out. */

import type { Vec3 } from '../../../../src/core/units';
import { Question } from '../../art/solids/question';
import { type Blend, KIND, type Material, type Part, type Solid } from '../../art/solids/solid';
import { carved } from './carve';
import { type Hull, joined, kept, type Patch } from './hull';
import { netOver } from './net';
import { partAt } from './parting';
import { thinned } from './thin';

/** Metres between the corners of a net before it is thinned out. */
const FINEST = 0.0028;
const COARSEST = 0.013;
/** Metres inside something else at which a corner is out of sight. */
const BURIED = 0.0015;

export interface Detail {
  /** Metres that a surface may lose where it is thinned out. */
  readonly within: number;
  /** What hides parts of them; by default only they themselves. */
  readonly among?: readonly Part[];
  /** Bends with the body all along its length. */
  readonly bends?: boolean;
}

const patchOf = (material: Material): Patch => ({ piece: '', material });

export function modelled(parts: readonly Part[], detail: Detail): Hull {
  const { within, bends = false } = detail;
  const alone = (solid: Solid) => carved(solid, patchOf(solid.material), within, bends);
  const hulls = parts.map((part) => {
    if (!('parts' in part)) return alone(part);
    const [first] = part.parts;
    if (part.parts.length === 1) return alone(first!);
    const net = netOver(part, stepFor(part), patchOf(first!.material));
    partByColour(net, part);
    return smoothed(thinned(net, within), new Question([part]));
  });
  return seen(joined(hulls), detail.among ?? parts);
}

/** Where solids of another colour are nearer than those of the first, theirs is seen. */
function partByColour(net: Hull, { parts }: Blend): void {
  const colourOf = ({ material: { ramp, tone } }: Solid) => `${ramp} ${tone}`;
  const colours = [...new Set(parts.map(colourOf))];
  const [first, ...others] = colours.map((colour) => parts.filter((part) => colourOf(part) === colour));
  const own = new Question(first!);
  for (const solids of others) {
    const other = new Question(solids);
    partAt(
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

/** Corners look where the surface beside them looks. */
export function smoothed(hull: Hull, question: Question): Hull {
  const normals = hull.points.flatMap((_, at): Vec3 | [] => {
    if (at % 3 !== 0) return [];
    return question.onSurface(hull.points.slice(at, at + 3) as unknown as Vec3)[1];
  });
  return { ...hull, normals };
}

/** Without triangles that lie inside other parts. */
function seen(hull: Hull, parts: readonly Part[]): Hull {
  const question = new Question(parts);
  const { points, triangles } = hull;
  const buried = Array.from(
    { length: points.length / 3 },
    (_, at) => question.distance(points[at * 3]!, points[at * 3 + 1]!, points[at * 3 + 2]!) < -BURIED,
  );
  return kept(hull, (triangle) => {
    const corners = triangles.slice(triangle * 3, triangle * 3 + 3);
    if (!corners.every((corner) => buried[corner])) return true;
    const middle = [0, 1, 2].map((axis) =>
      corners.reduce((sum, corner) => sum + points[corner * 3 + axis]! / 3, 0),
    );
    return question.distance(middle[0]!, middle[1]!, middle[2]!) >= -BURIED;
  });
}
