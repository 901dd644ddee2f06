/** The video that plays at a character's death: a sword in a field at dusk, and a raven that comes for a look. */

import { type Bitmap, MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';
import { clamp, mix } from '../../../../src/core/maths/scalar';
import { hash, noise } from '../noise';
import { RAMP, type Ramp, SHADES } from '../palette';

const [WIDTH, HEIGHT] = [160, 100];
const FRAMES_PER_SECOND = 12;
const FRAMES = 46;
/** Fractions of the video at which the raven has landed, and at which the picture begins to fade. */
const [LANDS_AT, FADES_AT] = [0.55, 0.72];
/** The middle of the sword, the top of its hilt, and where its blade enters the ground. */
const SWORD = { x: 78, top: 47, guard: 54, ground: 81 } as const;

type Paint = (x: number, y: number, ramp: Ramp, shade: number) => void;

const hillAt = (x: number, far: boolean): number =>
  far
    ? 66 - 9 * Math.sin(x / 27 + 1) - 3 * Math.sin(x / 9)
    : 80 - 4 * Math.sin(x / 40) + 1.5 * noise(x / WIDTH, 0.5, 24, 1, 5);

const SUN = { x: 116, radius: 9, from: 48, sinks: 44 } as const;

function paintField(paint: Paint, time: number): void {
  const dusk = 1 - time * 1.1;
  const sunY = SUN.from + SUN.sinks * time;
  for (let y = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++) {
      const grit = hash(x, y, 3);
      const toSun = Math.hypot(x - SUN.x, (y - sunY) * 1.5);
      // Warm light lies along the horizon, and most of it near the sun.
      const warmth = Math.max(0, dusk - (66 - y) / 70) * Math.max(0.25, 1.25 - toSun / 130);
      const edge = warmth + (grit - 0.5) * 0.14;
      if (y > hillAt(x, false)) paint(x, y, RAMP.olive, 1.6 + warmth * 2.4 + grit);
      else if (y > hillAt(x, true)) paint(x, y, RAMP.plum, 1.4 + warmth * 3 + grit * 0.4);
      else if (Math.hypot(x - SUN.x, y - sunY) < SUN.radius) paint(x, y, RAMP.gold, 13);
      else if (edge > 0.72) paint(x, y, RAMP.gold, 4 + warmth * 8);
      else if (edge > 0.42) paint(x, y, RAMP.brick, 4 + warmth * 8);
      else if (hash(x, y, 8) > 0.993 && time > hash(y, x, 9)) paint(x, y, RAMP.cream, 12);
      else paint(x, y, RAMP.plum, 2.4 + warmth * 12 + grit * 0.5);
    }
}

function paintSword(paint: Paint): void {
  const { x, top, guard, ground } = SWORD;
  for (let y = top; y < ground; y++) {
    const isBlade = y > guard + 1;
    for (const side of [-1, 0, 1]) {
      if (y === top || isBlade || side === 0)
        paint(x + side, y, isBlade ? RAMP.steel : RAMP.wood, isBlade ? 7 + side * 3 : 5);
    }
  }
  for (let side = -6; side <= 6; side++)
    for (const y of [guard, guard + 1]) paint(x + side, y, RAMP.gold, 8 - (y - guard) * 3);
}

function paintRaven(paint: Paint, time: number): void {
  const flight = clamp(time / LANDS_AT, 0, 1);
  const x = mix(WIDTH + 14, SWORD.x, 1 - (1 - flight) ** 2);
  const y = mix(14, SWORD.top - 6, flight ** 1.6) - Math.sin(flight * Math.PI) * 5;
  const black = (dx: number, dy: number) => paint(Math.round(x + dx), Math.round(y + dy), RAMP.dark, 1);
  const isSitting = flight === 1;
  // The body leans forward in flight, and stands up on the hilt.
  const [bodyX, bodyY, lean] = isSitting ? [3, 4.4, 0.5] : [5, 2.2, 0.2];
  for (let dx = -6; dx <= 7; dx++)
    for (let dy = -6; dy <= 5; dy++)
      if (((dx - dy * lean) / bodyX) ** 2 + ((dy - dx * 0.2) / bodyY) ** 2 < 1) black(dx, dy);
  const [headX, headY] = isSitting ? [-2, -5] : [-5, -2];
  for (let dx = -2; dx <= 2; dx++)
    for (let dy = -2; dy <= 2; dy++) if (Math.hypot(dx, dy) < 2.2) black(headX + dx, headY + dy);
  // It looks round once it sits.
  const beak = isSitting && Math.floor(time * 16) % 3 === 0 ? 1 : -1;
  for (const reach of [2, 3]) black(headX + beak * reach, headY);
  if (isSitting) {
    for (const tail of [0, 1, 2, 3]) black(3 + tail * 0.7, 3 + tail);
    return;
  }
  const beat = Math.sin(flight * 40);
  for (let reach = 0; reach < 12; reach++)
    for (let feather = 0; feather < 5 - reach / 3; feather++)
      for (const side of [-1, 1]) black(side * reach * 0.5 + feather, -beat * reach * 0.85 - 1 + side * 0.4);
}

function paintFrame(number: number): Bitmap {
  const time = number / (FRAMES - 1);
  const data = new Uint8Array(WIDTH * HEIGHT);
  const light = 1 - clamp((time - FADES_AT) / (1 - FADES_AT), 0, 1);
  const paint: Paint = (x, y, ramp, shade) => {
    if (x < 0 || y < 0 || x >= WIDTH || y >= HEIGHT) return;
    const lit = Math.round(clamp(shade, 0, SHADES - 1) * light);
    // The darkest shades of most ramps still have a colour.
    const index = lit < 1 ? RAMP.dark * SHADES : ramp * SHADES + lit;
    data[y * WIDTH + x] = index === MASK_INDEX ? index - 1 : index;
  };
  paintField(paint, time);
  paintSword(paint);
  paintRaven(paint, time);
  return { width: WIDTH, height: HEIGHT, data, palette: null };
}

export function paintDeathVideo(): TextureRecord {
  const frames = Array.from({ length: FRAMES }, (_, number) => paintFrame(number));
  return { frames, framesPerSecond: FRAMES_PER_SECOND, worldWidth: 1, worldHeight: 1, glows: false };
}
