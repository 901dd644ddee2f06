/** Wild and farm animals. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { ANIMALS } from '../../catalogue';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { type Model, shoot } from '../solids/shoot';
import { ball, blend, limb, type Material, plate } from '../solids/solid';
import { type Beast, beastModel } from './beast';
import { BONE, fur, HOOF, hairOf, trimmed } from './materials';

/**
 * The predicate is true where the noise exceeds 0.2. `size` multiplies the coordinates, so a
 * larger value gives smaller patches: the cow's 3.2 makes spots about twice as wide as the dog's
 * 7.
 */
const spotted = (base: Material, ramp: Ramp, tone: number, size: number): Material =>
  trimmed(base, ramp, tone, (x, y, z) => noise3(x * size + 4, y * size, z * size) > 0.2);
/**
 * Stripes are the crests of a sine wave over y, slanted by a share of z. `width` is a frequency,
 * so a larger value gives narrower stripes: the tiger's 30 repeats about every 0.21 along y, the
 * cat's 44 about every 0.14. Before the noise bends the bands, the threshold of 0.62 marks about
 * 29% of each cycle.
 */
const striped = (base: Material, ramp: Ramp, tone: number, width: number): Material =>
  trimmed(
    base,
    ramp,
    tone,
    (x, y, z) => Math.sin((y + z * 0.4) * width + noise3(x * 9, y * 9, z * 9) * 2.4) > 0.62,
  );
const PINK: Material = { ramp: RAMP.skin, tone: 9 };

/**
 * The hips are higher than the shoulders, so the trunk slopes down towards the head. Its centre
 * line is at 0.4 - 0.16 = 0.24 over the hips and at 0.32 - 0.12 = 0.2 at the chest. The tail is
 * longer than the trunk.
 */
export const RAT: Beast = {
  length: 0.5,
  shoulder: 0.32,
  hip: 0.4,
  chest: 0.12,
  belly: 0.16,
  width: 0.95,
  legs: 0.034,
  foot: { size: 0.05, material: PINK },
  neck: [0.12, 0.2, 0.09],
  head: { size: 0.1, muzzle: [0.13, 0.04], ears: 'round', eyes: [RAMP.red, 10], nose: PINK },
  tail: { length: 0.85, thick: 0.024, rise: 0.15, tip: 0.008, material: PINK },
  coat: fur(RAMP.wood, 5.4),
  points: fur(RAMP.tan, 6.4),
};
/**
 * `rears` raises the trunk by up to 0.75 radians in a strike instead of 0.3, and `snarls` keeps
 * the jaw at 0.6 or wider in each pose.
 */
export const BEAR: Beast = {
  length: 0.92,
  shoulder: 1.22,
  hip: 1.12,
  chest: 0.36,
  belly: 0.35,
  width: 0.92,
  legs: 0.115,
  foot: { size: 0.15 },
  neck: [0.3, 0.15, 0.21],
  head: { size: 0.2, muzzle: [0.16, 0.085, fur(RAMP.tan, 9.6)], ears: 'round' },
  tail: { length: 0.12, thick: 0.05, rise: 0 },
  coat: fur(RAMP.wood, 5),
  points: fur(RAMP.wood, 3.8),
  rears: true,
  snarls: true,
};
/**
 * The stripes belong to the coat, which covers the trunk, neck and upper legs. The lower legs and
 * paws take the plain `points`, because `foot` has no material of its own.
 */
export const TIGER: Beast = {
  length: 0.95,
  shoulder: 0.98,
  hip: 0.92,
  chest: 0.24,
  belly: 0.2,
  width: 0.8,
  legs: 0.072,
  foot: { size: 0.1 },
  neck: [0.24, 0.35, 0.15],
  head: { size: 0.17, muzzle: [0.1, 0.08], ears: 'round', fangs: BONE, eyes: [RAMP.gold, 12] },
  tail: { length: 0.8, thick: 0.035, rise: 0.1, tip: 0.03 },
  coat: striped(fur(RAMP.tan, 8), RAMP.dark, 6, 30),
  points: fur(RAMP.cream, 10),
};
/**
 * The tail's `tip` is larger than its `thick`, so it widens towards the end like a brush. Without
 * `tip` it would narrow to half its thickness.
 */
export const HORSE: Beast = {
  length: 0.95,
  shoulder: 1.52,
  hip: 1.5,
  chest: 0.3,
  belly: 0.3,
  width: 0.78,
  legs: 0.062,
  foot: { size: 0.075, material: HOOF },
  neck: [0.6, 0.85, 0.13],
  head: { size: 0.14, muzzle: [0.3, 0.078], ears: 'pointed' },
  tail: { length: 0.75, thick: 0.05, rise: -0.35, tip: 0.06, material: hairOf(RAMP.dark, 5) },
  coat: fur(RAMP.brick, 5),
  points: fur(RAMP.brick, 3.4),
  mane: hairOf(RAMP.dark, 5),
  rears: true,
};
export const DOG: Beast = {
  length: 0.48,
  shoulder: 0.6,
  hip: 0.58,
  chest: 0.14,
  belly: 0.105,
  width: 0.78,
  legs: 0.036,
  foot: { size: 0.048 },
  neck: [0.15, 0.75, 0.07],
  head: { size: 0.09, muzzle: [0.11, 0.042], ears: 'hanging' },
  tail: { length: 0.34, thick: 0.026, rise: 0.75 },
  coat: spotted(fur(RAMP.tan, 8), RAMP.wood, 4.5, 7),
  points: fur(RAMP.cream, 10),
};
/**
 * The cat is also an entry of YARD, where `paintAnimal` finds it. Its coat uses the same stripe
 * function as the tiger's, with a higher frequency to suit a much smaller body.
 */
export const CAT: Beast = {
  length: 0.25,
  shoulder: 0.29,
  hip: 0.3,
  chest: 0.07,
  belly: 0.065,
  width: 0.85,
  legs: 0.021,
  foot: { size: 0.028 },
  neck: [0.07, 0.8, 0.042],
  head: { size: 0.062, muzzle: [0.022, 0.026], ears: 'pointed', eyes: [RAMP.grass, 12] },
  tail: { length: 0.3, thick: 0.02, rise: 1.1 },
  coat: striped(fur(RAMP.stone, 7), RAMP.dark, 7, 44),
  points: fur(RAMP.cream, 11),
};
/**
 * Animals that `paintAnimal` looks up by name; the dog and the horse are picked before this table
 * is reached. The pig, cow and goat have no `points`, so their lower legs take the coat, spots
 * included.
 */
const YARD: Record<'cat' | 'pig' | 'cow' | 'goat' | 'sheep', Beast> = {
  cat: CAT,
  pig: {
    length: 0.66,
    shoulder: 0.64,
    hip: 0.66,
    chest: 0.23,
    belly: 0.25,
    width: 0.95,
    legs: 0.048,
    foot: { size: 0.05, material: HOOF },
    neck: [0.16, 0, 0.16],
    head: { size: 0.14, muzzle: [0.11, 0.066], ears: 'hanging', nose: PINK },
    tail: { length: 0.14, thick: 0.014, rise: 1 },
    coat: spotted({ ramp: RAMP.skin, tone: 10, grain: 'hide' }, RAMP.dark, 8, 5),
  },
  cow: {
    length: 1.15,
    shoulder: 1.36,
    hip: 1.36,
    chest: 0.33,
    belly: 0.36,
    width: 0.88,
    legs: 0.07,
    foot: { size: 0.08, material: HOOF },
    neck: [0.42, 0.35, 0.17],
    head: { size: 0.155, muzzle: [0.21, 0.095], ears: 'hanging', horns: [0.22, BONE], nose: PINK },
    tail: { length: 0.8, thick: 0.025, rise: -0.6, tip: 0.04 },
    coat: spotted(fur(RAMP.cream, 10.5), RAMP.wood, 5, 3.2),
  },
  goat: {
    length: 0.5,
    shoulder: 0.7,
    hip: 0.7,
    chest: 0.15,
    belly: 0.16,
    width: 0.82,
    legs: 0.032,
    foot: { size: 0.036, material: HOOF },
    neck: [0.24, 0.9, 0.065],
    head: { size: 0.082, muzzle: [0.12, 0.04], ears: 'hanging', horns: [0.24, { ramp: RAMP.tan, tone: 6 }] },
    tail: { length: 0.1, thick: 0.025, rise: 0.6 },
    coat: fur(RAMP.cream, 10),
  },
  sheep: {
    length: 0.5,
    shoulder: 0.78,
    hip: 0.78,
    chest: 0.23,
    belly: 0.25,
    width: 0.95,
    legs: 0.03,
    foot: { size: 0.036, material: HOOF },
    neck: [0.18, 0.6, 0.1],
    head: { size: 0.088, muzzle: [0.09, 0.05], ears: 'hanging' },
    tail: { length: 0.12, thick: 0.05, rise: -0.3 },
    coat: { ramp: RAMP.cream, tone: 11.4, grain: 'fur' },
    points: { ramp: RAMP.dark, tone: 7 },
  },
};

interface Bird {
  /**
   * Scale of the whole bird, by which nearly every measure in `birdModel` is multiplied. It is not
   * the height: the trunk's centre stands at 0.55 of it, about 0.2 for the hen.
   */
  readonly size: number;
  readonly body: Material;
  readonly wing: Material;
  /**
   * Also the material of the legs and toes.
   */
  readonly beak: Material;
  /**
   * Its presence adds a comb above the head and a wattle below it, and switches the eyes from a
   * cream mark to a dark one.
   */
  readonly comb?: Material;
  readonly tail: Material;
}

const BIRDS: Record<'hen' | 'seagull' | 'crow', Bird> = {
  hen: {
    size: 0.36,
    body: { ramp: RAMP.brick, tone: 7, grain: 'feathers' },
    wing: { ramp: RAMP.brick, tone: 5, grain: 'feathers' },
    beak: { ramp: RAMP.gold, tone: 8 },
    comb: { ramp: RAMP.red, tone: 7 },
    tail: { ramp: RAMP.dark, tone: 7 },
  },
  seagull: {
    size: 0.34,
    body: { ramp: RAMP.cream, tone: 12, grain: 'feathers' },
    wing: { ramp: RAMP.steel, tone: 9, grain: 'feathers' },
    beak: { ramp: RAMP.gold, tone: 9 },
    tail: { ramp: RAMP.cream, tone: 11 },
  },
  crow: {
    size: 0.3,
    body: { ramp: RAMP.dark, tone: 7, grain: 'feathers' },
    wing: { ramp: RAMP.dark, tone: 5, grain: 'feathers' },
    beak: { ramp: RAMP.dark, tone: 9 },
    tail: { ramp: RAMP.dark, tone: 5 },
  },
};

/** A standing bird. `peck` of 1 bends it down to the ground. */
function birdModel({ size: s, body, wing, beak, comb, tail }: Bird, peck: number): Model {
  // A negative pitch lifts the breast. The trunk goes from -0.5 when standing to 0.4 when pecking.
  const trunk = new Frame([0, s * 0.55, 0]).pitch(-0.5 + peck * 0.9);
  // The head's frame starts from the trunk's, so the two pitches add up. A standing bird has -0.5
  // + 0.5 = 0 and looks straight ahead; a pecking one has 0.4 + 1 = 1.4 radians, which points the
  // beak almost straight down.
  const head = trunk.move(0, s * 0.42, s * 0.2).pitch(0.5 + peck * 0.5);
  // Trunk, neck and head are blended into one skin, while wings, beak and tail stay separate
  // parts. The feet are given in model coordinates and not in the trunk's frame, so they stay
  // planted while the body tips; just the tops of the legs move with it.
  return {
    parts: [
      blend(
        s * 0.1,
        ball(trunk, [s * 0.23, s * 0.26, s * 0.34], body),
        limb(trunk.point(0, s * 0.1, s * 0.12), head.origin, s * 0.15, s * 0.09, body),
        ball(head, s * 0.115, body),
      ),
      limb(head.point(0, 0, s * 0.08), head.point(0, -s * 0.03, s * 0.24), s * 0.045, s * 0.012, beak),
      ...(comb
        ? [
            ball(head.move(0, s * 0.13, 0), [s * 0.025, s * 0.07, s * 0.09], comb),
            ball(head.move(0, -s * 0.11, s * 0.09), [s * 0.025, s * 0.05, s * 0.03], comb),
          ]
        : []),
      ...[1, -1].flatMap((side) => [
        ball(trunk.move(side * s * 0.2, s * 0.04, -s * 0.06), [s * 0.06, s * 0.16, s * 0.28], wing),
        limb(
          trunk.point(side * s * 0.09, -s * 0.16, 0),
          [side * s * 0.1, 0, 0.01],
          s * 0.03,
          s * 0.022,
          beak,
        ),
        limb([side * s * 0.1, s * 0.02, 0], [side * s * 0.12, 0, s * 0.13], s * 0.022, s * 0.014, beak),
        plate(
          trunk.point(0, 0, -s * 0.24),
          trunk.point(side * s * 0.09, s * 0.26, -s * 0.52),
          trunk.point(0, s * 0.04, -s * 0.55),
          s * 0.03,
          tail,
        ),
      ]),
    ],
    marks: [1, -1].map((side) => ({
      at: head.point(side * s * 0.07, s * 0.02, s * 0.08),
      facing: [side, 0, 0.8] as const,
      ramp: comb ? RAMP.dark : RAMP.cream,
      tone: comb ? 1 : 13,
    })),
  };
}

/**
 * At 3 frames per second the loop lasts about 2.7 seconds.
 */
const FRAMES = 8;

/** Animals in towns and farmyards, seen from the side. They breathe, graze and look up. */
export function paintAnimal(name: (typeof ANIMALS)[number]): TextureRecord {
  // One scale serves all the animals, so their relative sizes hold: a horse's back at 1.5 metres
  // takes five times the height of a cat's at 0.3.
  const shot = { perMetre: 50, framesPerSecond: 3, yaw: 1.05 };
  const frames = Array.from({ length: FRAMES }, (_, frame): Model => {
    // Two neighbouring frames share the lowered head, which holds it for two thirds of a second in
    // each loop.
    const down = frame === 4 || frame === 5 ? 1 : 0;
    // Returning here also narrows `name` to the four-legged animals. The lookup in YARD below
    // depends on that, and a new name without an entry there is a type error.
    if (name === 'hen' || name === 'seagull' || name === 'crow') return birdModel(BIRDS[name], down);
    const beast = name === 'dog' ? DOG : name === 'horse' ? HORSE : YARD[name];
    const grazes = name !== 'dog' && name !== 'cat';
    // Lowering the neck's rise by 0.9 radians takes the cow from 0.35 to -0.55, below horizontal,
    // and the goat from 0.9 to level. The beast is copied, because the constants are shared
    // between frames and with other importers.
    const [long, rise, thick] = beast.neck;
    return beastModel(
      grazes && down ? { ...beast, neck: [long, rise - 0.9, thick] } : beast,
      'stand',
      frame % 4,
    );
  });
  return shoot(frames, shot);
}
