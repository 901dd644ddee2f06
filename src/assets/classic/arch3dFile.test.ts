/*
 * Stores one triangle in both layouts, the wide one of version 1 and the current one, and expects
 * the same mesh from each. Version 1 is put together by hand, since `Arch3dFile.write` only
 * produces the current version.
 */
import { expect, it } from 'vitest';
import { Arch3dFile, MODELS_KIND } from './arch3dFile';
import { ByteWriter } from './bytes';
import { writeRecordFile } from './recordFile';

const roof = {
  positions: Float32Array.of(0, 0, 0, 0, 1, 0, 1, 0, 0),
  normals: Float32Array.of(0, 0, 1, 0, 1, 0, -0.5, 0.5, Math.fround(Math.SQRT1_2)),
  uvs: Float32Array.of(0, 0, 0, 1, 1, 0.25),
  indices: Uint32Array.of(0, 1, 2),
  subMeshes: [],
};

/** The first version had 32-bit numbers only. */
function asFirstVersion(): Uint8Array {
  const to = new ByteWriter();
  for (const values of [roof.positions, roof.normals, roof.uvs, roof.indices]) {
    // Counts numbers, not bytes: 9 for the positions, which take 36 bytes.
    to.u32(values.length);
    to.bytes(new Uint8Array(values.buffer));
  }
  // The list of sub-meshes, with no entries.
  to.u32(0);
  return writeRecordFile({ ...MODELS_KIND, version: 1 }, new Map([[7, to.finish()]]));
}

it.each([
  ['the first version', asFirstVersion()],
  ['today', Arch3dFile.write(new Map([[7, roof]]))],
])('reads models from a file of %s', (_, file) => {
  const { normals, ...rest } = new Arch3dFile(file).getMesh(7)!;
  const { normals: expected, ...others } = roof;
  expect(rest).toEqual(others);
  // Steps of 1/32767 shift a part by up to about 0.000015, so normals are compared loosely and
  // everything else exactly.
  for (const [at, part] of normals.entries()) expect(part).toBeCloseTo(expected[at]!, 4);
});
