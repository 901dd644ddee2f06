/*
 * Checks that the hooves stay planted while they carry the horse. For each gait it poses the
 * skeleton at neighbouring moments, carries the resting hoof through the matrix of its lower leg,
 * and compares the hoof's backward speed with the clip's pace.
 */
import { expect, it } from 'vitest';
import { poseAt, restPose, standBones } from '../../../src/assets/tarnwick/tarnSkin';
import { HORSE } from '../art/figures/animals';
import { restingBeast } from '../art/figures/beast';
import { HORSE_MOVES } from './horse';

const { skeleton, clips } = HORSE_MOVES;
const gaits = [...clips.values()].filter(({ pace }) => pace > 0);
const MOMENTS = 60;

it.each(gaits.map((clip) => [clip.name, clip] as const))('hooves do not slide: %s', (_, clip) => {
  const bones = skeleton.bones.length;
  const step = clip.seconds / MOMENTS;
  const hoofAt = (leg: number, seconds: number) => {
    const pose = restPose(skeleton);
    const matrices = new Float32Array(bones * 12);
    poseAt(skeleton, clip, seconds, pose);
    standBones(skeleton, pose, matrices);
    // The bones of the legs come last, and the lower half of each leg follows the upper one.
    const m = matrices.subarray((bones - 7 + leg * 2) * 12);
    const [x, y, z] = restingBeast(HORSE).joints.legs[leg]![2];
    const row = (at: number) => m[at]! * x + m[at + 1]! * y + m[at + 2]! * z + m[at + 3]!;
    return { above: row(4) - y, z: row(8) };
  };
  for (const leg of [0, 1, 2, 3]) {
    let firm = 0;
    for (let moment = 0; moment < MOMENTS; moment++) {
      const [from, to] = [hoofAt(leg, moment * step), hoofAt(leg, (moment + 1) * step)];
      expect(from.above).toBeGreaterThan(-0.02);
      // The animation runs on the spot, so a planted hoof has to move backwards at `pace`. At a
      // walk of 1.6 m/s, the difference must stay below 0.48 m/s.
      const slides = Math.abs((from.z - to.z) / step - clip.pace);
      if (Math.max(from.above, to.above) < 0.012 && slides < clip.pace * 0.3) firm++;
    }
    // More than 7.2 of the 60 steps, so at least 8, must be firm.
    expect(firm).toBeGreaterThan(MOMENTS * 0.12);
  }
});
