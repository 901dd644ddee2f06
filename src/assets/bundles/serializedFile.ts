/** Reads a serialized file: the part of a bundle that holds its objects. */

import { type Fields, readHead, readObject } from './objectReader';
import { type FileSource, fileSourceOf } from './sources';
import { parseTypeTree, type TypeTreeNode } from './typeTree';
import { bundleFault, UnityByteReader } from './unityByteReader';

/**
 * One entry of the type list; `node` is the root of the field layout that `read` and `head`
 * follow. `scriptTypeIndex` is -1 for files below version 17, which do not store it.
 */
export interface SerializedType {
  readonly classId: number;
  readonly scriptTypeIndex: number;
  readonly node: TypeTreeNode;
}

/**
 * An object that is listed but not yet read. `byteStart` counts from the start of the file, with
 * the data offset already added. `type` is null if the entry names a type that the list lacks;
 * then `classId` may be -1, and `read` and `head` throw.
 */
export interface SerializedObject {
  readonly pathId: bigint;
  readonly classId: number;
  readonly byteStart: number;
  readonly byteSize: number;
  readonly type: SerializedType | null;
  /** Reads all fields. */
  read(): Fields;
  /** Reads the given fields only, if they are within the first `limit` bytes. */
  head(wanted: readonly string[], limit?: number): Fields;
}

export interface ExternalFile {
  readonly path: string;
  readonly type: number;
  /** 32 hexadecimal digits. */
  readonly guid: string;
}

export interface SerializedFile {
  readonly name: string;
  readonly version: number;
  readonly unityVersion: string;
  readonly targetPlatform: number;
  readonly littleEndian: boolean;
  readonly metadataSize: number;
  readonly fileSize: number;
  readonly dataOffset: number;
  readonly types: readonly SerializedType[];
  readonly objects: readonly SerializedObject[];
  readonly externals: readonly ExternalFile[];
}

/** From this version on, sizes have 64 bits. */
const LARGE = 22;
/**
 * Four 32-bit numbers, the byte-order byte and three bytes of padding: 4 * 4 + 4 = 20.
 */
const HEADER = 20;
/**
 * The 20 bytes above, then a 32-bit metadata size and three 64-bit values: 20 + 4 + 3 * 8 = 48.
 */
const LARGE_HEADER = 48;
const SCRIPT = 114;
const HEAD_BYTES = 2048;

export function parseSerializedFile(from: Uint8Array | FileSource, name: string): SerializedFile {
  const source = fileSourceOf(from);
  // Only header and metadata are loaded here. The bytes of an object are fetched from `source`
  // when it is read.
  const reader = new UnityByteReader(source.read(0, windowOf(source)));
  const header = readHeader(reader);
  const { version, dataOffset } = header;
  const unityVersion = version >= 7 ? reader.cstr() : '';
  const targetPlatform = version >= 8 ? reader.i32() : 0;
  // The flag byte exists from version 13 on, so the version is tested first; otherwise older files
  // would lose a byte. Version 13 with flag 0 fails here, with flag 1 at the next check.
  if (version >= 13 && reader.u8() === 0) {
    throw bundleFault(`${name} carries no type tree; this reader takes the object layout from it`);
  }
  if (version < 14) {
    throw bundleFault(`SerializedFile ${version} (Unity 5.0 or older) is older than this reader`);
  }
  // The lists lie one after the other in the file and share one reader position: types, objects,
  // externals. Objects look up their type, so the types must be complete first.
  const types = Array.from({ length: reader.count() }, () => readType(reader, version));
  const objects = Array.from({ length: reader.count() }, () =>
    readEntry(reader, version, dataOffset, types, source),
  );
  return {
    name,
    ...header,
    unityVersion,
    targetPlatform,
    littleEndian: reader.littleEndian,
    types,
    objects,
    externals: readExternals(reader),
  };
}

/** Number of bytes from the start that hold header and metadata. */
function windowOf(source: FileSource): number {
  // The metadata size must be known before the real window can be read, so this first look takes
  // at most 48 bytes. With 1000 bytes of metadata, a version 17 file gives 20 + 1000 + 64 = 1084,
  // cut at the end of the source.
  const reader = new UnityByteReader(source.read(0, Math.min(source.size, LARGE_HEADER)));
  let metadataSize = reader.u32();
  reader.u32();
  const isLarge = reader.u32() >= LARGE;
  if (isLarge) {
    // Skips the 32-bit data offset, the byte-order byte and its padding, to reach the metadata
    // size of the large header.
    reader.bytesOf(8);
    metadataSize = reader.u32();
  }
  return Math.min(source.size, (isLarge ? LARGE_HEADER : HEADER) + metadataSize + 64);
}

function readHeader(reader: UnityByteReader) {
  let metadataSize = reader.u32();
  let fileSize = reader.u32();
  const version = reader.u32();
  let dataOffset = reader.u32();
  if (version < 9) throw bundleFault(`SerializedFile version ${version} is older than this reader`);
  const littleEndian = reader.u8() === 0;
  reader.bytesOf(3);
  // The large header repeats the sizes in wider form, and these replace the values read above.
  if (version >= LARGE) {
    metadataSize = reader.u32();
    fileSize = reader.size64();
    dataOffset = reader.size64();
    reader.i64();
  }
  // Switched only after the last header number, because the byte order given by the flag applies
  // to the metadata and the objects, not to the header.
  reader.littleEndian = littleEndian;
  return { metadataSize, fileSize, version, dataOffset };
}

function readType(reader: UnityByteReader, version: number): SerializedType {
  const classId = reader.i32();
  if (version >= 16) reader.u8();
  const scriptTypeIndex = version >= 17 ? reader.i16() : -1;
  // Scripts have 16 more bytes before the common 16. Before version 16 a negative class id marks
  // them, later the class id 114. A wrong choice would shift everything after it.
  if (version < 16 ? classId < 0 : classId === SCRIPT) reader.bytesOf(16);
  reader.bytesOf(16);
  const node = parseTypeTree(reader, version);
  // From version 21 on, a counted list of 4-byte numbers follows the tree. It is skipped so that
  // the next type starts at the right place.
  if (version >= 21) reader.bytesOf(reader.count() * 4);
  return { classId, scriptTypeIndex, node };
}

function readEntry(
  reader: UnityByteReader,
  version: number,
  dataOffset: number,
  types: readonly SerializedType[],
  source: FileSource,
): SerializedObject {
  reader.align();
  const pathId = reader.i64();
  // The stored start is relative to the data section: 32 with a data offset of 4096 becomes 4128.
  const byteStart = dataOffset + (version >= LARGE ? reader.size64() : reader.u32());
  const byteSize = reader.u32();
  const typeId = reader.i32();
  const ownClass = version < 16 ? reader.u16() : null;
  // Before version 16 the entry names its class, and the first type of that class is taken. Later,
  // `typeId` is an index into the type list.
  const type =
    (ownClass === null ? types[typeId] : types.find(({ classId }) => classId === ownClass)) ?? null;
  if (version <= 16) reader.i16();
  if (version === 15 || version === 16) reader.u8();
  // Shared by `read` and `head`. An unknown type fails only here, so the other objects of the file
  // stay usable. The length is capped at `byteSize`, which keeps a large `limit` from reaching
  // into the next object.
  const open = (length: number) => {
    if (!type) throw bundleFault(`object ${pathId} is of a type that the file does not know`);
    const bytes = source.read(byteStart, Math.min(byteSize, length));
    return { root: type.node, bytes: new UnityByteReader(bytes, reader.littleEndian) };
  };
  return {
    pathId,
    classId: ownClass ?? type?.classId ?? -1,
    byteStart,
    byteSize,
    type,
    read: () => {
      const { root, bytes } = open(byteSize);
      return readObject(root, bytes);
    },
    head: (wanted, limit = HEAD_BYTES) => {
      const { root, bytes } = open(limit);
      return readHead(root, bytes, wanted);
    },
  };
}

/** Reads the external references. The game does not use them, so a malformed list is ignored. */
function readExternals(reader: UnityByteReader): readonly ExternalFile[] {
  try {
    // Skips the list that precedes the externals; its entries are a 32-bit number, padding and a
    // 64-bit number.
    for (let left = reader.count(); left > 0; left--) {
      reader.i32();
      reader.align();
      reader.i64();
    }
    return Array.from({ length: reader.count() }, () => {
      reader.cstr();
      const guid = Array.from(reader.bytesOf(16), (byte) => byte.toString(16).padStart(2, '0')).join('');
      // Properties are evaluated in the order written, and the file stores the type before the
      // path, so these two must not be swapped.
      return { guid, type: reader.i32(), path: reader.cstr() };
    });
  } catch {
    return [];
  }
}
