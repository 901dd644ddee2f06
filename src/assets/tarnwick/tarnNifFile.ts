/**
 * Reads and writes models and animations. A file is a list of blocks that refer to each other by index: a shape to its
 * vertices, skin and textures, a bone to its parent.
 */

import type { Vec3 } from '../../core/units';
import { ByteReader, ByteWriter, DataFileError } from '../classic/bytes';
import {
  bytes,
  type Form,
  f32,
  f32s,
  flag,
  i16s,
  type Layout,
  list,
  record,
  text,
  u8,
  u16,
  u32,
  vec3,
} from '../classic/layout';
import type { Turn } from './body';
import { cornerList, directionList } from './packed';

const HEADER = 'NetImmerse File Format';
/**
 * One byte after the header. `parseNif` takes no other value, so files of another layout are
 * refused instead of being misread.
 */
export const TARN_NIF_VERSION = 2;

/** Indices in a shape's list of textures. */
export const TEX_SLOT = Object.freeze({
  base: 0,
  dark: 1,
  detail: 2,
  gloss: 3,
  glow: 4,
  bump: 5,
  decal0: 6,
});

/**
 * Arrays are flat: three numbers for each point in `vertices` and `normals`, four in `colors`, two
 * in each of `uvSets`. Null means that the file has none.
 */
export interface NiGeometryData {
  numVertices: number;
  vertices: Float32Array | null;
  normals: Float32Array | null;
  center: Vec3;
  radius: number;
  colors: Float32Array | null;
  uvSets: readonly Float32Array[];
}

export interface NiPixelData {
  pixelFormat: number;
  redMask: number;
  greenMask: number;
  blueMask: number;
  alphaMask: number;
  bitsPerPixel: number;
  oldFastCompare: Uint8Array;
  /** Index of a block, or -1. */
  palette: number;
  bytesPerPixel: number;
  mipmaps: readonly { readonly width: number; readonly height: number; readonly offset: number }[];
  pixels: Uint8Array;
}

export interface NifBone {
  readonly name: string;
  /**
   * Index in the list of bones, not of blocks, and -1 for the first bone: `readSkeleton` checks it
   * after dropping all other blocks.
   */
  readonly parent: number;
  readonly position: Vec3;
  readonly turn: Turn;
}

export interface NifShape {
  readonly geometry: number;
  readonly skin: number;
  /** By `TEX_SLOT`. Without texture coordinates, vertex `n` has the colour of pixel `n`. */
  readonly textures: readonly number[];
}

export interface NifSkin {
  /** Four per vertex. */
  readonly bones: Uint8Array;
  readonly shares: Uint8Array;
  readonly normals: Float32Array;
  readonly triangles: Uint16Array;
}

export interface NifMovement {
  readonly name: string;
  readonly seconds: number;
  readonly repeats: boolean;
  /**
   * Number of key poses, at least 2. With 10 poses of 20 bones, `readClip` expects 10 × 20 × 4 =
   * 800 numbers in `turns` and 30 in `places`.
   */
  readonly moments: number;
  readonly turns: Int16Array;
  readonly places: Float32Array;
}

/**
 * The single list of block types: `NifBlock` and `NIF_LAYOUTS` are typed by its keys, so a type
 * added here does not compile until it has a layout.
 */
interface Blocks {
  readonly NiGeometryData: NiGeometryData;
  readonly NiPixelData: NiPixelData;
  readonly Bone: NifBone;
  readonly Shape: NifShape;
  readonly Skin: NifSkin;
  readonly Movement: NifMovement;
}
export type NifBlock = {
  [Type in keyof Blocks]: { readonly type: Type; readonly data: Blocks[Type] };
}[keyof Blocks];

export interface Nif {
  readonly blocks: readonly NifBlock[];
}

/** The block with this index; null for a negative one. Throws if it does not exist. */
export function deref(nif: Nif, index: number): NifBlock | null {
  if (index < 0) return null;
  return nif.blocks[index] ?? fail(`dangling ref ${index}`);
}

/** As `deref`, but throws if the block has another type. */
export function derefAs<Type extends NifBlock['type']>(nif: Nif, index: number, type: Type): Blocks[Type] {
  const isWanted = (block: NifBlock | null): block is Extract<NifBlock, { type: Type }> =>
    block?.type === type;
  // A negative index gives null, which has no type, so an absent reference fails here too.
  const block = deref(nif, index);
  return isWanted(block) ? (block.data as Blocks[Type]) : fail(`ref ${index} is no ${type}`);
}

export function fail(fault: string): never {
  throw new DataFileError(`NIF: ${fault}`);
}

/** Checks that the bytes exist before memory is allocated. */
function floats(from: ByteReader, count: number): Float32Array<ArrayBuffer> {
  // `slice` copies the bytes to a buffer of their own. A Float32Array must start at a multiple of
  // four, which a position in the file need not be.
  const values = new Float32Array(from.bytes(count * 4).slice().buffer as ArrayBuffer);
  if (!values.every(Number.isFinite)) fail('holds a number that is none');
  return values;
}

/**
 * Reads in the order of the file. The point count comes first, since the array lengths follow from
 * it: with 3 points, `vertices` takes 36 bytes after its flag.
 */
export function readNiGeometryData(from: ByteReader, target: NiGeometryData): void {
  const count = from.u16();
  const present = (each: number) => (flag.read(from) ? floats(from, count * each) : null);
  target.numVertices = count;
  target.vertices = present(3);
  target.normals = present(3);
  target.center = vec3.read(from);
  target.radius = f32.read(from);
  target.colors = present(4);
  // This number stands before the flag and does not count if the flag is clear: the result is then
  // an empty list.
  const sets = from.u16();
  target.uvSets = flag.read(from) ? Array.from({ length: sets }, () => floats(from, count * 2)) : [];
}

/**
 * Signed, since -1 stands for no block.
 */
const ref: Layout<number> = {
  name: 'i32',
  minBytes: 4,
  fixed: true,
  read: (from) => from.i32(),
  write: (to, value) => to.i32(value),
};

const form = (name: string, minBytes: number): Form => ({ name, minBytes });

/**
 * The smallest size is that of a shape without arrays: 2 + 1 + 1 + 12 + 4 + 1 + 3 = 24 bytes.
 */
const geometryLayout: Layout<NiGeometryData> = {
  name: 'NiGeometryData',
  minBytes: 24,
  fields: [
    { name: 'numVertices', form: u16 },
    { name: 'vertices', form: form('flag, then if set 3 × f32 for each point', 1) },
    { name: 'normals', form: form('the same', 1) },
    { name: 'center', form: vec3 },
    { name: 'radius', form: f32 },
    { name: 'colors', form: form('flag, then if set 4 × f32 for each point', 1) },
    {
      name: 'uvSets',
      form: form('number of sets (u16), flag, then if set 2 × f32 for each point of each', 3),
    },
  ],
  read(from) {
    const target = {} as NiGeometryData;
    readNiGeometryData(from, target);
    return target;
  },
  // Array lengths are not stored, so they must agree with `numVertices`; otherwise a reader loses
  // its place in all that follows.
  write(to, data) {
    const present = (values: Float32Array | null) => {
      flag.write(to, values !== null);
      if (values) to.bytes(rawBytes(values));
    };
    u16.write(to, data.numVertices);
    present(data.vertices);
    present(data.normals);
    vec3.write(to, data.center);
    f32.write(to, data.radius);
    present(data.colors);
    u16.write(to, data.uvSets.length);
    flag.write(to, data.uvSets.length > 0);
    for (const set of data.uvSets) to.bytes(rawBytes(set));
  },
};

const mipmap = record<NiPixelData['mipmaps'][number]>('Mipmap', { width: u32, height: u32, offset: u32 });

export function readNiPixelData(from: ByteReader, target: NiPixelData): void {
  target.pixelFormat = from.u32();
  target.redMask = from.u32();
  target.greenMask = from.u32();
  target.blueMask = from.u32();
  target.alphaMask = from.u32();
  target.bitsPerPixel = from.u32();
  target.oldFastCompare = from.bytes(8).slice();
  target.palette = from.i32();
  const count = from.u32();
  target.bytesPerPixel = from.u32();
  // Tested before the list is made: a count of 1000 needs 12000 more bytes, and a damaged count
  // must not claim memory.
  if (count * mipmap.minBytes > from.remaining) fail(`a picture of ${count} sizes cannot fit`);
  target.mipmaps = Array.from({ length: count }, () => mipmap.read(from));
  target.pixels = bytes.read(from);
}

/**
 * The 48 bytes are six numbers (24), the 8 kept as they are, the palette (4), two counts (8) and 4
 * for empty `pixels`.
 */
const pixelLayout: Layout<NiPixelData> = {
  name: 'NiPixelData',
  minBytes: 48,
  fields: [
    { name: 'pixelFormat', form: u32 },
    { name: 'redMask', form: u32 },
    { name: 'greenMask', form: u32 },
    { name: 'blueMask', form: u32 },
    { name: 'alphaMask', form: u32 },
    { name: 'bitsPerPixel', form: u32 },
    { name: 'oldFastCompare', form: form('8 bytes', 8) },
    { name: 'palette', form: ref },
    {
      name: 'mipmaps',
      form: form('count (u32), bytesPerPixel (u32), then width, height and offset (u32) of each', 8),
    },
    { name: 'pixels', form: bytes },
  ],
  read(from) {
    const target = {} as NiPixelData;
    readNiPixelData(from, target);
    return target;
  },
  write(to, data) {
    // The order is that of the file and must match `readNiPixelData`.
    for (const key of [
      'pixelFormat',
      'redMask',
      'greenMask',
      'blueMask',
      'alphaMask',
      'bitsPerPixel',
    ] as const)
      u32.write(to, data[key]);
    to.bytes(data.oldFastCompare);
    to.i32(data.palette);
    u32.write(to, data.mipmaps.length);
    u32.write(to, data.bytesPerPixel);
    for (const size of data.mipmaps) mipmap.write(to, size);
    bytes.write(to, data.pixels);
  },
};

/**
 * Keeps offset and length, so that a view on part of a buffer writes just that part.
 */
const rawBytes = ({ buffer, byteOffset, byteLength }: ArrayBufferView): Uint8Array =>
  new Uint8Array(buffer, byteOffset, byteLength);

/**
 * A quaternion as x, y, z, w, the order in which `setTurn` reads it.
 */
const turn: Layout<Turn> = {
  name: '4 × f32',
  minBytes: 16,
  fixed: true,
  read: (from) => [f32.read(from), f32.read(from), f32.read(from), f32.read(from)],
  write(to, value) {
    for (const part of value) f32.write(to, part);
  },
};

/**
 * The position of a key is the number that marks the block in a file: Bone is 2, Movement 5.
 * Reordering or inserting keys would give existing files other types; new ones belong at the end.
 */
export const NIF_LAYOUTS: { readonly [Type in keyof Blocks]: Layout<Blocks[Type]> } = {
  NiGeometryData: geometryLayout,
  NiPixelData: pixelLayout,
  Bone: record<NifBone>('Bone', { name: text, parent: ref, position: vec3, turn }),
  Shape: record<NifShape>('Shape', { geometry: ref, skin: ref, textures: list(ref) }),
  Skin: record<NifSkin>('Skin', {
    bones: bytes,
    shares: bytes,
    normals: directionList,
    triangles: cornerList,
  }),
  Movement: record<NifMovement>('Movement', {
    name: text,
    seconds: f32,
    repeats: flag,
    moments: u16,
    turns: i16s,
    places: f32s,
  }),
};
const TYPES = Object.keys(NIF_LAYOUTS) as (keyof Blocks)[];

export function parseNif(file: Uint8Array): Nif {
  const from = new ByteReader(file);
  // A file too short for the header gives false and so fails the comparison, without reading past
  // the end.
  const header = file.length > HEADER.length && String.fromCharCode(...from.bytes(HEADER.length));
  if (header !== HEADER) fail('this is no model');
  const version = from.u8();
  if (version !== TARN_NIF_VERSION) fail(`version ${version} is not known to this build`);
  const count = from.u16();
  const blocks: NifBlock[] = [];
  for (let index = 0; index < count; index++) {
    // Blocks carry no length, so one of an unknown kind cannot be skipped and ends the reading.
    const type = TYPES[from.u8()] ?? fail(`block ${index} is of an unknown kind`);
    blocks.push({ type, data: NIF_LAYOUTS[type].read(from) } as NifBlock);
  }
  // References are not checked here; `deref` does so when one is followed.
  return { blocks };
}

/**
 * The mirror of `parseNif`: both must keep the same order. The count has 16 bits, so 65535 blocks
 * are the most.
 */
export function writeNif({ blocks }: Nif): Uint8Array<ArrayBuffer> {
  const to = new ByteWriter();
  to.bytes(new TextEncoder().encode(HEADER));
  u8.write(to, TARN_NIF_VERSION);
  u16.write(to, blocks.length);
  for (const { type, data } of blocks) {
    u8.write(to, TYPES.indexOf(type));
    (NIF_LAYOUTS[type] as Layout<typeof data>).write(to, data);
  }
  return to.finish();
}
