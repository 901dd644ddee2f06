/** Weather, water, animals, and ambient loops. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { seededRandom } from '../../../../src/core/random';
import { creak, drop, fire, metal, thud, wood } from '../materials';
import { synthesiseVoice } from '../voice';
import {
  type Course,
  clicks,
  decay,
  filter,
  looped,
  mixed,
  noise,
  points,
  shaped,
  silence,
  swell,
  tone,
  type Wave,
  withReverb,
} from '../wave';
import type { Clip } from './clip';

/** Irregular gusts, different for each seed. */
const gusts =
  (seed: number, slow = 1) =>
  (time: number): number =>
    0.55 +
    0.22 * Math.sin((time * 0.9 + seed) / slow) +
    0.16 * Math.sin((time * 2.3 + seed * 3) / slow) +
    0.07 * Math.sin((time * 5.1 + seed) / slow);
const wind = (seconds: number, pitch: number, whistle: number, seed: number): Wave => {
  const gust = gusts(seed);
  return mixed(
    filter(noise(seconds, gust, seed), 'band', (time) => pitch * (0.6 + gust(time) * 0.8), 1.3),
    {
      wave: filter(
        noise(seconds, (time) => gust(time) ** 2, seed + 1),
        'band',
        (time) => pitch * 3.4 * (0.8 + gust(time) * 0.4),
        16,
      ),
      loudness: whistle,
    },
  );
};
const thunder = (seed: number, near: number): Wave => {
  const rolls = Array.from({ length: 6 }, (_, n) => ({
    wave: filter(noise(1.6, decay(0.02 + n * 0.02, 1.4), seed + n), 'low', 190 - n * 20),
    start: n * 0.32 + (n % 2) * 0.1,
    loudness: 1.3 - n * 0.17,
  }));
  return withReverb(
    mixed(...rolls, {
      wave: filter(noise(0.35, decay(0.002, 0.3), seed + 9), 'band', 1200, 0.6),
      loudness: near,
    }),
    2,
    0.4,
  );
};
const surf = (seconds: number, depth: number, seed: number): Wave =>
  mixed(
    filter(
      noise(seconds, swell(seconds, 0.35), seed),
      'low',
      points([0, 300 / depth], [seconds * 0.35, 2400 / depth], [seconds, 700 / depth]),
    ),
    { wave: filter(noise(seconds, swell(seconds, 0.62), seed + 1), 'high', 2600), loudness: 0.22 / depth },
  );
const dripping = (pitch: number): Clip => ({
  make: () =>
    withReverb(
      mixed(drop(pitch, 0.06), { wave: drop(pitch * 1.4, 0.04), start: 0.07, loudness: 0.4 }),
      1.1,
      0.45,
    ),
  peak: 0.35,
});

/** A bird's song: each note slides from one pitch to another. */
function song(
  notes: readonly (readonly [start: number, length: number, from: number, to: number])[],
  trill = 0,
): Wave {
  return mixed(
    ...notes.map(([start, length, from, to]) => ({
      wave: tone(
        length,
        (time) => (from + ((to - from) * time) / length) * (1 + trill * 0.05 * Math.sin(time * 190)),
        swell(length, 0.4),
      ),
      start,
    })),
  );
}
const WARBLER = song([
  [0, 0.07, 4100, 5200],
  [0.1, 0.06, 5200, 4300],
  [0.19, 0.06, 4700, 5600],
  [0.28, 0.18, 5000, 3600],
  [0.5, 0.05, 4400, 5400],
  [0.58, 0.05, 4400, 5400],
  [0.66, 0.05, 4400, 5400],
  [0.74, 0.2, 5300, 4000],
]);
const SONGBIRD = song(
  [
    [0, 0.16, 2900, 3500],
    [0.22, 0.13, 3500, 2700],
    [0.42, 0.24, 3100, 3300],
    [0.72, 0.1, 3900, 3000],
    [0.86, 0.28, 2600, 3400],
  ],
  1,
);
const cricket = (seed: number): Wave =>
  mixed(
    ...[0, 0.045, 0.09, 0.135].map((start) => ({
      wave: tone(0.032, 4300 + seed * 130, swell(0.032)),
      start,
    })),
  );

/** People talking in the distance, without recognisable words. */
function babble(seconds: number, voices: number, seed: number): Wave {
  const random = seededRandom(seed);
  const vowels = ['a', 'e', 'o', 'i', 'u'] as const;
  const talk = Array.from({ length: voices }, () => {
    const female = random() < 0.45;
    const pitch = female ? 190 + random() * 60 : 95 + random() * 45;
    const length = 0.7 + random() * 1.3;
    const pace = 4 + random() * 2.4;
    const said = Array.from(
      { length: Math.round(length * pace) + 2 },
      () => vowels[Math.floor(random() * 5)]!,
    );
    const wave = synthesiseVoice({
      seconds: length,
      pitch: (time) => pitch * (1.1 - (time / length) * 0.22 + 0.06 * Math.sin(time * 9)),
      vowels: said,
      loudness: (time) => swell(length, 0.3)(time) * (0.35 + 0.65 * Math.abs(Math.sin(time * pace * 3.1))),
      size: female ? 0.86 : 1,
      breath: 0.25,
      seed: Math.floor(random() * 999),
    });
    return { wave, start: random() * Math.max(0, seconds - length), loudness: 0.35 + random() * 0.65 };
  });
  return withReverb(mixed(silence(seconds), ...talk), 0.5, 0.35).slice(0, silence(seconds).length);
}
const laughter = (people: number, seed: number): Wave => {
  const random = seededRandom(seed);
  const laughs = Array.from({ length: people }, () => {
    const pitch = 130 + random() * 150;
    const beats = 5 + Math.floor(random() * 3);
    return {
      wave: mixed(
        ...Array.from({ length: beats }, (_, n) => ({
          wave: synthesiseVoice({
            seconds: 0.15,
            pitch: points([0, pitch * (1.25 - n * 0.05)], [0.15, pitch * (1 - n * 0.05)]),
            vowels: ['a', 'a'],
            loudness: swell(0.15, 0.3),
            breath: 0.4,
            size: pitch > 200 ? 0.86 : 1,
            seed: n,
          }),
          start: n * 0.19,
        })),
      ),
      start: random() * 0.4,
      loudness: 0.5 + random() * 0.5,
    };
  });
  return withReverb(mixed(...laughs), 0.5, 0.3);
};
const strewn = (seconds: number, count: number, piece: (n: number) => Wave, seed: number, loudness = 1) => {
  const random = seededRandom(seed);
  return Array.from({ length: count }, (_, n) => ({
    wave: piece(n),
    start: random() * (seconds - 1.4),
    loudness: loudness * (0.3 + random() * 0.7),
  }));
};
const loop = (seconds: number, make: (seconds: number) => Wave, peak: number, dull = false): Clip => ({
  make: () => looped(make(seconds).slice(0, silence(seconds).length), 1),
  peak,
  loops: true,
  dull,
});

const rain = (seconds: number, density: Course): Wave =>
  mixed(
    { wave: filter(noise(seconds, 1, 41), 'band', 3800, 0.5), loudness: 0.22 },
    { wave: filter(clicks(seconds, density, 1, seededRandom(42)), 'band', 3100, 1.2), loudness: 1.2 },
  );

export const NATURE: Readonly<Record<number, Clip>> = {
  [SOUND.Thunder1]: { make: () => thunder(1, 0.9), peak: 0.95, dull: true },
  [SOUND.Thunder2]: { make: () => thunder(11, 0.4), peak: 0.85, dull: true },
  [SOUND.Thunder3]: { make: () => thunder(21, 0.1), peak: 0.65, dull: true },
  [SOUND.BirdWarbler]: { make: () => WARBLER, peak: 0.3 },
  [SOUND.BirdSong]: { make: () => SONGBIRD, peak: 0.35 },
  [SOUND.Crickets]: {
    make: () => mixed(...[0, 0.31, 0.62, 0.93].map((start) => ({ wave: cricket(1), start }))),
    peak: 0.22,
  },
  [SOUND.Raven]: {
    make: () =>
      mixed(
        ...[0, 0.42].map((start, n) => ({
          wave: synthesiseVoice({
            seconds: 0.32,
            pitch: points([0, 330], [0.32, 250]),
            vowels: ['a', 'a', 'o'],
            loudness: swell(0.32, 0.25),
            size: 0.55,
            growl: 0.85,
            breath: 0.4,
            seed: n,
          }),
          start,
        })),
      ),
    peak: 0.5,
  },
  [SOUND.WolfHowl]: {
    make: () =>
      withReverb(
        synthesiseVoice({
          seconds: 2.6,
          pitch: points([0, 260], [0.4, 480], [1.7, 460], [2.6, 300]),
          vowels: ['u', 'o', 'u', 'u'],
          loudness: swell(2.6, 0.4),
          size: 0.9,
          breath: 0.12,
          seed: 3,
        }),
        1.6,
        0.4,
      ),
    peak: 0.6,
    dull: true,
  },
  [SOUND.WhinnyLoud]: {
    make: () =>
      synthesiseVoice({
        seconds: 1.4,
        pitch: (time) => (1050 - time * 420) * (1 + 0.09 * Math.sin(time * 78)),
        vowels: ['i', 'e', 'a', 'a'],
        loudness: swell(1.4, 0.25),
        size: 0.95,
        growl: 0.35,
        breath: 0.3,
        seed: 4,
      }),
    peak: 0.7,
  },
  [SOUND.BarkLoud]: {
    make: () =>
      mixed(
        ...[0, 0.33].map((start, n) => ({
          wave: synthesiseVoice({
            seconds: 0.17,
            pitch: points([0, 420], [0.17, 230]),
            vowels: ['a', 'o'],
            loudness: decay(0.01, 0.16),
            size: 0.8,
            growl: 0.55,
            breath: 0.35,
            seed: n,
          }),
          start,
        })),
      ),
    peak: 0.7,
  },
  [SOUND.MeowLoud]: {
    make: () =>
      synthesiseVoice({
        seconds: 0.8,
        pitch: points([0, 560], [0.3, 820], [0.8, 520]),
        vowels: ['m', 'i', 'a', 'u'],
        loudness: swell(0.8, 0.4),
        size: 0.5,
        seed: 6,
      }),
    peak: 0.5,
  },
  [SOUND.MeowSoft]: {
    make: () =>
      synthesiseVoice({
        seconds: 0.5,
        pitch: points([0, 620], [0.5, 760]),
        vowels: ['m', 'i', 'e'],
        loudness: swell(0.5, 0.5),
        size: 0.5,
        seed: 7,
      }),
    peak: 0.3,
  },
  [SOUND.Oink]: {
    make: () =>
      mixed(
        ...[0, 0.26].map((start, n) => ({
          wave: synthesiseVoice({
            seconds: 0.19,
            pitch: points([0, 170], [0.19, 120]),
            vowels: ['o', 'e'],
            loudness: swell(0.19, 0.3),
            size: 0.9,
            growl: 1,
            breath: 0.5,
            seed: n,
          }),
          start,
        })),
      ),
    peak: 0.5,
  },
  [SOUND.Moo]: {
    make: () =>
      synthesiseVoice({
        seconds: 1.7,
        pitch: points([0, 125], [0.5, 165], [1.7, 118]),
        vowels: ['m', 'u', 'o', 'u'],
        loudness: swell(1.7, 0.45),
        size: 1.6,
        growl: 0.15,
        seed: 9,
      }),
    peak: 0.6,
    dull: true,
  },
  [SOUND.SurfShallow]: { make: () => surf(3.4, 1, 10), peak: 0.4, dull: true },
  [SOUND.SurfDeep]: { make: () => surf(4.6, 2.4, 11), peak: 0.55, dull: true },
  [SOUND.WaterDripHigh]: dripping(1500),
  [SOUND.WaterDripMedium]: dripping(820),
  [SOUND.DeepGurgle]: {
    make: () =>
      mixed(
        ...[0, 0.14, 0.3, 0.42, 0.6, 0.8].map((start, n) => ({ wave: drop(110 + (n % 3) * 34, 0.2), start })),
      ),
    peak: 0.55,
    dull: true,
  },
  [SOUND.WhistlingWind1]: { make: () => shaped(wind(3.2, 420, 0.9, 12), swell(3.2)), peak: 0.35, dull: true },
  [SOUND.WhistlingWind2]: { make: () => shaped(wind(3, 560, 1.2, 13), swell(3)), peak: 0.35, dull: true },
  [SOUND.WhistlingWind3]: { make: () => shaped(wind(3.4, 340, 0.7, 14), swell(3.4)), peak: 0.38, dull: true },
  [SOUND.WhistlingWind4]: { make: () => shaped(wind(2.8, 700, 1.4, 15), swell(2.8)), peak: 0.32, dull: true },
  [SOUND.WindMetallic]: {
    make: () =>
      mixed(shaped(wind(3, 480, 1, 16), swell(3)), {
        wave: filter(noise(3, swell(3, 0.5), 17), 'band', 1240, 60),
        loudness: 2.2,
      }),
    peak: 0.35,
  },
  [SOUND.NoiseEerieLoud]: {
    make: () =>
      withReverb(
        mixed(
          ...[98, 103.8, 147, 155.6].map((pitch, n) => ({
            wave: tone(
              3,
              (time) => pitch * (1 + 0.012 * Math.sin(time * (2 + n))),
              swell(3, 0.6),
              'triangle',
            ),
          })),
        ),
        2.2,
        0.6,
      ),
    peak: 0.55,
    dull: true,
  },
  [SOUND.NoiseEerieSoft]: {
    make: () =>
      withReverb(
        mixed(
          ...[220, 233, 311].map((pitch, n) => ({
            wave: tone(
              2.6,
              (time) => pitch * (1 - time * 0.02 + 0.01 * Math.sin(time * (3 + n))),
              swell(2.6, 0.5),
            ),
          })),
        ),
        2.2,
        0.6,
      ),
    peak: 0.3,
    dull: true,
  },
  [SOUND.IronGolem]: {
    make: () =>
      mixed(
        creak(1.2, points([0, 18], [1.2, 30]), 210, 18),
        { wave: metal(150, 0.8, 0.6, 18), start: 0.9, loudness: 0.8 },
        { wave: thud(48, 0.3, 18), start: 0.9 },
      ),
    peak: 0.75,
  },

  [SOUND.TalkingSofter]: { make: () => babble(3, 3, 20), peak: 0.2, dull: true },
  [SOUND.TalkingSoft]: { make: () => babble(3, 5, 21), peak: 0.27, dull: true },
  [SOUND.TalkingMedium]: { make: () => babble(3.4, 9, 22), peak: 0.36, dull: true },
  [SOUND.TalkingLoud]: { make: () => babble(3.4, 15, 23), peak: 0.5, dull: true },
  [SOUND.TalkingBackground]: { make: () => filter(babble(4, 12, 24), 'low', 1500), peak: 0.28, dull: true },
  [SOUND.MealBackground]: {
    make: () =>
      mixed(
        { wave: babble(3.6, 7, 25), loudness: 0.8 },
        ...strewn(3.6, 9, (n) => metal(1900 + (n % 4) * 300, 0.12, 0.5, n), 25, 0.1),
        ...strewn(3.6, 5, (n) => wood(300 + n * 30, 0.08, n), 26, 0.15),
      ),
    peak: 0.35,
  },
  [SOUND.LaughterMedium]: { make: () => laughter(2, 27), peak: 0.45 },
  [SOUND.LaughterLoud]: { make: () => laughter(6, 28), peak: 0.6 },

  [SOUND.RainLoop]: loop(6, (seconds) => rain(seconds, 1100), 0.32),
  [SOUND.WindLoop]: loop(8, (seconds) => wind(seconds, 330, 0.3, 30), 0.34, true),
  [SOUND.FireLoop]: loop(5, (seconds) => fire(seconds, 0.8, 31), 0.34),
  [SOUND.WaterLoop]: loop(
    5,
    (seconds) =>
      mixed(
        filter(noise(seconds, 0.7, 32), 'band', 900, 0.5),
        ...strewn(seconds, 110, (n) => drop(500 + (n % 9) * 130, 0.06), 32, 0.3),
      ),
    0.28,
  ),
  [SOUND.CaveLoop]: loop(
    8,
    (seconds) =>
      mixed(
        { wave: filter(noise(seconds, gusts(33, 2), 33), 'low', 130), loudness: 1.2 },
        ...strewn(seconds, 4, (n) => withReverb(drop(700 + n * 190, 0.06), 1, 0.5), 34, 0.16),
      ),
    0.3,
    true,
  ),
  [SOUND.TavernLoop]: loop(
    8,
    (seconds) =>
      mixed(
        babble(seconds, 24, 35),
        ...strewn(seconds, 12, (n) => metal(1800 + (n % 5) * 240, 0.12, 0.5, n), 36, 0.07),
        ...strewn(seconds, 6, (n) => wood(240 + n * 24, 0.1, n), 37, 0.12),
      ),
    0.32,
    true,
  ),
  [SOUND.TownLoop]: loop(
    8,
    (seconds) =>
      mixed(
        { wave: filter(babble(seconds, 12, 38), 'low', 1800), loudness: 0.7 },
        ...strewn(seconds, 5, (n) => shaped(metal(1150, 0.5, 0.7, n), 0.5), 39, 0.08),
        ...strewn(seconds, 3, () => SONGBIRD, 40, 0.05),
        { wave: wind(seconds, 300, 0, 43), loudness: 0.14 },
      ),
    0.24,
    true,
  ),
  [SOUND.ForestLoop]: loop(
    8,
    (seconds) =>
      mixed(
        { wave: filter(noise(seconds, gusts(44, 1.4), 44), 'band', 2100, 0.4), loudness: 0.3 },
        ...strewn(seconds, 4, () => WARBLER, 45, 0.1),
        ...strewn(seconds, 3, () => SONGBIRD, 46, 0.09),
      ),
    0.26,
  ),
  [SOUND.NightLoop]: loop(
    7,
    (seconds) =>
      mixed(
        { wave: filter(noise(seconds, gusts(47, 2), 47), 'band', 700, 0.5), loudness: 0.14 },
        ...Array.from({ length: 17 }, (_, n) => ({ wave: cricket(1), start: n * 0.36, loudness: 0.1 })),
        ...Array.from({ length: 12 }, (_, n) => ({
          wave: cricket(4),
          start: 0.15 + n * 0.51,
          loudness: 0.055,
        })),
      ),
    0.2,
  ),
  [SOUND.SeaLoop]: loop(
    10,
    (seconds) =>
      mixed(
        silence(seconds),
        { wave: surf(5, 1.5, 48) },
        { wave: surf(5, 1.9, 49), start: 4.2 },
        { wave: filter(noise(seconds, 0.35, 50), 'low', 420), loudness: 0.7 },
      ),
    0.36,
    true,
  ),
  [SOUND.UnderwaterLoop]: loop(
    6,
    (seconds) =>
      mixed(
        { wave: filter(noise(seconds, gusts(51, 2), 51), 'low', 210), loudness: 1.3 },
        ...strewn(seconds, 26, (n) => drop(170 + (n % 6) * 46, 0.15), 52, 0.2),
      ),
    0.34,
    true,
  ),
};
