/** Writes small asset bundles for tests of the reader and the game. */

import { ByteWriter } from '../../classic/bytes';

export interface WrittenPicture {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly format: number;
  /** Rows upwards; mipmaps follow the image. */
  readonly data: Uint8Array;
  /**
   * Sets only the stored mipmap count; `data` must already hold that many levels. Defaults to 1.
   */
  readonly levels?: number;
  /** Stores the data in a separate file. */
  readonly streams?: boolean;
}

export interface WrittenList extends Omit<WrittenPicture, 'levels' | 'streams'> {
  readonly layers: number;
}

export interface WrittenBundle {
  readonly name: string;
  readonly needs?: readonly string[];
  readonly pictures?: readonly WrittenPicture[];
  readonly lists?: readonly WrittenList[];
  readonly packing?: 'none' | 'lz4';
  /** Version of the serialized file. */
  readonly version?: 17 | 22;
}

// --- Shapes: a type tree, and how to write a value of it

interface Shape {
  readonly type: string;
  readonly name: string;
  readonly aligns?: boolean;
  readonly children?: readonly Shape[];
  /**
   * Missing on shapes whose content an outer shape writes, such as `letter` and `array`. The
   * parameter is `never` so that writers of different value types fit in one list of shapes.
   */
  write?(value: never, to: ByteWriter): void;
}

const int = (name: string): Shape => ({
  type: 'int',
  name,
  write: (value: number | undefined, to) => to.i32(value ?? 0),
});
const flag = (name: string): Shape => ({
  type: 'bool',
  name,
  aligns: true,
  // Writes one byte; `aligns` makes `writeValue` pad it to four.
  write: (value: boolean | undefined, to) => to.u8(value ? 1 : 0),
});
const letter: Shape = { type: 'char', name: 'data' };
/**
 * Describes the count and the element for the type tree only. The values are written by the shape
 * around it.
 */
const array = (element: Shape): Shape => ({
  type: 'Array',
  name: 'Array',
  aligns: true,
  children: [int('size'), element],
});
const text = (name: string): Shape => ({
  type: 'string',
  name,
  children: [array(letter)],
  // The count is in UTF-8 bytes, not characters: 'é' counts as 2. Padding happens here because the
  // align flag sits on the inner array, which `writeValue` does not visit.
  write: (value: string | undefined, to) => {
    const letters = new TextEncoder().encode(value ?? '');
    to.i32(letters.length);
    to.bytes(letters);
    to.align(4);
  },
});
const texts = (name: string): Shape => ({
  type: 'vector',
  name,
  children: [array(text('data'))],
  write: (value: readonly string[] | undefined, to) => {
    to.i32(value?.length ?? 0);
    // Each string pads itself, so the count of the next one starts at a multiple of four.
    for (const one of value ?? []) text('').write?.(one as never, to);
  },
});
const bytes = (name: string): Shape => ({
  type: 'TypelessData',
  name,
  aligns: true,
  children: [int('size'), { type: 'UInt8', name: 'data' }],
  write: (value: Uint8Array | undefined, to) => {
    to.i32(value?.length ?? 0);
    if (value) to.bytes(value);
  },
});
/**
 * Writes its children in the order in which the type tree lists them, which is what lets a reader
 * find the fields. A missing field is written as zero or empty, and a missing record passes that
 * on to its own children: a picture without `m_StreamData` gets offset 0, size 0 and an empty
 * path.
 */
const record = (type: string, name: string, children: readonly Shape[]): Shape => ({
  type,
  name,
  children,
  write: (value: Readonly<Record<string, unknown>> | undefined, to) => {
    for (const child of children) writeValue(child, value?.[child.name], to);
  },
});
/**
 * Pads after the value, relative to the start of the writer. This fits the reader's view of an
 * object because `writeObjects` starts each one at a multiple of 8.
 */
function writeValue(shape: Shape, value: unknown, to: ByteWriter): void {
  shape.write?.(value as never, to);
  if (shape.aligns) to.align(4);
}

const STREAM = record('StreamingInfo', 'm_StreamData', [int('offset'), int('size'), text('path')]);
const PICTURE = record('Texture2D', 'Base', [
  text('m_Name'),
  int('m_Width'),
  int('m_Height'),
  int('m_TextureFormat'),
  int('m_MipCount'),
  flag('m_IsReadable'),
  bytes('image data'),
  STREAM,
]);
const LIST = record('Texture2DArray', 'Base', [
  text('m_Name'),
  int('m_Format'),
  int('m_Width'),
  int('m_Height'),
  int('m_Depth'),
  int('m_DataSize'),
  bytes('image data'),
  STREAM,
]);
const BUNDLE = record('AssetBundle', 'Base', [
  text('m_Name'),
  text('m_AssetBundleName'),
  texts('m_Dependencies'),
]);
/**
 * The position in this list is the type number of a `WrittenObject` and is stored in its entry: 0
 * for the bundle, 1 for a picture, 2 for a list. Reordering it means changing the numbers in
 * `writeBundle` too.
 */
const TYPES = [
  { classId: 142, shape: BUNDLE },
  { classId: 28, shape: PICTURE },
  { classId: 187, shape: LIST },
] as const;

/** Offsets of some common names that every file knows. */
const COMMON: Readonly<Record<string, number>> = {
  Array: 49,
  Base: 55,
  char: 81,
  data: 106,
  int: 222,
  m_Name: 427,
  size: 795,
  string: 840,
  Texture2D: 874,
  TypelessData: 894,
  UInt8: 928,
  vector: 981,
};

/**
 * Nodes and names grow in separate buffers during one walk, because the file wants both counts
 * first, then all nodes, then all names.
 */
function writeTypeTree(root: Shape, isWide: boolean, to: ByteWriter): void {
  const names = new ByteWriter();
  const nodes = new ByteWriter();
  let count = 0;
  const reference = (name: string) => {
    const common = COMMON[name];
    // The high bit tells a common name from an offset into the file's own names: `int` becomes
    // 0x800000de. The sum stays positive, where a bitwise or would give a negative number.
    if (common !== undefined) return common + 0x80000000;
    // The offset is taken before the name is appended. A name that occurs twice is stored twice,
    // which costs space but stays valid.
    const own = names.length;
    names.bytes(new TextEncoder().encode(`${name}\0`));
    return own;
  };
  // Writes a node before its children, so the level alone is enough to rebuild the tree: the
  // parent is the nearest earlier node that is one level higher up.
  const add = ({ type, name, aligns, children = [] }: Shape, level: number) => {
    nodes.u16(1);
    nodes.u8(level);
    nodes.u8(type === 'Array' ? 1 : 0);
    nodes.u32(reference(type));
    nodes.u32(reference(name));
    nodes.i32(-1);
    nodes.i32(count++);
    nodes.i32(aligns ? 0x4000 : 0);
    // A node takes 24 bytes in version 17 and 32 in version 22.
    if (isWide) nodes.bytes(new Uint8Array(8));
    for (const child of children) add(child, level + 1);
  };
  add(root, 0);
  to.i32(count);
  to.i32(names.length);
  to.bytes(nodes.finish());
  to.bytes(names.finish());
}

// --- Big-endian numbers

function highFirst(value: number, size: number): Uint8Array {
  const out = new Uint8Array(size);
  // Divides instead of shifting, because shifts work on 32 bits and some sizes are written in 8
  // bytes. 300 in four bytes gives 0, 0, 1, 44.
  for (let at = size - 1, rest = value; at >= 0; at--, rest = Math.floor(rest / 256)) out[at] = rest % 256;
  return out;
}

/**
 * Writes 64 bits with the low half first and a high half of zero, so values must stay below 2^32.
 */
function long(value: number, to: ByteWriter): void {
  to.u32(value);
  to.u32(0);
}

interface WrittenObject {
  readonly type: number;
  readonly value: unknown;
}

/**
 * Writes the objects first, since their entries in the metadata need start and size. The metadata
 * comes next, and the header last, when all lengths are known.
 */
function writeObjects(objects: readonly WrittenObject[], version: 17 | 22): Uint8Array {
  const isLarge = version >= 22;
  const data = new ByteWriter();
  const entries = objects.map(({ type, value }) => {
    data.align(8);
    const start = data.length;
    writeValue(TYPES[type]!.shape, value, data);
    // Measured before the next object is aligned, so the size leaves out the padding between
    // objects.
    return { type, start, size: data.length - start };
  });

  const meta = new ByteWriter();
  meta.bytes(new TextEncoder().encode('2019.4.40f1\0'));
  meta.i32(19);
  // States that type trees are present; `parseSerializedFile` refuses a file with 0 here.
  meta.u8(1);
  meta.i32(TYPES.length);
  for (const { classId, shape } of TYPES) {
    meta.i32(classId);
    meta.u8(0);
    meta.i16(-1);
    meta.bytes(new Uint8Array(16));
    writeTypeTree(shape, isLarge, meta);
    // An empty list of type dependencies, which the reader expects from version 21 on.
    if (isLarge) meta.i32(0);
  }
  const header = isLarge ? 48 : 20;
  meta.i32(entries.length);
  for (const [index, { type, start, size }] of entries.entries()) {
    // The reader aligns from the start of the file, so the header, not yet written, is counted as
    // well.
    while ((meta.length + header) % 4 !== 0) meta.u8(0);
    // Path ids start at 1, in the order of `objects`.
    long(index + 1, meta);
    if (isLarge) long(start, meta);
    else meta.u32(start);
    meta.u32(size);
    meta.i32(type);
  }
  // Two empty lists, the second being the external files; `readExternals` needs both counts.
  meta.i32(0);
  meta.i32(0);

  const out = new ByteWriter();
  // Rounds up to 16, as `out.align(16)` does below; the two must agree. A header of 20 and
  // metadata of 1000 bytes end at 1020, so the data starts at 1024.
  const dataOffset = Math.ceil((header + meta.length) / 16) * 16;
  const fileSize = dataOffset + data.length;
  // Version 22 keeps its sizes in the wider fields that follow, so only the version is filled in
  // here.
  for (const value of isLarge ? [0, 0, version, 0] : [meta.length, fileSize, version, dataOffset]) {
    out.bytes(highFirst(value, 4));
  }
  // A zero byte for little-endian content and three bytes of padding.
  out.u32(0);
  if (isLarge) {
    out.bytes(highFirst(meta.length, 4));
    for (const value of [fileSize, dataOffset, 0]) out.bytes(highFirst(value, 8));
  }
  out.bytes(meta.finish());
  out.align(16);
  out.bytes(data.finish());
  return out.finish();
}

// --- The container

/** Finds repetitions of four or more bytes. */
export function packLz4(source: Uint8Array): Uint8Array {
  const out = new ByteWriter();
  const seen = new Map<number, number>();
  // Writes the part of a length that the four bits of the token cannot hold. Below 15 that is
  // nothing, 15 gives a single 0, and 300 gives 255 and 30. The last byte is below 255, which ends
  // the number.
  const length = (value: number) => {
    for (let rest = value - 15; rest >= 0; rest -= 255) out.u8(Math.min(255, rest));
  };
  const put = (literals: Uint8Array, offset = 0, match = 0) => {
    // The high half of the token counts literals, the low half the match length less 4, the
    // shortest match there is.
    out.u8((Math.min(15, literals.length) << 4) | (match > 0 ? Math.min(15, match - 4) : 0));
    length(literals.length);
    out.bytes(literals);
    if (match === 0) return;
    out.u16(offset);
    length(match - 4);
  };
  // Start of the bytes that have been passed but not yet written; they become the literals of the
  // next sequence.
  let begun = 0;
  // A block must end with literals.
  for (let at = 0; at + 12 < source.length; ) {
    const four = source[at]! | (source[at + 1]! << 8) | (source[at + 2]! << 16) | (source[at + 3]! << 24);
    const before = seen.get(four);
    seen.set(four, at);
    let match = 0;
    // The distance is stored in 16 bits, so older occurrences are of no use.
    if (before !== undefined && at - before < 65536) {
      // Stops five bytes before the end, which leaves the literals that must close the block. The
      // match may run into itself: a row of equal bytes is copied from a distance of 1.
      while (at + match + 5 < source.length && source[before + match] === source[at + match]) match++;
    }
    if (match < 4) at++;
    else {
      put(source.subarray(begun, at), at - before!, match);
      at += match;
      begun = at;
    }
  }
  put(source.subarray(begun));
  return out.finish();
}

const BLOCK_BYTES = 0x20000;

export function writeBundle({
  name,
  needs = [],
  pictures = [],
  lists = [],
  packing = 'none',
  version = 17,
}: WrittenBundle): Uint8Array<ArrayBuffer> {
  const streamed = new ByteWriter();
  const file = `CAB-${name}`;
  const objects: WrittenObject[] = [
    { type: 0, value: { m_Name: name, m_AssetBundleName: name, m_Dependencies: needs } },
  ];
  for (const { data, streams = false, levels = 1, format, ...picture } of pictures) {
    const value = {
      m_Name: picture.name,
      m_Width: picture.width,
      m_Height: picture.height,
      m_TextureFormat: format,
      m_MipCount: levels,
    };
    const path = `archive:/${file}/${file}.resS`;
    // The offset is read before the data is appended below. A streamed picture has no `image data`
    // field, so that array is written empty and the reader turns to the stream.
    const place = streams
      ? { m_StreamData: { offset: streamed.length, size: data.length, path } }
      : { 'image data': data };
    if (streams) streamed.bytes(data);
    objects.push({ type: 1, value: { ...value, ...place } });
  }
  for (const { data, layers, format, ...list } of lists) {
    const value = { m_Name: list.name, m_Width: list.width, m_Height: list.height, m_Format: format };
    objects.push({
      type: 2,
      value: { ...value, m_Depth: layers, m_DataSize: data.length, 'image data': data },
    });
  }
  return writeContainer(
    [
      { path: file, data: writeObjects(objects, version), flags: 4 },
      { path: `${file}.resS`, data: streamed.finish(), flags: 0 },
    ],
    packing,
  );
}

function writeContainer(
  files: readonly { readonly path: string; readonly data: Uint8Array; readonly flags: number }[],
  packing: 'none' | 'lz4',
): Uint8Array<ArrayBuffer> {
  const all = new ByteWriter();
  for (const { data } of files) all.bytes(data);
  const whole = all.finish();
  const kind = packing === 'lz4' ? 3 : 0;
  const pack = packing === 'lz4' ? packLz4 : (plain: Uint8Array) => plain;
  // Blocks cut the joined files without regard to where one ends, and each is packed on its own.
  // 300000 bytes give two blocks of 131072 and one of 37856.
  const blocks = Array.from({ length: Math.ceil(whole.length / BLOCK_BYTES) }, (_, index) => {
    const plain = whole.subarray(index * BLOCK_BYTES, (index + 1) * BLOCK_BYTES);
    return { size: plain.length, packed: pack(plain) };
  });

  const tables = new ByteWriter();
  tables.bytes(new Uint8Array(16));
  tables.bytes(highFirst(blocks.length, 4));
  for (const { size, packed } of blocks) {
    for (const value of [size, packed.length]) tables.bytes(highFirst(value, 4));
    tables.bytes(highFirst(kind, 2));
  }
  tables.bytes(highFirst(files.length, 4));
  // Positions count in the joined, unpacked data, not in the packed blocks.
  let offset = 0;
  for (const { path, data, flags } of files) {
    for (const value of [offset, data.length]) tables.bytes(highFirst(value, 8));
    tables.bytes(highFirst(flags, 4));
    tables.bytes(new TextEncoder().encode(`${path}\0`));
    offset += data.length;
  }
  const packedTables = pack(tables.finish());

  const out = new ByteWriter();
  out.bytes(new TextEncoder().encode('UnityFS\0'));
  out.bytes(highFirst(6, 4));
  out.bytes(new TextEncoder().encode('5.x.x\x002019.4.40f1\0'));
  // The total includes the fields still to come: 8 bytes for the size itself and three numbers of
  // 4 bytes make the 20.
  const size =
    out.length + 20 + packedTables.length + blocks.reduce((sum, { packed }) => sum + packed.length, 0);
  out.bytes(highFirst(size, 8));
  // The low bits name the packing of the tables, and 0x40 says that block list and file list are
  // stored together: 0x43 with LZ4.
  for (const value of [packedTables.length, tables.length, kind | 0x40]) out.bytes(highFirst(value, 4));
  out.bytes(packedTables);
  for (const { packed } of blocks) out.bytes(packed);
  return out.finish();
}
