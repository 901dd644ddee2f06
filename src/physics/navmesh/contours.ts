/** Traces the outline of each region and simplifies it. */

import { type NavAgent, neighbour, type Span, type SpanField } from './spans';

export interface ContourPoint {
  /** In cells. */
  readonly x: number;
  readonly z: number;
  readonly y: number;
  /** Region on the other side of the edge that begins here; 0 for a wall or a drop. */
  readonly beyond: number;
}

export interface Contour {
  readonly reg: number;
  readonly points: readonly ContourPoint[];
}

export function buildContours(field: SpanField, agent: NavAgent): Contour[] {
  const done = new Map<Span, number>();
  const contours: Contour[] = [];
  const beyond = (span: Span, side: number) => {
    const next = neighbour(field, span, side, agent);
    return next?.walkable ? next.reg : 0;
  };
  for (const cell of field.spans) {
    for (const span of cell ?? []) {
      if (!span.walkable) continue;
      for (let side = 0; side < 4; side++) {
        if ((done.get(span) ?? 0) & (1 << side) || beyond(span, side) === span.reg) continue;
        const points = simplify(trace(field, agent, span, side, beyond, done), agent.maxError / agent.cs);
        if (points.length >= 3) contours.push({ reg: span.reg, points });
      }
    }
  }
  return contours;
}

/** Corner of a cell at the end of each side, clockwise seen from above. */
const CORNERS: readonly (readonly [dx: number, dz: number])[] = [
  [0, 1],
  [1, 1],
  [1, 0],
  [0, 0],
];

function trace(
  field: SpanField,
  agent: NavAgent,
  start: Span,
  startSide: number,
  beyond: (span: Span, side: number) => number,
  done: Map<Span, number>,
): ContourPoint[] {
  const points: ContourPoint[] = [];
  let span = start;
  let side = startSide;
  do {
    const other = beyond(span, side);
    if (other !== span.reg) {
      const [dx, dz] = CORNERS[side]!;
      const ahead = neighbour(field, span, side, agent);
      const aside = neighbour(field, span, (side + 1) & 3, agent);
      const y = Math.max(span.y, ahead?.y ?? span.y, aside?.y ?? span.y);
      points.push({ x: span.column + dx, z: span.row + dz, y, beyond: other });
      done.set(span, (done.get(span) ?? 0) | (1 << side));
      side = (side + 1) & 3;
    } else {
      span = neighbour(field, span, side, agent)!;
      side = (side + 3) & 3;
    }
  } while (span !== start || side !== startSide);
  // Each point was recorded at the end of its edge, so the next one has the data of the edge that begins here.
  return points.map((point, i) => ({ ...point, beyond: points[(i + 1) % points.length]!.beyond }));
}

/**
 * Keeps the points where the neighbour changes, and along walls those that are further than `error` from the straight
 * line.
 */
function simplify(points: readonly ContourPoint[], error: number): ContourPoint[] {
  const count = points.length;
  const kept = new Set<number>();
  for (let i = 0; i < count; i++) {
    if (points[i]!.beyond !== points[(i + count - 1) % count]!.beyond) kept.add(i);
  }
  if (kept.size < 2) {
    // One neighbour all around: start with the two points that are farthest apart.
    const first = kept.size === 1 ? [...kept][0]! : 0;
    const from = points[first]!;
    let farthest = first;
    let away = -1;
    for (const [i, { x, z }] of points.entries()) {
      const distance = Math.hypot(x - from.x, z - from.z);
      if (distance > away) {
        away = distance;
        farthest = i;
      }
    }
    kept.add(first).add(farthest);
  }
  const open = [...kept]
    .sort((a, b) => a - b)
    .map((from, i, all) => [from, all[(i + 1) % all.length]!] as const);
  for (let piece = open.pop(); piece; piece = open.pop()) {
    const [from, to] = piece;
    const length = (to - from + count) % count || count;
    // Edges between two regions stay straight, so that both have the same one.
    if (length < 2 || points[from]!.beyond !== 0) continue;
    let worst = error;
    let at = -1;
    for (let step = 1; step < length; step++) {
      const i = (from + step) % count;
      const off = distanceToLine(points[i]!, points[from]!, points[to]!);
      if (off > worst) {
        worst = off;
        at = i;
      }
    }
    if (at < 0) continue;
    kept.add(at);
    open.push([from, at], [at, to]);
  }
  return [...kept].sort((a, b) => a - b).map((i) => points[i]!);
}

function distanceToLine(point: ContourPoint, a: ContourPoint, b: ContourPoint): number {
  const dx = b.x - a.x;
  const dz = b.z - a.z;
  const squared = dx * dx + dz * dz;
  const share =
    squared > 0 ? Math.min(1, Math.max(0, ((point.x - a.x) * dx + (point.z - a.z) * dz) / squared)) : 0;
  return Math.hypot(point.x - a.x - dx * share, point.z - a.z - dz * share);
}
