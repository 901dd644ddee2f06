/** Wall textures of dungeons, one for each theme. */

import { smoothstep } from '../../../../src/core/maths/scalar';
import { cells, fractal, hash, noise } from '../noise';
import { RAMP } from '../palette';
import { bevel, courses } from '../patterns';
import type { Grain } from '../relief';
import { put, putMetal, putWood, type SurfacePicture } from './surface';

/**
 * Computes wall surfaces point by point. A recipe receives a position u, v and a grain, then
 * writes colour ramp, shade and height into it in layers, from broad masonry or rock down to small
 * details. The order of these writes matters: a later put replaces an earlier one, several details
 * build on the grain.height left by the layer below, and an early return keeps what is already
 * there. Numbered seeds make the patterns repeatable. PIXELS converts u and v to pixel distances,
 * and LAIRS pairs the recipes with their settings.
 */
const PIXELS = 128;

/** Smooth slabs with brass pipes, and a glass tube with green liquid. */
function workshopWall(u: number, v: number, grain: Grain): void {
  // Two slabs by two, so a slab is 64 pixels wide, which is why dx and dy are scaled by 64 for the
  // rivets below.
  const slab = courses(u, v, 2, 2, 0, 701, 0);
  const grit = fractal(u, v, 20, 3, 702);
  put(
    grain,
    RAMP.steel,
    5 + (slab.id - 0.5) * 0.8 + grit * 0.5,
    bevel(slab.edge - 0.6, 2) * 1.6 + grit * 0.3,
  );
  if (slab.edge < 0.8) put(grain, RAMP.dark, 4, 0);
  // Taking absolute values folds the four corners into one, so a single distance test draws four
  // rivets. They sit 27 pixels from the slab's centre, 5 from its edge, with a radius of 1.6.
  const rivet = 1.6 - Math.hypot(Math.abs(slab.dx) * 64 - 27, Math.abs(slab.dy) * 64 - 27);
  if (rivet > 0) put(grain, RAMP.steel, 8, 2 + bevel(rivet, 1.6) * 1.5);
  for (const [at, radius] of [
    [20, 4.4],
    [31, 2.6],
  ] as const) {
    // Positive inside the pipe, with the full radius at its axis. The pipes cover rows 15.6 to
    // 24.4 and 28.4 to 33.6, so they end above row 36, where the glass begins.
    const pipe = radius - Math.abs(v * PIXELS - at);
    if (pipe > 0) putMetal(grain, RAMP.gold, u, v, 5.4, 3 + bevel(pipe, radius) * radius, 703);
  }
  const tube = 5 - Math.abs(u * PIXELS - 64);
  if (tube > 0 && v * PIXELS > 36) {
    // Cells with an id above 0.7 become bubbles, 3 shades lighter. The other shade term is 0
    // halfway between the tube's rim and axis and darkens both by up to 1.25.
    const bubble = cells(u, v, 24, 18, 0.8, 704);
    put(
      grain,
      RAMP.teal,
      8.4 + (bubble.id > 0.7 ? 3 : 0) - Math.abs(tube - 2.5) * 0.5,
      3 + bevel(tube, 5) * 3,
    );
  }
  // Brass clamps reach 2.4 pixels beyond the glass on both sides and start at rows 0, 46 and 92.
  // They come last so that they cover the tube.
  if (tube > -2.4 && (v * PIXELS) % 46 < 5) putMetal(grain, RAMP.gold, u, v, 6, 8, 705);
}

/** Torn damask above black panelling. */
function damaskWall(u: number, v: number, grain: Grain): void {
  if (v > 0.68) {
    const board = courses(u, (v - 0.68) / 0.32, 4, 1, 0, 711);
    putWood(grain, u, v, 3.2, 3 + bevel(board.edge - 3, 3) * 2.6, 712);
    // A rail about 4 pixels high caps the boards. Swapping u and v lays its wood pattern crosswise
    // to theirs.
    if (v < 0.71) putWood(grain, v, u, 5, 8, 713);
    return;
  }
  // 0 in the middle of a column and 1 at its edges, so the motif is mirrored and needs only one
  // half described.
  const x = Math.abs(((u * 4) % 1) - 0.5) * 2;
  // Three repeats fit above the panelling. Odd columns are shifted by half a repeat, which
  // staggers the motifs.
  const y = ((v / 0.68) * 3 + (Math.floor(u * 4) & 1) * 0.5) % 1;
  // A pomegranate in a pointed frame.
  const frame = Math.abs(x - Math.sin(y * Math.PI) * 0.9);
  const fruit = Math.hypot(x * 1.5, (y - 0.5) * 2.4);
  const woven = frame < 0.09 || (fruit < 0.5 && fruit > 0.3) || fruit < 0.14;
  put(grain, RAMP.red, woven ? 7 : 3.6 + noise(u, v, 60, 3, 714) * 0.6, woven ? 1 : 0.4);
  // One noise value makes both hole and rim: above 0.24 the wall shows through at height -2, and
  // the narrow range from 0.21 to 0.24 becomes a raised, frayed edge around it.
  const torn = fractal(u, v, 5, 4, 715);
  if (torn > 0.24) put(grain, RAMP.dark, 6 + noise(u, v, 30, 30, 716), -2);
  else if (torn > 0.21) put(grain, RAMP.tan, 6.5, 1.8);
}

/** Pale blocks below a damaged frieze. */
function friezeWall(u: number, v: number, grain: Grain): void {
  const block = courses(u, v, 3, 4, 0.5, 721, 0.4);
  const grit = fractal(u, v, 16, 4, 722);
  put(grain, RAMP.cream, 5.4 + (block.id - 0.5) * 1.2 + grit, bevel(block.edge - 0.4, 3) * 2 + grit * 0.7);
  if (block.edge < 0.7) put(grain, RAMP.dark, 6, 0);
  // The frieze begins at row 32 and is 40 pixels high. Outside it the blocks stay as painted; its
  // first and last 3 rows are plain mouldings.
  const y = (v - 0.25) * PIXELS;
  if (y < 0 || y > 40) return;
  put(grain, RAMP.cream, 3.8 + grit, -1);
  if (y < 3 || y > 37) {
    put(grain, RAMP.cream, 7.4, 4);
    return;
  }
  const who = Math.floor(u * 5);
  const x = (((u * 5) % 1) - 0.5) * 25;
  // The smallest of three distances limits the robe to its sloping sides, its hem at 35 and its
  // shoulders at 13. At y = 24 the half-width is 4 + 10 * 0.16 = 5.6.
  const robe = Math.min(4 + (y - 14) * 0.16 - Math.abs(x), 35 - y, y - 13);
  const head = 3.6 - Math.hypot(x, y - 9.4);
  // Adding the figure's number to the sine's phase bends the arms of the five figures differently.
  // The next line admits arms only between rows 9 and 22.
  const arm = 1.6 - Math.abs(Math.abs(x) - 5 - Math.sin(y * 0.4 + who) * 1.4);
  const body = Math.max(robe, head, y > 9 && y < 22 ? arm : -1);
  if (body > 0) put(grain, RAMP.cream, 6.6 + grit, 1 + bevel(body, 4) * 3.4);
  if (head > 0.6) put(grain, RAMP.stone, 4.4, 1.4 + noise(u, v, 50, 50, 723) * 2);
  const stain = smoothstep(0.1, 0.3, fractal(u, v * 0.3, 7, 3, 724));
  // Changes the colour alone, so the carving keeps its shade and height under the stain.
  if (stain > 0.5) grain.ramp = RAMP.red;
}

/** Basalt columns with glowing joints. */
function basaltWall(u: number, v: number, grain: Grain): void {
  const column = u * 8;
  const at = Math.floor(column);
  const across = column - at - 0.5;
  // A random offset for each column keeps the joints of neighbouring columns from lining up.
  const end = (v + hash(at, 1, 731)) * 2;
  const joint = Math.abs((end % 1) - 0.5) * 64;
  const grit = fractal(u, v, 12, 4, 732);
  // A flat front with sloping sides: 1 up to 0.24 from the centre, then falling. At 0.4 it is 1 -
  // 0.16 * 4 = 0.36, which gives a height near 2.2 instead of 6.
  const facet = Math.abs(across) > 0.24 ? 1 - (Math.abs(across) - 0.24) * 4 : 1;
  put(grain, RAMP.dark, 7.5 + hash(at, Math.floor(end), 733) * 2.2 + grit * 1.4, facet * 6 + grit);
  const seam = 0.5 - Math.abs(across);
  const ember = fractal(u, v, 3, 3, 734);
  // Only seams between columns glow, and only where the ember noise is positive: red at first,
  // gold above 0.12. Glowing seams take precedence over the cross joints.
  if (seam < 0.07 && ember > 0) put(grain, ember > 0.12 ? RAMP.gold : RAMP.red, 6 + ember * 16, -2);
  else if (joint < 1) put(grain, RAMP.dark, 3, facet * 3);
}

/** Earth with roots. */
function rootWall(u: number, v: number, grain: Grain): void {
  const soil = fractal(u, v, 8, 4, 741);
  const stone = cells(u, v, 9, 9, 0.9, 742);
  put(grain, RAMP.wood, 3.6 + soil * 2, soil * 3);
  const pebble = stone.id > 0.74 ? 0.3 - Math.hypot(stone.dx, stone.dy) : -1;
  if (pebble > 0) put(grain, RAMP.stone, 6, soil * 3 + bevel(pebble * 10, 3) * 2.6);
  for (let root = 0; root < 6; root++) {
    const bend = noise(u, v, 2, 4, 743 + root) * 0.09 + noise(u, v, 6, 8, 750 + root) * 0.02;
    // Signed distance from the root's centre, wrapped into -0.5 to 0.5 so that a root crossing the
    // texture's side continues on the other. With u + bend = 0.02 and a centre at 0.95 the result
    // is 0.07, not -0.93.
    const x = ((u + bend - (root + hash(root, 0, 744) * 0.6) / 6 + 1.5) % 1) - 0.5;
    const wide = 1.6 + hash(root, 1, 745) * 3.4;
    const thick = wide - Math.abs(x) * PIXELS;
    if (thick > 0) putWood(grain, u, v, 5.4 + hash(root, 2, 746), 4 + bevel(thick, wide) * wide * 1.4, 747);
  }
  // Comes last because it adds 0.7 to whatever height soil, pebble or root has left.
  if (fractal(u, v, 6, 3, 748) > 0.26) put(grain, RAMP.olive, 5 + soil, grain.height + 0.7);
}

/** Rock in red and yellow layers. */
function strataRock(u: number, v: number, grain: Grain): void {
  const bend = fractal(u, v, 3, 3, 761) * 0.08;
  const band = (v + bend) * 9;
  // The double remainder keeps the number within 0 to 8 even when the bend makes band negative: -1
  // becomes 8 and 9 becomes 0, so the layers continue across the top and bottom edges.
  const layer = ((Math.floor(band) % 9) + 9) % 9;
  const within = band - Math.floor(band);
  const grit = fractal(u, v, 18, 4, 762);
  const sticksOut = hash(layer, 0, 763) * 5;
  // A layer is about 14 pixels high, so the factor 14 turns the distance to its nearer boundary
  // into pixels for the bevel.
  put(
    grain,
    hash(layer, 1, 763) > 0.6 ? RAMP.brick : RAMP.tan,
    5 + hash(layer, 2, 763) * 2 + grit,
    sticksOut + bevel(Math.min(within, 1 - within) * 14, 3) * 2 + grit * 1.6,
  );
  const crack = cells(u, v, 5, 3, 0.9, 764).border;
  if (crack < 0.012 && grit > -0.1) put(grain, RAMP.brick, 3, sticksOut - 1);
}

/** Scorched rock with streaks of soot and gold. */
function scorchedRock(u: number, v: number, grain: Grain): void {
  const slab = cells(u, v, 5, 5, 0.95, 771);
  const grit = fractal(u, v, 14, 4, 772);
  const soot = fractal(u, v * 0.4, 5, 4, 773);
  put(grain, RAMP.brick, 4.4 + slab.id * 1.4 + grit, bevel(slab.border * 16, 4) * 4 + grit * 2);
  // Soot passes the present height back, so it darkens the rock without flattening it.
  if (soot > -0.05) put(grain, RAMP.dark, 5 + grit * 2 + slab.id * 2, grain.height);
  const run = noise(u, v * 0.25, 14, 3, 774);
  // The 14 strips across the wall start their gold at different heights, at most 0.6 of the way
  // down.
  if (run > 0.56 && v > hash(Math.floor(u * 14), 0, 775) * 0.6)
    put(grain, RAMP.gold, 6 + run * 4, grain.height + 0.8);
}

/** Cave rock with old cobwebs. */
function webbedRock(u: number, v: number, grain: Grain): void {
  const slab = cells(u, v, 5, 6, 0.95, 781);
  const grit = fractal(u, v, 16, 4, 782);
  put(grain, RAMP.stone, 3.6 + slab.id + grit, bevel(slab.border * 18, 5) * 4 + grit * 1.4);
  const sheet = fractal(u, v, 3, 3, 783);
  if (sheet < -0.12) return;
  // Four noise fields, turned by 0.5, 1.3, 2.1 and 2.9 radians. Keeping only values close to zero
  // leaves thin curved threads.
  for (let strand = 0; strand < 4; strand++) {
    const turn = 0.5 + strand * 0.8;
    const along = noise(
      u * Math.cos(turn) + v * Math.sin(turn),
      v * Math.cos(turn) - u * Math.sin(turn),
      9,
      3,
      784 + strand,
    );
    if (Math.abs(along) < 0.035) put(grain, RAMP.steel, 8 + sheet * 8, 6);
  }
  if (sheet > 0.2) put(grain, RAMP.steel, 6.5 + grit * 2 + sheet * 3, 6.4);
}

/** Stones with tally marks, and a ring for a chain. */
function tallyWall(u: number, v: number, grain: Grain): void {
  const block = courses(u, v, 3, 5, 0.5, 791, 1.2);
  const { id, dx, dy, edge } = block;
  const grit = fractal(u, v, 14, 4, 792);
  put(grain, RAMP.stone, 4.6 + (id - 0.5) * 1.4 + grit, bevel(edge - 0.5, 3) * 2.6 + grit);
  if (edge < 0.8) put(grain, RAMP.dark, 4, 0);
  // Blocks measure about 43 by 26 pixels, so x and y are pixels from the block's centre.
  const x = dx * 43;
  const y = dy * 26;
  if (id > 0.62 && Math.abs(x) < 15 && Math.abs(y) < 7) {
    // Splits the 30 pixel field into three groups of 10. Within a group come four upright strokes,
    // and the slanted line drawn by across goes through them.
    const group = ((x + 15) % 10) - 1;
    const stroke = group < 8 && group % 2 < 0.9;
    const across = Math.abs(y + (group - 4) * 0.9) < 0.8 && group < 8;
    if (stroke || across) put(grain, RAMP.stone, 8.6, grain.height - 1.4);
  }
  const ring = 1.5 - Math.abs(Math.hypot(x, y - 2) - 6);
  if (id < 0.1 && ring > 0) putMetal(grain, RAMP.brick, u, v, 4.4, 5 + bevel(ring, 1.5) * 2, 793);
}

/** Graves in the wall, closed by slabs with inscriptions. */
function graveWall(u: number, v: number, grain: Grain): void {
  const grave = courses(u, v, 2, 4, 0, 801);
  const { dx, dy, edge, id } = grave;
  const grit = fractal(u, v, 16, 4, 802);
  put(grain, RAMP.stone, 4.8 + grit, 3 + grit);
  // The outer 3 pixels remain as the stone frame; the rest is either an open grave or a slab.
  if (edge < 3) return;
  if (id > 0.82) {
    // A broken grave.
    put(grain, RAMP.dark, 3, -4);
    const bone = 1.6 - Math.abs(dy * 32 - 8 - noise(u, v, 9, 2, 803) * 2);
    if (bone > 0 && Math.abs(dx) < 0.36) put(grain, RAMP.cream, 8, -2 + bone);
    return;
  }
  put(grain, RAMP.cream, 5 + id * 1.4 + grit, 1 + bevel(edge - 3, 2) * 2);
  const line = Math.floor(dy * 32 + 9);
  const isWord = Math.abs(dx) < 0.3 && line >= 2 && line < 16 && line % 5 < 2;
  // Letters are 2 pixels wide and chosen by column and text line, so both rows of a line agree. A
  // hash of 0.3 or less leaves a gap.
  if (isWord && hash(Math.floor(u * 64), Math.floor(line / 5), 804) > 0.3)
    put(grain, RAMP.stone, 4, grain.height - 1);
}

/**
 * The last number is a radius: 7 draws a stroke 14 pixels wide with round ends.
 */
type Stroke = readonly [x0: number, y0: number, x1: number, y1: number, thick: number];
/** A cave painting of an ox, a running person and a large hand, as strokes in pixels from the upper left. */
const OX: readonly Stroke[] = [
  [18, 34, 46, 32, 7],
  [46, 30, 55, 26, 4.5],
  [54, 22, 62, 15, 1.3],
  [52, 21, 50, 12, 1.3],
  [18, 36, 14, 52, 1.9],
  [24, 38, 25, 53, 1.9],
  [41, 38, 39, 53, 1.9],
  [46, 36, 50, 52, 1.9],
  [12, 31, 7, 42, 1.1],
];
/**
 * The first stroke is the head, almost a dot. It still has a length of 1 because within divides by
 * the squared length.
 */
const RUNNER: readonly Stroke[] = [
  [78, 27, 78, 28, 2.6],
  [78, 30, 76, 40, 2],
  [76, 40, 70, 50, 1.4],
  [76, 40, 83, 49, 1.4],
  [77, 33, 86, 29, 1.2],
  [77, 33, 68, 36, 1.2],
];
const HAND: readonly Stroke[] = [
  [84, 98, 90, 98, 12],
  [78, 90, 72, 70, 3.4],
  [85, 88, 83, 62, 3.6],
  [91, 88, 94, 63, 3.5],
  [98, 91, 104, 71, 3.2],
  [76, 101, 62, 94, 3.6],
];

/** Distance inside the nearest stroke in pixels. */
function within(strokes: readonly Stroke[], x: number, y: number): number {
  // Also the lowest possible result, returned for an empty list or a point far from the strokes.
  let most = -9;
  for (const [x0, y0, x1, y1, thick] of strokes) {
    const [dx, dy] = [x1 - x0, y1 - y0];
    // Position of the closest point along the stroke, clamped to its ends. For the palm from (84,
    // 98) to (90, 98) and the point (94, 101) it is 60 / 36, clamped to 1; the distance is 5 and
    // the result 12 - 5 = 7. A stroke without length would give NaN.
    const along = Math.min(1, Math.max(0, ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy)));
    most = Math.max(most, thick - Math.hypot(x - x0 - dx * along, y - y0 - dy * along));
  }
  return most;
}

/** Smoke-stained rock with cave paintings. */
function paintedRock(u: number, v: number, grain: Grain): void {
  const slab = cells(u, v, 3, 4, 0.8, 811);
  const grit = fractal(u, v, 12, 4, 812);
  put(grain, RAMP.tan, 4.4 + slab.id * 1.1 + grit * 1.2, bevel(slab.border * 26, 6) * 4 + grit * 1.6);
  // Shifting both coordinates by the grit makes the painted outlines ragged.
  const [x, y] = [u * PIXELS + grit * 2, v * PIXELS + grit * 2];
  const worn = noise(u, v, 40, 40, 813) > 0.45;
  if (worn) return;
  // Ox and runner only recolour the rock and win where they meet the hand, which also sets its own
  // shade.
  if (Math.max(within(OX, x, y), within(RUNNER, x, y)) > 0) grain.ramp = RAMP.brick;
  else if (within(HAND, x, y) > 0) put(grain, RAMP.cream, 6.6 + grit, grain.height);
}

export const LAIRS = {
  workshopWall: { recipe: workshopWall },
  damaskWall: { recipe: damaskWall },
  friezeWall: { recipe: friezeWall },
  basaltWall: { recipe: basaltWall, relief: 0.9 },
  rootWall: { recipe: rootWall, even: 0.5 },
  strataRock: { recipe: strataRock, even: 0.3 },
  scorchedRock: { recipe: scorchedRock, even: 0.5 },
  webbedRock: { recipe: webbedRock, relief: 0.8 },
  tallyWall: { recipe: tallyWall, even: 0.4 },
  graveWall: { recipe: graveWall },
  paintedRock: { recipe: paintedRock, even: 0.3 },
} satisfies Record<string, SurfacePicture>;
