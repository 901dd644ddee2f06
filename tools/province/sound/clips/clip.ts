/** The definition of a sound clip, and its conversion to samples. */

import { filter, mixed, RATE, type Wave } from '../wave';

export interface Clip {
  readonly make: () => Wave;
  /** Loudest sample, 0 to 1: shouts are near 1, footsteps far below. */
  readonly peak?: number;
  readonly loops?: boolean;
  /** Has no frequencies above 5 kHz, so it is stored at half the sample rate. */
  readonly dull?: boolean;
}

const FADE_SECONDS = 0.004;
const SILENT = 0.0012;

export interface Samples {
  readonly samplesPerSecond: number;
  readonly samples: Int16Array;
}

export function record({ make, peak = 0.8, loops = false, dull = false }: Clip): Samples {
  const made = make();
  // Filter a loop twice and use the second pass, when the filters have settled.
  let wave = loops
    ? cleaned(mixed(made, { wave: made, start: made.length / RATE }), dull).slice(made.length)
    : cleaned(made, dull);
  let loudest = 1e-6;
  for (const value of wave) loudest = Math.max(loudest, Math.abs(value));
  const gain = peak / loudest;
  if (!loops) wave = trimmed(wave, SILENT / gain);
  const step = dull ? 2 : 1;
  const samples = new Int16Array(Math.floor(wave.length / step));
  const fade = Math.round((FADE_SECONDS * RATE) / step);
  for (let i = 0; i < samples.length; i++) {
    const edge = loops ? 1 : Math.min(1, i / (fade / 8), (samples.length - 1 - i) / fade);
    const value = wave[i * step]! * gain * edge;
    samples[i] = Math.round(Math.max(-1, Math.min(1, value)) * 32767);
  }
  return { samplesPerSecond: RATE / step, samples };
}

/** Removes inaudible low frequencies and, for half the sample rate, high ones. */
function cleaned(wave: Wave, dull: boolean): Wave {
  const steady = filter(wave, 'high', 28);
  return dull ? filter(filter(steady, 'low', 4600), 'low', 4600) : steady;
}

/** Removes silence at the end. */
function trimmed(wave: Wave, threshold: number): Wave {
  let end = wave.length;
  while (end > RATE / 50 && Math.abs(wave[end - 1]!) < threshold) end--;
  return wave.subarray(0, end);
}
