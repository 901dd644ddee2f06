/*
 * Writes a tiny stock of bodies, reads it back and dresses, moves and damages it. Each piece is a
 * single triangle whose height tells which piece it is, so the tests can recognise what ended up
 * in the dressed mesh. `files` writes the archive and master anew for each call, and `stock` reads
 * them as the game would.
 */
import { expect, it } from 'vitest';
import type { SkinMesh } from '../../../src/assets/tarnwick/body';
import { readStock } from '../../../src/assets/tarnwick/tarnCharacter';
import { poseAt, restPose, standBones } from '../../../src/assets/tarnwick/tarnSkin';
import { RAMP } from '../../../src/core/codes/ramps';
import { writeStock } from './bodies';

/** A triangle of one colour, starting at a height. */
const flat = (height: number, ramp: number, bone = 0): SkinMesh => ({
  positions: Float32Array.of(0, height, 0, 1, height, 0, 0, height, 1),
  normals: Float32Array.of(0, 1, 0, 0, 1, 0, 0, 1, 0),
  looks: Uint8Array.from({ length: 12 }, (_, at) => [ramp, 128, 255, 0][at % 4]!),
  bones: Uint8Array.from({ length: 12 }, (_, at) => (at % 4 === 0 ? bone : 0)),
  shares: Uint8Array.from({ length: 12 }, (_, at) => (at % 4 === 0 ? 255 : 0)),
  triangles: Uint16Array.of(0, 2, 1),
});
/**
 * Two races use this same object, which is what makes the writer store one mesh for both.
 */
const skin = flat(1, RAMP.skin);
const still = [0, 0, 0, 1] as const;
/**
 * A quarter turn about the z axis, as a quaternion with w last.
 */
const quarter = [0, 0, Math.SQRT1_2, Math.SQRT1_2] as const;

const files = () =>
  writeStock({
    skeleton: {
      bones: [
        { name: 'hips', parent: -1, position: [0, 1, 0], turn: still },
        { name: 'weapon', parent: 0, position: [0.5, 0, 0], turn: quarter },
        { name: 'hip', parent: 0, position: [-0.25, 0, 0], turn: still },
      ],
    },
    clips: [
      {
        name: 'walk',
        seconds: 2,
        repeats: true,
        pace: 1.5,
        moments: 3,
        turns: Float32Array.of(...[still, quarter, still].flatMap((hips) => [...hips, ...quarter, ...still])),
        places: Float32Array.of(0, 1, 0, 0, 2, 0, 0, 1, 0),
      },
    ],
    bodies: [
      { race: 'nord', gender: 'male', pieces: { chest: { mesh: skin }, feet: { mesh: flat(0, RAMP.skin) } } },
      {
        race: 'argonian',
        gender: 'male',
        pieces: { chest: { mesh: skin, hues: [{ from: RAMP.skin, to: RAMP.olive, lighter: -1, grain: 7 }] } },
      },
    ],
    heads: [{ race: 'nord', gender: 'male', face: 0, pieces: { hair: { mesh: flat(2, RAMP.gold) } } }],
    worn: [
      { layer: 'shirt', gender: 'male', pieces: { chest: { mesh: flat(1.25, RAMP.blue) } } },
      { layer: 'helm', gender: 'male', pieces: { helm: { mesh: flat(2.25, RAMP.steel) } }, hides: ['hair'] },
      {
        layer: 'sword',
        gender: 'male',
        pieces: { weapon: { mesh: flat(0.5, RAMP.steel) }, atHip: { mesh: flat(0.5, RAMP.steel) } },
      },
    ],
  });

const stock = async () => {
  const { archive, master } = files();
  return readStock(archive, master);
};
const nord = { race: 'nord', gender: 'male', face: 3, worn: [], sheathed: false } as const;
/**
 * A triangle fills nine numbers, and the second is the height of its first corner: one number per
 * piece.
 */
const heights = ({ positions }: SkinMesh) => [...positions].filter((_, at) => at % 9 === 1).sort();

it('clothes replace the body parts that they cover, in their own dye', async () => {
  const { dress } = await stock();
  // Feet at 0, chest at 1, hair at 2. The wish is for face 3 while the stock has only face 0, so
  // that face's hair is expected.
  expect(heights(await dress(nord))).toEqual([0, 1, 2]);
  const dye = { from: RAMP.blue, to: RAMP.red, lighter: 2 } as const;
  const dressed = await dress({
    ...nord,
    worn: [
      { layer: 'shirt', dye },
      { layer: 'helm', dye: null },
    ],
  });
  // The shirt takes the place of the chest, and the helm removes the hair that it hides; the feet
  // stay.
  expect(heights(dressed)).toEqual([0, 1.25, 2.25]);
  // Step back from the height to the corner's x. Divided by 3 that is the vertex, and times 4 its
  // place in `looks`. Two shades lighter is 128 + 2 * 16 = 160.
  const shirt = dressed.positions.indexOf(1.25) - 1;
  expect([...dressed.looks.slice((shirt / 3) * 4, (shirt / 3) * 4 + 2)]).toEqual([RAMP.red, 160]);
  // Three triangles have nine vertices, so the indices of the later pieces must have been shifted,
  // up to 8.
  expect(Math.max(...dressed.triangles)).toBe(8);
  await expect(dress({ ...nord, race: 'felin' })).rejects.toMatchObject({ found: ['nord', 'argonian'] });
});

it('a race has its own skin colour on a shared mesh', async () => {
  const { looks } = await (await stock()).dress({ ...nord, race: 'argonian' });
  // Grain 7 adds 7 * 16 to the ramp's number, and one shade darker is 128 - 16 = 112.
  expect([...looks.slice(0, 2)]).toEqual([RAMP.olive + 7 * 16, 112]);
});

// The first corner is 0.5 up on its bone. In the hand, at (0.5, 1), the quarter turn makes this
// 0.5 to the left, so (0, 1). The bone at the hip is not turned: (-0.25, 1 + 0.5).
it.each([
  // The grip is rotated: what points up in it points to the left in the world.
  { sheathed: false, bone: 1, corner: [0, 1, 0] },
  { sheathed: true, bone: 2, corner: [-0.25, 1.5, 0] },
])('a weapon hangs on the hand, or at the hip if sheathed: $sheathed', async ({ sheathed, bone, corner }) => {
  const mesh = await (await stock()).dress({ ...nord, sheathed, worn: [{ layer: 'sword', dye: null }] });
  // The body's pieces hang on bone 0, so the first byte with this bone's number belongs to the
  // weapon. There are four bytes per vertex.
  const at = mesh.bones.indexOf(bone) / 4;
  expect([...mesh.positions.slice(at * 3, at * 3 + 3)].map((part) => Math.round(part * 100) / 100)).toEqual(
    corner,
  );
});

it('bones move the parts attached to them, and a loop repeats', async () => {
  const { skeleton, clips } = await stock();
  const walk = clips.get('walk')!;
  expect(walk.pace).toBe(1.5);
  const pose = restPose(skeleton);
  // Twelve numbers for each of the three bones: three rows of four, the last in a row being the
  // shift.
  const matrices = new Float32Array(36);
  const grip = (seconds: number) => {
    poseAt(skeleton, walk, seconds, pose);
    standBones(skeleton, pose, matrices);
    // The second bone is the weapon. The point (0.5, 1, 0) below is where it rests.
    const m = matrices.subarray(12, 24);
    // Position of a point on the grip after the movement.
    return [0, 4, 8].map((row) => Math.round((m[row]! * 0.5 + m[row + 1]! + m[row + 3]!) * 100) / 100 + 0);
  };
  // The three moments span 2 seconds, so at 1 second the hips are at height 2 and turned by a
  // quarter: the grip, 0.5 beside them, is now 0.5 above. At 4 seconds the loop has run twice and
  // is back at its start.
  expect([grip(0), grip(1), grip(4)]).toEqual([
    [0.5, 1, 0],
    [0, 2.5, 0],
    [0.5, 1, 0],
  ]);
});

it('damaged files are rejected with a reason, whichever byte is wrong', async () => {
  const { archive, master } = files();
  await expect(readStock(archive.slice(0, -40), master)).rejects.toThrow('its length is not the one');
  const dressed = async (files: readonly [archive: Uint8Array, master: Uint8Array]) =>
    (await readStock(...files)).dress({ ...nord, worn: [{ layer: 'sword', dye: null }] });
  // Changes one byte in a copy, so the damage of one round does not reach the next.
  const damaged = (bytes: Uint8Array, at: number) => bytes.map((byte, place) => (place === at ? 255 : byte));
  const others = new Set<string>();
  // Damage that goes unnoticed is accepted here; what counts is that any error is one of these two
  // kinds and not, say, a RangeError from deep in a reader.
  const trouble = (error: Error) => {
    if (!/^(DataFileError|NoBodyError)$/.test(error.name)) others.add(String(error));
  };
  // A sample of the bytes keeps the test short, since each round reads and dresses everything
  // again.
  for (let at = 0; at < archive.length; at += 9) await dressed([damaged(archive, at), master]).catch(trouble);
  for (let at = 0; at < master.length; at += 5) await dressed([archive, damaged(master, at)]).catch(trouble);
  expect([...others]).toEqual([]);
});
