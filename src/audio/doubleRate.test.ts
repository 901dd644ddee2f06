/*
 * Compares an upsampled 3000 Hz sine with the same sine calculated directly at the doubled rate.
 */
import { expect, it } from 'vitest';
import { convertSamples, playedPerSample } from './doubleRate';

it('a tone of a low sample rate stays a pure tone, also where a loop begins again', () => {
  const tone = (rate: number) => (i: number) => 0.5 * Math.sin((2 * Math.PI * 3000 * i) / rate);
  // 1100 samples hold exactly 300 periods, so neighbours wrapped around the ends continue the
  // sine.
  const clip = {
    id: 1,
    name: 'tone',
    loops: true,
    samplesPerSecond: 11_000,
    samples: Int16Array.from({ length: 1100 }, (_, i) => Math.round(tone(11_000)(i) * 32_768)),
  };
  const played = new Float32Array(clip.samples.length * playedPerSample(clip));
  // Samples near 600 need neighbours from the other call's range.
  convertSamples(clip, played, 0, 600);
  convertSamples(clip, played, 600, clip.samples.length);
  const worst = played.reduce((most, value, i) => Math.max(most, Math.abs(value - tone(22_000)(i))), 0);
  expect(worst).toBeLessThan(0.005);
});
