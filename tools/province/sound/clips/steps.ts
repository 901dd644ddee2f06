/** Footsteps by ground and footwear, moving armour, landings, and wagons. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { creak, gravel, metal, stone, thud, water, wood } from '../materials';
import { synthesiseVoice } from '../voice';
import { decay, filter, mixed, noise, points, swell, type Wave } from '../wave';
import type { Clip } from './clip';

/** A left and a right step with slight differences. */
function pair(first: number, make: (seed: number) => Wave, peak: number, dull = false): Record<number, Clip> {
  return Object.fromEntries(
    [0, 1].map((side) => [first + side, { make: () => make(first + side * 7), peak, dull }]),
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

const hide = (seconds: number, seed: number): Wave =>
  mixed(creak(seconds, points([0, 60], [seconds, 38]), 620, seed), {
    wave: filter(noise(seconds, swell(seconds, 0.4), seed), 'band', 1300, 1.2),
    loudness: 0.5,
  });

export const STEP_CLIPS: Readonly<Record<number, Clip>> = {
  ...pair(SOUND.StepGravel, (seed) => mixed(gravel(0.2, 1700, 2500, seed), thud(66, 0.08, seed)), 0.34),
  ...pair(
    SOUND.StepSand,
    (seed) =>
      mixed(filter(noise(0.2, swell(0.2, 0.35), seed), 'band', 2600, 0.7), {
        wave: thud(55, 0.1, seed),
        loudness: 0.4,
      }),
    0.22,
  ),
  ...pair(SOUND.StepMud, (seed) => mixed(water(0.24, 5, 260, seed), thud(58, 0.12, seed)), 0.34),
  ...pair(
    SOUND.StepTile,
    (seed) => mixed(stone(seed, 0.7), { wave: wood(640, 0.04, seed), loudness: 0.3 }),
    0.32,
  ),
  ...pair(
    SOUND.BootLeather,
    (seed) => mixed(stone(seed, 1.4), { wave: hide(0.14, seed), loudness: 0.5 }),
    0.3,
  ),
  ...pair(
    SOUND.BootChain,
    (seed) => mixed(stone(seed, 1), { wave: rings(5, 0.1, 2900, 0.05, seed), loudness: 0.5 }),
    0.34,
  ),
  ...pair(
    SOUND.BootPlate,
    (seed) => mixed(thud(88, 0.1, seed), { wave: rings(2, 0.05, 1150, 0.13, seed), loudness: 0.7 }),
    0.4,
  ),
  ...pair(SOUND.SwayLeather, (seed) => hide(0.3, seed), 0.16),
  ...pair(SOUND.SwayChain, (seed) => rings(12, 0.26, 3300, 0.045, seed), 0.17),
  ...pair(SOUND.SwayPlate, (seed) => rings(4, 0.22, 1350, 0.11, seed), 0.2),
  [SOUND.LandSoft]: { make: () => mixed(thud(54, 0.22, 61), gravel(0.16, 700, 1500, 61)), peak: 0.5 },
  [SOUND.LandStone]: { make: () => mixed(thud(72, 0.16, 62), stone(62, 1.2)), peak: 0.55 },
  [SOUND.LandWood]: { make: () => mixed(wood(92, 0.24, 63), thud(64, 0.2, 63)), peak: 0.55 },
  [SOUND.LandWater]: { make: () => mixed(water(0.7, 26, 520, 64), thud(58, 0.2, 64)), peak: 0.6 },
  [SOUND.WagonRoll]: {
    make: () =>
      mixed(
        gravel(1.6, 420, 900, 65),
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
    make: () =>
      synthesiseVoice({
        seconds: 1.2,
        pitch: points([0, 620], [0.15, 1050], [0.7, 760], [1.2, 380]),
        vowels: ['i', 'e', 'a', 'e'],
        loudness: (time) => decay(0.05, 1.3)(time) * (0.6 + 0.4 * Math.abs(Math.sin(time * 42))),
        size: 1.5,
        breath: 0.5,
        growl: 0.4,
        seed: 66,
      }),
    peak: 0.7,
  },
};
