/** Wood, metal, cloth and filled shelves. */

import { smoothstep } from '../../../../src/core/maths/scalar';
import { cells, fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel } from '../patterns';
import type { Grain } from '../relief';
import { put, putCloth, putMetal, putWood, type SurfacePicture } from './surface';

/**
 * Produces recipes that compute shade, colour ramp and height for one surface point at a time. The
 * functions timber, metal and cloth are factories: they fix a tone and seed, and a ramp where
 * needed, and return the recipe. The filled shelves share a helper that first paints the case and
 * answers null when the point lies on its wood; otherwise the caller gets its row and height above
 * the board, and draws goods over the back wall. Hashes of slot and row choose those goods, so
 * points of one object agree. MATERIALS lists the finished recipes with their settings.
 */
function timber(tone: number, seed: number) {
  return (u: number, v: number, grain: Grain): void => putWood(grain, u, v, tone, 0, seed);
}

/** Hewn with an axe: shallow cuts across the fibres. */
function beam(u: number, v: number, grain: Grain): void {
  // The same value drives shade and height, so the hollows of the cuts are also the darker places.
  const cut = noise(u, v, 7, 15, 401);
  putWood(grain, u, v, 5.4 + cut * 0.5, cut * 1.6, 402);
}

function woodBark(u: number, v: number, grain: Grain): void {
  const bend = noise(u, v, 5, 4, 411) * 0.05;
  const ridge = cells(u + bend, v, 13, 5, 0.9, 412);
  // Uses the same bend as the ridges, so the fibres follow them.
  const fibre = noise(u + bend, v, 50, 12, 413);
  const raised = bevel(ridge.border * 9.8, 4.5);
  put(grain, RAMP.wood, 3.8 + raised * 2.6 + fibre, raised * 3.6 + fibre * 0.8);
}

function metal(ramp: Ramp, tone: number, seed: number) {
  return (u: number, v: number, grain: Grain): void => putMetal(grain, ramp, u, v, tone, 0, seed);
}

function rustyIron(u: number, v: number, grain: Grain): void {
  putMetal(grain, RAMP.steel, u, v, 5.5, 0, 421);
  const rust = fractal(u, v, 6, 4, 423);
  // Rust starts thin and thickens with the noise: at the threshold of -0.08 its height is about
  // 0.47, at 0.2 it is 0.92. Elsewhere the steel stays visible.
  if (rust > -0.08) put(grain, RAMP.brick, 3.8 + rust * 4 + noise(u, v, 50, 50, 424), 0.6 + rust * 1.6);
}

/**
 * Takes three consecutive seeds, from seed to seed + 2, for the drift and two sets of folds.
 */
function cloth(ramp: Ramp, tone: number, seed: number) {
  return (u: number, v: number, grain: Grain): void => {
    const drift = noise(u, v, 4, 3, seed) * 0.04;
    // High frequency across and low frequency down gives long hanging folds, with finer ones at
    // about a third of the strength. The drift makes them sway.
    const fold = noise(u + drift, v, 9, 1, seed + 1) + noise(u + drift, v, 17, 2, seed + 2) * 0.35;
    putCloth(grain, ramp, u, v, tone + fold * 1.1, fold * 4.2);
  };
}

function leather(u: number, v: number, grain: Grain): void {
  const pore = cells(u, v, 26, 26, 1, 441);
  put(grain, RAMP.wood, 6.2 + fractal(u, v, 4, 3, 442) * 1.4, bevel(pore.border * 4.9, 1.6) * 0.8);
}

function rope(u: number, v: number, grain: Grain): void {
  const strand = (u * 4) % 1;
  // Height of a circle's cross-section: 1 in the middle of a strand, and 0.6 at strand = 0.9. The
  // maximum with 0 keeps rounding from putting a negative number under the root.
  const round = Math.sqrt(Math.max(0, 1 - ((strand - 0.5) * 2) ** 2));
  // Adding the position across the strand slants the plies. The sine below is 0 at both ends of
  // the cycle, so the wrap leaves no step.
  const twist = (v * 12 + strand * 1.6) % 1;
  const ply = Math.sin(twist * Math.PI);
  put(grain, RAMP.straw, 5 + ply * 2 + noise(u, v, 60, 60, 451) * 0.8, round * 6 + ply * 1.8);
  // Darkens the gap between strands and leaves its height alone.
  if (round < 0.25) grain.shade = 3;
}

function straw(u: number, v: number, grain: Grain): void {
  const bend = noise(u, v, 5, 5, 461) * 0.05;
  // The two layers bend in opposite directions, so their stalks cross.
  const stalks = noise(u + bend, v, 56, 6, 462) + noise(u - bend, v, 34, 9, 463) * 0.8;
  put(grain, RAMP.straw, 8 + stalks * 1.8, stalks * 2);
}

function glass(u: number, v: number, grain: Grain): void {
  // Two diagonal streaks, a broad one and a narrow one. The edges of smoothstep are reversed so
  // that the value falls from 1 at the streak's centre to 0. With a period of 0.5 the streaks meet
  // at the texture's edges.
  const shine =
    smoothstep(0.05, 0, Math.abs(((u + v) % 0.5) - 0.22)) +
    smoothstep(0.02, 0, Math.abs(((u + v) % 0.5) - 0.3));
  put(grain, RAMP.teal, 8 + shine * 3 + noise(u, v, 6, 6, 471) * 0.7, noise(u, v, 6, 6, 472));
}

/**
 * In pixels, and included in the height of a row.
 */
const BOARD_HEIGHT = 4;

/** Draws a case with this many shelves. Returns the shelf's row and the height above its board in pixels. */
function shelf(
  u: number,
  v: number,
  grain: Grain,
  shelves: number,
): { row: number; up: number; room: number } | null {
  const room = 128 / shelves;
  const row = Math.floor(v * shelves);
  // Height above the board's top edge; negative values lie on the board itself. With four shelves
  // and v = 0.2 it is 32 - 25.6 - 4 = 2.4.
  const up = (row + 1) * room - v * 128 - BOARD_HEIGHT;
  const side = Math.min(u, 1 - u) * 128;
  // The 3 pixel side posts take precedence over the boards. Boards get swapped coordinates so that
  // their wood runs the other way from the posts.
  if (up < 0 || side < 3) {
    putWood(grain, side < 3 ? u : v, side < 3 ? v : u, 6.4, 7 + bevel(side < 3 ? side : -up, 2), 481);
    return null;
  }
  // The dark back wall, set 4 deep, is painted before returning, so a caller that leaves a gap
  // needs to draw nothing.
  putWood(grain, v, u, 2.6, -4, 482);
  return { row, up, room: room - BOARD_HEIGHT };
}

/**
 * Picked by hash, so the ramp listed twice turns up about twice as often as the others.
 */
const BOOK_RAMPS = [
  RAMP.red,
  RAMP.wood,
  RAMP.olive,
  RAMP.blue,
  RAMP.tan,
  RAMP.plum,
  RAMP.wood,
  RAMP.cream,
  RAMP.teal,
];

function bookshelf(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 4);
  if (!place) return;
  // Books are 5 or 10 pixels wide.
  const slot = Math.floor((u * 128 - 3) / 5);
  // Clears the lowest bit, so slots 6 and 7 both give 6. Both halves of a thick book then read the
  // same hashes and share colour and height.
  const pair = slot - (slot & 1);
  const thick = hash(pair, place.row, 491) > 0.62;
  const book = thick ? pair : slot;
  // Position across the spine from 0 to 1. Pixel 37 is 34 from the post: in a thick book starting
  // at slot 6 that is 4 / 10, in a thin one 4 / 5.
  const across = (u * 128 - 3 - book * 5) / (thick ? 10 : 5);
  const id = hash(book, place.row, 492);
  // Between 66 and 90 percent of the free height. With 28 pixels of room and id = 0.5 the book is
  // about 21.8 high.
  const height = place.room * (0.66 + id * 0.24);
  // A very low id leaves a gap in the row; above the book the back wall remains.
  if (id < 0.06 || place.up > height) return;
  const round = Math.sin(Math.min(1, Math.max(0, across)) * Math.PI);
  const ramp = BOOK_RAMPS[Math.floor(hash(book, place.row, 493) * BOOK_RAMPS.length)]!;
  const band = Math.abs(place.up - height * 0.8) < 0.8 || Math.abs(place.up - height * 0.2) < 0.8;
  put(grain, band ? RAMP.gold : ramp, (band ? 6 : 4.8) + id * 1.4 + round, 1 + round * 3);
}

function wineRack(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 5);
  if (!place) return;
  // The 122 pixels between the posts divide into eight places of 15.25. The scaled distance in
  // reach is in pixels again.
  const x = (((u * 128 - 3) / 15.25) % 1) - 0.5;
  const y = (place.up - 10) / 15.25;
  const reach = Math.hypot(x, y) * 15.25;
  const id = hash(Math.floor((u * 128 - 3) / 15.25), place.row, 501);
  if (id < 0.12 || reach > 6.4) return;
  const round = bevel(6.4 - reach, 6) * 5;
  // The inner 2.4 pixels form the red end of the bottle. Around it the glass darkens towards the
  // rim, for example to 3.8 + 0.5 * 2 = 4.8 at half the radius.
  put(
    grain,
    reach < 2.4 ? RAMP.red : id > 0.5 ? RAMP.olive : RAMP.teal,
    reach < 2.4 ? 5 : 3.8 + (1 - reach / 6.4) * 2,
    round,
  );
}

const POTION_RAMPS = [RAMP.red, RAMP.blue, RAMP.grass, RAMP.plum, RAMP.gold, RAMP.teal];

function shelfPotions(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 4);
  if (!place) return;
  const slot = Math.floor((u * 128 - 3) / 12.2);
  const x = (u * 128 - 3) / 12.2 - slot - 0.5;
  const id = hash(slot, place.row, 511);
  if (id < 0.1) return;
  // A round belly of radius 4.1 whose centre is 4.4 up, so it rests almost on the board. The
  // larger of belly and neck joins both into one outline.
  const belly = 4.1 - Math.hypot(x * 12.2, place.up - 4.4);
  const neck = place.up > 5 && place.up < 12 + id * 3 ? 1.5 - Math.abs(x * 12.2) : -1;
  const bottle = Math.max(belly, neck);
  if (bottle <= 0) return;
  const ramp = POTION_RAMPS[Math.floor(hash(slot, place.row, 512) * POTION_RAMPS.length)]!;
  // The neck ends at 12 + id * 3, so the cork takes its top 1.4 pixels at any bottle height.
  const cork = place.up > 10.6 + id * 3;
  const shine = Math.hypot(x * 12.2 + 1.5, place.up - 6) < 1.1;
  put(grain, cork ? RAMP.tan : shine ? RAMP.cream : ramp, cork ? 8 : shine ? 13 : 6.5, bevel(bottle, 4) * 4);
}

/** Jars, rolls of cloth, boxes and sacks in turn. */
function shelfGoods(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 3);
  if (!place) return;
  const slot = Math.floor((u * 128 - 3) / 20.4);
  const x = ((u * 128 - 3) / 20.4 - slot - 0.5) * 20.4;
  // One number selects the goods: jar below 0.3, rolls below 0.6, box below 0.85, and otherwise a
  // sack.
  const id = hash(slot, place.row, 521);
  const up = place.up;
  if (id < 0.3) {
    const jar = Math.min(7.5 - Math.hypot(x, (up - 8) * 0.9), 99);
    const lid = up > 14 && up < 18 ? 4.6 - Math.abs(x) : -1;
    if (Math.max(jar, lid) > 0)
      put(grain, lid > 0 ? RAMP.wood : RAMP.brick, lid > 0 ? 7 : 7.5, bevel(Math.max(jar, lid), 7) * 6);
  } else if (id < 0.6) {
    const row = Math.floor(up / 7.5);
    // Even rows hold two rolls, 4.4 to either side of the middle, and odd rows one between them.
    // Three rows therefore stack as two, one, two.
    const roll = 3.7 - Math.hypot(x - (row & 1 ? 0 : Math.sign(x) * 4.4), up - row * 7.5 - 3.7);
    const ramp = [RAMP.blue, RAMP.cream, RAMP.red, RAMP.olive][(slot + row) & 3]!;
    // The sine of the distance from the rim draws rings, like cloth wound up and seen from its
    // end.
    if (roll > 0 && row < 3) put(grain, ramp, 6.5 + Math.sin(roll * 5), bevel(roll, 3.6) * 3.6);
  } else if (id < 0.85) {
    const box = Math.min(8 - Math.abs(x), 14 - up);
    if (box > 0) putWood(grain, v, u, box < 1.6 ? 6 : 8, 3 + (box < 1.6 ? 1.2 : 0), 522);
  } else {
    const sack = Math.min(7.6 - Math.hypot(x, (up - 6) * 0.85), 99);
    // The second condition adds the tied neck above the sack. There sack can be negative, so at
    // least 1 goes to the bevel.
    if (sack > 0 || (up > 12 && up < 17 && Math.abs(x) < 2.4))
      putCloth(grain, RAMP.tan, u, v, 8, bevel(Math.max(1, sack), 7) * 5);
  }
}

const DYES = [RAMP.blue, RAMP.cream, RAMP.red, RAMP.olive, RAMP.grass, RAMP.tan];

/** Rolls with their ends to the front, and folded stacks between them. */
function shelfCloth(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 4);
  if (!place) return;
  const slot = Math.floor((u * 128 - 3) / 10.2);
  const x = ((u * 128 - 3) / 10.2 - slot - 0.5) * 10.2;
  const { up, row } = place;
  // Halving the slot number makes two neighbouring slots share the decision, so a folded stack is
  // two slots wide.
  const folded = hash(slot >> 1, row, 571) < 0.4;
  const layer = Math.floor(up / (folded ? 3.4 : 9));
  // Stacks hash by pair and rolls by slot, so a colour never changes in the middle of a piece.
  // Multiplying the row by 8 keeps the drawn layers, at most six, apart from those of the next
  // row.
  const ramp = DYES[Math.floor(hash(folded ? slot >> 1 : slot, row * 8 + layer, 572) * DYES.length)]!;
  if (folded) {
    const fold = 1.7 - Math.abs(up - layer * 3.4 - 1.7);
    if (layer < 6) putCloth(grain, ramp, u, v, 6 + fold, bevel(fold, 1.6) * 2);
    return;
  }
  const bale = 4.8 - Math.hypot(x, up - layer * 9 - 4.5);
  if (bale > 0 && layer < 2) put(grain, ramp, 6.5 + Math.sin(bale * 4), bevel(bale, 4) * 4);
}

/** Helmets, round shields and boxes of rivets. */
function shelfArms(u: number, v: number, grain: Grain): void {
  const place = shelf(u, v, grain, 3);
  if (!place) return;
  const slot = Math.floor((u * 128 - 3) / 20.4);
  const x = ((u * 128 - 3) / 20.4 - slot - 0.5) * 20.4;
  const { up, row } = place;
  const id = hash(slot, row, 581);
  if (id < 0.45) {
    // The dome is cut off below 4 pixels, where the wider, flat brim takes over.
    const dome = up > 4 ? 8 - Math.hypot(x, (up - 7) * 0.85) : -1;
    const brim = Math.min(9.4 - Math.abs(x), 2.4 - Math.abs(up - 4.4));
    const ridge = Math.abs(x) < 1 ? 2.4 : 0;
    if (Math.max(dome, brim) > 0)
      putMetal(grain, RAMP.steel, u, v, 7 + ridge, bevel(Math.max(dome, brim), 7) * 6, 582);
  } else if (id < 0.8) {
    const shield = 9.6 - Math.hypot(x, up - 10);
    const boss = 3 - Math.hypot(x, up - 10);
    const rim = shield < 1.8;
    // Steel goes to the rim, the outer 1.8 pixels, and to the boss in the centre. The painted face
    // fills what lies between them.
    if (shield > 0 && (rim || boss > 0)) putMetal(grain, RAMP.steel, u, v, 7.5, boss > 0 ? 6 : 4, 583);
    else if (shield > 0) put(grain, id < 0.62 ? RAMP.red : RAMP.blue, 5.5, bevel(shield, 8) * 3);
  } else {
    const box = Math.min(8 - Math.abs(x), 10 - up);
    if (box > 0) putWood(grain, v, u, box < 1.6 ? 6 : 8, 3 + (box < 1.6 ? 1.2 : 0), 584);
  }
}

/** A dark passage. */
function darkness(u: number, v: number, grain: Grain): void {
  // Negative noise is cut to 0, so the shade never falls below 0.7.
  put(grain, RAMP.dark, 0.7 + Math.max(0, noise(u, v, 8, 8, 531)) * 0.5, 0);
}

/** Bright daylight at the end of a dark passage. */
function daylight(u: number, v: number, grain: Grain): void {
  // The glow is 1 near a point slightly above the middle and fades outwards. It does not match at
  // opposite edges, and the entry in MATERIALS sets wraps to false.
  const glow = 1 - smoothstep(0.1, 0.75, Math.hypot(u - 0.5, (v - 0.45) * 0.8) * 1.4);
  put(grain, RAMP.cream, 11.2 + glow * 3 + fractal(u, v, 4, 3, 561) * 0.5, 0);
}

/** The sky over a terrace, with a few thin clouds. */
function summerSky(u: number, v: number, grain: Grain): void {
  const cloud = fractal(u, v, 3, 4, 566);
  // The blue already lightens as the noise nears the threshold, reaching about 11.9 at 0.22, where
  // the cloud starts at about 12.4. This keeps the outlines of the clouds soft.
  if (cloud > 0.22) put(grain, RAMP.cream, 11.5 + cloud * 4, 0);
  else put(grain, RAMP.blue, 10.6 + Math.max(0, cloud) * 6, 0);
}

/** A clipped hedge. */
function leaves(u: number, v: number, grain: Grain): void {
  const leaf = cells(u, v, 30, 30, 1, 541);
  const clump = fractal(u, v, 6, 3, 542);
  const raised = bevel(leaf.border * 4.3, 2);
  // Clumps move the height by up to 5 per unit and single leaves by only 1.6, so the hedge looks
  // uneven as a whole.
  put(grain, RAMP.grass, 3.6 + raised * 2.4 + clump * 2.4, raised * 1.6 + clump * 5);
}

/** Strips of canvas with seams and salt stains. */
function sailcloth(u: number, v: number, grain: Grain): void {
  // 0 in the middle of a strip and 1 at its sides, so a value above 0.94 marks a narrow dark line
  // where two strips meet.
  const seam = Math.abs(((u * 4) % 1) - 0.5) * 2;
  putCloth(grain, RAMP.cream, u, v, 10 + fractal(u, v, 4, 3, 551) * 1.6 - (seam > 0.94 ? 2 : 0), 0);
}

/**
 * The factories run once, when the module loads; the recipes they return are reused for all
 * points.
 */
export const MATERIALS = {
  beam: { recipe: beam },
  woodDark: { recipe: timber(4.4, 403), even: 0.5 },
  woodLight: { recipe: timber(9.4, 404), even: 0.5 },
  woodBark: { recipe: woodBark, even: 0.6 },
  iron: { recipe: metal(RAMP.steel, 5.6, 425), even: 0.5 },
  rustyIron: { recipe: rustyIron, even: 0.7 },
  bronze: { recipe: metal(RAMP.tan, 7, 428), even: 0.5 },
  gold: { recipe: metal(RAMP.gold, 8.6, 431), even: 0.4 },
  clothRed: { recipe: cloth(RAMP.red, 5.4, 434) },
  clothBlue: { recipe: cloth(RAMP.blue, 5.6, 435) },
  clothGreen: { recipe: cloth(RAMP.grass, 5.4, 436) },
  clothWhite: { recipe: cloth(RAMP.cream, 11, 437) },
  leather: { recipe: leather, even: 0.6 },
  rope: { recipe: rope, relief: 0.7 },
  straw: { recipe: straw, relief: 0.7, even: 0.7 },
  bookshelf: { recipe: bookshelf, relief: 0.8 },
  wineRack: { recipe: wineRack, relief: 0.8 },
  shelfPotions: { recipe: shelfPotions, relief: 0.7 },
  shelfGoods: { recipe: shelfGoods, relief: 0.8 },
  shelfCloth: { recipe: shelfCloth, relief: 0.8 },
  shelfArms: { recipe: shelfArms, relief: 0.8 },
  glass: { recipe: glass },
  darkness: { recipe: darkness },
  daylight: { recipe: daylight, wraps: false, glows: true },
  summerSky: { recipe: summerSky, glows: true },
  leaves: { recipe: leaves, relief: 0.7, even: 0.6 },
  sailcloth: { recipe: sailcloth, even: 0.5 },
} satisfies Record<string, SurfacePicture>;
