/** Footsteps by ground and footwear, moving armour, landings, and wagons. */

import { SOUND, takesOf } from '../../../../src/core/codes/sounds';
import { creak, gravel, metal, stone, thud, water, wood } from '../materials';
import { synthesiseVoice } from '../voice';
import { decay, filter, mixed, noise, points, swell, type Wave } from '../wave';
import type { Clip } from './clip';

/** All grounds are equally loud, as the game sets the volume of steps. In LUFS. */
const STEP_LOUDNESS = -27;

/** A single step: the factor of its pitch, and the strength of its thud. */
interface Heel {
  /**
   * Besides the noise, it sets the roll of the foot in `soles`: its remainders pick a delay of
   * 0.055 to 0.079 seconds and a loudness of 0.35 to 0.55 for the ball.
   */
  readonly seed: number;
  /**
   * Multiplies the pitches of a ground. Some grounds raise it to a power to widen the differences:
   * on sand 1.2 becomes 1.44.
   */
  readonly pitch: number;
  /**
   * Scales the low layer only. As every take gets the same final loudness, it makes a step fuller,
   * not louder.
   */
  readonly weight: number;
}
/**
 * One entry for each take, in the order left, left, right, right. `steps` looks them up by number
 * with a `!`, so a ground with more takes than entries would get no pitch or weight, and its sums
 * would turn into NaN.
 */
const HEELS: readonly Omit<Heel, 'seed'>[] = [
  { pitch: 1, weight: 1 },
  { pitch: 1.2, weight: 0.65 },
  { pitch: 0.84, weight: 1.3 },
  { pitch: 1.45, weight: 1.1 },
];

/** Two takes of a left and a right step. */
function steps(first: number, make: (heel: Heel) => Wave): Record<number, Clip> {
  // `take` counts on across both feet, so the right foot goes on in `HEELS` where the left one
  // stopped. The seeds are 7 apart, so each take has its own noise. The right foot's code must
  // directly follow the left one's.
  return Object.fromEntries(
    [first, first + 1]
      .flatMap(takesOf)
      .map((sound, take) => [
        sound,
        { make: () => make({ seed: first + take * 7, ...HEELS[take]! }), loudness: STEP_LOUDNESS },
      ]),
  );
}

/** Heel, then ball of the foot. */
const soles =
  (make: (heel: Heel) => Wave) =>
  (heel: Heel): Wave =>
    mixed(make(heel), {
      wave: make({ seed: heel.seed + 7, pitch: heel.pitch * 1.08, weight: heel.weight }),
      start: 0.055 + (heel.seed % 4) * 0.008,
      loudness: 0.35 + (heel.seed % 3) * 0.1,
    });

/** A left and a right step of armour, with slight differences. */
function pair(first: number, make: (seed: number) => Wave, loudness: number): Record<number, Clip> {
  // The clip's code goes up by 1 but its seed by 7, so the two sides differ in more than
  // neighbouring seeds would give. Unlike `steps`, there is a single take for each side.
  return Object.fromEntries(
    [0, 1].map((side) => [first + side, { make: () => make(first + side * 7), loudness }]),
  );
}

/** Metal rings: many small ones for mail, few large ones for plate. */
const rings = (count: number, seconds: number, pitch: number, ring: number, seed: number): Wave =>
  mixed(
    ...Array.from({ length: count }, (_, link) => ({
      wave: metal(pitch * (1 + ((link * 37 + seed) % 11) / 14), ring, 0.6, seed + link),
      start: (link / count) * seconds,
      loudness: 0.35 + ((link * 13 + seed) % 7) / 10,
    })),
  );

/**
 * The creak slows from 60 to 38 while a band of noise swells over the same time, as leather rubs
 * while it bends. Boots use a short piece of it, and the swaying armour one twice as long.
 */
const hide = (seconds: number, seed: number): Wave =>
  mixed(creak(seconds, points([0, 60], [seconds, 38]), 620, seed), {
    wave: filter(noise(seconds, swell(seconds, 0.4), seed), 'band', 1300, 1.2),
    loudness: 0.5,
  });

/**
 * Grass, stone, wood, earth, snow and water are wrapped in `soles` and strike twice, with heel and
 * ball. Gravel, sand, mud and tile make one sound for a whole step, so their makers are passed
 * directly. Boots of plate are 1 above the loudness of steps, and swaying armour lies 6 below it,
 * so that it stays behind the feet.
 */
export const STEP_CLIPS: Readonly<Record<number, Clip>> = {
  ...steps(
    SOUND.StepGrass,
    soles(({ seed, pitch, weight }) =>
      mixed(filter(noise(0.13, swell(0.13, 0.25), seed), 'band', 1800 * pitch ** 1.5, 0.9), {
        wave: thud(70 * pitch, 0.07, seed),
        loudness: 0.5 * weight,
      }),
    ),
  ),
  ...steps(
    SOUND.StepStone,
    soles(({ seed, pitch, weight }) =>
      mixed(
        stone(seed, 0.95 / pitch),
        { wave: filter(noise(0.05, decay(0.001, 0.03), seed), 'band', 3600 * pitch, 2), loudness: 0.4 },
        { wave: thud(110 * pitch, 0.05, seed), loudness: 0.4 * weight },
      ),
    ),
  ),
  ...steps(
    SOUND.StepWood,
    soles(({ seed, pitch, weight }) =>
      mixed(wood(136 * pitch, 0.13, seed), { wave: thud(75, 0.09, seed), loudness: 0.6 * weight }),
    ),
  ),
  ...steps(
    SOUND.StepEarth,
    soles(({ seed, pitch, weight }) =>
      mixed(gravel(0.11, 900, 1500 * pitch, seed), {
        wave: thud(62 * pitch, 0.09, seed),
        loudness: 1.4 * weight,
      }),
    ),
  ),
  ...steps(
    SOUND.StepSnow,
    soles(({ seed, pitch, weight }) =>
      mixed(gravel(0.17, 2600, 2300 * pitch, seed), {
        wave: filter(noise(0.17, swell(0.17, 0.4), seed), 'band', 900, 1.4),
        loudness: 2 * weight,
      }),
    ),
  ),
  ...steps(
    SOUND.StepWater,
    soles(({ seed, pitch, weight }) =>
      mixed(water(0.3, 9, 860 * pitch, seed), { wave: thud(90, 0.1, seed), loudness: 0.15 * weight }),
    ),
  ),
  ...steps(SOUND.StepGravel, ({ seed, pitch, weight }) =>
    mixed(gravel(0.2, 1700, 2300 * pitch, seed), {
      wave: thud(66 * pitch, 0.08, seed),
      loudness: 0.7 * weight,
    }),
  ),
  ...steps(SOUND.StepSand, ({ seed, pitch, weight }) =>
    mixed(filter(noise(0.2, swell(0.2, 0.2 + pitch * 0.15), seed), 'band', 1900 * pitch ** 2, 1.2), {
      wave: thud(55 * pitch, 0.1, seed),
      loudness: 0.4 * weight,
    }),
  ),
  ...steps(SOUND.StepMud, ({ seed, pitch, weight }) =>
    mixed(water(0.24, 5, 260 * pitch, seed), { wave: thud(58 * pitch, 0.12, seed), loudness: weight }),
  ),
  ...steps(SOUND.StepTile, ({ seed, pitch, weight }) =>
    mixed(
      stone(seed, 0.7 / pitch ** 1.3),
      { wave: wood(640 * pitch, 0.04, seed), loudness: 0.6 * weight },
      { wave: thud(120 * pitch, 0.04, seed), loudness: 0.35 * weight },
    ),
  ),
  ...pair(
    SOUND.BootLeather,
    (seed) => mixed(stone(seed, 1.4), { wave: hide(0.14, seed), loudness: 0.5 }),
    STEP_LOUDNESS,
  ),
  ...pair(
    SOUND.BootChain,
    (seed) => mixed(stone(seed, 1), { wave: rings(5, 0.1, 2900, 0.05, seed), loudness: 0.5 }),
    STEP_LOUDNESS,
  ),
  ...pair(
    SOUND.BootPlate,
    (seed) => mixed(thud(88, 0.1, seed), { wave: rings(2, 0.05, 1150, 0.13, seed), loudness: 0.7 }),
    STEP_LOUDNESS + 1,
  ),
  ...pair(SOUND.SwayLeather, (seed) => hide(0.3, seed), -33),
  ...pair(SOUND.SwayChain, (seed) => rings(12, 0.26, 3300, 0.045, seed), -33),
  ...pair(SOUND.SwayPlate, (seed) => rings(4, 0.22, 1350, 0.11, seed), -33),
  [SOUND.LandSoft]: {
    // Landings have a `peak` instead of the common loudness of steps, and their thuds last longer,
    // here 0.22 seconds against 0.07 on grass.
    make: () => mixed(thud(54, 0.22, 61), { wave: gravel(0.16, 700, 1500, 61), loudness: 0.6 }),
    peak: 0.5,
  },
  [SOUND.LandStone]: { make: () => mixed(thud(72, 0.16, 62), stone(62, 1.2)), peak: 0.55 },
  [SOUND.LandWood]: { make: () => mixed(wood(92, 0.24, 63), thud(64, 0.2, 63)), peak: 0.55 },
  [SOUND.LandWater]: { make: () => mixed(water(0.7, 26, 520, 64), thud(58, 0.2, 64)), peak: 0.6 },
  [SOUND.WagonRoll]: {
    // The knocks come at shrinking intervals of 0.52, 0.43 and 0.35 seconds and rise in pitch from
    // 96 to 123, so they don't sound like a regular beat. The last ends at 1.52, within the 1.6
    // seconds of the roll. The creak returns to the 14 it began with.
    make: () =>
      mixed(
        { wave: gravel(1.6, 420, 900, 65), loudness: 0.5 },
        { wave: creak(1.6, points([0, 14], [0.8, 22], [1.6, 14]), 300, 65), loudness: 0.5 },
        ...[0.1, 0.62, 1.05, 1.4].map((start, knock) => ({
          wave: wood(96 + knock * 9, 0.12, 65 + knock),
          start,
          loudness: 0.4,
        })),
      ),
    peak: 0.3,
  },
  [SOUND.HorseWhinny]: {
    // The pitch leaps to 1050 in the first 0.15 seconds and then falls in two stages to 380, well
    // below its start.
    make: () =>
      synthesiseVoice({
        seconds: 1.2,
        pitch: points([0, 620], [0.15, 1050], [0.7, 760], [1.2, 380]),
        vowels: ['i', 'e', 'a', 'e'],
        // The tremble comes from the loudness, not the pitch: about 13 dips a second, down to 60
        // percent at the deepest, on top of the fading.
        loudness: (time) => decay(0.05, 1.3)(time) * (0.6 + 0.4 * Math.abs(Math.sin(time * 42))),
        size: 1.5,
        breath: 0.5,
        growl: 0.4,
        seed: 66,
      }),
    peak: 0.7,
  },
};
