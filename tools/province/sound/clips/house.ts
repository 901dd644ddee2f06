/** Doors, chests, coins, steps and other objects. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { seededRandom } from '../../../../src/core/random';
import { creak, drop, gravel, metal, stone, swish, thud, water, wood } from '../materials';
import { decay, filter, mixed, noise, points, swell, tone, type Wave, withReverb } from '../wave';
import type { Clip } from './clip';

/**
 * Two clicks, the second lower and 0.05 seconds later. It is a plain wave, so doors, chests and
 * the button share it.
 */
const latch = (pitch: number, seed: number): Wave =>
  mixed(metal(pitch, 0.09, 0.5, seed), {
    wave: metal(pitch * 0.8, 0.07, 0.5, seed + 1),
    start: 0.05,
    loudness: 0.7,
  });
/**
 * A greater weight gives deeper sounds, since it divides both pitches: 1.2 gives 77 and 46, while
 * 0.9 gives 102 and 61. It must not be 0.
 */
const slam = (weight: number, seed: number): Wave =>
  mixed(wood(92 / weight, 0.45, seed), thud(55 / weight, 0.4, seed), {
    wave: latch(1400, seed),
    start: 0.015,
    loudness: 0.4,
  });
/**
 * `seconds` limits when pieces start, not when they end, so the last one may ring beyond it.
 * `piece` gets its number, from which callers vary the pitch.
 */
const clatter = (count: number, seconds: number, piece: (n: number) => Wave, seed: number): Wave => {
  // Two draws per piece, start and then loudness. One more draw in between would shift all that
  // follow and change each clatter.
  const random = seededRandom(seed);
  return mixed(
    ...Array.from({ length: count }, (_, n) => ({
      wave: piece(n),
      start: random() * seconds,
      loudness: 0.4 + random() * 0.6,
    })),
  );
};

/** Something very large breathes in, and out again for longer. */
function greatBreath(): Wave {
  // Uses the seed and the one after it, which is why the callers pass 61 and 63: the four noises
  // then all differ.
  const air = (seconds: number, pitch: number, seed: number) =>
    mixed(filter(noise(seconds, swell(seconds, 0.4), seed), 'band', pitch, 0.9), {
      wave: filter(noise(seconds, swell(seconds, 0.45), seed + 1), 'low', pitch * 0.4),
      loudness: 1.6,
    });
  // Lasts as long as the breath out, 2.6 seconds. It sinks to 29, just above the 28 hertz below
  // which `record` filters.
  const rattle = tone(2.6, points([0, 38], [2.6, 29]), swell(2.6, 0.35), 'saw');
  // In for 1.7 seconds, a pause of 0.2, then out until 4.5. The echo goes round the whole mix, so
  // the breath in still sounds during the pause.
  return withReverb(
    mixed(
      { wave: air(1.7, 430, 61), loudness: 0.7 },
      { wave: air(2.6, 300, 63), start: 1.9 },
      { wave: filter(rattle, 'low', 160), start: 1.9, loudness: 0.5 },
    ),
    1.4,
    0.35,
  );
}

function kettleSong(): Wave {
  // Steers both the filter of the noise and the pure tone, so hiss and whistle glide together. It
  // climbs quickly to 1640, creeps up to 1710 and falls as the kettle comes off the boil.
  const pitch = points([0, 980], [1.4, 1640], [3.4, 1710], [4, 1500]);
  return mixed(
    { wave: filter(noise(4, swell(4, 0.5), 71), 'band', pitch, 24), loudness: 1.4 },
    { wave: tone(4, pitch, (time) => 0.22 * swell(4, 0.6)(time)) },
    { wave: water(4, 12, 520, 72), loudness: 0.35 },
  );
}

/**
 * Silence needs no special case in `record`: the highest sample is taken as at least 0.000001, so
 * the gain is 0 / 0.000001 = 0 and not a division by zero. `greatBreath`, `kettleSong` and `bell`
 * are function declarations, so the table may use `bell` before its definition.
 */
export const HOUSE: Readonly<Record<number, Clip>> = {
  [SOUND.Silence]: { make: () => new Float32Array(220), peak: 0 },
  [SOUND.DoorCreaking]: { make: () => creak(1.3, points([0, 26], [0.5, 62], [1.3, 34]), 420, 1), peak: 0.5 },
  [SOUND.DoorSliding]: {
    // The stone strikes at 1 second, just before the sliding ends at 1.1.
    make: () =>
      mixed(
        filter(noise(1.1, swell(1.1, 0.5), 2), 'band', 320, 1),
        { wave: gravel(1.1, 160, 700, 2), loudness: 0.6 },
        { wave: stone(2, 2.4), start: 1 },
      ),
    peak: 0.6,
  },
  [SOUND.DoorSlamRemote]: {
    // The low-pass comes before the echo, so the echo too is made from the muffled slam.
    make: () => withReverb(filter(slam(1.2, 3), 'low', 700), 1.4, 0.6),
    peak: 0.4,
  },
  [SOUND.DoorSlam]: { make: () => slam(1, 4), peak: 0.8 },
  [SOUND.DoorOpen]: {
    make: () =>
      mixed(latch(1250, 5), {
        wave: creak(0.6, points([0, 40], [0.3, 78], [0.6, 50]), 560, 5),
        start: 0.09,
        loudness: 0.55,
      }),
    peak: 0.55,
  },
  [SOUND.DoorClose]: {
    // The creak lasts 0.3 seconds and the slam starts at 0.24, so they overlap without a gap.
    make: () => mixed({ wave: creak(0.3, 60, 520, 6), loudness: 0.3 }, { wave: slam(0.9, 6), start: 0.24 }),
    peak: 0.6,
  },
  [SOUND.DoorLocked]: {
    // The handle is tried twice: latch and knock, then both again 0.2 seconds later, slightly
    // lower.
    make: () =>
      mixed(
        latch(1050, 7),
        { wave: wood(150, 0.12, 7), start: 0.06 },
        { wave: latch(980, 8), start: 0.2 },
        { wave: wood(145, 0.12, 8), start: 0.26 },
      ),
    peak: 0.55,
  },
  [SOUND.GateOpen]: {
    // Chain links at five pitches from 360 to 520, then the gate hits stone at 1.95 seconds, as
    // the creak ends.
    make: () =>
      withReverb(
        mixed(
          clatter(22, 1.8, (n) => metal(360 + (n % 5) * 40, 0.14, 0.5, n), 9),
          { wave: creak(2, points([0, 22], [2, 36]), 260, 9), loudness: 0.7 },
          { wave: stone(9, 3), start: 1.95, loudness: 1.4 },
        ),
        0.8,
        0.25,
      ),
    peak: 0.75,
  },
  [SOUND.ChestOpen]: {
    make: () =>
      mixed(
        latch(1500, 10),
        { wave: creak(0.55, points([0, 48], [0.55, 90]), 760, 10), start: 0.08, loudness: 0.5 },
        { wave: wood(210, 0.12, 10), start: 0.6, loudness: 0.7 },
      ),
    peak: 0.5,
  },
  [SOUND.LeverPull]: {
    // Metal and wood land 0.01 seconds apart at the end of the creak, where the lever stops.
    make: () =>
      mixed(
        creak(0.35, points([0, 60], [0.35, 34]), 480, 11),
        { wave: metal(380, 0.25, 0.5, 11), start: 0.32 },
        { wave: wood(130, 0.2, 11), start: 0.33 },
      ),
    peak: 0.6,
  },
  [SOUND.StoneGrinding]: {
    make: () =>
      withReverb(
        mixed(filter(noise(2, swell(2, 0.45), 12), 'low', 260), {
          wave: gravel(2, 260, 520, 12),
          loudness: 0.85,
        }),
        0.9,
        0.3,
      ),
    peak: 0.7,
  },
  [SOUND.RattleMetallic]: {
    make: () => clatter(16, 0.9, (n) => metal(900 + (n % 6) * 130, 0.12, 0.6, n), 13),
    peak: 0.5,
  },
  [SOUND.RustlingRattle]: {
    make: () =>
      mixed(gravel(0.8, 700, 2600, 14), {
        wave: clatter(9, 0.7, (n) => wood(700 + n * 60, 0.04, n), 14),
        loudness: 1.5,
      }),
    peak: 0.4,
  },
  [SOUND.Pounding]: {
    // The inner mix ties wood and thud together, so one start time moves both.
    make: () =>
      mixed(
        ...[0, 0.42, 0.84].map((start) => ({ wave: mixed(wood(74, 0.3, 15), thud(50, 0.3, 15)), start })),
      ),
    peak: 0.75,
  },
  [SOUND.ClangMedium]: { make: () => metal(520, 0.7, 0.7, 16), peak: 0.6 },
  [SOUND.ClickMedium]: { make: () => latch(1800, 17), peak: 0.4 },
  [SOUND.ButtonClick]: {
    make: () => mixed(wood(900, 0.035, 18), { wave: wood(620, 0.04, 18), start: 0.03, loudness: 0.5 }),
    peak: 0.3,
  },
  [SOUND.PageTurn]: {
    // The band rises to 4400 and falls again as the page swings over. It lands at 0.28 seconds,
    // before the rustle has ended.
    make: () =>
      mixed(
        filter(noise(0.32, swell(0.32, 0.6), 19), 'band', points([0, 2200], [0.2, 4400], [0.32, 2500]), 1.3),
        { wave: filter(noise(0.05, decay(0.001, 0.04), 20), 'band', 1400, 1), start: 0.28, loudness: 0.6 },
      ),
    peak: 0.3,
  },
  [SOUND.CoinsDrop]: {
    make: () => clatter(11, 0.42, (n) => metal(3100 + (n % 5) * 260, 0.16, 0.65, n), 21),
    peak: 0.5,
  },
  [SOUND.PickUp]: {
    make: () =>
      mixed(filter(noise(0.16, swell(0.16, 0.4), 22), 'band', 1300, 1), {
        wave: metal(2100, 0.07, 0.5, 22),
        start: 0.06,
        loudness: 0.25,
      }),
    peak: 0.35,
  },
  [SOUND.Eat]: {
    make: () =>
      mixed(...[0, 0.21, 0.46].map((start, n) => ({ wave: gravel(0.13, 1500, 1300 + n * 200, n), start }))),
    peak: 0.35,
  },
  [SOUND.Drink]: {
    // Each gulp is higher than the last, from 190 to 268, as in a vessel that changes its filling.
    make: () =>
      mixed(...[0, 0.19, 0.38, 0.55].map((start, n) => ({ wave: drop(190 + n * 26, 0.12), start }))),
    peak: 0.4,
  },

  [SOUND.FootstepJump]: {
    make: () => mixed(swish(600, 0.16, 23), { wave: thud(80, 0.1, 23), loudness: 0.7 }),
    peak: 0.3,
  },
  [SOUND.Land]: {
    make: () => mixed(thud(58, 0.2, 24), { wave: gravel(0.12, 900, 1400, 24), loudness: 0.6 }),
    peak: 0.5,
  },
  [SOUND.BodyFall]: {
    make: () =>
      mixed(
        thud(52, 0.3, 25),
        { wave: thud(70, 0.22, 26), start: 0.13, loudness: 0.7 },
        { wave: filter(noise(0.3, swell(0.3, 0.3), 25), 'band', 900, 0.8), loudness: 0.35 },
      ),
    peak: 0.65,
  },
  [SOUND.Swim]: { make: () => water(0.8, 22, 480, 27), peak: 0.4 },
  [SOUND.SplashLarge]: { make: () => mixed(water(1.1, 40, 420, 28), thud(60, 0.25, 28)), peak: 0.8 },
  [SOUND.SplashSmall]: { make: () => water(0.5, 16, 800, 29), peak: 0.5 },
  [SOUND.HoofsWalk]: {
    // Odd hoofs sound lower, so the pitches alternate: 410, 330, 410, 330. The uneven starts make
    // the gait.
    make: () =>
      mixed(...[0, 0.3, 0.52, 0.82].map((start, n) => ({ wave: wood(n & 1 ? 330 : 410, 0.07, n), start }))),
    peak: 0.5,
  },
  [SOUND.HoofsTrot]: {
    // The same four hoofs, but the last falls at 0.47 seconds instead of 0.82.
    make: () =>
      mixed(...[0, 0.13, 0.34, 0.47].map((start, n) => ({ wave: wood(n & 1 ? 320 : 420, 0.07, n), start }))),
    peak: 0.55,
  },
  [SOUND.BellTower]: { make: () => bell(196, 4.2), peak: 0.7 },
  [SOUND.LevelUpGong]: {
    make: () =>
      mixed(bell(98, 4.5), { wave: filter(noise(3, swell(3, 0.12), 31), 'band', 900, 0.6), loudness: 0.12 }),
    peak: 0.75,
  },
  [SOUND.GreatBreath]: { make: greatBreath, peak: 0.6, dull: true },
  [SOUND.KettleSings]: { make: kettleSong, peak: 0.25 },
};

/** Partials of a church bell: hum, prime, tierce, quint, nominal and higher ones. */
function bell(pitch: number, ring: number): Wave {
  // Shares of the pitch, so the lowest partial lies an octave below it: 98 for the tower bell of
  // 196, and 49 for the gong.
  const partials = [0.5, 1, 1.2, 1.5, 2, 2.66, 3.01, 4.02];
  // Higher partials are quieter and die sooner. With a ring of 4.2 seconds the first decays over
  // 4.2 at loudness 0.9, the eighth over 4.2 / 3.45 = 1.2 at 0.24. The short metal sound is the
  // clapper's blow.
  return mixed(
    ...partials.map((share, n) => ({
      wave: tone(ring, pitch * share, decay(0.002, ring / (1 + n * 0.35))),
      loudness: 0.9 / (1 + n * 0.4),
    })),
    { wave: metal(pitch * 5, 0.2, 0.6, 5), loudness: 0.3 },
  );
}
