/**
 * Draws plants from strokes and leaves with a depth buffer. Coordinates are in metres: x to the right, y up, z towards
 * the viewer, with the root at 0, 0, 0.
 */

import { type Bitmap, MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';
import { clamp, mix } from '../../../../src/core/maths/scalar';
import type { RandomSource } from '../../../../src/core/random';
import type { Vec3 } from '../../../../src/core/units';
import { colour, RAMP, type Ramp } from '../palette';

/**
 * Turns 3D strokes into a flat, palette-indexed image. Branches, lines and leaves are broken into
 * single pixels, which share three arrays of the same layout: depth, ramp and shade. A pixel is
 * stored only if it is at least as near as what is already there, so the order of drawing matters
 * just for equal depths. Shades stay fractional until the end, when ramp and shade become one
 * palette index. Snow reads the finished outline and depths, so it comes after all drawing and
 * before the final crop.
 */
export interface Paint {
  readonly ramp: Ramp;
  readonly tone: number;
}

/**
 * Points from the surface to the light: from the left, above and the viewer's side. It has a
 * length of 1, so its product with a unit normal is the cosine of the angle between them.
 */
const LIGHT: Vec3 = [-0.522, 0.623, 0.583];
/**
 * Marks a pixel in `ramps` that nothing has been drawn on, so no ramp may have this number.
 */
const NOTHING = 255;

/** Brightness of a surface with this normal, in shades relative to its own. */
export function lit(nx: number, ny: number, nz: number): number {
  // Surfaces turned away from the light get 0 instead of a negative value; only the `ny` term
  // still tells them apart.
  const key = Math.max(0, nx * LIGHT[0] + ny * LIGHT[1] + nz * LIGHT[2]);
  // A surface that faces the viewer comes out at about 0 and keeps its own tone: 0.583 * 0.72 -
  // 0.42 is almost nothing. One facing straight up gains about 1.2 shades, one facing straight
  // down loses about 4.3.
  return (key * 0.72 + ny * 0.12 - 0.42) * 8;
}

export class PlantCanvas {
  readonly width: number;
  readonly height: number;
  private readonly depth: Float32Array;
  private readonly shades: Float32Array;
  private readonly ramps: Uint8Array;

  constructor(
    readonly metresWide: number,
    readonly metresHigh: number,
    readonly perMetre: number,
    readonly random: RandomSource,
  ) {
    this.width = Math.ceil(metresWide * perMetre);
    this.height = Math.ceil(metresHigh * perMetre);
    // Larger z is nearer, so the buffer starts far behind any plant and the first pixel drawn
    // always passes.
    this.depth = new Float32Array(this.width * this.height).fill(-1e6);
    this.shades = new Float32Array(this.width * this.height);
    this.ramps = new Uint8Array(this.width * this.height).fill(NOTHING);
  }

  /**
   * Puts x = 0 in the middle of the image. The result is a fraction; `pixel` does the rounding.
   */
  private column(x: number): number {
    return x * this.perMetre + this.width / 2;
  }

  /**
   * Rows count downwards while y points up, so the ground lies on the last row. With 192 rows and
   * 32 pixels per metre, y = 1 gives row 159.
   */
  private row(y: number): number {
    return this.height - 1 - y * this.perMetre;
  }

  /** Sets one pixel, if nothing is in front of it. */
  private pixel(column: number, row: number, z: number, ramp: Ramp, shade: number): void {
    const x = Math.round(column);
    const y = Math.round(row);
    // Strokes may leave the image. Without the test on x, a pixel beyond the right border would
    // land at the start of the next row.
    if (x < 0 || y < 0 || x >= this.width || y >= this.height) return;
    const at = y * this.width + x;
    // At equal depth the later pixel wins, so details drawn at the same z cover what was there
    // before.
    if (z < this.depth[at]!) return;
    this.depth[at] = z;
    this.ramps[at] = ramp;
    this.shades[at] = shade;
  }

  /** A round tapering branch, shaded like a cylinder. `rough` is the unevenness of its bark. */
  branch(from: Vec3, to: Vec3, start: number, end: number, bark: Paint, rough = 1): void {
    const ax = this.column(from[0]);
    const ay = this.row(from[1]);
    const bx = this.column(to[0]);
    const by = this.row(to[1]);
    const long = Math.hypot(bx - ax, by - ay);
    // One and a half steps per pixel of length, so that rounding leaves no holes in slanting
    // branches. At least 1, because `share` divides by it.
    const steps = Math.max(1, Math.ceil(long * 1.5));
    // Perpendicular to the branch in the image.
    const ox = long ? -(by - ay) / long : 1;
    const oy = long ? (bx - ax) / long : 0;
    // Twelve random shades across the width, kept for the whole length, so the bark gets streaks
    // along the branch.
    const fibres = Array.from({ length: 12 }, () => (this.random() - 0.5) * 2.4 * rough);
    for (let step = 0; step <= steps; step++) {
      const share = step / steps;
      // Thin twigs keep a radius of 0.6 pixels, otherwise they would break up or vanish.
      const radius = Math.max(0.6, mix(start, end, share) * this.perMetre);
      const knot = (this.random() - 0.5) * 0.5 * rough;
      for (let across = -radius; across <= radius; across += 0.7) {
        const side = across / radius;
        // How far the round surface bulges towards the viewer: 1 in the middle, 0 at both sides.
        const front = Math.sqrt(Math.max(0, 1 - side * side));
        // Maps -1 to 1 onto the indices 0 to 11. The factor is just below 6, because 6 would give
        // index 12 at the right side.
        const fibre = fibres[Math.floor((side + 1) * 5.99)]!;
        // `oy` changes its sign because rows grow downwards, but the normal's y points up.
        const shade = bark.tone + lit(ox * side, -oy * side, front) + fibre * 0.8 + knot;
        // The bulge is in pixels and z in metres, hence the division. It lets the rounded front of
        // a thick branch cover a thin one that passes through it.
        const z = mix(from[2], to[2], share) + (front * radius) / this.perMetre;
        this.pixel(mix(ax, bx, share) + ox * across, mix(ay, by, share) + oy * across, z, bark.ramp, shade);
      }
    }
  }

  /** A line one pixel wide: stalks, needles, blades. `brighter` changes the shade towards its tip. */
  stroke(from: Vec3, to: Vec3, paint: Paint, brighter = 0): void {
    const ax = this.column(from[0]);
    const ay = this.row(from[1]);
    const bx = this.column(to[0]);
    const by = this.row(to[1]);
    // One step for each pixel of the longer axis, so neighbouring points never lie more than a
    // pixel apart. A line without length still gets one step.
    const steps = Math.max(1, Math.ceil(Math.max(Math.abs(bx - ax), Math.abs(by - ay))));
    for (let step = 0; step <= steps; step++) {
      const share = step / steps;
      this.pixel(
        mix(ax, bx, share),
        mix(ay, by, share),
        mix(from[2], to[2], share),
        paint.ramp,
        paint.tone + brighter * share,
      );
    }
  }

  /** A leaf or petal of a few pixels, with a random rotation. */
  leaf(at: Vec3, pixels: number, paint: Paint): void {
    const x = this.column(at[0]);
    const y = this.row(at[1]);
    // Half a turn is enough, since a leaf looks the same when turned by 180 degrees.
    const turn = this.random() * Math.PI;
    const dx = Math.cos(turn);
    const dy = Math.sin(turn);
    for (let along = -pixels / 2; along <= pixels / 2; along += 0.7) {
      // Narrows from 1 in the middle towards the tips, but not to 0: with 4 pixels it ends at 0.2.
      const wide = 1 - Math.abs(along) / (pixels / 2 + 0.5);
      const reach = wide * pixels * 0.25;
      for (let across = -reach; across <= reach; across += 0.7) {
        this.pixel(
          x + dx * along - dy * across,
          y + dy * along + dx * across,
          at[2],
          paint.ramp,
          paint.tone - Math.abs(across) * 0.5,
        );
      }
    }
  }

  /** Puts snow on everything that has nothing close above it. */
  snow(thickness: number): void {
    const { width, height, ramps, shades, depth } = this;
    for (let x = 0; x < width; x++) {
      // Pixels of snow still to be laid while walking down this column.
      let cover = 0;
      for (let y = 0; y < height; y++) {
        const at = y * width + x;
        if (ramps[at] === NOTHING) {
          cover = 0;
          continue;
        }
        const above = y > 0 ? at - width : -1;
        // Snow starts where the pixel above is empty or lies more than 0.12 m further back, which
        // means that this one sticks out in front of it.
        const edge = above < 0 || ramps[above] === NOTHING || depth[above]! < depth[at]! - 0.12;
        // A fifth of the edge pixels start no new snow, which makes the border ragged. With a
        // thickness of 3, `cover` is 1.2 to 3.9, which gives 2 to 4 pixels.
        if (edge && this.random() < 0.8) cover = thickness * (0.4 + this.random() * 0.9);
        if (cover-- > 0) {
          ramps[at] = RAMP.steel;
          // Less cover left means a darker shade, by a quarter per pixel, so the snow fades
          // downwards.
          shades[at] = 13.4 - Math.max(0, thickness - cover) * 0.25 + (this.random() - 0.5);
        }
      }
    }
  }

  /** Crops the empty space at the top and, equally, at both sides. */
  finish(): TextureRecord {
    const { ramps, shades } = this;
    // These starting values leave a small, fully masked image if nothing was drawn, instead of one
    // without any size.
    let top = this.height - 1;
    let side = 1;
    for (let at = 0; at < ramps.length; at++) {
      if (ramps[at] === NOTHING) continue;
      top = Math.min(top, Math.floor(at / this.width));
      // Distance from the pixel's centre to the middle of the image, whichever side it is on.
      side = Math.max(side, Math.abs((at % this.width) + 0.5 - this.width / 2));
    }
    // The same number of columns goes from both sides, so the root stays in the middle. With 100
    // columns and a `side` of 20.5, 29 go on each side and 42 remain.
    const left = Math.max(0, Math.floor(this.width / 2 - side - 0.5));
    const width = this.width - left * 2;
    // Only the top is cropped; the last row stays the ground even if nothing touches it.
    const height = this.height - top;
    const data = new Uint8Array(width * height).fill(MASK_INDEX);
    for (let at = 0; at < data.length; at++) {
      const from = (Math.floor(at / width) + top) * this.width + left + (at % width);
      const ramp = ramps[from]!;
      // Light, bark and randomness may push a shade far beyond its ramp, so it is limited here,
      // once, for everything drawn.
      if (ramp !== NOTHING) data[at] = colour(ramp, clamp(shades[from]!, 0.6, 14.4));
    }
    const frame: Bitmap = { width, height, data, palette: null };
    return {
      frames: [frame],
      framesPerSecond: 0,
      worldWidth: width / this.perMetre,
      worldHeight: height / this.perMetre,
      glows: false,
    };
  }
}
