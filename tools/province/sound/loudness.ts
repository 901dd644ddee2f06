/** Loudness as people hear it, after the recommendation R128: in LUFS, or LU for differences. */

import type { Wave } from './wave';

/** Length of the shortest moment that has a loudness, and the interval between two of them, in seconds. */
const MOMENT_S = 0.4;
const STEP_S = 0.1;

type Biquad = readonly [b0: number, b1: number, b2: number, a1: number, a2: number];

/** The head boosts high frequencies, and low ones count less. */
function weighting(rate: number): readonly Biquad[] {
  const shelf = Math.tan((Math.PI * 1681.974450955533) / rate);
  const top = 10 ** (3.999843853973347 / 20);
  const middle = top ** 0.4996667741545416;
  const width = shelf / 0.7071752369554196;
  const all = 1 + width + shelf ** 2;
  const low = Math.tan((Math.PI * 38.13547087602444) / rate);
  const lowWidth = low / 0.5003270373238773;
  const lowAll = 1 + lowWidth + low ** 2;
  return [
    [
      (top + middle * width + shelf ** 2) / all,
      (2 * (shelf ** 2 - top)) / all,
      (top - middle * width + shelf ** 2) / all,
      (2 * (shelf ** 2 - 1)) / all,
      (1 - width + shelf ** 2) / all,
    ],
    [1, -2, 1, (2 * (low ** 2 - 1)) / lowAll, (1 - lowWidth + low ** 2) / lowAll],
  ];
}

function filtered(samples: Wave, [b0, b1, b2, a1, a2]: Biquad): Wave {
  const result = new Float32Array(samples.length);
  let first = 0;
  let second = 0;
  for (let i = 0; i < samples.length; i++) {
    const value = samples[i]!;
    const out = b0 * value + first;
    first = b1 * value - a1 * out + second;
    second = b2 * value - a2 * out;
    result[i] = out;
  }
  return result;
}

const inLufs = (power: number): number => -0.691 + 10 * Math.log10(Math.max(power, 1e-12));

/** Loudness of each moment. Channels count together. A shorter wave has a single one, followed by silence. */
export function moments(channels: readonly Wave[], rate: number): number[] {
  const step = Math.round(STEP_S * rate);
  const steps = Math.round(MOMENT_S / STEP_S);
  const count = Math.max(steps, Math.floor((channels[0]?.length ?? 0) / step));
  const sums = new Float64Array(count);
  for (const channel of channels) {
    const wave = weighting(rate).reduce(filtered, channel);
    for (let i = 0; i < wave.length; i++) sums[Math.min(count - 1, Math.floor(i / step))]! += wave[i]! ** 2;
  }
  return Array.from({ length: count - steps + 1 }, (_, first) => {
    let sum = 0;
    for (let at = first; at < first + steps; at++) sum += sums[at]!;
    return inLufs(sum / (steps * step));
  });
}

/** Loudness of the loudest moment. */
export const loudestMoment = (wave: Wave, rate: number): number => Math.max(...moments([wave], rate));
