/**
 * Takes pictures of solids: parallel view, one light from the upper left, dark outlines, palette colours. Each pixel
 * is looked at four times; what most of them see is what it shows.
 */

import { type Bitmap, MASK_INDEX } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import { colour, type Ramp, SHADES } from '../palette';
import { type SolidField, see, type View } from './field';
import { grainShade } from './grains';
import type { Material } from './solid';

/** A spot of colour of whole pixels, for what is too small to be a solid: eyes, mouths, buttons. */
export interface Mark {
  readonly at: Vec3;
  /** Which way it looks; it is hidden when that is away from the viewer. */
  readonly facing: Vec3;
  readonly ramp: Ramp;
  readonly tone: number;
  readonly width?: number;
  readonly height?: number;
}

/** The part of the view that a picture shows, in pixels; 0, 0 is the figure's own origin, y upwards. */
export interface Window {
  readonly left: number;
  readonly bottom: number;
  readonly width: number;
  readonly height: number;
}

const LIGHT: Vec3 = [-0.522, 0.623, 0.583];
/** A little light comes back from behind the right shoulder, so that dark sides keep their form. */
const RIM: Vec3 = [0.78, 0.22, -0.585];
const SAMPLES = 2;
const MOST_STEPS = 48;
const EMPTY = 255;

interface Samples {
  readonly width: number;
  readonly height: number;
  /** Metres between two samples. */
  readonly step: number;
  readonly depth: Float32Array;
  readonly shade: Float32Array;
  readonly ramp: Uint8Array;
  /** How much shadows and hollows count here: nothing on what glows, little on faces. */
  readonly shading: Float32Array;
}

export function takePicture(
  field: SolidField,
  marks: readonly Mark[],
  view: View,
  window: Window,
  perMetre: number,
): Bitmap {
  const samples = sample(field, window, perMetre);
  shadow(samples);
  const picture = settle(samples, window);
  for (const mark of marks) putMark(picture, mark, view, window, perMetre);
  return outline(picture, window, perMetre);
}

/** Follows a ray for every sample, a block of them at a time so that each asks only the solids near it. */
function sample(field: SolidField, window: Window, perMetre: number): Samples {
  const width = window.width * SAMPLES;
  const height = window.height * SAMPLES;
  const step = 1 / (perMetre * SAMPLES);
  const samples: Samples = {
    width,
    height,
    step,
    depth: new Float32Array(width * height).fill(-1e6),
    shade: new Float32Array(width * height),
    ramp: new Uint8Array(width * height).fill(EMPTY),
    shading: new Float32Array(width * height),
  };
  const block = 16;
  const local = new Float64Array(3);
  for (let blockY = 0; blockY < height; blockY += block) {
    for (let blockX = 0; blockX < width; blockX += block) {
      const middleX = (window.left * SAMPLES + blockX + block / 2) * step;
      const middleY = ((window.bottom + window.height) * SAMPLES - blockY - block / 2) * step;
      if (!field.enterBlock(middleX, middleY, (block / 2) * step * 1.5)) continue;
      // The first sample of a pixel finds the surface, the others begin just before it.
      for (let y = blockY; y < blockY + block; y += SAMPLES) {
        for (let x = blockX; x < blockX + block; x += SAMPLES) {
          const rayX = (window.left * SAMPLES + x + 1) * step;
          const rayY = ((window.bottom + window.height) * SAMPLES - y - 1) * step;
          if (!field.lookAt(rayX, rayY, step)) continue;
          let from = field.near;
          for (let corner = 0; corner < SAMPLES * SAMPLES; corner++) {
            const sx = x + (corner % SAMPLES);
            const sy = y + Math.floor(corner / SAMPLES);
            if (sx >= width || sy >= height) continue;
            const px = (window.left * SAMPLES + sx + 0.5) * step;
            const py = ((window.bottom + window.height) * SAMPLES - sy - 0.5) * step;
            const pz = follow(field, px, py, from, step * 0.35);
            if (pz < -1e5) continue;
            paint(field, samples, sy * width + sx, px, py, pz, local);
            from = pz + step * 3;
          }
        }
      }
    }
  }
  return samples;
}

/** Where a ray from the viewer meets a surface; far away when it meets none. */
function follow(field: SolidField, x: number, y: number, from: number, enough: number): number {
  let z = from;
  for (let steps = 0; steps < MOST_STEPS && z > field.far; steps++) {
    const distance = field.distance(x, y, z);
    if (distance < enough) {
      // Began inside: what it is part of rises steeply here.
      if (steps === 0 && from < field.near) return follow(field, x, y, field.near, enough);
      return z;
    }
    z -= Math.max(distance * 0.92, enough * 1.7);
  }
  return -1e6;
}

function paint(
  field: SolidField,
  samples: Samples,
  at: number,
  x: number,
  y: number,
  z: number,
  local: Float64Array,
): void {
  const solid = field.nearest(x, y, z);
  const { material } = field.solids[solid]!;
  field.within(solid, x, y, z, local);
  const own = material.paint?.(local[0]!, local[1]!, local[2]!);

  // The direction in which the distance grows fastest, from four points around.
  const e = 0.004;
  const a = field.distance(x + e, y - e, z - e);
  const b = field.distance(x - e, y - e, z + e);
  const c = field.distance(x - e, y + e, z - e);
  const d = field.distance(x + e, y + e, z + e);
  let nx = a - b - c + d;
  let ny = -a - b + c + d;
  let nz = -a + b - c + d;
  const size = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1;
  nx /= size;
  ny /= size;
  nz /= size;

  const shading = material.shading ?? 1;
  const key = Math.max(0, nx * LIGHT[0] + ny * LIGHT[1] + nz * LIGHT[2]);
  const rim = Math.max(0, nx * RIM[0] + ny * RIM[1] + nz * RIM[2]);
  const lit = 0.17 + 0.07 * (ny + 1) + 0.68 * key + 0.2 * rim;
  samples.depth[at] = z;
  samples.ramp[at] = own?.ramp ?? material.ramp;
  samples.shading[at] = shading;
  samples.shade[at] =
    (own?.tone ?? material.tone) +
    (lit - 0.62) * 10 * shading +
    grainShade(material.grain, local[0]!, local[1]!, local[2]!) +
    (material.shine ? mirror(material, nx, ny, nz) : 0);
}

/** Polished things mirror a bright sky above a dark horizon, and the light itself as a spark. */
function mirror(material: Material, nx: number, ny: number, nz: number): number {
  const shine = material.shine ?? 0;
  // Half way between the light and the eye.
  const spark = Math.max(0, nx * -0.293 + ny * 0.35 + nz * 0.889);
  const sky = Math.sin((ny * 0.9 + nx * 0.25) * 4.2);
  return shine * (6 * spark ** 26 + 1.6 * sky);
}

/** Short shadows and the dark of hollows, both read from the depths already found. */
function shadow(samples: Samples): void {
  const { width, height, step, depth, shade, ramp, shading } = samples;
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (ramp[at] === EMPTY || shading[at] === 0) continue;
      const here = depth[at]!;
      let cast = 0;
      for (let reach = 2; reach <= 22; reach += 4) {
        const sx = x + Math.round(LIGHT[0] * reach);
        const sy = y - Math.round(LIGHT[1] * reach);
        if (sx < 0 || sy < 0) break;
        const above = depth[sy * width + sx]! - here - LIGHT[2] * reach * step;
        if (above > 0.012 && above < 0.35) cast = Math.max(cast, 1 - reach / 30);
      }
      let hollow = 0;
      for (let side = 0; side < 4; side++) {
        const sx = x + (side === 0 ? 5 : side === 1 ? -5 : 0);
        const sy = y + (side === 2 ? 5 : side === 3 ? -5 : 0);
        if (sx < 0 || sy < 0 || sx >= width || sy >= height) continue;
        const above = depth[sy * width + sx]! - here;
        if (above > 0.01 && above < 0.3) hollow += Math.min(1, above / 0.06);
      }
      shade[at]! -= (cast * 2.6 + hollow * 0.7) * shading[at]!;
    }
  }
}

interface Picture {
  readonly width: number;
  readonly height: number;
  readonly depth: Float32Array;
  readonly shade: Float32Array;
  readonly ramp: Uint8Array;
}

/** Four samples become one pixel: the ramp most of them show, in the mean of its shades. */
function settle(samples: Samples, window: Window): Picture {
  const { width, height } = window;
  const picture: Picture = {
    width,
    height,
    depth: new Float32Array(width * height).fill(-1e6),
    shade: new Float32Array(width * height),
    ramp: new Uint8Array(width * height).fill(EMPTY),
  };
  const corners = [0, 1, samples.width, samples.width + 1];
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      const first = y * SAMPLES * samples.width + x * SAMPLES;
      let best = EMPTY;
      let most = 1;
      for (const corner of corners) {
        const ramp = samples.ramp[first + corner]!;
        if (ramp === EMPTY) continue;
        let same = 0;
        for (const other of corners) if (samples.ramp[first + other] === ramp) same++;
        if (same > most || (same === most && best === EMPTY && same > 1)) {
          most = same;
          best = ramp;
        }
      }
      if (best === EMPTY) continue;
      let sum = 0;
      let deepest = -1e6;
      for (const corner of corners) {
        if (samples.ramp[first + corner] !== best) continue;
        sum += samples.shade[first + corner]!;
        deepest = Math.max(deepest, samples.depth[first + corner]!);
      }
      picture.ramp[at] = best;
      picture.shade[at] = sum / most;
      picture.depth[at] = deepest;
    }
  }
  return picture;
}

function putMark(picture: Picture, mark: Mark, view: View, window: Window, perMetre: number): void {
  const facing = see(view, mark.facing);
  if (facing[2] < 0.3) return;
  const at = see(view, mark.at);
  const width = mark.width ?? 1;
  const height = mark.height ?? 1;
  const left = Math.round(at[0] * perMetre - window.left - width / 2);
  const top = Math.round(window.bottom + window.height - at[1] * perMetre - height / 2);
  for (let y = top; y < top + height; y++) {
    for (let x = left; x < left + width; x++) {
      if (x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue;
      const index = y * picture.width + x;
      if (picture.ramp[index] === EMPTY || picture.depth[index]! > at[2] + 0.05) continue;
      picture.ramp[index] = mark.ramp;
      picture.shade[index] = mark.tone;
    }
  }
}

/** Dark lines around the figure and where one part stands before another. */
function outline(picture: Picture, window: Window, perMetre: number): Bitmap {
  const { width, height, depth, shade, ramp } = picture;
  const data = new Uint8Array(width * height).fill(MASK_INDEX);
  const jump = 2.2 / perMetre + 0.012;
  const sides = [-1, 1, -width, width];
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      let nearest = -1e6;
      let from = -1;
      for (let side = 0; side < 4; side++) {
        if ((side === 0 && x === 0) || (side === 1 && x === width - 1)) continue;
        const other = at + sides[side]!;
        if (other < 0 || other >= depth.length || ramp[other] === EMPTY) continue;
        if (depth[other]! > nearest) {
          nearest = depth[other]!;
          from = other;
        }
      }
      if (ramp[at] === EMPTY) {
        if (from >= 0) data[at] = colour(ramp[from]!, Math.min(2, shade[from]! * 0.25));
        continue;
      }
      const before = nearest - depth[at]!;
      const line = before > jump * 2 ? 4 : before > jump ? 2.2 : 0;
      data[at] = colour(ramp[at]!, Math.min(SHADES - 1, Math.max(line ? 0.6 : 1, shade[at]! - line)));
    }
  }
  return { width: window.width, height: window.height, data, palette: null };
}
