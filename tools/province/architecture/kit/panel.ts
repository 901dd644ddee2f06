/**
 * Flat panels with openings: walls with doors and windows, floors with stairwells. Panels have no gaps at shared edges.
 */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { type MeshBuilder, SURFACE_METRES, type Uv } from './mesh';

/** A hole in a panel, measured from the panel's lower left corner. */
export interface Opening {
  readonly left: number;
  readonly bottom: number;
  readonly width: number;
  readonly height: number;
  /** Has a round arch on top, half as high as the hole is wide. */
  readonly arched?: boolean | undefined;
  /** Material that fills the hole, `depth` metres behind the panel. Without it the hole is open. */
  readonly fill?: Surface | undefined;
  readonly depth?: number | undefined;
  /** Material of the hole's sides. */
  readonly frame?: Surface | undefined;
}

export interface Panel {
  readonly surface: Surface;
  /** Lower left corner. */
  readonly origin: Vec3;
  /** Unit vectors to the right and up, as seen from the front. */
  readonly right: Vec3;
  readonly up: Vec3;
  readonly width: number;
  readonly height: number;
  readonly openings?: readonly Opening[] | undefined;
}

/** Surfaces with posts and rails. Their texture must end exactly at the end of the wall. */
const FRAMED: ReadonlySet<Surface> = new Set<Surface>([
  'timberPlaster',
  'panelling',
  'bookshelf',
  'wineRack',
  'shelfGoods',
  'shelfPotions',
]);

const ARCH_STEPS = 3;
const EPSILON = 1e-6;

function repeats(length: number): number {
  return Math.max(1, Math.round(length / SURFACE_METRES));
}

interface Strip {
  readonly from: number;
  readonly to: number;
  /** Solid ranges, bottom and top. */
  readonly solid: readonly (readonly [number, number])[];
  /** Heights at which the panel has vertices. */
  readonly corners: readonly number[];
}

/**
 * A filled opening without depth is drawn in front of the wall, which stays whole. That needs a tenth of the triangles.
 */
const isFlat = ({ fill, depth = 0 }: Opening): boolean => fill !== undefined && depth === 0;
const FLAT_PANEL_OFFSET = 0.04;

function strips(panel: Panel): Strip[] {
  const openings = (panel.openings ?? []).filter((opening) => !isFlat(opening));
  const cuts = new Set([0, panel.width]);
  for (const { left, width, arched } of openings) {
    cuts.add(left).add(left + width);
    // The arch touches the wall above it in its middle.
    if (arched) cuts.add(left + width / 2);
  }
  const sorted = [...cuts].filter((x) => x >= 0 && x <= panel.width).sort((a, b) => a - b);
  const result: Strip[] = [];
  for (let i = 1; i < sorted.length; i++) {
    const from = sorted[i - 1]!;
    const to = sorted[i]!;
    if (to - from < EPSILON) continue;
    const middle = (from + to) / 2;
    const holes = openings
      .filter(({ left, width }) => left < middle && left + width > middle)
      .sort((a, b) => a.bottom - b.bottom);
    const solid: [number, number][] = [];
    let height = 0;
    for (const hole of holes) {
      if (hole.bottom - height > EPSILON) solid.push([height, hole.bottom]);
      height = Math.max(height, hole.bottom + hole.height);
    }
    if (panel.height - height > EPSILON) solid.push([height, panel.height]);
    const springs = holes
      .filter((hole) => hole.arched)
      .map((hole) => hole.bottom + hole.height - hole.width / 2);
    result.push({ from, to, solid, corners: [...solid.flat(), ...springs] });
  }
  return result;
}

/** Heights of the neighbour's vertices along a shared edge. Using the same vertices avoids gaps. */
function edge(neighbour: Strip | undefined, bottom: number, top: number): number[] {
  const inner = (neighbour?.corners ?? []).filter((y) => y > bottom + EPSILON && y < top - EPSILON);
  return [bottom, ...[...new Set(inner)].sort((a, b) => a - b), top];
}

export function drawPanel(builder: MeshBuilder, panel: Panel): void {
  const { surface, origin, right, up, width, height } = panel;
  const framed = FRAMED.has(surface);
  const point = (x: number, y: number, back = 0): Vec3 => {
    const depth = inward(panel);
    return [
      origin[0] + right[0] * x + up[0] * y + depth[0] * back,
      origin[1] + right[1] * x + up[1] * y + depth[1] * back,
      origin[2] + right[2] * x + up[2] * y + depth[2] * back,
    ];
  };
  const uv = (x: number, y: number): Uv => [(x / width) * repeats(width), (1 - y / height) * repeats(height)];
  const draw = (corners: readonly (readonly [number, number])[]): void =>
    builder.face(
      surface,
      corners.map(([x, y]) => point(x, y)),
      framed ? { uvs: corners.map(([x, y]) => uv(x, y)) } : {},
    );

  const all = strips(panel);
  all.forEach((strip, index) => {
    for (const [bottom, top] of strip.solid) {
      const lefts = edge(all[index - 1], bottom, top);
      const rights = edge(all[index + 1], bottom, top);
      // Joins the vertices of the two edges from the bottom up.
      let l = 0;
      let r = 0;
      while (l < lefts.length - 1 || r < rights.length - 1) {
        const leftNext = lefts[l + 1] ?? Number.POSITIVE_INFINITY;
        const rightNext = rights[r + 1] ?? Number.POSITIVE_INFINITY;
        if (Math.abs(leftNext - rightNext) < EPSILON) {
          draw([
            [strip.from, lefts[l]!],
            [strip.to, rights[r]!],
            [strip.to, rightNext],
            [strip.from, leftNext],
          ]);
          l++;
          r++;
        } else if (leftNext < rightNext) {
          draw([
            [strip.from, lefts[l]!],
            [strip.to, rights[r]!],
            [strip.from, leftNext],
          ]);
          l++;
        } else {
          draw([
            [strip.from, lefts[l]!],
            [strip.to, rights[r]!],
            [strip.to, rightNext],
          ]);
          r++;
        }
      }
    }
  });
  for (const opening of panel.openings ?? []) drawOpening(builder, opening, surface, point, draw);
}

function inward({ right, up }: Panel): Vec3 {
  // Away from the viewer: in these coordinates right × up points into the panel.
  return [
    right[1] * up[2] - right[2] * up[1],
    right[2] * up[0] - right[0] * up[2],
    right[0] * up[1] - right[1] * up[0],
  ];
}

/** Draws the sides, the arch and the filling of a hole. */
function drawOpening(
  builder: MeshBuilder,
  opening: Opening,
  surface: Surface,
  point: (x: number, y: number, back?: number) => Vec3,
  draw: (corners: readonly (readonly [number, number])[]) => void,
): void {
  const { left, bottom, width, height, fill } = opening;
  const depth = isFlat(opening) ? -FLAT_PANEL_OFFSET : (opening.depth ?? 0);
  if (opening.arched && isFlat(opening)) throw new Error('[panel] an arch needs depth before what fills it');
  const { arched } = opening;
  const frame = opening.frame ?? surface;
  const top = bottom + height;
  const middle = left + width / 2;
  const outline: (readonly [number, number])[] = [
    [left, bottom],
    [left + width, bottom],
  ];
  if (arched) {
    const radius = width / 2;
    const arc = (step: number): readonly [number, number] => {
      const angle = (step / (2 * ARCH_STEPS)) * Math.PI;
      return [middle + Math.cos(angle) * radius, top - radius + Math.sin(angle) * radius];
    };
    for (let step = 0; step <= 2 * ARCH_STEPS; step++) outline.push(arc(step));
    for (let step = 0; step < ARCH_STEPS; step++) {
      draw([[left + width, top], arc(step + 1), arc(step)]);
      draw([[left, top], arc(2 * ARCH_STEPS - step), arc(2 * ARCH_STEPS - step - 1)]);
    }
  } else {
    outline.push([left + width, top], [left, top]);
  }
  if (depth > 0) {
    outline.forEach(([x, y], index) => {
      const [nextX, nextY] = outline[(index + 1) % outline.length]!;
      if (Math.hypot(nextX - x, nextY - y) < EPSILON) return;
      builder.face(frame, [point(x, y), point(nextX, nextY), point(nextX, nextY, depth), point(x, y, depth)]);
    });
  }
  if (fill) {
    // A whole rectangle even under an arch: the wall in front hides its corners.
    builder.picture(fill, [
      point(left, bottom, depth),
      point(left + width, bottom, depth),
      point(left + width, top, depth),
      point(left, top, depth),
    ]);
  }
}

/** A vertical wall; left and right as seen from the front. */
export function drawWall(
  builder: MeshBuilder,
  surface: Surface,
  left: readonly [x: number, z: number],
  right: readonly [x: number, z: number],
  bottom: number,
  top: number,
  openings?: readonly Opening[],
): void {
  const width = Math.hypot(right[0] - left[0], right[1] - left[1]);
  drawPanel(builder, {
    surface,
    origin: [left[0], bottom, left[1]],
    right: [(right[0] - left[0]) / width, 0, (right[1] - left[1]) / width],
    up: [0, 1, 0],
    width,
    height: top - bottom,
    openings,
  });
}
