/**
 * Sounds of the instruments: plucked strings and bells are rendered to short recordings, the others are oscillators.
 */

import { DRUM, INSTRUMENT, type Instrument } from '../core/codes/instruments';
import { type RandomSource, seededRandom } from '../core/random';

export interface Struck {
  readonly kind: 'string' | 'bell';
  /** Sharpness of the attack: 0 like a finger, 1 like a quill. */
  readonly bite: number;
  /** Seconds until a note of middle pitch has faded. */
  readonly ring: number;
  readonly volume: number;
}

export interface Held {
  readonly kind: 'held';
  /** Strength of each partial; the first is the fundamental. */
  readonly overtones: readonly number[];
  readonly attack: number;
  readonly release: number;
  /** Detuning of a second voice in cents; 0 for a single voice. */
  readonly chorus: number;
  /** Cents, and oscillations per second. */
  readonly vibrato: readonly [depth: number, rate: number];
  /** Cutoff frequency, as a multiple of the fundamental. */
  readonly brightness: number;
  readonly volume: number;
}

const I = INSTRUMENT;
const string = (bite: number, ring: number, volume: number): Struck => ({
  kind: 'string',
  bite,
  ring,
  volume,
});
const bell = (bite: number, ring: number, volume: number): Struck => ({ kind: 'bell', bite, ring, volume });
const held = (
  overtones: readonly number[],
  [attack, release]: readonly [number, number],
  rest: Partial<Held> & Pick<Held, 'volume'>,
): Held => ({
  kind: 'held',
  overtones,
  attack,
  release,
  chorus: 0,
  vibrato: [0, 5],
  brightness: 6,
  ...rest,
});

const BOWED = [1, 0.62, 0.5, 0.4, 0.3, 0.24, 0.16, 0.13, 0.1, 0.08, 0.06, 0.05];
const BLOWN = [1, 0.22, 0.12, 0.05, 0.02];
const REED = [0.55, 1, 0.85, 0.5, 0.42, 0.3, 0.2, 0.12, 0.08];
const BRASS = [1, 0.85, 0.66, 0.5, 0.34, 0.22, 0.14, 0.09, 0.05];
const PIPES = [1, 0.7, 0.32, 0.5, 0.1, 0.16, 0.04, 0.28];
const VOICES = [1, 0.5, 0.34, 0.12, 0.16, 0.07, 0.03];

/**
 * The volumes make all instruments equally loud with the same notes, and basses and backgrounds a little softer.
 * `npm run bench sound` measures them.
 */
const PATCHES: Readonly<Record<Instrument, Struck | Held>> = {
  [I.Harpsichord]: string(0.95, 1.4, 1.2),
  [I.MusicBox]: bell(0.6, 1.6, 0.75),
  [I.TubularBells]: bell(0.35, 4.5, 0.35),
  [I.Dulcimer]: string(0.75, 2.2, 1.1),
  [I.ChurchOrgan]: held(PIPES, [0.06, 0.25], { chorus: 5, volume: 0.17, brightness: 9 }),
  [I.ReedOrgan]: held(REED, [0.08, 0.2], { chorus: 6, volume: 0.2 }),
  [I.Lute]: string(0.45, 1.7, 0.96),
  [I.Viola]: held(BOWED, [0.07, 0.16], { vibrato: [14, 5.4], brightness: 7, volume: 0.19 }),
  [I.Cello]: held(BOWED, [0.09, 0.22], { vibrato: [11, 4.8], brightness: 6, volume: 0.18 }),
  [I.Harp]: string(0.22, 2.8, 0.78),
  [I.Timpani]: bell(0.1, 1.4, 0.31),
  [I.Strings]: held(BOWED, [0.28, 0.55], { chorus: 11, vibrato: [8, 5], brightness: 4.5, volume: 0.19 }),
  [I.Choir]: held(VOICES, [0.34, 0.6], { chorus: 13, vibrato: [16, 4.6], brightness: 5, volume: 0.16 }),
  [I.Trumpet]: held(BRASS, [0.035, 0.1], { vibrato: [6, 5], brightness: 8, volume: 0.19 }),
  [I.Horn]: held(BRASS, [0.07, 0.2], { brightness: 3.2, volume: 0.21 }),
  [I.Oboe]: held(REED, [0.05, 0.1], { vibrato: [9, 5], brightness: 8, volume: 0.2 }),
  [I.Bassoon]: held(REED, [0.05, 0.12], { vibrato: [5, 4.5], brightness: 5, volume: 0.2 }),
  [I.Flute]: held(BLOWN, [0.08, 0.14], { vibrato: [13, 4.9], volume: 0.15 }),
  [I.Recorder]: held([1, 0.08, 0.2, 0.02, 0.05], [0.035, 0.08], { vibrato: [5, 4.6], volume: 0.12 }),
  [I.Pad]: held(VOICES, [1.1, 1.6], { chorus: 17, vibrato: [6, 0.4], brightness: 3, volume: 0.12 }),
};

export function patchOf(program: number): Struck | Held {
  return (PATCHES as Readonly<Record<number, Struck | Held>>)[program] ?? PATCHES[I.Lute];
}

export function frequencyOf(note: number): number {
  return 440 * 2 ** ((note - 69) / 12);
}

/** Renders a struck note. It also serves for neighbouring notes, by changing its speed. */
export function renderStruck(patch: Struck, note: number, rate: number): Float32Array<ArrayBuffer> {
  return patch.kind === 'string' ? renderString(patch, note, rate) : renderBell(patch, note, rate);
}

/** Root mean square of the first period of a plucked string of middle pitch. */
const PLUCK_LEVEL = 0.25;
const MAX_PARTIAL_HERTZ = 12_000;

/** Karplus–Strong synthesis: a first period runs round a loop and loses its high frequencies. */
function renderString({ bite, ring }: Struck, note: number, rate: number): Float32Array<ArrayBuffer> {
  const period = rate / frequencyOf(note);
  const loop = pluck(period, bite, rate, seededRandom(note * 7 + 1));
  // High notes fade sooner, so they begin louder.
  const level = PLUCK_LEVEL * 2 ** ((note - 60) / 42);
  // The average of two samples delays by half a sample; the fraction of the period is interpolated.
  const blend = period - 0.5 - Math.floor(period - 0.5);
  const seconds = Math.min(4, ring * 1.6 * (60 / Math.max(40, note)) ** 0.7);
  const loss = 0.001 ** (period / rate / seconds);
  const out = new Float32Array(Math.floor(rate * seconds));
  let at = 0;
  // As if the string had sounded before: a jump here would be a thump.
  let last = loop.at(-1)! * blend + loop[0]! * (1 - blend);
  for (let i = 0; i < out.length; i++) {
    const value = loop[at]!;
    const next = loop[(at + 1) % loop.length]!;
    const mixed = value * blend + next * (1 - blend);
    loop[at] = (mixed + last) * 0.5 * loss;
    last = mixed;
    out[i] = value * level;
    at = (at + 1) % loop.length;
  }
  return fadeEnd(out, rate);
}

/**
 * The first period of a string. Its partials have fixed strengths and random phases: from random noise, neighbouring notes
 * would differ in loudness and colour, and begin with a thump.
 */
function pluck(period: number, bite: number, rate: number, random: RandomSource): Float32Array {
  const loop = new Float32Array(Math.max(2, Math.floor(period - 0.5) + 1));
  const softness = 0.88 * (1 - bite);
  const partials = Math.max(1, Math.floor((Math.min(MAX_PARTIAL_HERTZ, rate / 2.2) * period) / rate));
  let power = 0;
  for (let partial = 1; partial <= partials; partial++) {
    const turn = (2 * Math.PI * partial) / loop.length;
    // A string plucked at a fifth of its length has no fifth partial.
    const place = 0.3 + 0.7 * Math.abs(Math.sin((Math.PI * partial) / 5));
    const strength = place / Math.sqrt(1 + softness ** 2 - 2 * softness * Math.cos(turn));
    const phase = random() * 2 * Math.PI;
    for (let i = 0; i < loop.length; i++) loop[i]! += strength * Math.sin(turn * i + phase);
    power += strength ** 2 / 2;
  }
  return loop.map((value) => value / Math.sqrt(power));
}

/** The partials of a bell are inharmonic, and the high ones fade first. */
function renderBell({ bite, ring }: Struck, note: number, rate: number): Float32Array<ArrayBuffer> {
  const partials = [1, 2.01, 2.98, 4.2, 5.43, 6.8];
  const out = new Float32Array(Math.floor(rate * Math.min(5, ring * 1.3)));
  const step = (2 * Math.PI * frequencyOf(note)) / rate;
  const loudest = partials.reduce((sum, _, index) => sum + (0.3 + bite) ** index, 0);
  for (let i = 0; i < out.length; i++) {
    const time = i / rate;
    let value = 0;
    for (const [index, ratio] of partials.entries()) {
      value +=
        Math.sin(i * step * ratio) *
        (0.3 + bite) ** index *
        Math.exp((-time * 4.6 * (1 + index * 0.9)) / ring);
    }
    out[i] = value / loudest;
  }
  return fadeEnd(out, rate);
}

/** Avoids a click. */
function fadeEnd(samples: Float32Array<ArrayBuffer>, rate: number): Float32Array<ArrayBuffer> {
  const tail = Math.min(samples.length, Math.floor(rate * 0.05));
  for (let i = samples.length - tail; i < samples.length; i++) samples[i]! *= (samples.length - i) / tail;
  return samples;
}

export function renderDrum(drum: number, rate: number): Float32Array<ArrayBuffer> {
  const random = seededRandom(drum);
  const noise = () => random() * 2 - 1;
  const make = (seconds: number, sample: (time: number) => number) => {
    const out = new Float32Array(Math.floor(rate * seconds));
    for (let i = 0; i < out.length; i++) out[i] = sample(i / rate);
    return out;
  };
  const skin = (low: number, high: number, ring: number, slap: number) => (time: number) => {
    const phase = 2 * Math.PI * (low * time + ((high - low) / 30) * (1 - Math.exp(-30 * time)));
    return Math.sin(phase) * Math.exp(-time / ring) * 0.9 + noise() * slap * Math.exp(-time * 90);
  };
  let dull = 0;
  /** High-pass filtered noise. */
  const hiss = () => {
    const value = noise();
    dull += (value - dull) * 0.4;
    return value - dull;
  };
  switch (drum) {
    case DRUM.BassDrum:
      return make(0.5, skin(52, 120, 0.13, 0.15));
    case DRUM.FrameDrum:
      return make(0.45, skin(96, 150, 0.1, 0.35));
    case DRUM.Cymbal:
      return make(1.8, (time) => hiss() * Math.exp(-time * 2.4) * 0.5);
    case DRUM.WoodBlock:
      return make(0.12, (time) => Math.sin(time * 2 * Math.PI * 880) * Math.exp(-time * 55) * 0.8);
    case DRUM.Tambourine:
      return make(0.3, (time) => hiss() * (Math.exp(-time * 16) + 0.3 * Math.exp(-time * 7)) * 0.6);
    default:
      return make(0.12, (time) => hiss() * Math.min(1, time * 120) * Math.exp(-time * 38) * 0.5);
  }
}
