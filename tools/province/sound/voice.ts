/** Synthesises voices of all sizes: a glottal source, filtered by formants that move from vowel to vowel. */

import { mix } from '../../../src/core/maths/scalar';
import { seededRandom } from '../../../src/core/random';
import { at, type Course, filter, mixed, noise, RATE, silence, type Wave } from './wave';

/** The three lowest formants of a male voice, in hertz. */
const VOWELS = {
  a: [730, 1090, 2440],
  e: [530, 1840, 2480],
  i: [270, 2290, 3010],
  o: [570, 840, 2410],
  u: [300, 870, 2240],
  /** Closed lips: humming or moaning. */
  m: [250, 1000, 2100],
} as const;
export type Vowel = keyof typeof VOWELS;

export interface Utterance {
  readonly seconds: number;
  /** Pitch in hertz. */
  readonly pitch: Course;
  /** In this order. */
  readonly vowels: readonly Vowel[];
  readonly loudness: Course;
  /** Length of the vocal tract; 1 is a man, 0.85 a woman, 2 a bear, 0.4 a rat. */
  readonly size?: number;
  /** Amount of noise, 0 to 1. */
  readonly breath?: number;
  /** Irregularity, 0 to 1: growling. */
  readonly growl?: number;
  readonly seed: number;
}

export function synthesiseVoice({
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
      // Each cycle differs slightly, more so in rough voices.
      jitter = (random() * 2 - 1) * (1 + growl * 20);
      beat++;
      strength = 1 - growl * (beat % 2 === 0 ? 0.55 : 0) - random() * growl * 0.4;
    }
    const turn = phase - Math.floor(phase);
    // The vocal cords open slowly and close abruptly, which produces the overtones.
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
