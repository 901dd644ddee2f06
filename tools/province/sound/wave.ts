/** Audio waves and basic filters. All are mono, with samples from about -1 to 1. */

import { clamp } from '../../../src/core/maths/scalar';
import { type RandomSource, seededRandom } from '../../../src/core/random';

export const RATE = 22050;

export type Wave = Float32Array;
/** A constant, or a function of the time in seconds. */
export type Course = number | ((time: number) => number);

export const at = (course: Course, time: number): number =>
  typeof course === 'number' ? course : course(time);

/** Linear interpolation between points in time. */
export function points(
  ...stops: readonly (readonly [time: number, value: number])[]
): (time: number) => number {
  return (time) => {
    const next = stops.findIndex(([stop]) => stop > time);
    if (next === 0) return stops[0]![1];
    if (next < 0) return stops.at(-1)![1];
    const [from, start] = stops[next - 1]!;
    const [to, end] = stops[next]!;
    return start + ((end - start) * (time - from)) / (to - from);
  };
}

/** Envelope: rises for `attack` seconds, then decays to 1 % after `fade` seconds. */
export function decay(attack: number, fade: number): (time: number) => number {
  return (time) => Math.min(1, time / attack) * Math.exp((-4.6 * Math.max(0, time - attack)) / fade);
}

/** Envelope that rises and falls over `seconds`. `peak` is the loudest point, 0 to 1. */
export function swell(seconds: number, peak = 0.5): (time: number) => number {
  return (time) => {
    const share = clamp(time / seconds, 0, 1);
    const rise = share < peak ? share / peak : (1 - share) / (1 - peak);
    return Math.sin((rise * Math.PI) / 2) ** 2;
  };
}

export function silence(seconds: number): Wave {
  return new Float32Array(Math.ceil(seconds * RATE));
}

/** Envelopes end near zero, and the rest would click. */
const TONE_FADE_S = 0.005;

export function tone(
  seconds: number,
  pitch: Course,
  loudness: Course = 1,
  shape: 'sine' | 'saw' | 'square' | 'triangle' = 'sine',
): Wave {
  const wave = silence(seconds);
  let phase = 0;
  for (let i = 0; i < wave.length; i++) {
    const time = i / RATE;
    phase += at(pitch, time) / RATE;
    const turn = phase - Math.floor(phase);
    const value =
      shape === 'sine'
        ? Math.sin(turn * Math.PI * 2)
        : shape === 'saw'
          ? 1 - turn * 2
          : shape === 'square'
            ? Math.sign(0.5 - turn)
            : Math.abs(turn * 4 - 2) - 1;
    wave[i] = value * at(loudness, time) * Math.min(1, (wave.length - i) / (TONE_FADE_S * RATE));
  }
  return wave;
}

export function noise(seconds: number, loudness: Course, seed: number): Wave {
  const random = seededRandom(seed);
  const wave = silence(seconds);
  for (let i = 0; i < wave.length; i++) wave[i] = (random() * 2 - 1) * at(loudness, i / RATE);
  return wave;
}

/** Random single clicks, `perSecond` on average: crackling, gravel, rain on leaves. */
export function clicks(seconds: number, perSecond: Course, loudness: Course, random: RandomSource): Wave {
  const wave = silence(seconds);
  for (let i = 0; i < wave.length; i++) {
    const time = i / RATE;
    if (random() < at(perSecond, time) / RATE) wave[i] = (random() * 2 - 1) * at(loudness, time);
  }
  return wave;
}

export type Pass = 'low' | 'band' | 'high';

/** Samples between two updates of a filter whose pitch moves. */
const FILTER_STEP = 8;

/**
 * Low-pass, band-pass or high-pass filter with two poles. A high `sharpness` resonates at `pitch`. Integrates by the
 * trapezoidal rule, so that a low-pass or band-pass filter leaves nothing at half the sample rate.
 */
export function filter(wave: Wave, pass: Pass, pitch: Course, sharpness = 0.7): Wave {
  const result = new Float32Array(wave.length);
  const damping = 1 / sharpness;
  let low = 0;
  let band = 0;
  let speed = 0;
  let scale = 0;
  for (let i = 0; i < wave.length; i++) {
    if (i === 0 || (typeof pitch === 'function' && i % FILTER_STEP === 0)) {
      speed = Math.tan(Math.PI * clamp(at(pitch, i / RATE) / RATE, 0, 0.49));
      scale = 1 / (1 + speed * (speed + damping));
    }
    const input = wave[i]!;
    const high = (input - (speed + damping) * band - low) * scale;
    const newBand = speed * high + band;
    const newLow = speed * newBand + low;
    band = speed * high + newBand;
    low = speed * newBand + newLow;
    result[i] = pass === 'low' ? newLow : pass === 'band' ? newBand * damping : high;
  }
  return result;
}

export function shaped(wave: Wave, loudness: Course): Wave {
  return wave.map((value, i) => value * at(loudness, i / RATE));
}

/** Soft clipping: warm at 2, growling at 8. */
export function distorted(wave: Wave, strength: number): Wave {
  return wave.map((value) => Math.tanh(value * strength));
}

export interface Layer {
  readonly wave: Wave;
  /** Offset in seconds. */
  readonly start?: number;
  readonly loudness?: number;
}

export function mixed(...layers: readonly (Wave | Layer)[]): Wave {
  const parts = layers.map(
    (layer): Required<Layer> => ({
      start: 0,
      loudness: 1,
      ...(layer instanceof Float32Array ? { wave: layer } : layer),
    }),
  );
  const length = Math.max(0, ...parts.map(({ wave, start }) => Math.round(start * RATE) + wave.length));
  const result = new Float32Array(length);
  for (const { wave, start, loudness } of parts) {
    const from = Math.round(start * RATE);
    for (let i = 0; i < wave.length; i++) result[from + i]! += wave[i]! * loudness;
  }
  return result;
}

const ECHOES = [0.0297, 0.0371, 0.0411, 0.0437];
const SMEARS = [0.005, 0.0017];

/** Reverb: `seconds` is its length, `share` its strength. */
export function withReverb(wave: Wave, seconds: number, share: number): Wave {
  const length = wave.length + Math.ceil(seconds * RATE);
  let room = new Float32Array(length);
  for (const delay of ECHOES) {
    const lag = Math.round(delay * RATE);
    const held = new Float32Array(length);
    const decay = 10 ** ((-3 * delay) / seconds);
    let dull = 0;
    for (let i = 0; i < length; i++) {
      const back = i >= lag ? held[i - lag]! : 0;
      // Reflections lose high frequencies first.
      dull += (back - dull) * 0.55;
      held[i] = (wave[i] ?? 0) + dull * decay;
      room[i]! += held[i]! / ECHOES.length;
    }
  }
  for (const delay of SMEARS) {
    const lag = Math.round(delay * RATE);
    const smeared = new Float32Array(length);
    for (let i = 0; i < length; i++) {
      smeared[i] = -0.6 * room[i]! + (i >= lag ? room[i - lag]! + 0.6 * smeared[i - lag]! : 0);
    }
    room = smeared;
  }
  return room.map((value, i) => (wave[i] ?? 0) * (1 - share) + value * share);
}

/** Highest frequency of a thinned wave, as a share of its sample rate. */
const KEPT = 0.42;

/** Every second or third sample, without the frequencies that are then too high. A loop goes on at both ends. */
export function thinned(wave: Wave, step: number, loops: boolean): Wave {
  const turn = (2 * Math.PI * KEPT) / step;
  const reach = Math.round((6 * step) / KEPT);
  const shape = Array.from({ length: 2 * reach + 1 }, (_, i) => {
    const from = i - reach;
    const window = Math.cos((Math.PI * from) / (2 * reach + 2)) ** 2;
    return (from === 0 ? 1 : Math.sin(turn * from) / (turn * from)) * window;
  });
  const sum = shape.reduce((all, one) => all + one, 0);
  const weights = Float64Array.from(shape, (one) => one / sum);
  const around = new Float32Array(wave.length + 2 * reach);
  around.set(wave, reach);
  if (loops) {
    around.set(wave.subarray(-reach));
    around.set(wave.subarray(0, reach), reach + wave.length);
  }
  const result = new Float32Array(Math.floor(wave.length / step));
  for (let i = 0; i < result.length; i++) {
    let value = 0;
    for (let n = 0; n < weights.length; n++) value += around[i * step + n]! * weights[n]!;
    result[i] = value;
  }
  return result;
}

/** Faster and higher, or slower and lower. */
export function atSpeed(wave: Wave, speed: number): Wave {
  const result = new Float32Array(Math.floor(wave.length / speed));
  for (let i = 0; i < result.length; i++) {
    const place = i * speed;
    const before = Math.floor(place);
    result[i] = wave[before]! + ((wave[before + 1] ?? 0) - wave[before]!) * (place - before);
  }
  return result;
}

/** A loop of `seconds`: what runs over its end goes on at its beginning. */
export function wrapped(wave: Wave, seconds: number): Wave {
  const result = silence(seconds);
  for (let i = 0; i < wave.length; i++) result[i % result.length]! += wave[i]!;
  return result;
}

/** Crossfades the end into the beginning, for seamless loops. */
export function looped(wave: Wave, overlap = 0.6): Wave {
  const lap = Math.round(overlap * RATE);
  const result = wave.slice(0, wave.length - lap);
  for (let i = 0; i < lap; i++) {
    // Equal power, to avoid an audible dip.
    const share = (i / lap) * (Math.PI / 2);
    result[i] = result[i]! * Math.sin(share) + wave[wave.length - lap + i]! * Math.cos(share);
  }
  return result;
}
