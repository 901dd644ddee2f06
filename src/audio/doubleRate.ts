/**
 * Converts samples for the browser. It interpolates linearly between them, which adds shrill overtones to sounds of a low
 * sample rate. These get a sample in between, calculated from eight on each side.
 */

import type { SoundClip } from '../assets/records';

const LOW_RATE = 16_000;
const REACH = 8;

/** Weight of each pair of neighbours, nearest first. */
const WEIGHTS = Array.from({ length: REACH }, (_, pair) => {
  const from = pair + 0.5;
  return (Math.sin(Math.PI * from) / (Math.PI * from)) * Math.cos((Math.PI * from) / (2 * REACH + 1)) ** 2;
});
const SCALE = 1 / (2 * WEIGHTS.reduce((sum, weight) => sum + weight, 0)) / 32_768;

/** How many samples are played for each one of the clip. */
export const playedPerSample = ({ samplesPerSecond }: SoundClip): 1 | 2 =>
  samplesPerSecond < LOW_RATE ? 2 : 1;

/** Converts the samples from `first` to before `end`. */
export function convertSamples(clip: SoundClip, to: Float32Array, first: number, end: number): void {
  const { samples, loops } = clip;
  if (playedPerSample(clip) === 1) {
    for (let i = first; i < end; i++) to[i] = samples[i]! / 32_768;
    return;
  }
  const { length } = samples;
  const at = (i: number) => (loops ? samples[(i + length) % length]! : (samples[i] ?? 0));
  for (let i = first; i < end; i++) {
    to[i * 2] = samples[i]! / 32_768;
    let between = 0;
    if (i >= REACH && i + REACH < length) {
      for (let pair = 0; pair < REACH; pair++)
        between += (samples[i - pair]! + samples[i + 1 + pair]!) * WEIGHTS[pair]!;
    } else
      for (let pair = 0; pair < REACH; pair++) between += (at(i - pair) + at(i + 1 + pair)) * WEIGHTS[pair]!;
    to[i * 2 + 1] = between * SCALE;
  }
}
