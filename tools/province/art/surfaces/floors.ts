/** Floors and paving. */

import { smoothstep } from '../../../../src/core/maths/scalar';
import { cells, fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel, courses, weather } from '../patterns';
import { type Grain, TRANSPARENT } from '../relief';
import { put, putCloth, putWood, type SurfacePicture } from './surface';

function floorBoards(u: number, v: number, grain: Grain): void {
  const board = Math.floor(u * 9);
  const from = u * 9 - board;
  // Each row of boards is cut at different lengths.
  const cut = (v * 2 + hash(board, 1, 301)) % 1;
  // The `& 1` lets a board continue over the tile's edge. With an offset of 0.3, v = 0 gives 0 and
  // v = 0.9 gives 2, which becomes 0 again, so both ends share one id.
  const id = hash(board, Math.floor(v * 2 + hash(board, 1, 301)) & 1, 302);
  // Both distances are in 1/128 of the tile (9 × 14.2 and 2 × 64), so gaps are equally wide along
  // and across the boards.
  const edge = Math.min(Math.min(from, 1 - from) * 14.2, Math.min(cut, 1 - cut) * 64);
  putWood(grain, u + id, v, 7.4 + id * 1.9, bevel(edge - 0.3, 1.4) * 1.1, 303);
  if (edge < 0.5) put(grain, RAMP.wood, 2.5, 0);
  // Two small dark spots side by side near one end of each board, like nail heads. They change the
  // shade that `putWood` has set, so they have to come after it.
  if (Math.abs(from - 0.5) < 0.36 && Math.abs(from - 0.5) > 0.26 && Math.abs(cut * 64 - 3.4) < 0.7)
    grain.shade -= 3;
}

function flagstones(u: number, v: number, grain: Grain): void {
  const stone = courses(u, v, 4, 5, 0.43, 311, 2.2);
  const { id, edge } = stone;
  const grit = fractal(u, v, 18, 3, 312);
  // Tilts each stone by its id, so that neighbours catch the light differently. An id of 0.5 lies
  // level; an id of 1 gives 0.9 × dx - 0.7 × dy.
  const lean = (id - 0.5) * 1.8 * stone.dx + (0.5 - id) * 1.4 * stone.dy;
  const worn = weather(u, v, 313) * 0.9;
  put(
    grain,
    RAMP.stone,
    7.8 + (id - 0.5) * 2.4 + grit * 0.7 + worn,
    bevel(edge - 0.7, 2.5) * 1.6 + lean + grit * 0.5,
  );
  if (edge < 0.9) put(grain, RAMP.stone, 4.2 + grit, 0);
}

/**
 * Four tiles per side is an even number, so light and dark still alternate where the picture
 * repeats.
 */
function chequerFloor(u: number, v: number, grain: Grain): void {
  const column = Math.floor(u * 4);
  const row = Math.floor(v * 4);
  const edge = Math.min(...[u * 4 - column, v * 4 - row].map((at) => Math.min(at, 1 - at) * 32));
  const light = ((column + row) & 1) === 0;
  const id = hash(column, row, 321);
  // Veins follow the lines where the noise crosses zero. The id picks one of several seeds, which
  // breaks the veins at the joints between tiles with different seeds.
  const vein = smoothstep(0.08, 0, Math.abs(noise(u, v, 6, 5, 322 + Math.floor(id * 3))));
  const shade = light ? 12 - vein * 1.8 : 4.6 + vein * 2.2;
  put(grain, light ? RAMP.cream : RAMP.steel, shade + (id - 0.5) * 0.8, bevel(edge - 0.2, 1.2) * 0.7);
  // Darkens the joint but keeps the height from the bevel above.
  if (edge < 0.5) grain.shade = 4;
}

function cobbles(u: number, v: number, grain: Grain): void {
  const stone = cells(u, v, 11, 12, 0.62, 331);
  const { id, border, dx, dy } = stone;
  const grit = noise(u, v, 50, 50, 332);
  const pixels = border * 11.4;
  if (pixels < 0.9) put(grain, RAMP.wood, 3.6 + grit, 0);
  else {
    // The height rises over 4.6 pixels from the joint, which makes a cobble rounder than a
    // flagstone with its 2.5.
    const dome = bevel(pixels - 0.4, 4.6) * 3.1;
    put(
      grain,
      id > 0.5 ? RAMP.stone : RAMP.cream,
      (id > 0.5 ? 7.2 : 5.8) + id * 1.8 + grit * 0.5,
      dome + (dx - dy) * (id - 0.5),
    );
  }
}

function packedEarth(u: number, v: number, grain: Grain): void {
  const lumps = fractal(u, v, 8, 4, 341);
  const pebble = cells(u, v, 14, 14, 0.9, 342);
  put(grain, RAMP.tan, 6.4 + lumps * 1.2, lumps * 2.2);
  // Has to follow the earth, because the pebble's height is added to the height just written.
  if (pebble.id > 0.84 && Math.hypot(pebble.dx, pebble.dy) < 0.2)
    put(grain, RAMP.stone, 8, grain.height + 1.2);
}

/** A carpet with a border and rows of rosettes. */
function carpet(ground: Ramp, second: Ramp) {
  return (u: number, v: number, grain: Grain): void => {
    const x = Math.abs(((u * 4) % 1) - 0.5);
    const y = Math.abs(((v * 4) % 1) - 0.5);
    const reach = Math.hypot(x, y);
    // Eight petals, with a radius between 0.13 and 0.27. At a distance of 0.2 from the middle,
    // angle 0 is inside a petal, and 22.5 degrees is between two.
    const petals = 0.2 + 0.07 * Math.cos(Math.atan2(y, x) * 8);
    const lattice = Math.abs(x + y - 0.5);
    const pile = hash(Math.floor(u * 128), Math.floor(v * 128), 351) * 0.9;
    const wear = weather(u, v, 352) * 0.6;
    // The first match wins: centre, petals, then the gold outline and lattice, then the ground.
    const [ramp, tone] =
      reach < 0.07
        ? [RAMP.cream, 9]
        : reach < petals
          ? [second, 6]
          : Math.abs(reach - petals - 0.03) < 0.02 || lattice < 0.028
            ? [RAMP.gold, 7]
            : [ground, 4.6];
    putCloth(grain, ramp as Ramp, u, v, (tone as number) + pile + wear, pile * 0.4);
  };
}

/** Stalks in all directions, in several layers. Fewer lie where `bare` is higher. */
function strewStraw(u: number, v: number, grain: Grain, bare: number): void {
  // Later layers are lighter and higher, and cover earlier ones. Where no stalk passes, the grain
  // stays as it was, so the caller has to fill it first.
  for (let layer = 0; layer < 4; layer++) {
    const turned =
      layer & 1 ? noise(u, v, 34, 9 + layer, 361 + layer) : noise(u, v, 9 + layer, 34, 361 + layer);
    // Diagonal stalks. Both sums are brought back into 0 to 1 and stay the same when u or v grows
    // by 1, so they still repeat with the tile.
    const crossed = noise((u + v) % 1, (v - u + 1) % 1, layer & 1 ? 30 : 8, layer & 1 ? 8 : 30, 365 + layer);
    const stalk = Math.max(turned, crossed);
    if (stalk > bare) put(grain, RAMP.straw, 6.8 + layer * 0.8 + stalk, 1 + layer * 0.8 + stalk * 1.4);
  }
}

function strawFloor(u: number, v: number, grain: Grain): void {
  packedEarth(u, v, grain);
  strewStraw(u, v, grain, 0.36);
}

/** 0 in the middle of a patch with an uneven edge, 1 at the edge and beyond. */
function fromMiddle(u: number, v: number, seed: number): number {
  return Math.hypot(u - 0.5, v - 0.5) * 2.3 + fractal(u, v, 4, 3, seed) * 0.32;
}

/** Straw that was dropped on paving, with the paving between. */
function strawLitter(u: number, v: number, grain: Grain): void {
  put(grain, TRANSPARENT, 0, 0);
  const away = fromMiddle(u, v, 371);
  // The threshold rises from 0.42 in the middle to about 0.74 at 0.9, so the straw thins out
  // before it stops.
  if (away < 0.98) strewStraw(u, v, grain, 0.42 + 0.4 * away * away);
}

/** Mud from two wheels, trodden in between the stones. The wheels roll along v. */
function cartRuts(u: number, v: number, grain: Grain): void {
  // Both ruts get the same shift, which keeps the distance between the wheels constant.
  const wander = noise(u, v, 3, 2, 381) * 0.03;
  const aside = Math.min(Math.abs(u - 0.2 + wander), Math.abs(u - 0.8 + wander));
  const clods = fractal(u, v, 12, 3, 382);
  // Twice as many cells along v, because the picture is twice as long as it is wide. This keeps
  // the stones from being stretched.
  const stone = cells(u, v, 9, 18, 0.5, 383);
  const isClean = stone.id > 0.35 + clods * 0.3 && stone.border > 0.09;
  // Tone and height grow with the distance from the middle of the rut, so it is darkest and
  // deepest there.
  if (aside + clods * 0.07 > 0.085 || isClean) put(grain, TRANSPARENT, 0, 0);
  else put(grain, RAMP.tan, 4.9 + clods * 1.3 + aside * 12, clods * 1.6 + aside * 12);
}

/**
 * `satisfies` checks the entries but keeps their exact names in the type. `strawLitter` does not
 * wrap, because it is a single patch and not a repeating pattern.
 */
export const FLOORS = {
  floorBoards: { recipe: floorBoards },
  flagstones: { recipe: flagstones, even: 0.8 },
  chequerFloor: { recipe: chequerFloor, relief: 0.7 },
  cobbles: { recipe: cobbles, even: 0.9 },
  packedEarth: { recipe: packedEarth, even: 0.9 },
  carpetRed: { recipe: carpet(RAMP.red, RAMP.blue), relief: 0.5 },
  carpetBlue: { recipe: carpet(RAMP.blue, RAMP.red), relief: 0.5 },
  strawFloor: { recipe: strawFloor, relief: 0.7, even: 0.8 },
  strawLitter: { recipe: strawLitter, relief: 0.7, hollows: 0.4, wraps: false },
  cartRuts: { recipe: cartRuts, relief: 0.7, metres: [1.6, 3.2] },
} satisfies Record<string, SurfacePicture>;
