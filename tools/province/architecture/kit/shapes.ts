/** Basic shapes. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { type MeshBuilder, SURFACE_METRES } from './mesh';

/**
 * South is the face at the lower z and north the one at the higher z; west and east are the lower
 * and higher x.
 */
export type Side = 'north' | 'east' | 'south' | 'west' | 'top' | 'bottom';

/**
 * Without an entry for the top or bottom, that face takes the surface of the whole box. The four
 * upright faces have no entry of their own.
 */
export interface BoxLook {
  readonly top?: Surface;
  readonly bottom?: Surface;
  /** Faces to leave out, because they are never visible. */
  readonly hidden?: readonly Side[];
}

/**
 * Each coordinate of min must be below that of max. If one pair is swapped, the order of the
 * corners turns round and the faces look inwards.
 */
export function drawBox(b: MeshBuilder, surface: Surface, min: Vec3, max: Vec3, look: BoxLook = {}): void {
  const [x0, y0, z0] = min;
  const [x1, y1, z1] = max;
  // Seen from outside, the corners of the six faces run round in the same sense. The other shapes
  // here keep to that order too, so a new face has to follow it.
  const faces: Record<Side, readonly [Vec3, Vec3, Vec3, Vec3]> = {
    south: [
      [x0, y0, z0],
      [x1, y0, z0],
      [x1, y1, z0],
      [x0, y1, z0],
    ],
    north: [
      [x1, y0, z1],
      [x0, y0, z1],
      [x0, y1, z1],
      [x1, y1, z1],
    ],
    west: [
      [x0, y0, z1],
      [x0, y0, z0],
      [x0, y1, z0],
      [x0, y1, z1],
    ],
    east: [
      [x1, y0, z0],
      [x1, y0, z1],
      [x1, y1, z1],
      [x1, y1, z0],
    ],
    top: [
      [x0, y1, z0],
      [x1, y1, z0],
      [x1, y1, z1],
      [x0, y1, z1],
    ],
    bottom: [
      [x0, y0, z1],
      [x1, y0, z1],
      [x1, y0, z0],
      [x0, y0, z0],
    ],
  };
  for (const side of Object.keys(faces) as Side[]) {
    if (look.hidden?.includes(side)) continue;
    const own = side === 'top' ? look.top : side === 'bottom' ? look.bottom : undefined;
    b.face(own ?? surface, faces[side]);
  }
}

/** A vertical round column, optionally wider or narrower at its top, with smooth sides. */
export function drawColumn(
  b: MeshBuilder,
  surface: Surface,
  middle: readonly [x: number, z: number],
  bottom: number,
  top: number,
  radius: number,
  options: {
    /**
     * A top radius of 0 makes a point, and then no cap is drawn even if one is asked for.
     */
    readonly topRadius?: number;
    readonly sides?: number;
    readonly capped?: boolean;
    readonly footed?: boolean;
  } = {},
): void {
  const sides = options.sides ?? 8;
  const topRadius = options.topRadius ?? radius;
  const rim = (step: number, r: number, y: number): Vec3 => {
    const angle = (step / sides) * 2 * Math.PI;
    return [middle[0] + Math.cos(angle) * r, y, middle[1] + Math.sin(angle) * r];
  };
  // A whole number of repeats makes the texture meet itself where the last side touches the first.
  // Rounding stretches it a little, and a thin column still gets one repeat.
  const around = Math.max(1, Math.round((2 * Math.PI * radius) / SURFACE_METRES));
  const up = (top - bottom) / SURFACE_METRES;
  for (let step = 0; step < sides; step++) {
    // Neighbouring sides compute the same normal for the edge between them, which makes the column
    // look round. The normals stay level even if the column tapers.
    const normals = [step, step + 1].map((s): Vec3 => {
      const angle = (s / sides) * 2 * Math.PI;
      return [Math.cos(angle), 0, Math.sin(angle)];
    });
    const u = [(step / sides) * around, ((step + 1) / sides) * around] as const;
    b.face(
      surface,
      [
        rim(step, radius, bottom),
        rim(step + 1, radius, bottom),
        rim(step + 1, topRadius, top),
        rim(step, topRadius, top),
      ],
      {
        normals: [normals[0]!, normals[1]!, normals[1]!, normals[0]!],
        uvs: [
          [u[0], up],
          [u[1], up],
          [u[1], 0],
          [u[0], 0],
        ],
      },
    );
  }
  // Going round backwards makes the underside face down, while the cap below goes forwards and
  // faces up.
  if (options.footed) {
    b.face(
      surface,
      Array.from({ length: sides }, (_, step) => rim(sides - step, radius, bottom)),
    );
  }
  if (options.capped && topRadius > 0) {
    b.face(
      surface,
      Array.from({ length: sides }, (_, step) => rim(step, topRadius, top)),
    );
  }
}

/** A pointed or truncated roof with many sides, as on towers. */
export function drawCone(
  b: MeshBuilder,
  surface: Surface,
  middle: readonly [x: number, z: number],
  bottom: number,
  top: number,
  radius: number,
  sides = 8,
): void {
  const rim = (step: number): Vec3 => {
    const angle = (step / sides) * 2 * Math.PI;
    return [middle[0] + Math.cos(angle) * radius, bottom, middle[1] + Math.sin(angle) * radius];
  };
  // Each side is a triangle up to the same tip, without normals of its own. The base is closed
  // afterwards, in reverse order so that it faces down.
  for (let step = 0; step < sides; step++) {
    b.face(surface, [rim(step), rim(step + 1), [middle[0], top, middle[1]]]);
  }
  b.face(
    surface,
    Array.from({ length: sides }, (_, step) => rim(sides - step)),
  );
}

/** Highest step that characters climb without slowing down. */
export const EASY_STEP = 0.2;

/** What the front of a step and its worn edge are made of, by the material of the stairs. */
const STEP_PARTS: Readonly<Partial<Record<Surface, readonly [riser: Surface, edge: Surface]>>> = {
  floorBoards: ['woodDark', 'woodLight'],
  woodLight: ['woodDark', 'floorBoards'],
  flagstones: ['castleStone', 'ashlar'],
  chequerFloor: ['panelling', 'marble'],
  dungeonFloor: ['dungeonWall', 'ashlar'],
};
/** Width of the edge on both faces of a step, in metres. */
const EDGE = 0.035;

/** Stairs that rise northwards from z = 0 between x0 and x1, solid underneath. */
export function drawStairs(
  b: MeshBuilder,
  surface: Surface,
  x0: number,
  x1: number,
  rise: number,
  length: number,
  options: { readonly sides?: Surface | undefined } = {},
): void {
  // Steps are as high as allowed and then shrink to fit: a rise of 1.1 gives 5.5, so 6 steps of
  // about 0.183. The small subtraction keeps a rounding error just above a whole number from
  // adding a step. A rise of 0 draws nothing.
  const steps = Math.ceil(rise / EASY_STEP - 1e-6);
  const high = rise / steps;
  const deep = length / steps;
  // A surface without an entry stands for its own riser and edge, and the loop takes that as a
  // sign to draw plain steps.
  const [riser, edge] = STEP_PARTS[surface] ?? [surface, surface];
  const upright = (of: Surface, z: number, low: number, top: number) =>
    b.face(of, [
      [x0, low, z],
      [x1, low, z],
      [x1, top, z],
      [x0, top, z],
    ]);
  const flat = (of: Surface, y: number, near: number, far: number) =>
    b.face(of, [
      [x0, y, near],
      [x1, y, near],
      [x1, y, far],
      [x0, y, far],
    ]);
  for (let step = 0; step < steps; step++) {
    const z = step * deep;
    const y = step * high;
    if (edge === surface) {
      upright(surface, z, y, y + high);
      flat(surface, y + high, z, z + deep);
    } else {
      // The edge takes its strip from the top of the riser and the front of the tread, so the four
      // faces do not overlap. Steps must be higher and deeper than EDGE.
      upright(riser, z, y, y + high - EDGE);
      upright(edge, z, y + high - EDGE, y + high);
      flat(edge, y + high, z, z + EDGE);
      flat(surface, y + high, z + EDGE, z + deep);
    }
    // Each step has its own panel from y = 0 up to its tread, and together they close the flank.
    if (!options.sides) continue;
    b.face(options.sides, [
      [x0, 0, z + deep],
      [x0, 0, z],
      [x0, y + high, z],
      [x0, y + high, z + deep],
    ]);
    b.face(options.sides, [
      [x1, 0, z],
      [x1, 0, z + deep],
      [x1, y + high, z + deep],
      [x1, y + high, z],
    ]);
  }
}
