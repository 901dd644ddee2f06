/** Spells by element, and rewards. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { seededRandom } from '../../../../src/core/random';
import { fire, metal, thud } from '../materials';
import { synthesiseVoice } from '../voice';
import {
  clicks,
  decay,
  distorted,
  filter,
  mixed,
  noise,
  points,
  silence,
  swell,
  tone,
  type Wave,
  withReverb,
} from '../wave';
import type { Clip } from './clip';

/** Small bells that slowly rise or fall in pitch. */
function shimmer(from: number, to: number, seconds: number, seed: number): Wave {
  // Two draws are made for each bell, first its pitch and then its loudness, so a draw added or
  // moved changes the bells after it.
  const random = seededRandom(seed);
  // 0.6 seconds give 15.6, rounded to 16 bells. A length under about 0.02 seconds gives none.
  const count = Math.round(seconds * 26);
  const bells = Array.from({ length: count }, (_, n) => {
    const share = n / count;
    // The pitch moves by equal ratios, not equal steps: halfway from 900 to 300 it is about 520,
    // not 600. Each bell then strays by up to 12.5 percent. `share` stays below 1, so the last
    // bell stops just short of `to`, and `from` must not be 0.
    const pitch = from * (to / from) ** share * (1 + (random() - 0.5) * 0.25);
    return {
      wave: tone(0.28, pitch, decay(0.002, 0.22)),
      start: share * seconds,
      loudness: 0.2 + random() * 0.3,
    };
  });
  // The silence leaves `mixed` one layer even when there are no bells.
  return mixed(silence(seconds), ...bells);
}

const sparks = (seconds: number, seed: number): Wave => {
  // The arc draws from this generator first and the clicks go on from there, so a change in the
  // arc's length or cutting changes the clicks too.
  const random = seededRandom(seed);
  // The hum of a lightning arc, cut into random pieces.
  let open = 1;
  // The pitch sways between 88 and 132, about 7.5 times a second.
  const arc = tone(seconds, (time) => 110 + Math.sin(time * 47) * 22, swell(seconds, 0.2), 'saw').map(
    (value, i) => {
      // Each piece is 180 samples long and keeps its level until the next draw: full in 62 percent
      // of cases, otherwise a tenth. The first sample draws at once, so the starting value of
      // `open` is never heard.
      if (i % 180 === 0) open = random() < 0.62 ? 1 : 0.1;
      return value * open;
    },
  );
  // The distortion must come before the filter: it adds overtones to the low hum, and the filter
  // then removes the hum itself and keeps what lies above 700.
  return mixed(
    { wave: filter(distorted(arc, 4), 'high', 700), loudness: 0.5 },
    { wave: filter(clicks(seconds, 900, swell(seconds, 0.15), random), 'high', 2500), loudness: 1.6 },
  );
};
const glass = (seconds: number, seed: number): Wave => {
  const random = seededRandom(seed);
  // The power of 1.6 crowds the shards towards the beginning: a draw of 0.5 becomes 0.33, which is
  // 0.23 seconds into a sound of 0.7. That length has 24 shards.
  return mixed(
    silence(seconds),
    ...Array.from({ length: Math.round(seconds * 34) }, () => ({
      wave: metal(2400 + random() * 2600, 0.11, 0.5, Math.round(random() * 99)),
      start: random() ** 1.6 * seconds,
      loudness: 0.2 + random() * 0.5,
    })),
  );
};
const boom = (seconds: number, seed: number): Wave =>
  mixed(thud(44, seconds * 0.6, seed), fire(seconds, decay(0.01, seconds), seed));
const whoosh = (from: number, to: number, seconds: number, seed: number): Wave =>
  filter(noise(seconds, swell(seconds, 0.6), seed), 'band', points([0, from], [seconds, to]), 1.6);

export const MAGIC: Readonly<Record<number, Clip>> = {
  [SOUND.FireDaemon]: {
    make: () =>
      mixed(fire(1.4, swell(1.4, 0.3), 1), {
        wave: synthesiseVoice({
          seconds: 1.2,
          pitch: points([0, 70], [1.2, 48]),
          vowels: ['a', 'o', 'u'],
          loudness: swell(1.2, 0.3),
          size: 1.8,
          growl: 0.9,
          seed: 1,
        }),
        loudness: 1.4,
      }),
    peak: 0.85,
  },
  [SOUND.SoulTrap]: {
    // The thud starts at 1.2 seconds, just as the voice ends. All three layers go through one
    // reverb and so share the same room.
    make: () =>
      withReverb(
        mixed(
          whoosh(2600, 240, 1.3, 2),
          {
            wave: synthesiseVoice({
              seconds: 1.2,
              pitch: points([0, 420], [1.2, 110]),
              vowels: ['a', 'o', 'u'],
              loudness: swell(1.2, 0.3),
              breath: 0.6,
              seed: 2,
            }),
            loudness: 0.8,
          },
          { wave: thud(50, 0.4, 2), start: 1.2 },
        ),
        1.4,
        0.4,
      ),
    peak: 0.75,
  },
  [SOUND.SpellBallLightning]: {
    make: () => mixed(sparks(1.3, 3), { wave: whoosh(400, 1500, 1.3, 3), loudness: 0.5 }),
    peak: 0.8,
  },
  [SOUND.SpellLightning]: {
    make: () => mixed(sparks(0.8, 4), { wave: boom(0.9, 4), start: 0.03, loudness: 0.5 }),
    peak: 0.9,
  },
  [SOUND.SpellShock]: { make: () => sparks(0.5, 5), peak: 0.75 },
  [SOUND.SpellFirestorm]: {
    make: () => mixed(fire(1.9, swell(1.9, 0.35), 6), { wave: whoosh(200, 700, 1.7, 6), loudness: 0.8 }),
    peak: 0.85,
  },
  [SOUND.SpellFireball]: { make: () => boom(1.1, 7), peak: 0.95 },
  [SOUND.SpellFirebolt]: {
    make: () => mixed(whoosh(350, 1300, 0.5, 8), { wave: fire(0.7, decay(0.05, 0.6), 8), loudness: 0.8 }),
    peak: 0.75,
  },
  [SOUND.SpellBlast]: {
    make: () => mixed(boom(0.8, 9), { wave: shimmer(900, 300, 0.6, 9), loudness: 0.6 }),
    peak: 0.9,
  },
  [SOUND.SpellIceBolt]: {
    make: () => mixed(glass(0.7, 10), { wave: whoosh(1500, 5200, 0.45, 10), loudness: 0.5 }),
    peak: 0.7,
  },
  [SOUND.SpellFizzle]: {
    make: () =>
      mixed(shimmer(1500, 380, 0.5, 11), {
        wave: filter(noise(0.6, decay(0.02, 0.5), 11), 'high', 3200),
        loudness: 0.4,
      }),
    peak: 0.45,
  },
  [SOUND.MagicFizzle]: {
    // `clicks` takes a generator, not a seed. It is created inside `make`, so each call starts
    // from the same state and gives the same sound.
    make: () =>
      mixed(shimmer(1100, 300, 0.4, 12), {
        wave: filter(clicks(0.5, 420, decay(0.02, 0.4), seededRandom(12)), 'high', 2400),
        loudness: 1.2,
      }),
    peak: 0.45,
  },
  [SOUND.MagicSavingthrow]: { make: () => withReverb(shimmer(520, 1900, 0.6, 13), 0.8, 0.35), peak: 0.5 },
  [SOUND.LevelUpChoir]: {
    // A major chord that builds up, with a high bell.
    make: () =>
      withReverb(
        mixed(
          ...[146.8, 220, 293.7, 370, 440].map((pitch, n) => ({
            wave: synthesiseVoice({
              seconds: 2.6,
              // A vibrato of 0.6 percent, about five times a second. Adding `n` shifts its phase,
              // so that the five voices don't waver together.
              pitch: (time) => pitch * (1 + 0.006 * Math.sin(time * 31 + n)),
              vowels: ['u', 'o', 'a'],
              loudness: swell(2.6, 0.35),
              size: n > 2 ? 0.85 : 1,
              breath: 0.2,
              seed: 14 + n,
            }),
            start: n * 0.09,
            loudness: 0.5,
          })),
          { wave: metal(1480, 1.8, 0.5, 14), start: 0.45, loudness: 0.14 },
        ),
        1.8,
        0.45,
      ),
    peak: 0.7,
  },
};
