/** A night sky with fog and stars in six colours. Always draws the same picture. */

const RAMP = [0x07080d, 0x0b0d14, 0x10141d, 0x161c27, 0x1e2632, 0x28313f].map(
  (colour) => [colour >> 16, (colour >> 8) & 255, colour & 255] as const,
);
/**
 * A 4 by 4 table of thresholds, row by row, with each number from 0 to 15 once. Repeated over the
 * picture, it mixes two neighbouring colours in an even pattern.
 */
const BAYER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5] as const;
const FOG = [
  { x: 0.3, y: 0.72, radius: 0.55, strength: 1.4 },
  { x: 0.78, y: 0.35, radius: 0.45, strength: 0.9 },
] as const;
const STAR_SEED = 20260827;

/**
 * Brightness from 0 to 1: it grows from the top to the bottom, and each fog adds to it, most at
 * its centre, where the first one gives 0.22 * 1.4 = 0.308. Radii are shares of the height, so the
 * fogs stay round at any width.
 */
function foggy(x: number, y: number, width: number, height: number): number {
  let value = y / height;
  for (const fog of FOG) {
    const far = Math.hypot(x - fog.x * width, y - fog.y * height) / (fog.radius * height);
    if (far < 1) value += (1 - far) ** 2 * 0.22 * fog.strength;
  }
  return Math.min(Math.max(value, 0), 1);
}

/** RGBA, 4 bytes per pixel, top row first. */
export function paintPixelBackdrop(width: number, height: number): Uint8ClampedArray<ArrayBuffer> {
  const pixels = new Uint8ClampedArray(width * height * 4);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const t = foggy(x, y, width, height) * (RAMP.length - 1);
      // The fraction of `t` decides how many pixels take the next colour. For t = 2.3 the
      // thresholds of 0 to 4 lie below 0.3, so 5 of 16 pixels get colour 3 and the others colour
      // 2.
      const threshold = (BAYER[(y % 4) * 4 + (x % 4)]! + 0.5) / 16;
      const step = Math.min(Math.floor(t) + Number(t % 1 > threshold), RAMP.length - 1);
      pixels.set([...RAMP[step]!, 255], (y * width + x) * 4);
    }
  }
  let state = STAR_SEED;
  const draw = () => {
    // `imul` and `>>> 0` keep the state an unsigned 32-bit integer, so the result is at least 0
    // and below 1, and the same numbers come each time.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 4294967296;
  };
  // One star for each 1440 pixels, all in the upper 55 % of the picture. Each takes three numbers
  // in a fixed order, so another call of `draw` in between would move the stars after it.
  for (let star = Math.round((width * height) / 1440); star > 0; star--) {
    const x = Math.floor(draw() * width);
    const y = Math.floor(draw() * 0.55 * height);
    const light = draw() < 0.25 ? 200 : 120;
    pixels.set([light, light, light - 10, 255], (y * width + x) * 4);
  }
  return pixels;
}
