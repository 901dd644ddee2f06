/*
 * Checks the rig's output in numbers, without a renderer or model files. A made-up skeleton with
 * one leg and hand-built clips form the stock; `going` steps a rig at a fixed rate and passes the
 * bone matrices of the later frames to a callback. One test compares the sole's movement with the
 * body's velocity, the other compares the same walk with and without an attack.
 */
import { expect, it } from 'vitest';
import type { BodyStock, Clip, Turn } from '../../assets/tarnwick/body';
import { BodyRig, type BodyState, newBodyState } from './bodyRig';

const STILL: Turn = [0, 0, 0, 1];
const BONES = ['hips', 'waist', 'chest', 'neck', 'head', 'leg', 'foot'] as const;
/**
 * Indices into `BONES`, with -1 for the root. The foot hangs 1 m below the hips, which are 1 m up,
 * so the sole is at height 0 at rest.
 */
const PARENTS = [-1, 0, 1, 2, 3, 0, 5];
const skeleton = {
  bones: BONES.map((name, bone) => ({
    name,
    parent: PARENTS[bone]!,
    position: [0, name === 'hips' ? 1 : name === 'foot' ? -1 : 0, 0] as const,
    turn: STILL,
  })),
};

/** Radians by which one leg swings. Its foot is on the ground in the first half of the movement. */
const SWING = 0.5;
/** A test animation: rotations of bones over time, around their left axis. */
function clip(name: string, pace: number, tilts: Partial<Record<(typeof BONES)[number], number[]>>): Clip {
  const moments = 3;
  const turns = Array.from({ length: moments }, (_, moment) =>
    BONES.flatMap((bone) => {
      // A quaternion holds the sine and cosine of half the angle.
      const half = (tilts[bone]?.[moment] ?? 0) / 2;
      return [Math.sin(half), 0, 0, Math.cos(half)];
    }),
  );
  // One swing fills half the clip: at pace 2 the clip lasts 0.5 s, so the 1 m leg swings 0.5
  // radians in 0.25 s and its foot moves at about 2 m/s.
  return {
    name,
    seconds: pace > 0 ? (SWING / pace) * 2 : 0.5,
    repeats: pace > 0,
    pace,
    moments,
    turns: Float32Array.from(turns.flat()),
    places: Float32Array.from({ length: moments * 3 }, (_, at) => (at % 3 === 1 ? 1 : 0)),
  };
}
/**
 * A positive `way` moves the foot from front to back in the first half; -1 reverses this for
 * walking backwards.
 */
const strides = (name: string, pace: number, way = 1) =>
  clip(name, pace, { leg: [(-way * SWING) / 2, (way * SWING) / 2, (-way * SWING) / 2] });

const stock = {
  skeleton,
  clips: new Map(
    [
      clip('idle', 0, {}),
      strides('walk', 2),
      strides('run', 5),
      strides('back', 1.5, -1),
      strides('sneak', 1),
      clip('attack', 0, { chest: [1, 1, 1] }),
    ].map((one) => [one.name, one]),
  ),
} as unknown as BodyStock;

const STEP = 1 / 120;
/**
 * The first second is skipped, so that blending and the turn of the hips have settled. `seen` gets
 * the same array in each frame and must copy what it keeps.
 */
function going(does: Partial<BodyState>, seconds: number, seen: (matrices: Float32Array) => void): void {
  const rig = new BodyRig(stock, { ...newBodyState(), ...does });
  const matrices = new Float32Array(BONES.length * 12);
  for (let time = 0; time < seconds; time += STEP) {
    rig.step(STEP);
    rig.pose(matrices);
    if (time > 1) seen(matrices);
  }
}
/** Position of the sole in the world. A body's x axis points to its left. */
const soleOf = (m: Float32Array) => {
  const foot = BONES.indexOf('foot') * 12;
  return [-m[foot + 3]!, m[foot + 11]!];
};

it.each([
  ['ahead at a stroll', 0, 1.2, false],
  ['ahead in a hurry', 0, 3, false],
  ['at a run', 0, 6, false],
  ['aside', 2.5, 0, false],
  ['ahead and aside', -2, 2, false],
  ['backwards', 0, -2, false],
  ['backwards and aside', 1, -1.5, false],
  ['bent low', 0, 1.5, true],
] as const)('feet that are on the ground stay where they are: %s', (_, x, z, crouches) => {
  const speed = Math.hypot(x, z);
  let before: number[] | null = null;
  let [still, all] = [0, 0];
  going({ velocity: [x, 0, z], crouches }, 3, (matrices) => {
    const sole = soleOf(matrices);
    if (before) {
      all++;
      // The matrices are relative to the body, so its velocity is added; a planted foot gives
      // about zero.
      const [dx, dz] = [(sole[0]! - before[0]!) / STEP + x, (sole[1]! - before[1]!) / STEP + z];
      if (Math.hypot(dx, dz) < speed * 0.1) still++;
    }
    before = sole;
  });
  // The foot is planted for about half of each cycle; the rest is margin for frames in which the
  // swing reverses.
  expect(still / all).toBeGreaterThan(0.4);
});

it('somebody who attacks while walking keeps walking', () => {
  const legs = (does: Partial<BodyState>) => {
    const seen: number[] = [];
    let chest = 0;
    going({ velocity: [0, 0, 2], ...does }, 2, (matrices) => {
      seen.push(...soleOf(matrices));
      chest = matrices[BONES.indexOf('chest') * 12 + 5]!;
    });
    return { seen, chest };
  };
  const [walks, strikes] = [legs({}), legs({ arms: 'attack' })];
  // Exact equality holds because arm movements are mixed in only from the waist upwards while
  // walking.
  expect(strikes.seen).toEqual(walks.seen);
  expect(walks.chest).toBeCloseTo(1);
  // The matrix element is the cosine of the chest's tilt: 1 when upright, about 0.54 at the
  // attack's 1 radian.
  expect(strikes.chest).toBeLessThan(0.6);
});
