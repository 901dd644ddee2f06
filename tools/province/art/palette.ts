/**
 * The palette of the whole province: 16 ramps of 16 shades, from dark to light. Code selects a ramp and a shade, never
 * a colour, so that all images match.
 */

import { MASK_INDEX, type Palette } from '../../../src/assets/records';
import { RAMP, type Ramp, SHADES } from '../../../src/core/codes/ramps';

export { RAMP, type Ramp, SHADES };

/** Hue in degrees, maximum chroma, and lightness of the first and last shade. */
const RAMPS: Record<keyof typeof RAMP, readonly [hue: number, chroma: number, dark: number, light: number]> =
  {
    stone: [75, 0.016, 0.15, 0.93],
    steel: [250, 0.024, 0.17, 0.985],
    skin: [52, 0.082, 0.24, 0.935],
    tan: [66, 0.05, 0.17, 0.86],
    red: [26, 0.152, 0.18, 0.79],
    brick: [40, 0.1, 0.18, 0.8],
    straw: [85, 0.07, 0.2, 0.94],
    gold: [81, 0.132, 0.24, 0.96],
    olive: [112, 0.085, 0.17, 0.88],
    grass: [126, 0.07, 0.16, 0.87],
    teal: [186, 0.062, 0.18, 0.92],
    blue: [258, 0.108, 0.18, 0.88],
    plum: [322, 0.092, 0.18, 0.86],
    wood: [58, 0.052, 0.14, 0.77],
    cream: [88, 0.036, 0.26, 0.985],
    dark: [285, 0.022, 0.05, 0.4],
  };

/** Dark shades shift towards blue-violet, light ones towards warm yellow. */
const SHADOW_HUE = 285;
const LIGHT_HUE = 92;
const HUE_LEAN = 0.1;

/** Palette index of a shade, clamped to the ends of the ramp. */
export function colour(ramp: number, shade: number): number {
  const step = shade < 0 ? 0 : shade > SHADES - 1 ? SHADES - 1 : Math.round(shade);
  const index = ramp * SHADES + step;
  return index === MASK_INDEX ? index - 1 : index;
}

export function makePalette(): Palette {
  const rgb = new Uint8Array(256 * 3);
  for (const [name, place] of Object.entries(RAMP)) {
    const [hue, chroma, dark, light] = RAMPS[name as keyof typeof RAMP];
    for (let shade = 0; shade < SHADES; shade++) {
      const t = shade / (SHADES - 1);
      const lean = t < 0.5 ? SHADOW_HUE : LIGHT_HUE;
      const hueHere = hue + turnBetween(hue, lean) * HUE_LEAN * Math.abs(t - 0.5) * 2;
      // Chroma is highest in the middle; at both ends it is a quarter of that.
      const chromaHere = chroma * (0.25 + 0.75 * Math.sin(Math.PI * (0.08 + 0.84 * t)));
      rgb.set(screenColour(dark + (light - dark) * t, chromaHere, hueHere), (place * SHADES + shade) * 3);
    }
  }
  return { rgb };
}

/** The shorter angle between two hues, in degrees. */
function turnBetween(from: number, to: number): number {
  return ((to - from + 540) % 360) - 180;
}

/** Converts OKLCH to sRGB. Colours outside the range lose chroma but keep their hue. */
function screenColour(lightness: number, chroma: number, hue: number): [number, number, number] {
  for (let c = chroma; ; c *= 0.94) {
    const linear = linearFromOklch(lightness, c, hue);
    if (c < 0.001 || linear.every((value) => value >= -0.0005 && value <= 1.0005)) {
      return linear.map(encodeChannel) as [number, number, number];
    }
  }
}

function linearFromOklch(lightness: number, chroma: number, hue: number): [number, number, number] {
  const a = chroma * Math.cos((hue * Math.PI) / 180);
  const b = chroma * Math.sin((hue * Math.PI) / 180);
  const long = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const middle = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * long - 3.3077115913 * middle + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * middle - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * middle + 1.707614701 * short,
  ];
}

function encodeChannel(linear: number): number {
  const value = Math.min(1, Math.max(0, linear));
  const encoded = value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055;
  return Math.round(encoded * 255);
}
