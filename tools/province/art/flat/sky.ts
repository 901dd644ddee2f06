/** Both moons in all phases, and the mouse pointers of the classic skin. */

import { type Bitmap, MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';
import { cells, fractal } from '../noise';
import { colour, RAMP, type Ramp } from '../palette';
import { any, both, box, disc, half, line, type Shape } from './shapes';

const PHASES = 8;
const MOONS: readonly {
  readonly size: number;
  readonly ramp: Ramp;
  readonly tone: number;
  readonly craters: number;
}[] = [
  { size: 64, ramp: RAMP.brick, tone: 9.5, craters: 7 },
  { size: 40, ramp: RAMP.cream, tone: 12, craters: 5 },
];
export const MOON_COUNT = MOONS.length;

/** The first phase is new, the fifth full. */
export function paintMoon(record: number): TextureRecord {
  const moon = MOONS[record]!;
  // Phases run from 0 to 7/8, so the last frame leads back to the new moon without repeating it.
  const frames = Array.from({ length: PHASES }, (_, phase) => moonPhase(moon, phase / PHASES));
  return { frames, framesPerSecond: 0, worldWidth: 1, worldHeight: 1, glows: true };
}

function moonPhase({ size, ramp, tone, craters }: (typeof MOONS)[number], phase: number): Bitmap {
  // Pixels skipped below, outside the disc or on the night side, keep the mask index.
  const data = new Uint8Array(size * size).fill(MASK_INDEX);
  // The sun's position around the moon.
  const turn = phase * Math.PI * 2;
  for (let py = 0; py < size; py++) {
    for (let px = 0; px < size; px++) {
      // Pixel centres are mapped to -1 to 1, so the moon fills the bitmap whatever its size.
      const x = ((px + 0.5) / size) * 2 - 1;
      const y = ((py + 0.5) / size) * 2 - 1;
      // On a unit sphere this is the square of the depth z; at 0 or below the pixel misses the
      // sphere, and the square root must not be reached.
      const level = 1 - x * x - y * y;
      if (level <= 0) continue;
      const z = Math.sqrt(level);
      // Cosine between the surface and the sun's direction. Phase 0 gives -z, with the sun behind;
      // phase 0.25 gives x, so the right half is lit; phase 0.5 gives z, the full disc.
      const day = x * Math.sin(turn) - z * Math.cos(turn);
      if (day <= -0.02) continue;
      const crater = cells((x + 1) / 2, (y + 1) / 2, craters, craters, 0.9, 901);
      const reach = Math.hypot(crater.dx, crater.dy);
      // Only cells with an id above 0.45 hold a crater: a raised tone between 0.24 and 0.33 from
      // its centre, a lowered one within.
      const pit = crater.id > 0.45 && reach < 0.33 ? (reach > 0.24 ? 1.2 : -1.3) : 0;
      const seas = fractal((x + 1) / 2, (y + 1) / 2, 3, 4, 902) * 2.4;
      // Towards the night side the tone falls: at day 0.4 nothing is lost, at 0.1 it is 3.6, at 0
      // it is 4.8. The cap of 14 holds back bright seas and crater rims.
      data[py * size + px] = colour(ramp, Math.min(14, tone + seas + pit - Math.max(0, 0.4 - day) * 12));
    }
  }
  return { width: size, height: size, data, palette: null };
}

const POINTER = 24;
/** Relative to the centre of 24 × 24 pixels. Each pointer's hot spot is at its upper left. */
const POINTERS: readonly (readonly [shape: Shape, ramp: Ramp, tone: number])[] = [
  [
    any(both(half(-10, -10, -1, 0), half(-10, -10, 1, -1), half(0, 0, 0.42, 1)), line(-5, -2, 1, 9, 1.6)),
    RAMP.cream,
    12,
  ],
  [
    any(
      line(-7, -9, -4, 2, 1.7),
      line(-1, -4, 0, 4, 1.6),
      line(3, -3, 3, 4, 1.6),
      line(6, -1, 6, 5, 1.5),
      disc(1, 5, 5.4),
      line(-8, 2, -3, 7, 1.6),
    ),
    RAMP.skin,
    11,
  ],
  [
    any(
      both(disc(0, -2, 9.6, 1.35)),
      both(half(-5, 2, -1, 0.1), half(-1, 3, 1, 0.8), half(0, 10, 0, 1), half(0, 2, 0, -1)),
    ),
    RAMP.cream,
    12,
  ],
  [
    (x, y) =>
      Math.max(Math.min(disc(-2, -2, 7.6)(x, y), -disc(-2, -2, 5)(x, y)), line(4, 4, 9, 9, 1.8)(x, y)),
    RAMP.gold,
    9,
  ],
  [
    any(disc(0, 3, 6), ...[-6, -2, 2, 6].map((x) => line(x * 0.7, 0, x, -7, 1.5)), line(5, 5, 9, 1, 1.5)),
    RAMP.skin,
    11,
  ],
  [
    any(line(-9, -9, 5, 5, 1.5), line(2, 8, 8, 2, 1.3), line(5, 5, 9, 9, 1.3), box(8, 8, 11, 11)),
    RAMP.steel,
    11,
  ],
];
export const CURSOR_COUNT = POINTERS.length;

export function paintCursor(record: number): TextureRecord {
  const [shape, ramp, tone] = POINTERS[record]!;
  const data = new Uint8Array(POINTER * POINTER).fill(MASK_INDEX);
  for (let at = 0; at < data.length; at++) {
    // Half a pixel is added because the centre lies between pixels: x and y run from -11.5 to
    // 11.5.
    const x = (at % POINTER) + 0.5 - POINTER / 2;
    const y = Math.floor(at / POINTER) + 0.5 - POINTER / 2;
    const inside = shape(x, y);
    // The tone drops from upper left to lower right, by up to 2.76 either way at the corners. The
    // last pixel before the edge gets less than the full extra step, which softens the outline.
    if (inside > 0) data[at] = colour(ramp, tone - (x + y) * 0.12 + Math.min(1, inside));
    else if (inside > -1.25) data[at] = colour(RAMP.dark, 1);
  }
  return {
    frames: [{ width: POINTER, height: POINTER, data, palette: null }],
    framesPerSecond: 0,
    worldWidth: 1,
    worldHeight: 1,
    glows: false,
  };
}
