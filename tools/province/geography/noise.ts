/** Smooth noise over the map, determined by the seed. */

const DIRECTIONS = 32;
const SLOPE_X = Float64Array.from({ length: DIRECTIONS }, (_, i) => Math.cos((i / DIRECTIONS) * 2 * Math.PI));
const SLOPE_Y = Float64Array.from({ length: DIRECTIONS }, (_, i) => Math.sin((i / DIRECTIONS) * 2 * Math.PI));

/** Gradient direction of a grid point. */
function direction(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(seed, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return (h ^ (h >>> 16)) & (DIRECTIONS - 1);
}

function ease(t: number): number {
  return t * t * t * (t * (t * 6 - 15) + 10);
}

/** Gradient noise from -1 to 1, with about one hill or hollow per unit. Gradients instead of heights hide the grid. */
export function noise(x: number, y: number, seed: number): number {
  const column = Math.floor(x);
  const row = Math.floor(y);
  const dx = x - column;
  const dy = y - row;
  const slope = (i: number, j: number): number => {
    const way = direction(column + i, row + j, seed);
    return (SLOPE_X[way] ?? 0) * (dx - i) + (SLOPE_Y[way] ?? 0) * (dy - j);
  };
  const u = ease(dx);
  const v = ease(dy);
  const top = slope(0, 0) * (1 - u) + slope(1, 0) * u;
  const bottom = slope(0, 1) * (1 - u) + slope(1, 1) * u;
  return Math.SQRT2 * (top * (1 - v) + bottom * v);
}

/** Several octaves of noise, each half as strong; rarely beyond -1 and 1. */
export function fractal(x: number, y: number, seed: number, octaves: number): number {
  let sum = 0;
  let strength = 1;
  let total = 0;
  for (let octave = 0; octave < octaves; octave++) {
    // Rotated in each octave, to hide the grid.
    const cos = Math.cos(octave * 0.7);
    const sin = Math.sin(octave * 0.7);
    const scale = 2 ** octave;
    sum += noise((x * cos - y * sin) * scale, (x * sin + y * cos) * scale, seed + octave) * strength;
    total += strength;
    strength /= 2;
  }
  // Extremes of several octaves rarely coincide, so scale the sum up.
  return (1.6 * sum) / total;
}
