/** Walls, floors and liquids in dungeons. */

import { mix, smoothstep } from '../../../../src/core/maths/scalar';
import { cells, fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel, courses, weather } from '../patterns';
import { type Grain, type Recipe, TRANSPARENT } from '../relief';
import { put, putWood, type SurfacePicture } from './surface';

/** Natural rock: randomly tilted slabs with cracks and ledges. */
function rockAt(u: number, v: number, grain: Grain, ramp: Ramp, tone: number, seed: number): void {
  // The same bend is applied with opposite signs to the large and the small cells, so the chips do
  // not simply follow the outlines of the slabs.
  const bend = fractal(u, v, 4, 3, seed) * 0.07;
  const slab = cells(u + bend, v - bend * 0.6, 5, 7, 0.95, seed + 3);
  // Height changes linearly with the offset inside the cell, which makes a tilted plane. The slope
  // along v comes straight from `id`: 0.35 is level and 0.85 gives 8.5 * dy. The slope along u
  // hashes a whole number made from `id`, so the two tilts are not tied together.
  const lean =
    (hash(Math.floor(slab.id * 9999), 2, seed) - 0.5) * 15 * slab.dx + (slab.id - 0.35) * 17 * slab.dy;
  const edge = bevel(slab.border * 20, 5) * 3.4;
  const small = cells(u - bend, v + bend, 15, 17, 0.9, seed + 5);
  const chip = (small.id - 0.5) * 3 * small.dx + (small.id - 0.4) * 3.4 * small.dy;
  const grit = fractal(u, v, 20, 3, seed + 7);
  put(grain, ramp, tone + (slab.id - 0.5) * 0.9 + grit * 0.9, lean + edge + chip + grit * 1.2);
}

function caveRock(u: number, v: number, grain: Grain): void {
  rockAt(u, v, grain, RAMP.stone, 6.6, 501);
}

function caveFloor(u: number, v: number, grain: Grain): void {
  const lumps = fractal(u, v, 6, 4, 511);
  const pebble = cells(u, v, 16, 16, 0.95, 512);
  // Only cells with an `id` above 0.66 hold a pebble; -1 marks the rest as empty. At dx = dy = 0.1
  // the result is 0.34 - 0.14 = 0.20, which is inside the stone.
  const stone = pebble.id > 0.66 ? 0.34 - Math.hypot(pebble.dx, pebble.dy) : -1;
  put(grain, RAMP.stone, 5.6 + lumps * 1.2, lumps * 3);
  // The floor must be written first, because the pebble is set on top of the height it left in the
  // grain.
  if (stone > 0) put(grain, RAMP.stone, 6.6 + pebble.id, grain.height + 0.6 + bevel(stone * 8, 2.4) * 2.2);
}

/** Large old blocks. */
function dungeonWall(u: number, v: number, grain: Grain): void {
  const block = courses(u, v, 3, 6, 0.5, 521, 1.6);
  const { id, edge } = block;
  const grit = fractal(u, v, 12, 4, 522);
  // Cracks follow the line where the noise passes 0.1, and only blocks with an `id` above 0.5 have
  // them. The value is later subtracted from the height.
  const split = smoothstep(0.02, 0, Math.abs(noise(u, v, 5, 5, 523) - 0.1)) * (id > 0.5 ? 1.8 : 0);
  const lean = (id - 0.5) * 2.6 * block.dx + (0.4 - id) * 2.4 * block.dy;
  put(
    grain,
    RAMP.stone,
    6.2 + (id - 0.5) * 1.7 + grit * 0.9,
    bevel(edge - 0.6, 3.6) * 2.8 + lean + grit * 1.1 - split,
  );
  if (edge < 0.8) put(grain, RAMP.dark, 5, 0);
  // The distance from the joint counts against damp: at edge 0 the noise must exceed 0.16, at edge
  // 5 it must exceed 0.31. Growth therefore gathers around the joints, and it is drawn after the
  // mortar so that it can cover it.
  const damp = fractal(u, v, 4, 5, 524) - edge * 0.03;
  if (damp > 0.16) put(grain, RAMP.olive, 4.6 + noise(u, v, 44, 44, 525) * 1.2, grain.height + 0.5);
}

function dungeonFloor(u: number, v: number, grain: Grain): void {
  const slab = courses(u, v, 4, 4, 0, 531, 1.4);
  const { id, edge } = slab;
  const grit = fractal(u, v, 16, 3, 532);
  // As in `rockAt`, a whole number made from `id` is hashed for the second slope, so that it
  // differs from the first.
  const lean = (id - 0.5) * 1.6 * slab.dx + (hash(Math.floor(id * 99), 1, 533) - 0.5) * 1.6 * slab.dy;
  put(
    grain,
    RAMP.stone,
    5.6 + (id - 0.5) * 1.8 + grit * 0.7 + weather(u, v, 534) * 0.6,
    bevel(edge - 0.8, 2) * 1.5 + lean + grit * 0.6,
  );
  if (edge < 0.8) put(grain, RAMP.dark, 4, 0);
}

function dungeonCeiling(u: number, v: number, grain: Grain): void {
  const slab = courses(u, v, 2, 5, 0.5, 541, 2);
  const soot = fractal(u, v, 3, 4, 542);
  put(
    grain,
    RAMP.stone,
    4.6 + (slab.id - 0.5) * 1.2 + soot * 0.9,
    bevel(slab.edge - 0.5, 3) * 2 + fractal(u, v, 12, 3, 543),
  );
  if (slab.edge < 0.7) put(grain, RAMP.dark, 3, 0);
}

/** Cut stones, some replaced by niches with skulls. */
function cryptWall(u: number, v: number, grain: Grain): void {
  const block = courses(u, v, 4, 4, 0.5, 551, 0.6);
  const grit = fractal(u, v, 14, 4, 552);
  // Four blocks across 128 pixels are 32 pixels each, so the niche and skull below are measured in
  // pixels from the centre of the block.
  const x = block.dx * 32;
  const y = block.dy * 32;
  put(grain, RAMP.cream, 6.2 + (block.id - 0.5) + grit * 0.9, bevel(block.edge - 0.4, 2.4) * 2 + grit * 0.9);
  if (block.edge < 0.7) put(grain, RAMP.dark, 5, 0);
  // Above the centre the niche is a half circle of radius 9, below it a box 9 pixels to either
  // side and 10 down. At y = 0 both give 9 - |x|, so the arch meets the box without a step.
  const niche = y < 0 ? 9 - Math.hypot(x, y) : Math.min(9 - Math.abs(x), 10 - y);
  if (block.row !== 1 || block.id < 0.6 || niche < 0) return;
  put(grain, RAMP.dark, 4 + bevel(niche, 3), -2.5);
  // A rounded cranium around y = 1.5 joined with a narrower jaw that ends at y = 9.6. The larger
  // of the two depths gives the union.
  const skull = Math.max(5.4 - Math.hypot(x, (y - 1.5) * 0.95), Math.min(3.4 - Math.abs(x), 9.6 - y, y));
  if (skull <= 0) return;
  // Taking |x| draws both eyes from one circle. The second condition adds the nose between them.
  const eye = Math.hypot(Math.abs(x) - 2.3, y - 2.4) < 1.5 || (Math.abs(x) < 0.8 && y > 4.4 && y < 6);
  // Dark gaps lie near multiples of 1.8 pixels: at |x| = 1.8 the value is 0.9 and counts as a gap,
  // at 0.9 it is 0 and stays tooth.
  const teeth = y > 7 && Math.abs((Math.abs(x) % 1.8) - 0.9) > 0.6;
  put(grain, eye || teeth ? RAMP.dark : RAMP.cream, eye ? 2 : teeth ? 6 : 9.5, bevel(skull, 4.5) * 4);
}

/** Rock between wooden props and a beam, with a vein of ore. */
function mineWall(u: number, v: number, grain: Grain): void {
  rockAt(u, v, grain, RAMP.tan, 4.8, 561);
  // The vein follows the line where the summed noise crosses zero, so it is a thin winding band
  // and not a patch.
  const vein = Math.abs(noise(u, v, 3, 3, 564) + noise(u, v, 12, 12, 565) * 0.2);
  if (vein < 0.035) put(grain, RAMP.gold, 6 + noise(u, v, 50, 50, 566) * 3, grain.height + 0.6);
  // Measured from the nearer side edge. Half of the prop stands at each side, and the halves meet
  // as one 13-pixel prop when the texture repeats.
  const prop = 6.5 - Math.min(u, 1 - u) * 128;
  const cap = 12 - v * 128;
  if (prop > 0) putWood(grain, u, v, 6, 8 + bevel(prop, 5) * 3.5, 567);
  // Swapping u and v turns the fibres to run along the beam. It is drawn last and higher than the
  // props, so it lies across them.
  if (cap > 0) putWood(grain, v, u, 6.6, 11 + bevel(Math.min(cap, v * 128 + 1), 3) * 2, 568);
}

/** Upright trunks tied with leather, with painted red symbols. */
function orcWall(u: number, v: number, grain: Grain): void {
  const post = u * 7;
  const column = Math.floor(post);
  const round = (post - column - 0.5) * 2;
  // A half circle across the trunk: `round` 0.6 gives 0.8 and so a height of 6.4. The leather adds
  // to the same curve and bends around the trunk with it.
  const swell = Math.sqrt(Math.max(0, 1 - round * round));
  putWood(grain, u, v, 5 + hash(column, 0, 571) * 1.8, swell * 8, 572 + column);
  for (const at of [0.24, 0.74]) {
    const lash = 3.4 - Math.abs((v - at) * 128 + Math.sin(u * Math.PI * 14) * 1.5);
    if (lash > 0) put(grain, RAMP.tan, 6 + Math.sin(v * 400), swell * 8 + 1.5 + bevel(lash, 2));
  }
  const x = Math.abs(u - 0.5) * 128;
  const y = (v - 0.5) * 128;
  // A ring of radius 15 joined with a slanting stroke. Since `x` is an absolute value, the stroke
  // appears mirrored on both sides.
  const sign = Math.max(
    2 - Math.abs(Math.hypot(x, y) - 15),
    Math.min(2.2 - Math.abs(x - y * 0.5 - 4), 13 - Math.abs(y)),
  );
  // Only the ramp changes, so the paint keeps the shade and height of the wood or leather beneath
  // it. The noise leaves unpainted patches.
  if (sign > 0 && noise(u, v, 30, 30, 573) > -0.35) grain.ramp = RAMP.red;
}

function bones(u: number, v: number, grain: Grain): void {
  put(grain, RAMP.dark, 3 + noise(u, v, 20, 20, 581), -3);
  // Later layers lie 2.4 higher and replace what is below. Where a layer has no bone it writes
  // nothing, so the deeper ones show through.
  for (let layer = 0; layer < 4; layer++) {
    const spot = cells(u, v, 7 + layer, 8 + layer, 0.85, 582 + layer);
    const turn = spot.id * Math.PI * 7;
    // Turns the offset from the cell centre into the bone's own axes, so the shapes below can be
    // written as if the bone lay straight.
    const along = (spot.dx * Math.cos(turn) + spot.dy * Math.sin(turn)) * 18;
    const across = (spot.dy * Math.cos(turn) - spot.dx * Math.sin(turn)) * 18;
    const isSkull = spot.id > 0.72;
    const shaft = Math.min(1.7 - Math.abs(across), 8 - Math.abs(along));
    // The two absolute values make four knobs from one circle, a pair at either end of the shaft.
    const knob = 2.7 - Math.hypot(Math.abs(along) - 8, Math.abs(across) - 1.1);
    const bone = isSkull ? 6.2 - Math.hypot(along * 0.85, across) : Math.max(shaft, knob);
    if (bone <= 0) continue;
    const eye = isSkull && Math.hypot(along - 2, Math.abs(across) - 2.2) < 1.5;
    put(
      grain,
      eye ? RAMP.dark : RAMP.cream,
      eye ? 2 : 7.4 + layer * 0.6,
      layer * 2.4 + bevel(bone, isSkull ? 6 : 2.6) * 3,
    );
  }
}

/**
 * Comma-separated groups are columns from left to right, and the digits in a group run from top to
 * bottom. `runes` expects three groups of five.
 */
const RUNES = [
  '10110,01010,01110',
  '11001,01100,00111',
  '01010,11111,01010',
  '10001,01110,10100',
  '11100,00110,01011',
];

function runes(u: number, v: number, grain: Grain): void {
  // The floor comes first, since the lines below adjust its shade and cut the strokes into its
  // height.
  dungeonFloor(u, v, grain);
  grain.ramp = RAMP.steel;
  grain.shade -= 0.8;
  const column = Math.floor(u * 8);
  const row = Math.floor(v * 4);
  const sign = RUNES[Math.floor(hash(column, row, 591) * RUNES.length)]!.split(',');
  const x = ((u * 8) % 1) * 16;
  const y = ((v * 4) % 1) * 32;
  // Strokes are 3 pixels wide and 4 high, starting at (4, 6) in a cell of 16 by 32. At x = 11, y =
  // 15 this reads column 2, digit 2, which is 1 in the first rune. Indices outside the pattern
  // give undefined and so no stroke.
  const stroke = sign[Math.floor((x - 4) / 3)]?.[Math.floor((y - 6) / 4)] === '1';
  if (stroke && x >= 4 && x < 13) put(grain, RAMP.teal, 11, grain.height - 1.6);
}

const TURN = Math.PI * 2;

/** Smooth noise that loops as `time` runs from 0 to 1. */
function swaying(u: number, v: number, waves: number, time: number, seed: number): number {
  const a = noise(u, v, waves, waves, seed);
  const b = noise(u, v, waves, waves, seed + 1);
  // At time 0 the result is `a`, at 0.25 it is `b`, and at 1 it is `a` again, so the last frame
  // leads back into the first. Seed + 1 is used up here, which is why `liquid` spaces its seeds.
  return a * Math.cos(time * TURN) + b * Math.sin(time * TURN);
}

function lava(time: number): Recipe {
  return (u, v, grain) => {
    const drift = swaying(u, v, 4, time, 601) * 0.05;
    const crust = cells(u + drift, v - drift, 6, 6, 0.9, 603);
    // Heat is highest on the borders between the crust plates and fades towards their middle.
    const hot = 1 - smoothstep(0.04, 0.24, crust.border + noise(u, v, 14, 14, 604) * 0.08);
    const glow = hot + swaying(u, v, 6, time, 605) * 0.16;
    // A glow of 0.7 gives gold at shade 10.2, 0.4 gives red at shade 8, and anything up to 0.2 is
    // raised dark crust.
    if (glow > 0.62) put(grain, RAMP.gold, 6 + glow * 6, -1);
    else if (glow > 0.2) put(grain, RAMP.red, 4 + glow * 10, 0);
    else put(grain, RAMP.dark, 4 + fractal(u, v, 12, 3, 606) * 3, 2.4 + fractal(u, v, 12, 3, 606) * 2);
  };
}

/**
 * Takes the look first and the time second, so the returned function fits `motion.at` directly.
 */
function liquid(ramp: Ramp, tone: number, gleam: number, seed: number) {
  return (time: number): Recipe =>
    (u, v, grain) => {
      const bendU = u + swaying(u, v, 3, time, seed) * 0.06;
      const bendV = v + swaying(u, v, 3, time, seed + 2) * 0.06;
      // Caustics: light concentrates along lines.
      const net =
        Math.abs(noise(bendU, bendV, 7, 7, seed + 4)) + Math.abs(noise(bendV, bendU, 11, 11, seed + 5)) * 0.5;
      const line = smoothstep(0.16, 0.02, net);
      put(grain, ramp, tone + line * gleam + swaying(u, v, 5, time, seed + 6) * 0.9, 0);
    };
}

function ice(u: number, v: number, grain: Grain): void {
  // Cracks run where either noise crosses zero; the factor 1.4 makes the finer set narrower. They
  // are brightened and also cut into the height.
  const crack = Math.min(Math.abs(noise(u, v, 4, 4, 621)), Math.abs(noise(u, v, 9, 9, 622)) * 1.4);
  const depth = fractal(u, v, 4, 4, 623);
  put(
    grain,
    RAMP.steel,
    11.4 + depth * 1.2 + smoothstep(0.03, 0, crack) * 2,
    depth * 1.4 - smoothstep(0.02, 0, crack) * 1.6,
  );
  if (depth < -0.1) grain.ramp = RAMP.teal;
}

function hive(u: number, v: number, grain: Grain): void {
  // Hexagonal honeycomb: the nearest centre of two grids that are half a cell apart.
  const x = (u + noise(u, v, 4, 4, 631) * 0.012) * 8;
  const y = (v + noise(u, v, 4, 4, 632) * 0.012) * 5;
  // The factor 1.6 is 8 columns / 5 rows and brings `dy` to the scale of `dx`, without which the
  // distances would be skewed. Column and row are wrapped for the hash so that cells cut by the
  // texture edge keep one `id`.
  const near = [0, 0.5].map((shift) => {
    const column = Math.round(x - shift);
    const row = Math.round(y - shift);
    return {
      dx: x - shift - column,
      dy: (y - shift - row) * 1.6,
      id: hash(column & 7, ((row % 5) + 5) % 5, 633 + shift * 2),
    };
  });
  const comb =
    Math.hypot(near[0]!.dx, near[0]!.dy) < Math.hypot(near[1]!.dx, near[1]!.dy) ? near[0]! : near[1]!;
  // Distance to the centre measured as a hexagon: 0.5 and 0.87 are the cosine and sine of 60
  // degrees. The factor 16 turns it into pixels, eight cells to 128.
  const reach = Math.max(Math.abs(comb.dx), Math.abs(comb.dx) * 0.5 + Math.abs(comb.dy) * 0.87) * 16;
  const cup = bevel(7.4 - reach, 3);
  if (comb.id > 0.66 && cup > 0.8) put(grain, RAMP.gold, 7.5, -1.5);
  else put(grain, RAMP.straw, 7.6 - cup * 3.6 + comb.id, (1 - cup) * 5);
}

export function web(u: number, v: number, grain: Grain): void {
  const x = u - 0.5;
  const y = v - 0.5;
  const reach = Math.hypot(x, y) * 128;
  const spokes = 11;
  const turn = (Math.atan2(y, x) / TURN + 0.5) * spokes;
  // 0 midway between two spokes and 0.5 on a spoke. The next line turns this into a distance in
  // pixels: at reach 32, 0.48 gives 0.02 * 32 * 0.57 = 0.37, which is thread.
  const from = Math.abs(turn - Math.floor(turn) - 0.5);
  const spoke = (0.5 - from) * reach * (TURN / spokes);
  // Midway between spokes this is 7.5 percent larger than `reach`, so a ring is met nearer the
  // centre there and its threads bow inwards.
  const sag = reach * (1 + (0.25 - from * from) * 0.3);
  const ring = Math.abs((sag % 9.5) - 4.75);
  const thread = spoke < 0.65 || (ring < 0.55 && reach > 6);
  put(
    grain,
    thread && hash(Math.floor(turn), Math.floor(sag / 9.5), 641) > 0.08 ? RAMP.steel : TRANSPARENT,
    mix(9, 13, from),
    0,
  );
}

const FLOWING = { frames: 8, perSecond: 6 };

/**
 * The still recipe of an animated surface is its motion at time 0. For water and slime the
 * arguments appear twice and must be changed together, or the still picture no longer matches the
 * animation.
 */
export const UNDERGROUND = {
  dungeonWall: { recipe: dungeonWall, even: 0.6 },
  dungeonFloor: { recipe: dungeonFloor, even: 0.6 },
  dungeonCeiling: { recipe: dungeonCeiling, even: 0.5 },
  cryptWall: { recipe: cryptWall },
  caveRock: { recipe: caveRock, even: 0.9, relief: 0.8 },
  caveFloor: { recipe: caveFloor, even: 0.8 },
  mineWall: { recipe: mineWall, even: 0.2, relief: 0.8 },
  orcWall: { recipe: orcWall },
  bones: { recipe: bones, relief: 0.9 },
  runes: { recipe: runes },
  lava: { recipe: lava(0), glows: true, motion: { ...FLOWING, at: lava } },
  water: {
    recipe: liquid(RAMP.teal, 5.2, 4, 611)(0),
    motion: { ...FLOWING, at: liquid(RAMP.teal, 5.2, 4, 611) },
  },
  slime: {
    recipe: liquid(RAMP.olive, 7, 3, 651)(0),
    motion: { ...FLOWING, at: liquid(RAMP.olive, 7, 3, 651) },
  },
  ice: { recipe: ice },
  hive: { recipe: hive },
  web: { recipe: web, relief: 0, hollows: 0, wraps: false },
} satisfies Record<string, SurfacePicture>;
