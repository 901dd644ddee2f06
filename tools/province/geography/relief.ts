/** Generates heights from the drawing: coasts, plains, hills, mountains, and the sea floor. */

import { clamp, mix, smoothstep } from '../../../src/core/maths/scalar';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { LEVEL_NOISE_BYTE } from '../../../src/land/ground/elevation';
import { FINE_BYTES } from '../folder/woods';
import { elevationByte } from './elevationByte';
import { fractal, noise } from './noise';
import { CELL, realmAt } from './realm';

/**
 * Height in metres at the south-eastern corner of every map pixel, negative at sea. The terrain uses a pixel's height
 * unchanged at that corner.
 */
export type Relief = Float32Array;

/** Weights of a cubic B-spline over four cells. */
function splineWeights(t: number): readonly [number, number, number, number] {
  const s = 1 - t;
  return [
    (s * s * s) / 6,
    (3 * t * t * t - 6 * t * t + 4) / 6,
    (3 * s * s * s - 6 * s * s + 4) / 6,
    (t * t * t) / 6,
  ];
}

/** How much of a point is land and how mountainous it is, both 0 to 1, interpolated from the drawing's cells. */
function drawnLand(x: number, y: number): { land: number; rugged: number } {
  const column = Math.floor(x / CELL - 0.5);
  const row = Math.floor(y / CELL - 0.5);
  const across = splineWeights(x / CELL - 0.5 - column);
  const down = splineWeights(y / CELL - 0.5 - row);
  let land = 0;
  let rugged = 0;
  for (const [j, weightDown] of down.entries()) {
    for (const [i, weightAcross] of across.entries()) {
      const realm = realmAt(column + i - 1, row + j - 1);
      if (!realm) continue;
      land += weightDown * weightAcross;
      rugged += weightDown * weightAcross * realm.rugged;
    }
  }
  return { land, rugged: land > 0 ? rugged / land : 0 };
}

/** One number per map pixel. */
export function perPixel(numberOf: (pixel: number) => number): Float32Array {
  const numbers = new Float32Array(WORLD_WIDTH * WORLD_HEIGHT);
  for (let pixel = 0; pixel < numbers.length; pixel++) numbers[pixel] = numberOf(pixel);
  return numbers;
}

export function growRelief(): Relief {
  const pixels = WORLD_WIDTH * WORLD_HEIGHT;
  const shore = new Float32Array(pixels);
  const rugged = new Float32Array(pixels);
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      // Distorted coordinates, so that coasts and mountains do not follow the drawing's cells.
      const bentX = x + 14 * fractal(x / 40, y / 40, 11, 3);
      const bentY = y + 14 * fractal(x / 40, y / 40, 12, 3);
      const drawn = drawnLand(bentX, bentY);
      const pixel = y * WORLD_WIDTH + x;
      const bays = 0.42 * fractal(x / 28, y / 28, 13, 3);
      const coves = 0.34 * fractal(x / 8, y / 8, 14, 4);
      shore[pixel] = drawn.land - 0.42 + bays + coves;
      rugged[pixel] = drawn.rugged;
    }
  }
  const inland = distanceFrom((pixel) => (shore[pixel] ?? 0) <= 0);
  const offshore = distanceFrom((pixel) => (shore[pixel] ?? 0) > 0);

  const relief = new Float32Array(pixels);
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      const pixel = y * WORLD_WIDTH + x;
      const far = inland[pixel] ?? 0;
      relief[pixel] =
        far > 0 ? landAt(x, y, far, rugged[pixel] ?? 0) : -Math.min(26, 1 + 3.5 * (offshore[pixel] ?? 0));
    }
  }
  return relief;
}

/**
 * Valleys with space for towns, hills that take an hour to climb, and mountains visible from far away. Every place
 * should have a landmark in view.
 */
function landAt(x: number, y: number, inland: number, rugged: number): number {
  const plain = 4 + 42 * (1 - Math.exp(-inland / 10)) * (1 + 0.6 * fractal(x / 34, y / 34, 21, 3));
  // Some areas have many hills, some hardly any.
  const hilly = smoothstep(-0.6, 0.4, fractal(x / 42, y / 42, 24, 2) + rugged - 0.3);
  const hills =
    (190 + 420 * rugged) * (0.3 + 0.7 * hilly) * smoothstep(-0.2, 0.8, fractal(x / 6, y / 6, 22, 3));
  // Mountain ranges: ridged noise, sharp along its zero line. Flat regions have a few of them.
  const fold = 1 - Math.abs(fractal(x / 44, y / 44, 23, 4)) * 2.2;
  const lone = smoothstep(0.1, 0.6, fractal(x / 50, y / 50, 25, 2)) * (0.25 + rugged);
  const range = Math.max(smoothstep(0.55, 0.95, rugged), lone) * 980 * clamp(fold, 0, 1) ** 1.6;
  const foothills = smoothstep(0.4, 0.9, rugged) * 120;
  // Some coasts are steep, others have wide lowlands.
  const bold = smoothstep(-0.25, 0.35, fractal(x / 13, y / 13, 26, 2));
  return plain + (hills + range + foothills) * smoothstep(0, mix(5, 1.6, bold), inland);
}

/** Distance from every pixel to the nearest source pixel, in pixels. */
export function distanceFrom(isSource: (pixel: number) => boolean): Float32Array {
  const far = WORLD_WIDTH + WORLD_HEIGHT;
  const distance = perPixel((pixel) => (isSource(pixel) ? 0 : far));
  const at = (x: number, y: number) =>
    x < 0 || y < 0 || x >= WORLD_WIDTH || y >= WORLD_HEIGHT ? far : (distance[y * WORLD_WIDTH + x] ?? far);
  const relax = (x: number, y: number, step: 1 | -1) => {
    const pixel = y * WORLD_WIDTH + x;
    const straight = Math.min(at(x - step, y), at(x, y - step)) + 1;
    const slanting = Math.min(at(x - step, y - step), at(x + step, y - step)) + Math.SQRT2;
    distance[pixel] = Math.min(distance[pixel] ?? far, straight, slanting);
  };
  for (let y = 0; y < WORLD_HEIGHT; y++) for (let x = 0; x < WORLD_WIDTH; x++) relax(x, y, 1);
  for (let y = WORLD_HEIGHT - 1; y >= 0; y--) for (let x = WORLD_WIDTH - 1; x >= 0; x--) relax(x, y, -1);
  return distance;
}

export function reliefBytes(relief: Relief): Uint8Array {
  return new Uint8Array(perPixel((pixel) => elevationByte(relief[pixel] ?? 0)));
}

/**
 * Detailed heights: five rows of five per pixel, a third of a pixel apart and centred on its south-eastern corner.
 * `calm` is the fraction by which they are reduced; 1 makes the land smooth.
 */
export function fineHeights(calm: Float32Array): Uint8Array {
  const fine = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT * FINE_BYTES);
  const bump = (x: number, y: number) =>
    0.75 * noise(x / 1.3, y / 1.3, 31) + 0.45 * noise(x / 0.5, y / 0.5, 32);
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      const pixel = y * WORLD_WIDTH + x;
      const strength = mix(1, 0, calm[pixel] ?? 0);
      for (let row = 0; row < 5; row++) {
        for (let column = 0; column < 5; column++) {
          const height = strength === 0 ? 0 : strength * bump(x + (column - 2) / 3, y + (row - 2) / 3);
          fine[pixel * FINE_BYTES + row * 5 + column] = clamp(
            Math.round(LEVEL_NOISE_BYTE + 127 * height),
            0,
            255,
          );
        }
      }
    }
  }
  return fine;
}
