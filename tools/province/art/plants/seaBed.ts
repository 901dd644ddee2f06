/** Underwater scenery: seaweed, corals, stones, shipwrecks and fish. */

import type { TextureRecord } from '../../../../src/assets/records';
import {
  FISH_STROKES,
  type SEA_BED,
  SEA_FISH,
  type SeaFish,
  type SeaGrowth,
} from '../../../../src/core/codes/seaBed';
import { seededRandom } from '../../../../src/core/random';
import type { Vec3 } from '../../../../src/core/units';
import { STONE } from '../figures/materials';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { type Model, shoot } from '../solids/shoot';
import { ball, blend, limb, type Material, type Part, ring, turned } from '../solids/solid';
import { paintRock } from './rocks';

/**
 * Builds underwater plants, wrecks and fish from simple solids and renders them. A name leads to
 * one of three ways: fish become a series of models, one for each direction and stroke; stones are
 * painted as a rock; everything else comes from a table of functions that return parts. Those
 * functions use sines and remainders of an index instead of random numbers, so the result is the
 * same at every run.
 */
const FOOT = new Frame([0, 0, 0]);
/**
 * A fixed seed, needed only for the stones, whose painter asks for a random source.
 */
const SEED = 1871;

/** A ribbon that winds upwards, widest in its middle. */
function ribbon(x: number, z: number, metres: number, wide: number, paint: Material, turn: number): Part[] {
  const pieces = 6;
  // The sideways swing grows with the height and is 0 at piece 0, so the ribbon stays rooted at
  // `x` and `z` while its tip sways up to 0.27 m aside.
  const at = (piece: number): Vec3 => [
    x + Math.sin(piece * 1.1 + turn) * 0.045 * piece,
    (metres * piece) / pieces,
    z + Math.cos(piece * 0.9 + turn) * 0.03 * piece,
  ];
  // Six pieces between seven points, each starting where the last one ended. The final piece
  // narrows to a tip, and `front` turns from piece to piece, which twists the ribbon.
  return Array.from({ length: pieces }, (_, piece) =>
    limb(at(piece), at(piece + 1), wide * 0.5, wide * (piece === pieces - 1 ? 0.1 : 0.5), paint, {
      swell: wide * 0.12,
      flat: 0.25,
      front: [Math.sin(turn + piece), 0, 1],
    }),
  );
}

/** Branches that fork `generations` times. */
function branches(
  from: Vec3,
  lean: number,
  long: number,
  thick: number,
  paint: Material,
  generations: number,
): Part[] {
  // `lean` is the angle from the vertical. The small shift in z differs by branch and generation,
  // so the coral does not lie in one flat plane.
  const to: Vec3 = [
    from[0] + Math.sin(lean) * long,
    from[1] + Math.cos(lean) * long,
    from[2] + Math.sin(lean * 5 + generations) * long * 0.3,
  ];
  const branch = limb(from, to, thick, thick * 0.75, paint);
  if (generations === 0) return [branch];
  // Each branch carries two thinner, shorter ones at unequal angles, so the coral is not
  // symmetrical. With 5 generations this makes 63 limbs, and each further generation about doubles
  // the number.
  return [
    branch,
    ...[-0.5, 0.42].flatMap((turn) =>
      branches(to, lean + turn, long * 0.78, thick * 0.76, paint, generations - 1),
    ),
  ];
}

const ROTTEN: Material = { ramp: RAMP.wood, tone: 5, grain: 'wood' };

/**
 * Functions rather than finished parts, so that only the requested growth is built. Stones are
 * excluded because they are painted as a rock.
 */
const GROWTHS: Readonly<Record<Exclude<SeaGrowth, 'stones'>, () => Part[]>> = {
  // The remainder mixes the lengths, so the stalks do not rise from left to right: 2.2, 3.22, 2.88
  // and 2.54 m.
  kelp: () =>
    [-0.3, -0.1, 0.12, 0.33].flatMap((x, n) =>
      ribbon(
        x,
        Math.sin(n * 2.3) * 0.15,
        2.2 + ((n * 7) % 4) * 0.34,
        0.1,
        { ramp: RAMP.olive, tone: 6 + n * 0.7 },
        n,
      ),
    ),
  // Steps of 2.4 radians spread the nine ribbons around an oval without two of them meeting. Their
  // lengths go through 0.5, 0.62, 0.74 and 0.86 m in turn.
  ribbons: () =>
    Array.from({ length: 9 }, (_, n) =>
      ribbon(
        Math.sin(n * 2.4) * 0.3,
        Math.cos(n * 2.4) * 0.2,
        0.5 + ((n * 5) % 4) * 0.12,
        0.045,
        { ramp: RAMP.grass, tone: 6 + (n % 3) },
        n,
      ),
    ).flat(),
  coralFan: () => branches([0, 0, 0], 0.05, 0.3, 0.05, { ramp: RAMP.plum, tone: 10 }, 5),
  // Each stem stands off the middle on the side to which it leans, so the three spread apart.
  coralHorns: () =>
    [-0.5, -0.1, 0.35].flatMap((lean) =>
      branches([lean * 0.3, 0, lean * 0.2], lean, 0.27, 0.07, { ramp: RAMP.red, tone: 10 }, 2),
    ),
  // Each row holds the position, height and width of a tube. Its profile runs up the outside, over
  // the rim and back down to 0.7 of the height, which leaves the top hollow.
  sponge: () =>
    [
      [-0.2, 0.55, 0.13],
      [0.1, 0.8, 0.16],
      [0.34, 0.4, 0.11],
    ].map(([x, high, wide]) =>
      turned(
        FOOT.move(x!, 0, x! * 0.5).roll(-x! * 0.4),
        [
          [0, wide! * 0.6],
          [high! * 0.5, wide!],
          [high!, wide! * 1.15],
          [high! + 0.01, wide! * 0.8],
          [high! * 0.7, wide! * 0.5],
        ],
        { ramp: RAMP.gold, tone: 8, grain: 'stone' },
      ),
    ),
  shells: () =>
    Array.from({ length: 6 }, (_, n) => {
      const at = FOOT.move(Math.sin(n * 2.4) * 0.3, 0.05, Math.cos(n * 2.4) * 0.2)
        .roll(n)
        .pitch(0.5);
      const paint = { ramp: n % 2 ? RAMP.cream : RAMP.skin, tone: 10, shine: 0.6 };
      // Numbers 0 and 3 become rings, the other four flattened balls.
      return n % 3 ? ball(at, [0.09, 0.03, 0.07], paint) : ring(at, 0.05, 0.03, paint);
    }),
  // A keel 3.4 m long with five pairs of ribs, each rib made of two limbs that meet at the bilge.
  ribs: () => [
    limb([-1.7, 0.06, 0], [1.7, 0.1, 0], 0.12, 0.1, ROTTEN),
    ...[-1.4, -0.7, 0, 0.7, 1.4].flatMap((x, n) =>
      [-1, 1].flatMap((side) => {
        // The hull narrows towards its ends: 1.05 m to each side in the middle, 0.7 m at the
        // outermost ribs.
        const wide = 1.05 - Math.abs(x) * 0.25;
        // One rib is broken off at 0.8 m; its partner on the other side reaches 1.56 m.
        const high = n === 3 && side > 0 ? 0.8 : 1.7 - Math.abs(x) * 0.2;
        const bilge: Vec3 = [x, 0.45, side * wide * 0.85];
        return [
          limb([x, 0.08, 0], bilge, 0.1, 0.09, ROTTEN),
          limb(bilge, [x, high, side * wide], 0.09, 0.05, ROTTEN),
        ];
      }),
    ),
  ],
};

const FISH: Readonly<
  Record<SeaFish, { long: number; high: number; back: Ramp; belly: Ramp; stripes: boolean }>
> = {
  herring: { long: 0.3, high: 0.07, back: RAMP.steel, belly: RAMP.cream, stripes: false },
  bream: { long: 0.34, high: 0.14, back: RAMP.gold, belly: RAMP.straw, stripes: true },
  lampfish: { long: 0.22, high: 0.08, back: RAMP.teal, belly: RAMP.blue, stripes: false },
};

/** A fish from the side, its head towards `side`. The tail bends with every stroke. */
function fish(kind: SeaFish, side: 1 | -1, stroke: number): Model {
  const { long, high, back, belly, stripes } = FISH[kind];
  const scales: Material = {
    ramp: back,
    tone: 9,
    shine: 0.7,
    // Colours depend on the position: a pale belly below, stripes if the kind has them, and
    // undefined for the material's own colour. The factor of 26 gives about four stripes over the
    // length of the body.
    paint: (x, y) => {
      if (y < -high * 0.25) return { ramp: belly, tone: 12 };
      return stripes && Math.sin((x / long) * 26) > 0.4 ? { ramp: RAMP.brick, tone: 6 } : undefined;
    },
  };
  // Stroke 0 bends the tail to one side and any other stroke to the opposite one.
  const bend = stroke === 0 ? 0.06 : -0.06;
  // Raises the body so that its underside, one `high` below the middle, stays clear of the ground.
  const middle = FOOT.move(0, high * 1.3, 0);
  // The tail lies opposite the head, hence the minus sign before `side`.
  const tail: Vec3 = [-side * long * 0.62, high * 1.3, bend];
  const fin = { ramp: back, tone: 7 };
  return {
    parts: [
      blend(
        0.02,
        ball(middle, [long * 0.5, high, high * 0.6], scales),
        limb(middle.origin, tail, high * 0.5, 0.012, scales),
      ),
      ...[-1, 1].map((up) =>
        limb(tail, [tail[0] - side * long * 0.2, tail[1] + up * high * 0.9, bend * 1.4], 0.012, 0.02, fin, {
          flat: 0.3,
        }),
      ),
      limb([0, high * 2, 0], [-side * long * 0.15, high * 2.6, 0], 0.02, 0.008, fin, { flat: 0.3 }),
      ball(middle.move(side * long * 0.36, high * 0.15, high * 0.42), 0.014, { ramp: RAMP.dark, tone: 3 }),
    ],
  };
}

const STANDING = { perMetre: 40, pitch: 0.1 } as const;
/**
 * Also narrows the type: after the fish and the stones are dealt with, the remaining names are
 * exactly the keys of `GROWTHS`.
 */
const isFish = (name: (typeof SEA_BED)[number]): name is SeaFish =>
  (SEA_FISH as readonly string[]).includes(name);

export function paintSeaBed(name: (typeof SEA_BED)[number]): TextureRecord {
  if (isFish(name)) {
    const strokes = Array.from({ length: FISH_STROKES }, (_, stroke) => stroke);
    // Sets the order of the frames: all strokes with the head towards negative x, then all with it
    // towards positive x.
    const ways = ([-1, 1] as const).flatMap((side) => strokes.map((stroke) => fish(name, side, stroke)));
    // Fish are small, so they get more than twice the pixels per metre of the standing growths,
    // and are seen exactly from the side.
    return shoot(ways, { perMetre: 90, pitch: 0, trimBelow: true });
  }
  if (name === 'stones') return paintRock('heap', 0.8, { ...STONE, tone: 8 }, 0, seededRandom(SEED));
  // The wreck is turned, because both ribs of a pair have the same x and would hide each other in
  // a view straight from the side.
  return shoot([{ parts: GROWTHS[name]() }], { ...STANDING, yaw: name === 'ribs' ? 0.75 : 0 });
}
