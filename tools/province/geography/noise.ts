/** Smooth noise over the map: the same seed always gives the same land. */

const DIRECTIONS = 32;
const SLOPE_X = Float64Array.from({ length: DIRECTIONS }, (_, i) => Math.cos((i / DIRECTIONS) * 2 * Math.PI));
const SLOPE_Y = Float64Array.from({ length: DIRECTIONS }, (_, i) => Math.sin((i / DIRECTIONS) * 2 * Math.PI));

/** One of the directions for each corner of the grid. */
function direction(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(seed, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return (h ^ (h >>> 16)) & (DIRECTIONS - 1);
}

function ease(t: number): number {
  return t * t * t * (t * (t * 6 - 15) + 10);
}

/** From -1 to 1; one hill or hollow every unit or so. Corners give slopes, not heights, so no grid shows. */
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

/** Noise with finer and finer detail, each half as strong as the one before; hardly ever beyond -1 and 1. */
export function fractal(x: number, y: number, seed: number, octaves: number): number {
  let sum = 0;
  let strength = 1;
  let total = 0;
  for (let octave = 0; octave < octaves; octave++) {
    // Turned a little each time, so that the grid does not show.
    const cos = Math.cos(octave * 0.7);
    const sin = Math.sin(octave * 0.7);
    const scale = 2 ** octave;
    sum += noise((x * cos - y * sin) * scale, (x * sin + y * cos) * scale, seed + octave) * strength;
    total += strength;
    strength /= 2;
  }
  // Hills of several sizes seldom meet, so the sum would stay shy of its bounds.
  return (1.6 * sum) / total;
}
