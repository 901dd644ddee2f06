/** Throats of all sizes: a buzzing source, shaped by the mouth's resonances as they move from vowel to vowel. */

import { mix } from '../../../src/core/maths/scalar';
import { seededRandom } from '../../../src/core/random';
import { at, type Course, filter, mixed, noise, RATE, silence, type Wave } from './wave';

/** The three lowest resonances of a man's mouth. */
const VOWELS = {
  a: [730, 1090, 2440],
  e: [530, 1840, 2480],
  i: [270, 2290, 3010],
  o: [570, 840, 2410],
  u: [300, 870, 2240],
  /** Lips closed: a hum or a moan. */
  m: [250, 1000, 2100],
} as const;
export type Vowel = keyof typeof VOWELS;

export interface Utterance {
  readonly seconds: number;
  /** Of the vocal cords, in hertz. */
  readonly pitch: Course;
  /** Passed through one after the other. */
  readonly vowels: readonly Vowel[];
  readonly loudness: Course;
  /** Length of throat and mouth, 1 for a man: 0.85 a woman, 2 a bear, 0.4 a rat. */
  readonly size?: number;
  /** Air beside the tone, 0 to 1. */
  readonly breath?: number;
  /** How roughly the cords beat, 0 to 1: a growl. */
  readonly growl?: number;
  readonly seed: number;
}

export function utter({
  seconds,
  pitch,
  vowels,
  loudness,
  size = 1,
  breath = 0.15,
  growl = 0,
  seed,
}: Utterance): Wave {
  const random = seededRandom(seed);
  const source = silence(seconds);
  let phase = 0;
  let beat = 0;
  let jitter = 0;
  let strength = 1;
  let lastFlow = 0;
  for (let i = 0; i < source.length; i++) {
    const time = i / RATE;
    const hertz = at(pitch, time) * (1 + jitter * 0.006);
    const before = phase;
    phase += hertz / RATE;
    if (Math.floor(phase) !== Math.floor(before)) {
      // Each beat of the cords is a little different from the last, the more the rougher the voice.
      jitter = (random() * 2 - 1) * (1 + growl * 20);
      beat++;
      strength = 1 - growl * (beat % 2 === 0 ? 0.55 : 0) - random() * growl * 0.4;
    }
    const turn = phase - Math.floor(phase);
    // The cords part slowly and close with a snap; the snap is what the mouth has to work with.
    const flow =
      turn < 0.42
        ? 0.5 - 0.5 * Math.cos((turn / 0.42) * Math.PI)
        : turn < 0.56
          ? Math.cos(((turn - 0.42) / 0.14) * (Math.PI / 2))
          : 0;
    source[i] =
      ((flow - lastFlow) * (RATE / hertz) * 0.16 + (flow - 0.28) * 0.3) *
      strength *
      (1 - breath) *
      at(loudness, time);
    lastFlow = flow;
  }
  const air = filter(
    noise(seconds, (time) => at(loudness, time) * breath * 1.4, seed + 1),
    'high',
    500 / size,
  );
  const excited = mixed(source, air);
  const resonance =
    (index: 0 | 1 | 2) =>
    (time: number): number => {
      const place = Math.min(0.999, time / seconds) * (vowels.length - 1);
      const from = VOWELS[vowels[Math.floor(place)]!][index];
      const to = VOWELS[vowels[Math.min(vowels.length - 1, Math.floor(place) + 1)]!][index];
      return Math.min(9000, mix(from, to, place % 1) / size);
    };
  return mixed(
    filter(excited, 'band', resonance(0), 7),
    { wave: filter(excited, 'band', resonance(1), 9), loudness: 0.7 },
    { wave: filter(excited, 'band', resonance(2), 10), loudness: 0.4 },
    { wave: filter(excited, 'low', 260 / size), loudness: 0.25 },
  );
}
