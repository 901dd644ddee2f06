/** Converts model files to meshes, skeletons and animations of the game. */

import { DataFileError } from '../classic/bytes';
import type { Clip, Skeleton, SkinMesh } from './body';
import { derefAs, fail, type Nif, parseNif, TEX_SLOT } from './tarnNifFile';

/** Reads the only shape of a file. Its `looks` are a texture with one pixel per vertex. */
export function readMesh(file: Uint8Array, bones: number): SkinMesh {
  const nif = parseNif(file);
  const shape = derefAs(nif, indexOf(nif, 'Shape'), 'Shape');
  const { numVertices, vertices } = derefAs(nif, shape.geometry, 'NiGeometryData');
  const skin = derefAs(nif, shape.skin, 'Skin');
  const { pixels } = derefAs(nif, shape.textures[TEX_SLOT.base] ?? -1, 'NiPixelData');
  if (!vertices) fail('a shape without points');
  const each = numVertices * 4;
  if (
    skin.normals.length !== numVertices * 3 ||
    pixels.length !== each ||
    skin.bones.length !== each ||
    skin.shares.length !== each
  )
    fail('a shape whose corners differ in number');
  if (skin.bones.some((bone) => bone >= bones)) fail('a shape on bones that nobody has');
  if (skin.triangles.length % 3 !== 0 || skin.triangles.some((corner) => corner >= numVertices))
    fail('a shape with triangles outside itself');
  return { positions: vertices, looks: pixels, ...skin };
}

function indexOf(nif: Nif, type: Nif['blocks'][number]['type']): number {
  const index = nif.blocks.findIndex((block) => block.type === type);
  return index < 0 ? fail(`it holds no ${type}`) : index;
}

/** Far above any skeleton of the game. Vertices address bones with one byte. */
const MAX_BONES = 128;

export function readSkeleton(file: Uint8Array): Skeleton {
  const bones = parseNif(file).blocks.flatMap(({ type, data }) => (type === 'Bone' ? [data] : []));
  if (bones.length === 0 || bones.length > MAX_BONES) fail(`a skeleton of ${bones.length} bones`);
  // Parents must come before their children, so that following them always ends.
  const lost = bones.findIndex(({ parent }, index) =>
    index === 0 ? parent !== -1 : parent < 0 || parent >= index,
  );
  if (lost >= 0) fail(`${bones[lost]!.name} hangs on no bone before it`);
  return { bones };
}

/** Rotations are stored in 16 bits; this value is 1. */
export const TURN_STEPS = 32767;

export function readClip(file: Uint8Array, bones: number, paceOf: (name: string) => number): Clip {
  const nif = parseNif(file);
  const { turns, places, ...clip } = derefAs(nif, indexOf(nif, 'Movement'), 'Movement');
  const { name, moments, seconds } = clip;
  if (moments < 2 || seconds <= 0) fail(`${name} does not move`);
  if (turns.length !== moments * bones * 4 || places.length !== moments * 3)
    fail(`${name} was made for other bones`);
  if (!places.every(Number.isFinite)) throw new DataFileError(`NIF: ${name} holds a number that is none`);
  const unpacked = new Float32Array(turns.length);
  for (let at = 0; at < turns.length; at++) unpacked[at] = turns[at]! / TURN_STEPS;
  return { ...clip, pace: paceOf(name), turns: unpacked, places };
}
