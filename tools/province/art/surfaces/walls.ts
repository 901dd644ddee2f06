/** Walls, outside and inside. */

import { smoothstep } from '../../../../src/core/maths/scalar';
import { type Cell, cells, fractal, hash, noise } from '../noise';
import { RAMP, type Ramp } from '../palette';
import { bevel, courses, inside, weather } from '../patterns';
import type { Grain } from '../relief';
import { put, putCloth, putWood, type SurfacePicture } from './surface';

/**
 * Joints and bricks get their own put call. A point closer than 0.75 to the edge is mortar, stays
 * almost flat, and returns before the brick tone and bevel can overwrite it.
 */
function brick(u: number, v: number, grain: Grain): void {
  const piece = courses(u, v, 8, 16, 0.5, 3, 1.2);
  const grit = noise(u, v, 48, 48, 8);
  if (piece.edge < 0.75) {
    put(grain, RAMP.stone, 8 + grit, 0.2 * grit);
    return;
  }
  // Limited to two similar ramps, so that no brick stands out.
  const ramp = piece.id > 0.86 ? RAMP.tan : RAMP.brick;
  // Gives each brick its own base tone from its id: 0.5 yields 5.4 + 1.45 = 6.85. The grit and
  // weathering below vary the tone within that brick.
  const tone = 5.4 + piece.id * 2.9;
  // Where this noise passes 0.62 the surface drops by 0.7. The tone is left alone, so a chip shows
  // through relief and not through colour.
  const chipped = noise(u, v, 20, 26, 9) > 0.62 ? 0.7 : 0;
  put(
    grain,
    ramp,
    tone + grit * 0.6 + weather(u, v, 4) * 0.8,
    bevel(piece.edge - 0.5, 2.2) * 1.5 + grit * 0.25 - chipped,
  );
}

/** Stones of different sizes, each tilted differently, so that they are more visible than the joints. */
function stones(u: number, v: number, grain: Grain, across: number, down: number, seed: number): Cell {
  // Shifts the lookup point by a little noise before the cells are found, so that the joints
  // wander instead of running straight.
  const bend = noise(u, v, 10, 10, seed) * 0.012;
  const stone = cells(u + bend, v + bend, across, down, 0.75, seed);
  const { id, border } = stone;
  // Converts the distance to the joint from cell units to texels of a 128-wide image. With 8
  // stones across, a border of 0.1 is 1.6 texels, so joint width doesn't grow with stone size.
  const pixels = (border * 128) / across;
  const grit = fractal(u, v, 16, 3, seed + 2);
  // Builds a sloping plane from the offsets within the stone. The hash draws a second random value
  // from the same id, so the two directions tilt independently. An id of 0.9 slopes by (0.9 - 0.5)
  // * 5 = 2 per unit of dy.
  const lean = (hash(Math.floor(id * 9999), 1, seed) - 0.5) * 4 * stone.dx + (id - 0.5) * 5 * stone.dy;
  if (pixels < 0.7) put(grain, RAMP.cream, 5.4 + grit, 0.9);
  else put(grain, RAMP.stone, 7 + id * 2.4 + grit * 0.9, 0.6 + bevel(pixels, 4.5) * 2.4 + lean + grit * 0.7);
  // Recolours some stones after put has filled the grain, so this must stay below the two put
  // calls.
  if (pixels >= 0.7 && id > 0.55) grain.ramp = RAMP.cream;
  // The test also matches the joints, as they were put with the cream ramp. Their tone of 5.4 +
  // grit therefore ends at 3.8 + grit.
  if (grain.ramp === RAMP.cream) grain.shade -= 1.6;
  return stone;
}

function fieldstone(u: number, v: number, grain: Grain): void {
  stones(u, v, grain, 8, 11, 21);
}

/**
 * Lays the stones first and then grows moss over them, using the border distance that stones hands
 * back.
 */
function mossyStone(u: number, v: number, grain: Grain): void {
  const { border } = stones(u, v, grain, 7, 10, 41);
  // Subtracting the border gathers moss along the joints. At a border of 0 the fractal needs to
  // exceed -0.16 to pass the test below, while at 0.3 it needs more than 0.35.
  const moss = fractal(u, v, 5, 4, 44) + 0.26 - border * 1.7;
  if (moss > 0.1) {
    const tuft = noise(u, v, 42, 42, 45);
    // The old height is read before put replaces it, so the moss follows the relief of the stone
    // and lies at least partly on top of it.
    put(grain, RAMP.olive, 5.6 + tuft * 1.7, grain.height + 0.8 + tuft * 0.8);
  }
}

/**
 * Returns a recipe with the block size, tone, ramp and seed fixed, so that one function serves
 * both the ashlar entry and castleStone.
 */
function dressed(across: number, down: number, tone: number, ramp: Ramp, seed: number) {
  return (u: number, v: number, grain: Grain): void => {
    const block = courses(u, v, across, down, 0.5, seed, 0.9);
    const { id, edge } = block;
    const grit = fractal(u, v, 14, 4, seed + 1);
    if (edge < 0.6) {
      // The joint tone follows the block tone: 9.4 gives 5.9 and 7.2 gives 3.7. The ramp is stone
      // even when the blocks are cream.
      put(grain, RAMP.stone, tone - 3.5, 0);
      return;
    }
    // The second smoothstep has its limits reversed: it is 1 at an edge distance of 1 and falls to
    // 0 at 5. Chips therefore bite into the rim of a block and leave its middle whole. At a
    // distance of 3 they take at most 0.65.
    const chips = smoothstep(0.3, 0.6, noise(u, v, 14, 18, seed + 4)) * smoothstep(5, 1, edge) * 1.3;
    const lean = (id - 0.5) * 2.2 * block.dx + (hash(Math.floor(id * 999), 4, seed) - 0.5) * 2.2 * block.dy;
    put(
      grain,
      ramp,
      tone + (id - 0.5) * 2.1 + grit * 0.9,
      bevel(edge - 0.3, 2.6) * 1.9 + lean + grit * 0.8 - chips,
    );
  };
}

function castleStone(u: number, v: number, grain: Grain): void {
  dressed(4, 8, 7.2, RAMP.stone, 51)(u, v, grain);
  // Streaks of rain below the joints.
  const streak = smoothstep(0.1, 0.7, noise(u, v, 22, 3, 55));
  // Runs after the block recipe has returned, so the streaks cross blocks and joints alike and
  // take up to 0.9 off the shade.
  grain.shade -= streak * 0.9;
}

/** Hand-smoothed plaster. */
function plasterAt(u: number, v: number, grain: Grain, ramp: Ramp, tone: number, seed: number): void {
  // The inner noise bends u, which makes the strokes wander. The same strokes feed both tone and
  // height, so raised plaster is also lighter.
  const strokes = noise(u + noise(u, v, 3, 3, seed) * 0.1, v, 9, 22, seed + 1);
  const fine = noise(u, v, 60, 60, seed + 2);
  put(
    grain,
    ramp,
    tone + strokes * 0.45 + fine * 0.35 + weather(u, v, seed + 3) * 0.7,
    strokes * 0.5 + fine * 0.18,
  );
}

function plaster(u: number, v: number, grain: Grain): void {
  plasterAt(u, v, grain, RAMP.cream, 11.2, 61);
  // Hairline cracks, and some missing flakes that show the wall below.
  const crack = Math.abs(noise(u, v, 5, 4, 66) + noise(u, v, 18, 18, 67) * 0.25);
  // The width limit of 0.012 keeps the cracks to hairlines, and the coarse second noise confines
  // them to some patches of the wall.
  if (crack < 0.012 && noise(u, v, 3, 3, 68) > 0.1) {
    grain.shade -= 2.5;
    grain.height -= 0.8;
  }
}

function plasterInside(u: number, v: number, grain: Grain): void {
  plasterAt(u, v, grain, RAMP.cream, 10.6, 71);
}

function adobe(u: number, v: number, grain: Grain): void {
  const lumps = fractal(u, v, 7, 3, 81);
  const fine = noise(u, v, 52, 52, 82);
  put(grain, RAMP.tan, 11 + lumps * 0.9 + fine * 0.5, lumps * 2.2 + fine * 0.4);
  // Chopped straw in the clay.
  const fleck = noise(u + noise(u, v, 6, 6, 84) * 0.06, v, 60, 16, 83);
  // Straw replaces the clay's colour but takes over its height plus 0.3, so it lies on the lumps
  // rather than at a fixed level.
  if (fleck > 0.72) put(grain, RAMP.straw, 11.5, grain.height + 0.3);
}

/** Half-timbering: posts, a rail, and one brace in the left panel. */
function timberPlaster(u: number, v: number, grain: Grain): void {
  // From here on x and y count texels of a 128 by 128 picture, and so do the beam widths below.
  const x = u * 128;
  const y = v * 128;
  const wander = noise(u, v, 5, 5, 91) * 1.3;
  // Measures the depth inside a post, positive within it. One post stands at x = 64 and half a
  // post at each side, so two neighbouring pictures complete one. At x = 3 without wander the
  // depth is 6.5 - 3 = 3.5.
  const post = 6.5 - Math.min(Math.abs(x - 64 + wander), Math.min(x, 128 - x) + Math.abs(wander) * 0.2);
  const rail = 6.2 - Math.min(Math.min(y, 128 - y), Math.abs(y - 64 + wander * 0.7) + 0.7);
  // The brace follows x + y = 128 in the lower left panel. The factor turns a vertical distance
  // into a perpendicular one: at x = 32, y = 100 the distance is 4 * 0.707 = 2.83. Elsewhere 99
  // keeps the brace from winning the maximum.
  const braceLine = x < 64 && y > 64 ? Math.abs(y - 64 - (64 - x) + wander) * Math.SQRT1_2 : 99;
  const brace = 5 - braceLine;
  const beam = Math.max(post, rail, brace);
  // Zero or less in all three depths means plaster. Within 5 texels of a beam the darkening rises
  // from 0 to 1.1 at its edge.
  if (beam <= 0) {
    plasterAt(u, v, grain, RAMP.cream, 11.4, 92);
    // Dirt below the beams.
    if (beam > -5) grain.shade -= (5 + beam) * 0.22;
    return;
  }
  // The deepest beam lies on top at a crossing. Swapping u and v turns the grain so that it runs
  // along the rail, and the brace uses diagonal coordinates for the same reason.
  if (post >= rail && post >= brace) putWood(grain, u, v, 5.4, 1.1 + bevel(beam, 2) * 1.6, 93);
  else if (rail >= brace) putWood(grain, v, u, 5, 1 + bevel(beam, 2) * 1.5, 94);
  else putWood(grain, (u + v) * 0.5, v - u, 5.2, 0.8 + bevel(beam, 2) * 1.4, 95);
  // Pegs where beams cross.
  if (post > 2 && rail > 2 && Math.hypot(post - rail, Math.min(post, rail) - 4) < 1.2) grain.shade -= 3;
}

function logs(u: number, v: number, grain: Grain): void {
  // Eight logs fill the height. The noise can push y slightly past either end, which is why the
  // row is masked with 7 below: row -1 becomes 7 and row 8 becomes 0.
  const y = v * 8 + noise(u, v, 3, 8, 101) * 0.05;
  const row = Math.floor(y);
  const round = (y - row - 0.5) * 2;
  // A nearly circular cross-section: 1 in the middle of the log and 0.2 at its edges, where round
  // is -1 or 1.
  const swell = Math.sqrt(Math.max(0, 1 - round * round * 0.96));
  putWood(grain, v, u, 6.6 + hash(row & 7, 0, 102) * 1.4, swell * 7, 103 + (row & 7));
  // Clay and moss between the logs.
  if (Math.abs(round) > 0.87) put(grain, RAMP.tan, 8 + noise(u, v, 40, 40, 104) * 1.5, 2.6);
}

function boards(u: number, v: number, grain: Grain): void {
  const board = Math.floor(u * 10);
  const from = u * 10 - board;
  const id = hash(board, 3, 111);
  // Distance to the nearer gap in texels, as a tenth of 128 is 12.8. A quarter of the way across a
  // board it is 3.2.
  const edge = Math.min(from, 1 - from) * 12.8;
  // Adding the id to u shifts the grain, so neighbouring boards don't continue each other's
  // pattern. Gaps and nails are put afterwards and overwrite the wood.
  putWood(grain, u + id, v, 6.2 + id * 2.2, bevel(edge - 0.4, 1.6) * 1.6 + id * 0.8, 112);
  if (edge < 0.6) put(grain, RAMP.dark, 3, 0);
  const nailAt = [0.08, 0.58].some((row) => Math.hypot((from - 0.5) * 12.8, (v - row) * 128) < 1);
  if (nailAt) put(grain, RAMP.dark, 6, grain.height);
}

function marble(u: number, v: number, grain: Grain): void {
  const slab = courses(u, v, 2, 4, 0.5, 121);
  const { id, edge } = slab;
  // The id also picks the seed, so slabs can differ in their clouding and the pattern breaks at
  // the joints.
  const drift = fractal(u, v, 3, 4, 122 + Math.floor(id * 5));
  // Veins lie where the noise crosses 0. Bending both coordinates by the drift makes them follow
  // the clouding. Their darkening fades from 2.6 at the centre to 0 at a distance of 0.09.
  const vein = Math.abs(noise(u + drift * 0.12, v + drift * 0.1, 3, 4, 123));
  const shade = 12.4 + drift * 0.7 - smoothstep(0.09, 0, vein) * 2.6 + (id - 0.5) * 0.7;
  put(grain, RAMP.cream, edge < 0.6 ? 8 : shade, edge < 0.6 ? 0 : bevel(edge, 1.5) * 0.9);
}

function panelling(u: number, v: number, grain: Grain): void {
  const across = (u * 4) % 1;
  const down = (v * 2) % 1;
  // Each of the 4 by 2 panels is measured as 32 by 64 texels with a frame 5 wide. The 5/32 and
  // 27/32 below repeat these limits and must change with them.
  const panel = inside(across, down, 32, 64, [5, 5, 27, 59]);
  const id = hash(Math.floor(u * 4), Math.floor(v * 2), 131);
  if (panel > 0) {
    const raised = bevel(panel - 2.5, 4) * 2.2;
    putWood(grain, u + id, v, 6.6 + id * 0.8, panel < 1.3 ? -0.8 : raised, 132);
  } else {
    const rail = across < 5 / 32 || across > 27 / 32;
    putWood(grain, rail ? u : v, rail ? v : u, 6, 1.9, 133);
    // Matches the first texel column of each panel, from 0 up to 0.9, and lowers it so that a seam
    // shows between two frames.
    if (Math.abs(across * 32 - 0.4) < 0.5) grain.height = 0.6;
  }
}

/** Damask: alternating leaves and crowns in gold. */
function tapestry(ground: Ramp) {
  return (u: number, v: number, grain: Grain): void => {
    const row = Math.floor(v * 4);
    // Odd rows move by half a repeat. At u = 0.3 in row 1 this is 1.2 + 0.5 = 1.7, so x = 0.7 -
    // 0.5 = 0.2 from the middle of the motif.
    const x = ((u * 4 + (row & 1) * 0.5) % 1) - 0.5;
    const y = ((v * 4) % 1) - 0.5;
    const fold = Math.sin(u * Math.PI * 2 * 5) * 0.9 + noise(u, v, 5, 2, 141) * 0.8;
    // Mirrors the motif, so each shape below is described for one half.
    const side = Math.abs(x);
    // Three petals over a band, with a bud between the flowers.
    const petal = 0.3 - Math.hypot(side * 4.2, (y + 0.08) * 1.3);
    const wing = 0.14 - Math.hypot((side - 0.17 + (y - 0.02) * 0.35) * 2.2, y - 0.02);
    const band = 0.03 - Math.max(Math.abs(y - 0.17), side - 0.16);
    const foot = 0.1 - Math.hypot(side * 2.6, y - 0.26);
    // Centred on the border of the repeat, so two neighbouring motifs each draw half of the bud.
    const bud = 0.07 - Math.hypot(side - 0.5, y);
    const gold = Math.max(petal, wing, band, foot, bud) > 0;
    putCloth(grain, gold ? RAMP.gold : ground, u, v, (gold ? 7.5 : 4.4) + fold, 0);
    // Set after putCloth, which was given a height of 0. The five whole sine waves across the
    // picture end where they began, so that part of the folds meets at the sides.
    grain.height = fold * 0.6 + (gold ? 0.4 : 0);
  };
}

/**
 * Recipes with parameters are built once here, when the module loads. `satisfies` checks each
 * entry but keeps the exact keys for callers.
 */
export const WALLS = {
  brick: { recipe: brick, even: 0.7 },
  timberPlaster: { recipe: timberPlaster },
  plaster: { recipe: plaster, even: 0.6 },
  fieldstone: { recipe: fieldstone, even: 0.8 },
  ashlar: { recipe: dressed(5, 10, 9.4, RAMP.cream, 31), even: 0.8 },
  logs: { recipe: logs, relief: 0.8 },
  boards: { recipe: boards },
  adobe: { recipe: adobe, even: 0.8 },
  marble: { recipe: marble, relief: 0.7 },
  mossyStone: { recipe: mossyStone, even: 0.6 },
  castleStone: { recipe: castleStone, even: 0.7 },
  plasterInside: { recipe: plasterInside, even: 0.8 },
  plasterCeiling: { recipe: plasterInside, even: 0.8 },
  panelling: { recipe: panelling },
  tapestryRed: { recipe: tapestry(RAMP.red), relief: 0.7 },
  tapestryBlue: { recipe: tapestry(RAMP.blue), relief: 0.7 },
} satisfies Record<string, SurfacePicture>;
