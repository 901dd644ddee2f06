/** Height functions of generated land, by the name of their style. Results are fractions of the land's relief. */

import { blobStrengthSmooth, blobStrengthWithRim, ramp } from './blobs';
import { noiseAt } from './noise';

export interface StyleOptions {
  /** Elevation at which a desert is half rock, and above which knolls are pointed. */
  readonly rockFrom: number;
}

/** Sum of octaves, from 0 to 1. Each octave has `weight` / 2 times the strength of the previous, wider one. */
function fractal(x: number, z: number, weight: number): number {
  let sum = 0;
  let total = 0;
  let share = 1;
  for (let octave = 0; octave < 5; octave++) {
    const cell = 1400 / 2 ** octave;
    sum += share * noiseAt(x / cell, z / cell, 71 + octave);
    total += share;
    share *= 0.5 * weight;
  }
  return sum / total;
}

/** Ridges where the noise crosses its middle value; sharper on higher land. */
function ridged(x: number, z: number, elevation: number): number {
  let sum = 0;
  let share = 0.55;
  for (let octave = 0; octave < 5; octave++) {
    const cell = 1900 / 2 ** octave;
    const crest = 1 - Math.abs(noiseAt(x / cell, z / cell, 81 + octave) * 2 - 1);
    sum += share * crest ** (1.4 + 0.8 * elevation);
    share *= 0.5;
  }
  return sum;
}

/** Scales the ridged noise to the range of the fractal one. */
const RIDGE_OFFSET = 0.18;
const RIDGE_SCALE = 1.15;

function dunes(x: number, z: number): number {
  const bend = noiseAt(x / 900, z / 900, 91) * 5;
  const wave = (x * 0.86 + z * 0.5) / 170 + bend;
  const share = wave - Math.floor(wave);
  // A long windward slope and a short lee slope.
  const slope = share < 0.74 ? ramp(share / 0.74) : ramp((1 - share) / 0.26);
  return slope * (0.45 + 0.55 * noiseAt(x / 420, z / 420, 92));
}

function rock(x: number, z: number): number {
  return 0.45 * fractal(x, z, 1.1) + 0.55 * blobStrengthWithRim(x, z, 620, 0.7, 0.22);
}

function knolls(x: number, z: number, elevation: number, { rockFrom }: StyleOptions): number {
  const steep = elevation > rockFrom;
  return 0.35 * fractal(x, z, 0.8) + 0.65 * blobStrengthSmooth(x, z, 380, 0.8, steep);
}

function hummocks(x: number, z: number): number {
  return (
    0.3 * fractal(x, z, 0.7) + 0.3 * blobStrengthSmooth(x, z, 90, 0.75) + 0.1 * noiseAt(x / 22, z / 22, 93)
  );
}

/** Terraces and gullies: `p` steps from top to bottom, softened by the fraction `q`. */
function broken(x: number, z: number, p: number, q: number): number {
  const steps = Math.max(1, p);
  const level = fractal(x, z, 1.2) * steps;
  const step = Math.floor(level);
  const edge = Math.min(Math.max(q, 0.02), 1);
  return (step + ramp((level - step - (1 - edge)) / edge)) / steps;
}

export function terrainStyleHeight(
  style: string,
  x: number,
  z: number,
  p: number,
  q: number,
  elevation: number,
  options: StyleOptions,
): number {
  switch (style) {
    case 'ridged':
      return ridged(x, z, elevation);
    case 'foothills':
      return 0.55 * fractal(x, z, 1) + 0.45 * ((ridged(x, z, elevation) - RIDGE_OFFSET) * RIDGE_SCALE);
    case 'desert': {
      const share = ramp(0.5 + (elevation - options.rockFrom) / 0.35);
      const detail =
        0.5 * noiseAt(x / 720 + 3.3, z / 720 + 96.1, 94) + 0.2 * noiseAt(x / 300 + 51.9, z / 300 + 17.7, 94);
      const sand = share < 1 ? (1 - share) * (0.65 * dunes(x, z) + 0.35 * detail) : 0;
      return sand + (share > 0 ? share * (1.1 * rock(x, z) + 0.15 * detail) : 0);
    }
    case 'knolls':
      return knolls(x, z, elevation, options);
    case 'hummocks':
      return hummocks(x, z);
    case 'broken':
      return broken(x, z, p, q);
    default:
      return fractal(x, z, 1);
  }
}
