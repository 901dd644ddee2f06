/**
 * Renders solids by ray marching: parallel projection, one light from the upper left, dark outlines, palette colours.
 */

import { type Bitmap, MASK_INDEX } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import { colour, type Ramp, SHADES } from '../palette';
import { DEPTH, FOUND } from './distance';
import { type SolidField, see, type View } from './field';
import { grainShade } from './grains';

/** A small coloured rectangle of whole pixels for details such as eyes, mouths and buttons. */
export interface Mark {
  readonly at: Vec3;
  /** Its normal. The mark is hidden when this points away from the camera. */
  readonly facing: Vec3;
  readonly ramp: Ramp;
  readonly tone: number;
  readonly width?: number;
  readonly height?: number;
}

/** The visible part of the view in pixels. 0, 0 is the figure's origin; y points upwards. */
export interface Window {
  readonly left: number;
  readonly bottom: number;
  readonly width: number;
  readonly height: number;
}

const LIGHT: Vec3 = [-0.522, 0.623, 0.583];
/** A weak light from behind on the right, so that dark sides keep their shape. */
const RIM: Vec3 = [0.78, 0.22, -0.585];
/** Sample positions inside a pixel, from its upper left to its lower right, relative to its size. */
const FIRST_SAMPLE = 0.4;
const SECOND_SAMPLE = 0.8;
const MAX_STEPS = 48;
/** Distance in pixels within which hidden parts still affect shadows and outlines of visible ones. */
const SHADOW_MARGIN_PX = 14;
const EMPTY = 255;
/** Occupied by a hidden part. */
const HIDDEN = 254;
/** Materials with less shading than this are light sources. */
const GLOWING = 0.3;

interface Picture {
  readonly width: number;
  readonly height: number;
  /** Metres per pixel. */
  readonly step: number;
  readonly depth: Float32Array;
  readonly shade: Float32Array;
  readonly ramp: Uint8Array;
  /** Strength of shadows: 0 on light sources, low on faces. */
  readonly shading: Float32Array;
}

export function renderSolids(
  field: SolidField,
  marks: readonly Mark[],
  view: View,
  window: Window,
  perMetre: number,
): Bitmap {
  const picture = traceRays(field, window, perMetre);
  shadow(picture);
  for (const mark of marks) putMark(picture, mark, view, window, perMetre);
  return outline(picture);
}

/** Pixels per side of a block. */
const BLOCK = 8;

/** Marches rays for all pixels, in blocks, so that each ray only checks nearby solids. */
function traceRays(field: SolidField, window: Window, perMetre: number): Picture {
  const { width, height } = window;
  const step = 1 / perMetre;
  const picture: Picture = {
    width,
    height,
    step,
    depth: new Float32Array(width * height).fill(-1e6),
    shade: new Float32Array(width * height),
    ramp: new Uint8Array(width * height).fill(EMPTY),
    shading: new Float32Array(width * height),
  };
  // One sample per pixel is enough inside a surface. Edges get a second one for smoother lines.
  traceSamples(field, picture, window, FIRST_SAMPLE, false);
  traceSamples(field, picture, window, SECOND_SAMPLE, true);
  return picture;
}

function traceSamples(
  field: SolidField,
  picture: Picture,
  window: Window,
  spot: number,
  onlyEdges: boolean,
): void {
  const { width, height, step } = picture;
  for (let blockY = 0; blockY < height; blockY += BLOCK) {
    for (let blockX = 0; blockX < width; blockX += BLOCK) {
      const endX = Math.min(width, blockX + BLOCK);
      const endY = Math.min(height, blockY + BLOCK);
      if (onlyEdges && !hasEdge(picture, blockX, blockY, endX, endY)) continue;
      const middleX = (window.left + blockX + BLOCK / 2) * step;
      const middleY = (window.bottom + height - blockY - BLOCK / 2) * step;
      const around = (BLOCK / 2) * step * 1.5;
      if (!field.showsNear(middleX, middleY, around + SHADOW_MARGIN_PX * step)) continue;
      if (!field.selectBlock(middleX, middleY, around)) continue;
      for (let y = blockY; y < endY; y++) {
        const spotY = (window.bottom + height - y - spot) * step;
        for (let x = blockX; x < endX; x++) {
          const at = y * width + x;
          if (onlyEdges && !isEdge(picture, at)) continue;
          const spotX = (window.left + x + spot) * step;
          if (field.selectNear(spotX, spotY, step * 0.1)) traceSample(field, picture, at, spotX, spotY);
        }
      }
    }
  }
}

function hasEdge(picture: Picture, fromX: number, fromY: number, endX: number, endY: number): boolean {
  for (let y = fromY; y < endY; y++)
    for (let x = fromX; x < endX; x++) if (isEdge(picture, y * picture.width + x)) return true;
  return false;
}

/** Whether a neighbouring pixel shows another surface. */
function isEdge({ width, step, ramp, depth }: Picture, at: number): boolean {
  const own = ramp[at]!;
  const here = depth[at]!;
  const jump = step * 2.5;
  for (let side = 0; side < 4; side++) {
    const other = at + (side === 0 ? -1 : side === 1 ? 1 : side === 2 ? -width : width);
    if (other < 0 || other >= ramp.length) continue;
    if (ramp[other] !== own || Math.abs(depth[other]! - here) > jump) return true;
  }
  return false;
}

const seen: Seen = { ramp: 0, shade: 0, shading: 0 };

/** The nearer of a pixel's samples determines its colour. Its shade is their average. */
function traceSample(field: SolidField, picture: Picture, at: number, x: number, y: number): void {
  const { step, depth, ramp, shade, shading } = picture;
  const before = ramp[at]!;
  field.setRay(x, y);
  if (!field.selectOnRay(step * HIT_DISTANCE_PX) || !marchRay(field, step * HIT_DISTANCE_PX)) return;
  const z = field.query[DEPTH]!;
  paint(field);
  if (before === seen.ramp) shade[at] = (shade[at]! + seen.shade) / 2;
  else if (before === EMPTY || z > depth[at]! + step) {
    ramp[at] = seen.ramp;
    shade[at] = seen.shade;
    shading[at] = seen.shading;
  }
  depth[at] = Math.max(depth[at]!, z);
}

/** A ray closer than this to a surface counts as a hit, in pixels. */
const HIT_DISTANCE_PX = 0.18;
/** Limit for the extrapolated step length, relative to the measured distance. */
const MAX_EXTRAPOLATION = 3;

/**
 * Marches away from the camera until a surface is hit. Returns whether there was one; its depth is the last queried
 * one.
 */
function marchRay(field: SolidField, enough: number): boolean {
  const { query, far } = field;
  let depth = field.near;
  let before = 0;
  let stride = 0;
  for (let steps = 0; steps < MAX_STEPS && depth > far; steps++) {
    query[DEPTH] = depth;
    field.measureDistance();
    const free = query[FOUND]!;
    // The ray starts at the distance `enough` or, in a smooth union that bulges, already inside.
    if (Math.abs(free) < enough * 1.05) return true;
    // At a slanted surface, safe steps get small. The rate at which the distance shrinks predicts where the surface is.
    const nearing = stride === 0 ? 1 : (before - free) / stride;
    stride = nearing * MAX_EXTRAPOLATION > 1 ? free / nearing : free;
    if (free > 0 && stride < enough * 1.7) stride = enough * 1.7;
    before = free;
    depth -= stride;
  }
  return false;
}

interface Seen {
  ramp: number;
  shade: number;
  shading: number;
}

const local = new Float64Array(3);

/** Surface normal. */
const facing = new Float64Array(3);

/** Writes colour and brightness of the surface at the current point into `seen`. */
function paint(field: SolidField): void {
  const solid = field.nearestSolid();
  const { material } = field.solids[solid]!;
  field.writeLocalPoint(solid, local);
  const own = material.paint?.(local[0]!, local[1]!, local[2]!);

  field.writeNormal(facing);
  let nx = facing[0]!;
  let ny = facing[1]!;
  let nz = facing[2]!;
  const size = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1;
  nx /= size;
  ny /= size;
  nz /= size;
  const shading = material.shading ?? 1;
  const key = Math.max(0, nx * LIGHT[0] + ny * LIGHT[1] + nz * LIGHT[2]);
  const rim = Math.max(0, nx * RIM[0] + ny * RIM[1] + nz * RIM[2]);
  const lit = 0.17 + 0.07 * (ny + 1) + 0.68 * key + 0.2 * rim;
  seen.ramp = material.hidden ? HIDDEN : (own?.ramp ?? material.ramp);
  seen.shading = shading;
  seen.shade =
    (own?.tone ?? material.tone) +
    (lit - 0.62) * 10 * shading +
    grainShade(material.grain, local[0]!, local[1]!, local[2]!) +
    (material.shine ? mirror(material.shine, nx, ny, nz) : 0);
}

/** Reflections on polished materials: a bright sky above a dark horizon, and a highlight. */
function mirror(shine: number, nx: number, ny: number, nz: number): number {
  // The half vector between light and camera.
  const spark = Math.max(0, nx * -0.293 + ny * 0.35 + nz * 0.889);
  const sky = Math.sin((ny * 0.9 + nx * 0.25) * 4.2);
  return shine * (6 * spark ** 26 + 1.6 * sky);
}

/** Short shadows and ambient occlusion, both computed from the depth buffer. */
function shadow({ width, height, step, depth, shade, ramp, shading }: Picture): void {
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      if (ramp[at]! >= HIDDEN || shading[at] === 0) continue;
      const here = depth[at]!;
      let cast = 0;
      for (let reach = 1.5; reach <= 11; reach += 1.9) {
        const sx = x + Math.round(LIGHT[0] * reach);
        const sy = y - Math.round(LIGHT[1] * reach);
        if (sx < 0 || sy < 0) break;
        const above = depth[sy * width + sx]! - here - LIGHT[2] * reach * step;
        if (above > 0.012 && above < 0.35) cast = Math.max(cast, 1 - reach / 15);
      }
      let hollow = 0;
      for (let side = 0; side < 4; side++) {
        const sx = x + (side === 0 ? 3 : side === 1 ? -3 : 0);
        const sy = y + (side === 2 ? 3 : side === 3 ? -3 : 0);
        if (sx < 0 || sy < 0 || sx >= width || sy >= height) continue;
        const above = depth[sy * width + sx]! - here;
        if (above > 0.01 && above < 0.3) hollow += Math.min(1, above / 0.06);
      }
      shade[at]! -= (cast * 2.6 + hollow * 0.7) * shading[at]!;
    }
  }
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
      if (picture.ramp[index]! >= HIDDEN || picture.depth[index]! > at[2] + 0.05) continue;
      picture.ramp[index] = mark.ramp;
      picture.shading[index] = 1;
      picture.shade[index] = mark.tone;
    }
  }
}

/** Dark outlines around the figure and between its parts. Light sources have none. */
function outline(picture: Picture): Bitmap {
  const { width, height, step, depth, shade, ramp, shading } = picture;
  const data = new Uint8Array(width * height).fill(MASK_INDEX);
  const jump = 2.2 * step + 0.012;
  const sides = [-1, 1, -width, width];
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at++) {
      let nearest = -1e6;
      let from = at;
      for (let side = 0; side < 4; side++) {
        if ((side === 0 && x === 0) || (side === 1 && x === width - 1)) continue;
        const other = at + sides[side]!;
        if (other < 0 || other >= depth.length || ramp[other]! >= HIDDEN) continue;
        if (depth[other]! > nearest) {
          nearest = depth[other]!;
          from = other;
        }
      }
      const bright = shading[from]! < GLOWING || (ramp[at]! < HIDDEN && shading[at]! < GLOWING);
      if (ramp[at]! >= HIDDEN) {
        // Worn items also get an outline on the hidden body, except behind a hand that covers them.
        const covered = ramp[at] === HIDDEN && depth[at]! > nearest + step;
        if (from !== at && !bright && !covered)
          data[at] = colour(ramp[from]!, Math.min(2, shade[from]! * 0.25));
        continue;
      }
      const before = bright ? 0 : nearest - depth[at]!;
      const line = before > jump * 2 ? 4 : before > jump ? 2.2 : 0;
      data[at] = colour(ramp[at]!, Math.min(SHADES - 1, Math.max(line ? 0.6 : 1, shade[at]! - line)));
    }
  }
  return { width, height, data, palette: null };
}
