/*
 * Checks the pace of the waves and the push of the surf; `runWaves` changes the frame it is given,
 * so each wave test starts from fresh ones.
 */
import { expect, test } from 'vitest';
import { runWaves, surfPush, type WaveFrame, wavePhase } from './surf';

const BREAKERS = { phase: 0, reach: 50, full: 25, around: 1 };

test.each([
  { speed: 99, share: 0.5 },
  { speed: 100, share: 1 },
  { speed: 199, share: 1 },
])('waves at speed $speed run $share times as fast', ({ speed, share }) => {
  const [frame, usual]: WaveFrame[] = [0, 0].map(() => ({ rounds: 0, index: 0, timer: 0 })) as WaveFrame[];
  for (let step = 0; step < 600; step++) {
    runWaves(frame!, speed, 1 / 60, 12);
    runWaves(usual!, 100, 1 / 60, 12);
  }
  expect(wavePhase(frame!)).toBeCloseTo(wavePhase(usual!) * share, 5);
  // Ten seconds at noon are about 71 wave frames, or 2.2 rounds, so the comparison is not one of
  // zeros.
  expect(wavePhase(usual!)).toBeGreaterThan(1);
});

test('at the highest speed every rendered frame shows the next wave frame, whatever its duration', () => {
  const frame = { rounds: 0, index: 0, timer: 0 };
  for (let step = 0; step < 33; step++) runWaves(frame, 200, step / 10, 12);
  expect(frame).toEqual({ rounds: 1, index: 1, timer: 0 });
});

test('surf pushes a boat towards a beach, but not far out or at a quay', () => {
  // At a depth of 0.6 m the shore is about 20 m away, within `full`; at 9 m it is over 700 m away,
  // beyond `reach`.
  expect(surfPush(0.6, 0.02, BREAKERS)).toBeGreaterThan(0.1);
  expect(surfPush(9, 0.02, BREAKERS)).toBe(0);
  expect(surfPush(0.6, 1, BREAKERS)).toBe(0);
  expect(surfPush(-1, 0.02, BREAKERS)).toBe(0);
});
