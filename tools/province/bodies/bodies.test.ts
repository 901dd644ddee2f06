/*
 * Checks the body meshes and their movements by measuring them. A helper poses the skeleton at one
 * moment of a clip and returns its bone matrices; the first test follows the sole of the left foot
 * through them, and the second uses them to bend dressed bodies. Those bodies are drawn into a
 * small depth image, in which any visible inside surface counts as a gap.
 */
import { expect, it } from 'vitest';
import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import { readStock } from '../../../src/assets/tarnwick/tarnCharacter';
import { poseAt, restPose, standBones } from '../../../src/assets/tarnwick/tarnSkin';
import type { PlayerLayer } from '../../../src/core/codes/players';
import { CUTS, type Cut, filesOfBodies, makeCut } from '.';
import { HORSE_MOVES } from './horse';
import { CLIPS } from './movements/moves';
import { boneAt, RESTING, SKELETON } from './skeleton';

/**
 * The order matters: the clip changes the rest pose in place, and only then are matrices computed
 * from it. Each bone takes 12 numbers, three rows of four. New arrays are made per call, so
 * results can be kept side by side.
 */
function bonesAt(name: string, seconds: number): Float32Array {
  const pose = restPose(SKELETON);
  const matrices = new Float32Array(SKELETON.bones.length * 12);
  poseAt(SKELETON, CLIPS.find((clip) => clip.name === name)!, seconds, pose);
  standBones(SKELETON, pose, matrices);
  return matrices;
}

const GAITS = CLIPS.filter(({ pace }) => pace > 0);

it.each(GAITS.map((clip) => [clip.name, clip] as const))('feet do not slide: %s', (name, clip) => {
  const [x, , z] = RESTING.leftFoot.origin;
  // Pace is stored as a positive number, so walking backwards needs its sign turned.
  const way = name === 'back' ? -1 : 1;
  const step = clip.seconds / 60;
  /** Height and position of a point on the left sole, `ahead` metres in front of the ankle. */
  const soleAt = (moment: number, ahead: number) => {
    const m = bonesAt(name, moment * step).subarray(boneAt('leftFoot') * 12);
    // Rows 4 and 8 give the posed height and forward position. The term for y is left out because
    // the sole is at y 0 in the resting pose.
    const [up, on] = [4, 8].map((row) => m[row]! * x + m[row + 2]! * (z + ahead) + m[row + 3]!);
    return [up!, on!] as const;
  };
  let firm = 0;
  for (let moment = 0; moment < 60; moment++) {
    // The heel or the ball of the foot, whichever is on the ground in both frames.
    for (const ahead of [-0.045, 0.115]) {
      const [[from, start], [to, end]] = [soleAt(moment, ahead), soleAt(moment + 1, ahead)];
      expect(from).toBeGreaterThan(-0.03);
      // A point that is off the ground at either moment may move freely, so it is not compared.
      if (Math.max(from, to) > 0.003) continue;
      firm++;
      // A planted foot moves backwards under the body as fast as the body advances. At a pace of
      // 1.2, speeds between 0.9 and 1.5 pass.
      expect(Math.abs((start - end) / step - clip.pace * way)).toBeLessThan(clip.pace * 0.25);
    }
  }
  // Without this, a clip whose foot never touches the ground would pass with nothing compared.
  expect(firm).toBeGreaterThan(10);
});

/**
 * Image size in pixels and its scale. The ground lies at row 208, so a body 1.8 metres tall
 * reaches up to row 10.
 */
const [WIDE, TALL, PER_METRE] = [200, 260, 110];

/** Number of pixels that show the inside of a body: the nearest surface there is seen from behind. */
function gaps(
  { positions, bones, shares, triangles }: SkinMesh,
  matrices: Float32Array,
  yaw: number,
): number {
  const [cos, sin] = [Math.cos(yaw), Math.sin(yaw)];
  const corners = Array.from({ length: positions.length / 3 }, (_, corner) => {
    const at = [0, 0, 0];
    // Each corner has four bone slots. Their shares are bytes that add up to 255, so the division
    // makes a weighted mean of the positions each bone would give.
    for (let carrier = corner * 4; carrier < corner * 4 + 4; carrier++) {
      const m = matrices.subarray(bones[carrier]! * 12);
      const share = shares[carrier]! / 255;
      for (let axis = 0; axis < 3; axis++) {
        const along = (column: number) => m[axis * 4 + column]! * positions[corner * 3 + column]!;
        at[axis]! += share * (along(0) + along(1) + along(2) + m[axis * 4 + 3]!);
      }
    }
    const [x, y, z] = at as [number, number, number];
    return [
      WIDE / 2 + (x * cos + z * sin) * PER_METRE,
      TALL * 0.8 - y * PER_METRE,
      z * cos - x * sin,
    ] as const;
  });
  // Larger values are nearer; -9 lies behind everything, so the first surface drawn at a pixel
  // wins.
  const depth = new Float32Array(WIDE * TALL).fill(-9);
  const isBack = new Uint8Array(WIDE * TALL);
  for (let first = 0; first < triangles.length; first += 3) {
    const [a, b, c] = [
      corners[triangles[first]!]!,
      corners[triangles[first + 1]!]!,
      corners[triangles[first + 2]!]!,
    ];
    // Twice the signed area. Its sign tells front from back, and triangles seen edge-on are
    // skipped because the area is a divisor below.
    const area = (b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1]);
    if (Math.abs(area) < 1e-9) continue;
    for (let y = Math.floor(Math.min(a[1], b[1], c[1])); y <= Math.max(a[1], b[1], c[1]); y++) {
      for (let x = Math.floor(Math.min(a[0], b[0], c[0])); x <= Math.max(a[0], b[0], c[0]); x++) {
        // `u` and `v` are the weights of corners b and c, with the rest for a. A pixel is inside
        // when none of the three is negative.
        const u = ((x - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (y - a[1])) / area;
        const v = ((b[0] - a[0]) * (y - a[1]) - (x - a[0]) * (b[1] - a[1])) / area;
        if (u < 0 || v < 0 || u + v > 1) continue;
        // Image rows run downwards, so front faces are clockwise. The back of a thin part may be just in front of its
        // face.
        const near = a[2] + (b[2] - a[2]) * u + (c[2] - a[2]) * v - (area > 0 ? 0.004 : 0);
        if (near <= depth[y * WIDE + x]!) continue;
        depth[y * WIDE + x] = near;
        isBack[y * WIDE + x] = area > 0 ? 1 : 0;
      }
    }
  }
  return isBack.reduce((sum, back) => sum + back, 0);
}

const OUTFITS: readonly (readonly PlayerLayer[])[] = [
  [],
  ['trousers', 'shirt', 'cloak', 'boots', 'sword'],
  ['skirt', 'shirt', 'hood', 'bow'],
  ['dress', 'shoes', 'dagger'],
  ['robe', 'shoes', 'staff'],
  ['trousers', 'tunic', 'greatsword', 'gauntlets', 'plateBoots'],
  ['trousers', 'shirt', 'greaves', 'cuirass', 'pauldrons', 'helm', 'shield', 'mace', 'axe'],
];

it('both sexes can wear everything, and no gaps show in any movement', async () => {
  const made = new Map<string, Uint8Array>();
  // One face is enough for this test.
  const keyOf = (cut: Cut) => (cut.of === 'head' ? `head ${cut.gender}` : JSON.stringify(cut));
  // Bodies are made once per key, and faces of one gender share a key. The list built next still
  // has one entry per cut, in the order of CUTS.
  for (const cut of CUTS) if (!made.has(keyOf(cut))) made.set(keyOf(cut), makeCut(cut));
  const files = filesOfBodies(CUTS.map((cut) => made.get(keyOf(cut))!));
  const { dress, horse } = await readStock(files.archive, files.master);
  expect(horse?.clips.size).toBe(HORSE_MOVES.clips.size);
  const gaping: string[] = [];
  for (const gender of ['male', 'female'] as const) {
    for (const layers of OUTFITS) {
      const worn = layers.map((layer) => ({ layer, dye: null }));
      const mesh = await dress({ race: 'nord', gender, face: 2, sheathed: false, worn });
      expect(mesh.positions.length / 3).toBeLessThan(4800);
      for (const name of ['idle', 'run', 'sit', 'sneak', 'attack1h']) {
        // Front, side and back, roughly: 1.6 and 3.2 are close to a quarter and half turn.
        const seen = [0, 1.6, 3.2].map((yaw) => gaps(mesh, bonesAt(name, 0.2), yaw));
        // Up to 20 pixels are tolerated. Failures are collected first, so one run names every bad
        // combination.
        if (Math.max(...seen) > 20) gaping.push(`${gender} ${layers} ${name}: ${seen}`);
      }
    }
  }
  expect(gaping).toEqual([]);
});
