/** The definition of a sound clip, and its conversion to samples. */

import { loudestMoment } from '../loudness';
import { filter, mixed, RATE, thinned, type Wave } from '../wave';

export interface Clip {
  readonly make: () => Wave;
  /** Loudest sample, 0 to 1: shouts are near 1, footsteps far below. */
  readonly peak?: number;
  /** In LUFS, instead of the peak: for sounds that follow each other and must be equally loud. */
  readonly loudness?: number;
  readonly loops?: boolean;
  /** Heard from afar or through something, so its high frequencies are removed. */
  readonly dull?: boolean;
}

const FADE_SECONDS = 0.004;
const SILENT = 0.0012;
const MAX_PEAK = 0.95;

/** A clip is stored with every second or third sample if that loses at most this share of its energy. */
const MAX_LOSS = 0.003;

export interface Samples {
  readonly samplesPerSecond: number;
  readonly samples: Int16Array;
}

export function record({ make, peak = 0.8, loudness, loops = false, dull = false }: Clip): Samples {
  const made = make();
  // Filter a loop twice and use the second pass, when the filters have settled.
  const steady = loops
    ? filter(mixed(made, { wave: made, start: made.length / RATE }), 'high', LOWEST_HERTZ).slice(made.length)
    : filter(made, 'high', LOWEST_HERTZ);
  const highest = Math.max(1e-6, peakOf(steady));
  const gain =
    loudness === undefined
      ? peak / highest
      : Math.min(MAX_PEAK / highest, 10 ** ((loudness - loudestMoment(steady, RATE)) / 20));
  const [wave, step] = smallest(loops ? steady : trimmed(steady, SILENT / gain), loops, dull);
  const samples = new Int16Array(wave.length);
  const fade = Math.round((FADE_SECONDS * RATE) / step);
  for (let i = 0; i < samples.length; i++) {
    const edge = loops ? 1 : Math.min(1, i / (fade / 8), (samples.length - 1 - i) / fade);
    const value = wave[i]! * gain * edge;
    samples[i] = Math.round(Math.max(-1, Math.min(1, value)) * 32767);
  }
  return { samplesPerSecond: RATE / step, samples };
}

/** Lower frequencies are inaudible. */
const LOWEST_HERTZ = 28;

const peakOf = (wave: Wave): number => wave.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
const energyOf = (wave: Wave): number => wave.reduce((sum, value) => sum + value ** 2, 0);

/** The wave with as few samples as it needs, and how many of the former samples each stands for. */
function smallest(wave: Wave, loops: boolean, dull: boolean): readonly [wave: Wave, step: number] {
  const needed = energyOf(wave) * (1 - MAX_LOSS);
  for (const step of [3, 2]) {
    const fewer = thinned(wave, step, loops);
    if (energyOf(fewer) * step > needed || (dull && step === 2)) return [fewer, step];
  }
  return [wave, 1];
}

/** Removes silence at the end. */
function trimmed(wave: Wave, threshold: number): Wave {
  let end = wave.length;
  while (end > RATE / 50 && Math.abs(wave[end - 1]!) < threshold) end--;
  return wave.subarray(0, end);
}
