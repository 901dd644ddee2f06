/** Smooth noise over the map: the same seed always gives the same land. */

function hash(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(seed, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

/** From -1 to 1; one hill or hollow every unit or so. */
export function noise(x: number, y: number, seed: number): number {
  const column = Math.floor(x);
  const row = Math.floor(y);
  const ease = (t: number) => t * t * t * (t * (t * 6 - 15) + 10);
  const u = ease(x - column);
  const v = ease(y - row);
  const top = hash(column, row, seed) * (1 - u) + hash(column + 1, row, seed) * u;
  const bottom = hash(column, row + 1, seed) * (1 - u) + hash(column + 1, row + 1, seed) * u;
  return (top * (1 - v) + bottom * v) * 2 - 1;
}

/** Noise with finer and finer detail, each half as strong as the one before; still from -1 to 1. */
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
  return sum / total;
}
