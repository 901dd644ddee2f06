/** Low plants: grass, ferns, flowers, mushrooms, bushes. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { RandomSource } from '../../../../src/core/random';
import type { Vec3 } from '../../../../src/core/units';
import { RAMP } from '../palette';
import { type Paint, PlantCanvas } from './canvas';
import { clump } from './crown';

/**
 * Paints a low plant into a texture. The union states which paints a kind must bring: flowers need
 * a head, for grass it is optional, and mushrooms take no leaf. paintLowPlant makes one canvas
 * sized from the plant's metres, passes it with the plant to the painter for that kind, then adds
 * snow and finishes the record. Grass, reeds, heather and flowers build on tuft, which draws its
 * blades through bladeOf. The painters take their variation from a random source, so an added or
 * reordered draw changes the values for whatever is painted afterwards.
 */
export type LowPlant =
  | {
      readonly kind: 'grass' | 'reeds' | 'fern' | 'heather' | 'agave';
      readonly metres: number;
      readonly leaf: Paint;
      readonly head?: Paint;
    }
  | { readonly kind: 'flowers'; readonly metres: number; readonly leaf: Paint; readonly head: Paint }
  | { readonly kind: 'mushrooms'; readonly metres: number; readonly head: Paint }
  | {
      readonly kind: 'bush';
      readonly metres: number;
      readonly leaf: Paint;
      readonly head?: Paint;
      readonly bare?: boolean;
    };

/**
 * Pixels per metre for the kinds other than reeds. Flowers and mushrooms also step by 1 /
 * PER_METRE to place neighbouring dots, so they have to be painted at this scale.
 */
const PER_METRE = 50;
/** Reeds are the tallest low plants: seen from nearby, their pixels must not be larger than those of grass. */
const REEDS_PER_METRE = 80;

/** A blade that rises, bends over and gets lighter towards its tip. */
function bladeOf(canvas: PlantCanvas, root: Vec3, height: number, bend: number, paint: Paint): Vec3 {
  let last = root;
  const pieces = 5;
  for (let piece = 1; piece <= pieces; piece++) {
    const share = piece / pieces;
    // The sideways offset grows with the square of share, so the blade leaves the ground almost
    // upright: after the first of five pieces it has 4% of its bend, at the tip all of it. A
    // strong bend also lowers the tip: with bend 0.4 it ends at 90% of height.
    const next: Vec3 = [
      root[0] + bend * share * share,
      root[1] + height * share * (1 - Math.abs(bend) * 0.25 * share),
      root[2],
    ];
    // The tone runs from 1.68 below the paint's tone on the first piece to 1.2 above it on the
    // last.
    canvas.stroke(last, next, { ramp: paint.ramp, tone: paint.tone - 2.4 + share * 3.6 }, 0.7);
    last = next;
  }
  return last;
}

/**
 * Returns the tips of the blades, which heather uses to place its blossoms; the other callers
 * ignore them.
 */
function tuft(
  canvas: PlantCanvas,
  plant: { metres: number; leaf: Paint },
  blades: number,
  width: number,
  bend: number,
): Vec3[] {
  // Called without the canvas as its receiver, so the function must not depend on `this`.
  const { random } = canvas;
  return Array.from({ length: blades }, () => {
    // The sum of two draws makes small offsets more frequent than large ones, so the tuft is dense
    // in the middle and thins out towards width on both sides.
    const off = (random() + random() - 1) * width;
    const root: Vec3 = [off, 0, (random() - 0.5) * 0.3];
    // Blades at the rim are up to 30% shorter, which rounds the outline. A blade at half the width
    // with a draw of 0 gets 0.5 * 0.85 = 0.425 of the plant's metres.
    const height = plant.metres * (0.5 + random() * 0.45) * (1 - Math.abs(off / width) * 0.3);
    const tone = plant.leaf.tone + (random() - 0.5) * 2 + root[2] * 3;
    return bladeOf(canvas, root, height, off * bend + (random() - 0.5) * plant.metres * 0.45, {
      ramp: plant.leaf.ramp,
      tone,
    });
  });
}

function flowers(canvas: PlantCanvas, plant: Extract<LowPlant, { kind: 'flowers' }>): void {
  const { random } = canvas;
  // The foliage gets only 60% of the plant's height, so that the flower stems can rise above it.
  tuft(canvas, { metres: plant.metres * 0.6, leaf: plant.leaf }, 34, plant.metres * 0.55, 0.5);
  for (let flower = 0; flower < 9; flower++) {
    const root: Vec3 = [(random() - 0.5) * plant.metres * 0.9, 0, random() * 0.2];
    const top = bladeOf(canvas, root, plant.metres * (0.6 + random() * 0.35), root[0] * 0.4, plant.leaf);
    const px = 1 / PER_METRE;
    for (const [x, y, tone] of [
      [-1, 0, 0],
      [1, 0, -1],
      [0, 1, 1],
      [0, -1, -1.5],
      [1, 1, 0],
      [-1, 1, 1],
    ] as const) {
      // Start and end are equal, so each stroke is a single dab. The z of 0.4 is larger than that
      // of any stem or blade here, and the centre of the flower has 0.41 to stand out from its
      // petals.
      canvas.stroke([top[0] + x * px, top[1] + y * px, 0.4], [top[0] + x * px, top[1] + y * px, 0.4], {
        ramp: plant.head.ramp,
        tone: plant.head.tone + tone,
      });
    }
    canvas.stroke([top[0], top[1], 0.41], [top[0], top[1], 0.41], { ramp: RAMP.gold, tone: 10 });
  }
}

function fern(canvas: PlantCanvas, { metres, leaf }: { metres: number; leaf: Paint }): void {
  const { random } = canvas;
  for (let frond = 0; frond < 15; frond++) {
    const lean = (frond / 14 - 0.5) * 2 + (random() - 0.5) * 0.2;
    const z = (random() - 0.5) * 0.3;
    let last: Vec3 = [0, 0, z];
    // Sixteen steps, the last at about 0.96, because one more would exceed 1.
    for (let share = 0.06; share <= 1; share += 0.06) {
      // The square term pulls a frond down again, and more so the further it leans. At the last
      // step an upright frond is still about 0.89 metres high per metre of plant, while one with
      // lean 1 has dropped to about 0.43.
      const at: Vec3 = [
        lean * metres * 0.75 * share,
        metres * (1.25 * share - 0.62 * share * share * (0.55 + Math.abs(lean) * 0.8)),
        z,
      ];
      const tone = leaf.tone + share * 2 + z * 4 - Math.max(0, lean) * 0.8;
      canvas.stroke(last, at, { ramp: leaf.ramp, tone });
      // Leaflets are longest halfway along the frond and shrink to almost nothing at its base and
      // tip.
      const side = Math.sin(share * Math.PI) * metres * 0.13;
      canvas.stroke(at, [at[0] - side * 0.4, at[1] + side, z + 0.01], { ramp: leaf.ramp, tone: tone + 0.6 });
      canvas.stroke(at, [at[0] + side * 0.6, at[1] - side * 0.7, z], { ramp: leaf.ramp, tone: tone - 1 });
      last = at;
    }
  }
}

function mushrooms(canvas: PlantCanvas, { metres, head }: { metres: number; head: Paint }): void {
  const { random } = canvas;
  // Each number is used twice: scaled by metres as the sideways position, and unscaled as the
  // depth.
  for (const x of [-0.32, 0.3, 0.02]) {
    const tall = metres * (0.45 + random() * 0.4);
    const at = x * metres;
    canvas.branch(
      [at, 0, x],
      [at, tall, x],
      metres * 0.07,
      metres * 0.05,
      { ramp: RAMP.cream, tone: 10 },
      0.4,
    );
    const cap = metres * (0.2 + random() * 0.08);
    for (let y = 0; y < cap * 0.8; y += 1 / PER_METRE) {
      // Half the width of the cap at this height, following an ellipse: the full cap at y = 0, and
      // 60% of it at 80% of the way up.
      const wide = cap * Math.sqrt(Math.max(0, 1 - (y / (cap * 0.8)) ** 2));
      for (let across = -wide; across <= wide; across += 1 / PER_METRE) {
        const spot = random() < 0.09;
        const tone = head.tone + (y / cap) * 3 - (across / cap) * 2.4;
        const here: Vec3 = [at + across, tall + y, x + 0.3];
        canvas.stroke(here, here, spot ? { ramp: RAMP.cream, tone: 13 } : { ramp: head.ramp, tone });
      }
    }
  }
}

function bush(canvas: PlantCanvas, plant: Extract<LowPlant, { kind: 'bush' }>): void {
  const { random } = canvas;
  const { metres, leaf, head, bare } = plant;
  for (let twig = 0; twig < (bare ? 26 : 9); twig++) {
    const lean = (random() - 0.5) * metres * 1.3;
    const top: Vec3 = [lean, metres * (0.55 + random() * 0.4), (random() - 0.5) * metres * 0.5];
    canvas.branch([lean * 0.15, 0, 0], top, 0.022, 0.008, { ramp: RAMP.wood, tone: 5 });
    if (bare)
      canvas.stroke(
        [top[0] * 0.6, top[1] * 0.6, top[2]],
        [top[0] * 0.6 + (random() - 0.5) * 0.4, top[1] * 0.85, top[2]],
        { ramp: RAMP.wood, tone: 6 },
      );
  }
  // Bare bushes end here, so their leaf and head paints have no effect.
  if (bare) return;
  const crown = { leaf, leafSize: 4, density: 190, ...(head ? { among: { ...head, share: 0.06 } } : {}) };
  // Gives 6 to 10 balls of leaves.
  const balls = 6 + Math.floor(random() * 5);
  for (let ball = 0; ball < balls; ball++) {
    const around = (ball / balls) * Math.PI * 2 + random();
    const radius = metres * (0.2 + random() * 0.13);
    const out = metres * random() * 0.48;
    const rise = metres * (0.32 + random() * 0.42) * (1 - out / metres / 1.4);
    // Balls further out sit lower, which makes a dome. The lower limit of 0.75 * radius keeps a
    // low, large ball from sinking mostly into the ground.
    clump(
      canvas,
      [Math.cos(around) * out, Math.max(radius * 0.75, rise), Math.sin(around) * out * 0.7],
      radius,
      0.86,
      crown,
    );
  }
}

function agave(canvas: PlantCanvas, { metres, leaf }: { metres: number; leaf: Paint }): void {
  for (let blade = 0; blade < 17; blade++) {
    // Runs from -1 to 1 over the 17 blades. The middle one stands at full height, the outermost
    // reach only 38% of it but spread 0.75 * metres sideways.
    const lean = (blade / 16 - 0.5) * 2;
    const z = canvas.random() * 0.3 - 0.15;
    canvas.branch(
      [lean * 0.05, 0, z],
      [lean * metres * 0.75, metres * (1 - Math.abs(lean) * 0.62), z],
      0.035,
      0.006,
      { ramp: leaf.ramp, tone: leaf.tone + z * 5 },
      0.4,
    );
  }
}

/** Upright stalks among the leaves, each with a slender brown head below its tip. */
function reeds(
  canvas: PlantCanvas,
  { metres, leaf, head }: { metres: number; leaf: Paint; head?: Paint },
): void {
  const { random } = canvas;
  tuft(canvas, { metres, leaf }, 46, metres * 0.3, 0.25);
  if (!head) return;
  for (let stalk = 0; stalk < 9; stalk++) {
    const x = (stalk / 8 - 0.5) * metres * 0.42 + (random() - 0.5) * 0.08;
    const z = 0.2 + random() * 0.1;
    const height = metres * (0.72 + random() * 0.24);
    const lean = x * 0.2;
    const at = (share: number): Vec3 => [x + lean * share, height * share, z];
    canvas.stroke(at(0), at(1), { ramp: leaf.ramp, tone: leaf.tone - 1 }, 2);
    // Converts a fixed length of 0.13 into a share of the stalk, so heads are equally long on
    // short and tall stalks: at height 1.3 the head covers 0.85 to 0.95.
    const long = 0.13 / height;
    canvas.branch(at(0.95 - long), at(0.95), 0.013, 0.01, head, 0.3);
  }
}

export function paintLowPlant(plant: LowPlant, snow: number, random: RandomSource): TextureRecord {
  const perMetre = plant.kind === 'reeds' ? REEDS_PER_METRE : PER_METRE;
  const canvas = new PlantCanvas(plant.metres * 2.4, plant.metres * 1.35, perMetre, random);
  switch (plant.kind) {
    case 'grass':
      tuft(canvas, plant, 60, plant.metres * 0.6, 0.7);
      break;
    case 'reeds':
      reeds(canvas, plant);
      break;
    case 'heather':
      for (const top of tuft(canvas, plant, 70, plant.metres * 0.7, 0.6)) {
        if (plant.head) canvas.leaf(top, 4, { ramp: plant.head.ramp, tone: plant.head.tone + random() * 2 });
      }
      break;
    case 'flowers':
      flowers(canvas, plant);
      break;
    case 'fern':
      fern(canvas, plant);
      break;
    case 'agave':
      agave(canvas, plant);
      break;
    case 'mushrooms':
      mushrooms(canvas, plant);
      break;
    case 'bush':
      bush(canvas, plant);
      break;
  }
  // Snow comes after the plant is complete, so that it can lie on all its parts, and before the
  // canvas is finished.
  if (snow > 0) canvas.snow(snow);
  return canvas.finish();
}
