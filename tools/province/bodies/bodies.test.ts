import { expect, it } from 'vitest';
import { readStock } from '../../../src/assets/tarnwick/tarnCharacter';
import { poseAt, restPose, standBones } from '../../../src/assets/tarnwick/tarnSkin';
import type { PlayerLayer } from '../../../src/core/codes/players';
import { CUTS, type Cut, filesOfBodies, makeCut } from '.';
import { CLIPS } from './moves';
import { boneAt, RESTING, SKELETON } from './skeleton';

const GAITS = CLIPS.filter(({ pace }) => pace > 0);

/** Where a spot of the left sole is in a moment of a movement, given as it is at rest. */
function soleAt(clip: (typeof CLIPS)[number], seconds: number, ahead: number): { y: number; z: number } {
  const pose = restPose(SKELETON);
  const matrices = new Float32Array(SKELETON.bones.length * 12);
  poseAt(SKELETON, clip, seconds, pose);
  standBones(SKELETON, pose, matrices);
  const m = matrices.subarray(boneAt('leftFoot') * 12);
  const [x, , z] = RESTING.leftFoot.origin;
  const row = (at: number) => m[at]! * x + m[at + 2]! * (z + ahead) + m[at + 3]!;
  return { y: row(4), z: row(8) };
}

it.each(GAITS.map((clip) => [clip.name, clip] as const))('does not slide on its feet: %s', (name, clip) => {
  const way = name === 'back' ? -1 : 1;
  const step = clip.seconds / 60;
  let firm = 0;
  for (let moment = 0; moment < 60; moment++) {
    // Heel or ball, whichever is on the ground from this moment to the next.
    for (const ahead of [-0.045, 0.115]) {
      const [from, to] = [soleAt(clip, moment * step, ahead), soleAt(clip, (moment + 1) * step, ahead)];
      expect(from.y).toBeGreaterThan(-0.03);
      if (Math.max(from.y, to.y) > 0.003) continue;
      firm++;
      expect(Math.abs((from.z - to.z) / step - clip.pace * way)).toBeLessThan(clip.pace * 0.25);
    }
  }
  expect(firm).toBeGreaterThan(10);
});

it('dresses everybody in everything, whole and on bones that are there', async () => {
  const made = new Map<string, Uint8Array>();
  // One face stands for all of them.
  const keyOf = (cut: Cut) => (cut.of === 'head' ? `${cut.of} ${cut.gender}` : JSON.stringify(cut));
  const files = filesOfBodies(
    CUTS.map((cut) => {
      const done = made.get(keyOf(cut)) ?? makeCut(cut);
      made.set(keyOf(cut), done);
      return done;
    }),
  );
  const { dress, peoples } = await readStock(files.archive, files.master);
  expect(peoples).toHaveLength(9);
  const layers = CUTS.flatMap((cut) => ('layer' in cut ? [cut.layer] : []));
  for (const layer of new Set<PlayerLayer>(layers)) {
    for (const gender of ['male', 'female'] as const) {
      const look = { race: 'nord', gender, face: 2, sheathed: false } as const;
      const mesh = await dress({ ...look, worn: [{ layer, dye: null }] });
      const corners = mesh.positions.length / 3;
      expect(corners).toBeLessThan(4500);
      for (let at = 0; at < corners * 4; at += 4)
        expect(mesh.shares[at]! + mesh.shares[at + 1]! + mesh.shares[at + 2]! + mesh.shares[at + 3]!).toBe(
          255,
        );
      // Nothing stands farther off than a man can reach with a staff.
      expect(Math.max(...mesh.positions.map(Math.abs))).toBeLessThan(2.1);
    }
  }
});
