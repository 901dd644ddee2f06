/** Weather, water, animals, and ambient loops. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { seededRandom } from '../../../../src/core/random';
import { creak, drop, fire, metal, thud, wood } from '../materials';
import { synthesiseVoice } from '../voice';
import {
  atSpeed,
  clicks,
  decay,
  filter,
  type Layer,
  looped,
  mixed,
  noise,
  points,
  shaped,
  swell,
  tone,
  type Wave,
  withReverb,
  wrapped,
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
/** Gusts with whole periods in a loop. They are less than 6 dB deep, so that no one notices its length. */
const breeze =
  (loopSeconds: number, seed: number) =>
  (time: number): number => {
    // `about` is only a wish: the period is changed until a whole number of them fits. In a loop
    // of 14 seconds, 8 gives round(1.75) = 2 periods of 7 seconds. A loop shorter than half of
    // `about` would round to 0 and lose that sway.
    const sway = (about: number, phase: number) =>
      Math.sin((2 * Math.PI * time * Math.round(loopSeconds / about)) / loopSeconds + phase);
    // The three sways add up to at most 0.19, so the value stays between 0.61 and 0.99, a range of
    // about 4 dB, and never reaches silence.
    return 0.8 + 0.1 * sway(8, seed) + 0.06 * sway(3, seed * 3) + 0.03 * sway(1.3, seed);
  };
/**
 * One gust drives the loudness and the filter pitch of both layers, so stronger wind also sounds
 * higher. At pitch 420 and gust 0.55 the broad layer lies at 437 and the whistle at 1457. The
 * whistle's gust is squared, so it sinks faster than the wind in a lull, and a `whistle` of 0
 * mutes it. The default gusts don't repeat after a loop's length, so loops have to pass a
 * `breeze`.
 */
const wind = (
  seconds: number,
  pitch: number,
  whistle: number,
  seed: number,
  gust: (time: number) => number = gusts(seed),
): Wave =>
  mixed(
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
/**
 * Uses the seeds from `seed` to `seed + 5`, and `seed + 9` for the crack. Calls therefore keep
 * their seeds 10 apart, so that no two thunders share a noise.
 */
const thunder = (seed: number, near: number): Wave => {
  // Each roll is duller, softer and slower to start than the one before: the cut-off falls from
  // 190 to 90 and the loudness from 1.3 to 0.45. Odd rolls come 0.1 seconds late, which gives
  // uneven starts of 0, 0.42, 0.64, 1.06, 1.28 and 1.7.
  const rolls = Array.from({ length: 6 }, (_, n) => ({
    wave: filter(noise(1.6, decay(0.02 + n * 0.02, 1.4), seed + n), 'low', 190 - n * 20),
    start: n * 0.32 + (n % 2) * 0.1,
    loudness: 1.3 - n * 0.17,
  }));
  // The crack has no start time and so falls together with the first roll. `near` sets only its
  // loudness; the rolls are the same at any distance.
  return withReverb(
    mixed(...rolls, {
      wave: filter(noise(0.35, decay(0.002, 0.3), seed + 9), 'band', 1200, 0.6),
      loudness: near,
    }),
    2,
    0.4,
  );
};
/**
 * `depth` divides the cut-offs and the loudness of the hiss, so deep surf is duller. At 1 the
 * filter opens from 300 to 2400 and closes to 700; at 2.4 it goes from 125 to 1000 and then to
 * 292. It must not be 0. The hiss uses the next seed, so callers that lay waves over each other
 * should step their seeds by 2.
 */
const surf = (seconds: number, depth: number, seed: number): Wave =>
  mixed(
    filter(
      noise(seconds, swell(seconds, 0.35), seed),
      'low',
      points([0, 300 / depth], [seconds * 0.35, 2400 / depth], [seconds, 700 / depth]),
    ),
    { wave: filter(noise(seconds, swell(seconds, 0.62), seed + 1), 'high', 2600), loudness: 0.22 / depth },
  );
/**
 * A smaller drop follows after 0.07 seconds at 1.4 times the pitch, for example 1500 and then
 * 2100.
 */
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
  // `time` counts from the beginning of the note, not of the song. A note from 4100 to 5200 that
  // lasts 0.07 seconds is at 4650 after 0.035. The length is a divisor and must be above 0. A
  // trill of 1 shakes the pitch by 5 percent either way, about 30 times a second, in every note of
  // the song.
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
/** Phrases of single birds. */
const BIRDS: Readonly<Record<number, () => Wave>> = {
  // The three equal notes from 0.5 on are a repeated figure, with pauses of 0.03 seconds between
  // them.
  [SOUND.BirdWarbler]: () =>
    song([
      [0, 0.07, 4100, 5200],
      [0.1, 0.06, 5200, 4300],
      [0.19, 0.06, 4700, 5600],
      [0.28, 0.18, 5000, 3600],
      [0.5, 0.05, 4400, 5400],
      [0.58, 0.05, 4400, 5400],
      [0.66, 0.05, 4400, 5400],
      [0.74, 0.2, 5300, 4000],
    ]),
  // The full trill of 1 makes every note warble by 5 percent, which sets this song apart from
  // those with plain slides.
  [SOUND.BirdSong]: () =>
    song(
      [
        [0, 0.16, 2900, 3500],
        [0.22, 0.13, 3500, 2700],
        [0.42, 0.24, 3100, 3300],
        [0.72, 0.1, 3900, 3000],
        [0.86, 0.28, 2600, 3400],
      ],
      1,
    ),
  // Two notes, again and again.
  [SOUND.BirdTit]: () =>
    song(
      [0, 0.34, 0.68, 1.02].flatMap((start) => [
        [start, 0.13, 4700, 4600] as const,
        [start + 0.16, 0.12, 3500, 3450] as const,
      ]),
    ),
  // Falls faster and faster, and ends with a flourish.
  [SOUND.BirdFinch]: () =>
    song([
      [0, 0.1, 4300, 3900],
      [0.16, 0.09, 4100, 3700],
      [0.3, 0.08, 3900, 3500],
      [0.42, 0.07, 3700, 3300],
      [0.52, 0.06, 3500, 3100],
      [0.6, 0.06, 3300, 2900],
      [0.69, 0.09, 2800, 4200],
      [0.8, 0.14, 4300, 2700],
    ]),
  // Loud phrases, each sung twice.
  [SOUND.BirdThrush]: () =>
    song([
      [0, 0.17, 2300, 2900],
      [0.2, 0.1, 2900, 2500],
      [0.5, 0.17, 2300, 2900],
      [0.7, 0.1, 2900, 2500],
      [1.15, 0.08, 3300, 2700],
      [1.25, 0.14, 2600, 3200],
      [1.55, 0.08, 3300, 2700],
      [1.65, 0.14, 2600, 3200],
    ]),
  // A trill of 0.4 shakes the pitch by only 2 percent.
  [SOUND.BirdRobin]: () =>
    song(
      [
        [0, 0.3, 3900, 3700],
        [0.34, 0.07, 4600, 5300],
        [0.43, 0.07, 5200, 4400],
        [0.56, 0.34, 3300, 2800],
        [1, 0.06, 4900, 4100],
        [1.08, 0.2, 4000, 4500],
      ],
      0.4,
    ),
  // The run of 12 notes starts at 0.28, one every 0.045 seconds. The last begins at 0.775 and ends
  // at 0.81, before the closing note at 0.86. There is room for one more; a fourteenth would run
  // into the closing note.
  [SOUND.BirdWren]: () =>
    song([
      [0, 0.1, 4800, 5200],
      [0.13, 0.1, 5200, 4700],
      ...Array.from({ length: 12 }, (_, n) => [0.28 + n * 0.045, 0.035, 5000, 4200] as const),
      [0.86, 0.16, 4400, 5300],
    ]),
  // A flute-like call of three notes.
  [SOUND.BirdOriole]: () =>
    song([
      [0, 0.14, 1700, 2100],
      [0.17, 0.12, 2100, 1600],
      [0.32, 0.34, 1500, 1900],
    ]),
};
/**
 * `seed` is not used for randomness here but for the pitch: 1 gives 4430 and 4 gives 4820. The
 * four pulses have gaps of 0.013 seconds, and a whole chirp takes 0.167.
 */
const cricket = (seed: number): Wave =>
  mixed(
    ...[0, 0.045, 0.09, 0.135].map((start) => ({
      wave: tone(0.032, 4300 + seed * 130, swell(0.032)),
      start,
    })),
  );

/** People talking in the distance, without recognisable words. Their voices begin within `seconds`, and may end later. */
function babble(seconds: number, voices: number, seed: number): Wave {
  // All voices draw from this one generator in turn, so one more draw, or another order, changes
  // every voice that follows.
  const random = seededRandom(seed);
  const vowels = ['a', 'e', 'o', 'i', 'u'] as const;
  const talk = Array.from({ length: voices }, (_, voice) => {
    const female = random() < 0.45;
    // The ranges don't overlap: 190 to 250 for women, and 95 to 140 for men.
    const pitch = female ? 190 + random() * 60 : 95 + random() * 45;
    const length = 0.7 + random() * 1.3;
    const pace = 4 + random() * 2.4;
    // About `pace` vowels for each second, and two more: a length of 1 and a pace of 5 give 7. The
    // factor 5 must stay equal to the number of `vowels`, or the index could miss the list, which
    // the `!` would hide.
    const said = Array.from(
      { length: Math.round(length * pace) + 2 },
      () => vowels[Math.floor(random() * 5)]!,
    );
    const wave = synthesiseVoice({
      seconds: length,
      // Each phrase sinks from 1.1 to 0.88 times its pitch, as speech does, and sways by 0.06 on
      // the way. A pitch of 100 goes from about 110 to 88.
      pitch: (time) => pitch * (1.1 - (time / length) * 0.22 + 0.06 * Math.sin(time * 9)),
      vowels: said,
      // The sine is made positive, so it dips about `pace` times a second, roughly once for each
      // vowel. This makes syllables out of one long sound. The floor of 0.35 keeps the voice from
      // breaking off between them.
      loudness: (time) => swell(length, 0.3)(time) * (0.35 + 0.65 * Math.abs(Math.sin(time * pace * 3.1))),
      size: female ? 0.86 : 1,
      breath: 0.25,
      seed: Math.floor(random() * 999),
    });
    // Each voice has its own slot, so the starts are random but leave no long hole. With 3 voices
    // in 1.8 seconds, the second begins between 0.6 and 1.2. A phrase lasts up to 2 seconds, so
    // the last one can run well past `seconds`.
    return {
      wave,
      start: ((voice + random()) / voices) * seconds,
      loudness: 0.65 + random() * 0.35,
    };
  });
  return withReverb(mixed(...talk), 0.5, 0.35);
}
/** The talk of a full room from farther away, which fills the pauses. */
const murmur = (seconds: number): Wave => shaped(filter(noise(seconds, 1, 34), 'band', 520, 1.2), 0.3);

/** Enough voices that the talk never ebbs. Each is heard three times, at other speeds and so in other voices. */
function crowd(seconds: number, voices: number, seed: number): Layer[] {
  // The babble is made only once, because each voice has to be synthesised, and is then replayed
  // at three speeds. The copies start 0, 7.7 and 15.4 seconds in, so the layers run past
  // `seconds`. Both callers hand them to `loop`, which wraps the overhang round to the beginning.
  const talk = babble(seconds, voices, seed);
  return [1, 0.86, 1.14].map((speed, n) => ({ wave: atSpeed(talk, speed), start: n * 7.7 }));
}
const laughter = (people: number, seed: number): Wave => {
  const random = seededRandom(seed);
  const laughs = Array.from({ length: people }, () => {
    // Pitches go from 130 to 280, and those above 200 get the smaller size of a woman's voice.
    const pitch = 130 + random() * 150;
    const beats = 5 + Math.floor(random() * 3);
    // Every 0.19 seconds comes a syllable of 0.15 that falls in pitch, and each starts lower than
    // the last. At pitch 200 the first goes from 250 to 200 and the fifth from 210 to 160. People
    // start up to 0.4 seconds apart, so that they don't laugh in step.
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
/** Single sounds that begin at random times, evenly spread over `seconds`. */
const strewn = (
  seconds: number,
  count: number,
  piece: (n: number) => Wave,
  seed: number,
  loudness = 1,
): Layer[] => {
  // As with the voices of `babble`, each piece has a slot of its own: 9 pieces in 2.2 seconds have
  // slots of 0.24. The start is drawn before the loudness. `piece` gets only its number, so its
  // variety must come from that.
  const random = seededRandom(seed);
  return Array.from({ length: count }, (_, n) => ({
    wave: piece(n),
    start: ((n + random()) / count) * seconds,
    loudness: loudness * (0.3 + random() * 0.7),
  }));
};

/**
 * A sound that goes on without an end. `steady` is noise: its end fades into its beginning, so its gusts must have whole
 * periods. `single` sounds run over the end and go on at the beginning.
 */
const loop = (
  seconds: number,
  loudness: number,
  steady: (seconds: number) => Wave,
  single: (seconds: number) => readonly (Wave | Layer)[] = () => [],
  dull = true,
): Clip => ({
  // The steady part is made one second too long, and `looped` uses up that second for the fade. So
  // `steady` is called with 25 for a loop of 24, and its `breeze` must be given 24, not the
  // `seconds` it receives, or the gusts won't match at the seam. `single` gets the true length. By
  // default it returns nothing, so `mixed` must also accept no layers.
  make: () => mixed(looped(steady(seconds + 1), 1), wrapped(mixed(...single(seconds)), seconds)),
  loudness,
  loops: true,
  dull,
});

/** A soft hiss, and drops that strike something near. */
const rain = (seconds: number): Wave =>
  mixed(
    { wave: filter(filter(noise(seconds, 1, 41), 'band', 1700, 0.5), 'low', 4500), loudness: 0.22 },
    { wave: filter(clicks(seconds, 900, 1, seededRandom(42)), 'band', 2300, 1.2), loudness: 1 },
    { wave: filter(clicks(seconds, 60, 1, seededRandom(43)), 'band', 4200, 2.5), loudness: 1.6 },
  );

/**
 * The birds are spread into the table with a common loudness instead of a `peak`. `Object.entries`
 * turns their codes into strings, but these name the same properties as the numbers. If a code
 * appears twice, the later entry replaces the earlier one.
 */
export const NATURE: Readonly<Record<number, Clip>> = {
  [SOUND.Thunder1]: { make: () => thunder(1, 0.9), peak: 0.95, dull: true },
  [SOUND.Thunder2]: { make: () => thunder(11, 0.4), peak: 0.85, dull: true },
  [SOUND.Thunder3]: { make: () => thunder(21, 0.1), peak: 0.65 },
  ...Object.fromEntries(Object.entries(BIRDS).map(([sound, make]) => [sound, { make, loudness: -14.5 }])),
  [SOUND.Crickets]: {
    // Four chirps of 0.167 seconds, one every 0.31, so the pauses are nearly as long as the
    // chirps.
    make: () => mixed(...[0, 0.31, 0.62, 0.93].map((start) => ({ wave: cricket(1), start }))),
    peak: 0.22,
  },
  [SOUND.Raven]: {
    // Both caws have the same shape, and only their seeds differ. A pause of 0.1 seconds separates
    // them.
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
    // The pitch climbs quickly to 480, nearly holds until 1.7 seconds and then sinks to 300. The
    // long held part is what makes it a howl.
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
  },
  [SOUND.WhinnyLoud]: {
    make: () =>
      synthesiseVoice({
        seconds: 1.4,
        // Falls from 1050 to 462 over the 1.4 seconds while it shakes by 9 percent, about 12 times
        // a second. The line would reach 0 at 2.5 seconds, so a longer whinny needs a gentler
        // slope.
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
    // The pitch rises and falls again while the vowels open from a hummed 'm' to 'a' and close to
    // 'u'.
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
    // Here the pitch only rises, and there is no closing vowel, so it sounds like a short
    // question.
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
  },
  [SOUND.SurfShallow]: { make: () => surf(3.4, 1, 10), peak: 0.4, dull: true },
  [SOUND.SurfDeep]: { make: () => surf(4.6, 2.4, 11), peak: 0.55, dull: true },
  [SOUND.WaterDripHigh]: dripping(1500),
  [SOUND.WaterDripMedium]: dripping(820),
  [SOUND.DeepGurgle]: {
    // The pitches 110, 144 and 178 come round twice. The uneven starts are mostly less than the
    // 0.2 seconds of a drop apart, so the drops run into each other.
    make: () =>
      mixed(
        ...[0, 0.14, 0.3, 0.42, 0.6, 0.8].map((start, n) => ({ wave: drop(110 + (n % 3) * 34, 0.2), start })),
      ),
    peak: 0.55,
  },
  [SOUND.WhistlingWind1]: { make: () => shaped(wind(3.2, 420, 0.9, 12), swell(3.2)), peak: 0.35, dull: true },
  [SOUND.WhistlingWind2]: { make: () => shaped(wind(3, 560, 1.2, 13), swell(3)), peak: 0.35, dull: true },
  [SOUND.WhistlingWind3]: { make: () => shaped(wind(3.4, 340, 0.7, 14), swell(3.4)), peak: 0.38, dull: true },
  [SOUND.WhistlingWind4]: { make: () => shaped(wind(2.8, 700, 1.4, 15), swell(2.8)), peak: 0.32, dull: true },
  [SOUND.WindMetallic]: {
    // The very narrow filter makes the noise ring at 1240 like a struck wire. So little passes
    // through it that this layer needs a loudness of 2.2 to be heard beside the wind.
    make: () =>
      mixed(shaped(wind(3, 480, 1, 16), swell(3)), {
        wave: filter(noise(3, swell(3, 0.5), 17), 'band', 1240, 60),
        loudness: 2.2,
      }),
    peak: 0.35,
  },
  [SOUND.NoiseEerieLoud]: {
    // The pitches are two pairs a semitone apart, 98 with 103.8 and 147 with 155.6, which grate on
    // each other. Each also sways at its own speed, so the roughness keeps changing.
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
  },
  [SOUND.NoiseEerieSoft]: {
    // All three tones sink together by 2 percent a second, so 220 ends near 209, while each sways
    // by 1 percent at its own speed.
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
  },
  [SOUND.IronGolem]: {
    // The clang and the thud share the start at 0.9 seconds, so they are heard as one heavy step.
    // The creak goes on beneath them until 1.2.
    make: () =>
      mixed(
        creak(1.2, points([0, 18], [1.2, 30]), 210, 18),
        { wave: metal(150, 0.8, 0.6, 18), start: 0.9, loudness: 0.8 },
        { wave: thud(48, 0.3, 18), start: 0.9 },
      ),
    peak: 0.75,
  },

  [SOUND.TalkingSofter]: { make: () => babble(1.8, 3, 20), peak: 0.2 },
  [SOUND.TalkingSoft]: { make: () => babble(1.8, 5, 21), peak: 0.27 },
  [SOUND.TalkingMedium]: { make: () => babble(2.2, 9, 22), peak: 0.36 },
  [SOUND.TalkingLoud]: { make: () => babble(2.2, 15, 23), peak: 0.5 },
  [SOUND.TalkingBackground]: { make: () => filter(babble(2.8, 12, 24), 'low', 1500), peak: 0.28 },
  [SOUND.MealBackground]: {
    // The clinks and the knocks have different seeds, so that they don't fall at the same moments.
    // Their low loudness keeps them behind the talk.
    make: () =>
      mixed(
        { wave: babble(2.4, 7, 25), loudness: 0.8 },
        ...strewn(2.2, 9, (n) => metal(1900 + (n % 4) * 300, 0.12, 0.5, n), 25, 0.1),
        ...strewn(2.2, 5, (n) => wood(300 + n * 30, 0.08, n), 26, 0.15),
      ),
    peak: 0.35,
  },
  [SOUND.LaughterMedium]: { make: () => laughter(2, 27), peak: 0.45 },
  [SOUND.LaughterLoud]: { make: () => laughter(6, 28), peak: 0.6 },

  [SOUND.RainLoop]: loop(6, -23.5, rain, () => [], false),
  [SOUND.WindLoop]: loop(14, -24, (seconds) => wind(seconds, 330, 0.3, 30, breeze(14, 30))),
  [SOUND.FireLoop]: loop(
    5,
    -28,
    (seconds) => fire(seconds, 0.8, 31),
    () => [],
    false,
  ),
  [SOUND.WaterLoop]: loop(
    5,
    -20,
    (seconds) => filter(noise(seconds, 0.7, 32), 'band', 900, 0.5),
    (seconds) => strewn(seconds, 138, (n) => drop(500 + (n % 9) * 130, 0.06), 32, 0.3),
    false,
  ),
  [SOUND.CaveLoop]: loop(
    20,
    -24,
    (seconds) => filter(noise(seconds, breeze(20, 33), 33), 'low', 130),
    (seconds) => strewn(seconds, 8, (n) => withReverb(drop(700 + n * 110, 0.06), 1, 0.5), 34, 0.13),
  ),
  [SOUND.TavernLoop]: loop(24, -24, murmur, (seconds) => [
    ...crowd(seconds, 90, 35),
    ...strewn(seconds, 36, (n) => metal(1800 + (n % 5) * 240, 0.12, 0.5, n), 36, 0.07),
    ...strewn(seconds, 18, (n) => wood(240 + (n % 6) * 24, 0.1, n), 37, 0.12),
  ]),
  [SOUND.TownLoop]: loop(
    24,
    -24,
    (seconds) => shaped(wind(seconds, 300, 0, 43, breeze(24, 43)), 0.3),
    (seconds) => [
      { wave: filter(mixed(...crowd(seconds, 70, 38)), 'low', 1800), loudness: 0.7 },
      ...strewn(seconds, 12, (n) => shaped(metal(1150, 0.5, 0.7, n), 0.5), 39, 0.08),
    ],
  ),
  [SOUND.ForestLoop]: loop(24, -24, (seconds) =>
    filter(filter(noise(seconds, breeze(24, 44), 44), 'band', 1300, 0.4), 'low', 3000),
  ),
  [SOUND.NightLoop]: loop(
    7.2,
    -25.5,
    (seconds) => shaped(filter(noise(seconds, breeze(7.2, 47), 47), 'band', 700, 0.5), 0.14),
    (seconds) => [
      ...Array.from({ length: 20 }, (_, n) => ({
        wave: cricket(1),
        start: (n * seconds) / 20,
        loudness: 0.1,
      })),
      ...Array.from({ length: 14 }, (_, n) => ({
        wave: cricket(4),
        start: 0.15 + (n * seconds) / 14,
        loudness: 0.055,
      })),
    ],
    false,
  ),
  [SOUND.SeaLoop]: loop(
    24,
    -22,
    (seconds) => filter(noise(seconds, 0.45, 50), 'low', 700),
    (seconds) =>
      Array.from({ length: 8 }, (_, n) => ({
        wave: surf(6 + (n % 3) * 0.6, 1.5 + (n % 4) * 0.15, 48 + n * 2),
        start: (n * seconds) / 8 + (n % 2) * 0.5,
      })),
  ),
  [SOUND.UnderwaterLoop]: loop(
    12,
    -23.5,
    (seconds) => filter(noise(seconds, breeze(12, 51), 51), 'low', 210),
    (seconds) => strewn(seconds, 52, (n) => drop(170 + (n % 6) * 46, 0.15), 52, 0.16),
  ),
};
