/** Roofs over a rectangle, with eaves. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { type MeshBuilder, SURFACE_METRES } from './mesh';

/**
 * The rectangle is that of the walls; the overhang is added outside it. Both ranges need their
 * smaller value first, because half sizes are taken as second minus first.
 */
export interface Roof {
  readonly surface: Surface;
  readonly x: readonly [number, number];
  readonly z: readonly [number, number];
  /** Height of the wall's top. */
  readonly eaves: number;
  /** Height from the eaves to the ridge. */
  readonly rise: number;
  readonly ridge: 'x' | 'z';
  /**
   * Metres beyond the walls. A hipped roof uses it in full on all four sides, a gabled one only
   * 70% of it at the gable ends.
   */
  readonly overhang: number;
  /** Edge boards. */
  readonly trim?: Surface;
}

/**
 * Measured vertically, not at right angles to the slope.
 */
const THICKNESS = 0.14;

/** Draws as if the ridge ran along x through the origin. `long` and `half` are half the sizes along and across it. */
function aroundRidge(b: MeshBuilder, roof: Roof, draw: (long: number, half: number) => void): void {
  const middle: Vec3 = [(roof.x[0] + roof.x[1]) / 2, 0, (roof.z[0] + roof.z[1]) / 2];
  const sizeX = (roof.x[1] - roof.x[0]) / 2;
  const sizeZ = (roof.z[1] - roof.z[0]) / 2;
  const turnedRoof = roof.ridge === 'z';
  // A quarter turn carries local x onto the scene's z axis, so the z size becomes `long` when the
  // ridge runs along z.
  b.within(middle, turnedRoof ? Math.PI / 2 : 0, () => {
    draw(turnedRoof ? sizeZ : sizeX, turnedRoof ? sizeX : sizeZ);
  });
}

/**
 * Draws one slope with its boards and one gable, then repeats them after a half turn, which
 * supplies the other slope and the opposite gable.
 */
export function drawGabledRoof(b: MeshBuilder, roof: Roof, gable: Surface): void {
  const { surface, eaves, rise, overhang } = roof;
  const trim = roof.trim ?? 'woodDark';
  aroundRidge(b, roof, (long, half) => {
    const end = long + overhang * 0.7;
    const run = half + overhang;
    // Extends the slope past the wall so that its underside passes exactly through the wall's top.
    // With half 4, rise 3 and overhang 0.4 the edge lies 0.3 below the eaves.
    const low = eaves - (overhang * rise) / half;
    const high = eaves + rise;
    const T = THICKNESS;
    // Once for the southern slope and, rotated, once for the northern one.
    for (const yaw of [0, Math.PI]) {
      // This half turn applies before the frame set by `aroundRidge`. Texture coordinates come
      // from the unrotated points, so both halves get the same layout.
      b.within([0, 0, 0], yaw, () => {
        b.face(surface, [
          [-end, low + T, -run],
          [end, low + T, -run],
          [end, high + T, 0],
          [-end, high + T, 0],
        ]);
        b.face(trim, [
          [-end, high, 0],
          [end, high, 0],
          [end, low, -run],
          [-end, low, -run],
        ]);
        b.face(trim, [
          [-end, low, -run],
          [end, low, -run],
          [end, low + T, -run],
          [-end, low + T, -run],
        ]);
        b.face(trim, [
          [-end, high, 0],
          [-end, low, -run],
          [-end, low + T, -run],
          [-end, high + T, 0],
        ]);
        b.face(trim, [
          [end, low, -run],
          [end, high, 0],
          [end, high + T, 0],
          [end, low + T, -run],
        ]);
        // The texture starts at the eaves, where the one of the wall below ends.
        const repeats = Math.max(1, Math.round((half * 2) / SURFACE_METRES));
        // The apex stops at `high`, the underside of the slab, so the gable closes the space below
        // it.
        b.face(
          gable,
          [
            [-long, eaves, half],
            [-long, eaves, -half],
            [-long, high, 0],
          ],
          {
            uvs: [
              [0, 0],
              [repeats, 0],
              [repeats / 2, -rise / SURFACE_METRES],
            ],
          },
        );
      });
    }
  });
}

export function drawHippedRoof(b: MeshBuilder, roof: Roof): void {
  const { surface, eaves, rise, overhang } = roof;
  const trim = roof.trim ?? 'woodDark';
  aroundRidge(b, roof, (long, half) => {
    const x = long + overhang;
    const z = half + overhang;
    // Shortening the ridge by `half` at each end gives all four slopes the same pitch: long 5,
    // half 3 and overhang 0.5 give a ridge end at 2 and a run of 3.5 both ways. If `long` does not
    // exceed `half`, the roof ends in a point.
    const ridge = Math.max(0, long - half);
    const low = eaves + THICKNESS;
    const high = eaves + rise + THICKNESS;
    for (const yaw of [0, Math.PI]) {
      b.within([0, 0, 0], yaw, () => {
        const top: Vec3[] =
          ridge > 0
            ? [
                [ridge, high, 0],
                [-ridge, high, 0],
              ]
            : [[0, high, 0]];
        // With no ridge length the single top point makes this a triangle instead of a quad with a
        // doubled vertex.
        b.face(surface, [[-x, low, -z], [x, low, -z], ...top]);
        b.face(surface, [
          [x, low, -z],
          [x, low, z],
          [ridge, high, 0],
        ]);
        b.face(trim, [
          [-x, eaves, -z],
          [x, eaves, -z],
          [x, low, -z],
          [-x, low, -z],
        ]);
        b.face(trim, [
          [x, eaves, -z],
          [x, eaves, z],
          [x, low, z],
          [x, low, -z],
        ]);
      });
    }
    // The level underside covers the whole rectangle, so it is drawn once, outside the rotation.
    b.face(trim, [
      [-x, eaves, z],
      [x, eaves, z],
      [x, eaves, -z],
      [-x, eaves, -z],
    ]);
  });
}

/** A single slope against a wall: high in the north, low in the south. */
export function drawLeanTo(
  b: MeshBuilder,
  surface: Surface,
  x0: number,
  x1: number,
  low: Vec3,
  high: Vec3,
): void {
  // Only y and z of `low` and `high` count. They mark the slab's underside, and its upper edge
  // gets no board.
  const T = THICKNESS;
  b.face(surface, [
    [x0, low[1] + T, low[2]],
    [x1, low[1] + T, low[2]],
    [x1, high[1] + T, high[2]],
    [x0, high[1] + T, high[2]],
  ]);
  b.face('woodDark', [
    [x0, high[1], high[2]],
    [x1, high[1], high[2]],
    [x1, low[1], low[2]],
    [x0, low[1], low[2]],
  ]);
  b.face('woodDark', [
    [x0, low[1], low[2]],
    [x1, low[1], low[2]],
    [x1, low[1] + T, low[2]],
    [x0, low[1] + T, low[2]],
  ]);
  b.face('woodDark', [
    [x0, high[1], high[2]],
    [x0, low[1], low[2]],
    [x0, low[1] + T, low[2]],
    [x0, high[1] + T, high[2]],
  ]);
  b.face('woodDark', [
    [x1, low[1], low[2]],
    [x1, high[1], high[2]],
    [x1, high[1] + T, high[2]],
    [x1, low[1] + T, low[2]],
  ]);
}
