/** The container of a bundle: a few files, split into separately compressed blocks. */

import { decodeLz4Block, LZ4_MAX_RATIO } from './lz4';
import { decodeLzma, LZMA_MAX_RATIO } from './lzma';
import { type ByteSource, byteSourceOf, type FileSource } from './sources';
import { bundleFault, UnityByteReader } from './unityByteReader';

/**
 * Opens a bundle by reading and checking its header and tables at once, while file contents are
 * decompressed only when read. The blocks form one continuous decompressed range, and each file is
 * a section of it that may span several blocks. All files of a bundle read through the same block
 * cache.
 */
export interface BundledFile extends FileSource {
  readonly path: string;
  /** The file has serialized objects. Other files have data that those refer to. */
  readonly isSerialized: boolean;
}

interface Packed {
  /**
   * Offset in the bundle itself, whereas `size` counts decompressed bytes.
   */
  readonly packedStart: number;
  readonly packedSize: number;
  readonly size: number;
  readonly packing: number;
}

/** `start` is the offset of the block in the decompressed data. */
interface Block extends Packed {
  readonly start: number;
}

const SIGNATURE = 'UnityFS';
/** Bits of the flags that give the compression method. */
const PACKING = 0x3f;
const UNPACKED = 0;

interface Packing {
  /** Maximum compression ratio. A file that claims more is rejected before memory is allocated. */
  readonly maxRatio: number;
  unpack(packed: Uint8Array, size: number): Uint8Array;
}
const LZ4: Packing = { maxRatio: LZ4_MAX_RATIO, unpack: decodeLz4Block };
/**
 * The position in this list is the method number from the flags, so the order matters; 2 and 3
 * both mean LZ4.
 */
const PACKINGS: readonly Packing[] = [
  { maxRatio: 1, unpack: (packed) => packed },
  { maxRatio: LZMA_MAX_RATIO, unpack: decodeLzma },
  LZ4,
  LZ4,
];
const TABLES_AT_END = 0x80;
const PADDED = 0x200;
const SERIALIZED = 4;
const PADDING = 16;
/** Longer than any header. */
const HEADER_BYTES = 512;
/** Size of the cache of decompressed blocks: neighbouring data is read in sequence. */
const CACHE_BYTES = 16e6;

export function openContainer(from: unknown): readonly BundledFile[] {
  const source = byteSourceOf(from);
  const header = new UnityByteReader(source.slice(0, HEADER_BYTES));
  if (header.cstr() !== SIGNATURE) throw bundleFault('this is no asset bundle');
  const version = header.u32();
  // These two strings and the 64-bit size are read only to move on to the fields behind them.
  header.cstr();
  header.cstr();
  header.size64();
  const packedSize = header.u32();
  const size = header.u32();
  const flags = header.u32();
  if (version >= 7) header.align(PADDING);
  const tablesAtEnd = (flags & TABLES_AT_END) !== 0;
  // Tables at the end occupy the last `packedSize` bytes; otherwise they follow the header
  // directly.
  const tablesStart = tablesAtEnd ? source.size - packedSize : header.position;
  const packing = flags & PACKING;
  const tables = unpack(source, checkSizes({ packedStart: tablesStart, packedSize, size, packing }));
  // From here on the position only serves to find the first data block, which lies behind tables
  // that are stored in front.
  if (!tablesAtEnd) header.position += packedSize;
  if (flags & PADDED) header.align(PADDING);
  return readTables(new UnityByteReader(tables), source, header.position);
}

function readTables(tables: UnityByteReader, source: ByteSource, begin: number): readonly BundledFile[] {
  tables.bytesOf(16);
  // Running sums place each block behind the previous one. If data begins at 64 and the first
  // block has 40 packed and 100 unpacked bytes, the second has `packedStart` 104 and `start` 100.
  let [start, packedStart] = [0, begin];
  const blocks = Array.from({ length: tables.count() }, (): Block => {
    const [size, packedSize, flags] = [tables.u32(), tables.u32(), tables.u16()];
    const block = checkSizes({ start, packedStart, size, packedSize, packing: flags & PACKING });
    start += size;
    packedStart += packedSize;
    return block;
  });
  if (packedStart > source.size) throw bundleFault('the file is cut short');
  const data = new BlockData(source, blocks);
  return Array.from({ length: tables.count() }, (): BundledFile => {
    const [offset, size, flags, path] = [tables.size64(), tables.size64(), tables.u32(), tables.cstr()];
    // After the loop above, `start` is the total decompressed size.
    if (offset + size > start) throw bundleFault(`${path} runs past the end`);
    return {
      path,
      size,
      isSerialized: (flags & SERIALIZED) !== 0,
      // Both ends are clamped to the file, so a read past its end is shortened and does not run
      // into the next file: 20 bytes from 90 in a file of 100 give 10.
      read: (from, length) =>
        data.read(offset + Math.min(from, size), offset + Math.min(from + length, size)),
    };
  });
}

/** Checks the claimed sizes before memory is allocated for them. */
function checkSizes<Kind extends Packed>(block: Kind): Kind {
  const { size, packedSize, packing } = block;
  const way = PACKINGS[packing];
  if (!way) throw bundleFault(`it is packed in way ${packing}, which this reader does not unpack`);
  if (size > packedSize * way.maxRatio) throw bundleFault(`${packedSize} bytes cannot hold ${size}`);
  return block;
}

function unpack(source: ByteSource, { packedStart, packedSize, size, packing }: Packed): Uint8Array {
  const packed = source.slice(packedStart, packedStart + packedSize);
  if (packed.length !== packedSize) throw bundleFault('the file is cut short');
  // The entry exists because each `Packed` has passed `checkSizes` before it gets here.
  return PACKINGS[packing]!.unpack(packed, size);
}

/** All blocks as one decompressed address range. */
class BlockData {
  /** Cache, least recently used first. */
  readonly #cache = new Map<Block, Uint8Array>();
  /**
   * Total length of the arrays in the cache; it has to change with each insertion and eviction.
   */
  #cachedBytes = 0;

  constructor(
    private readonly source: ByteSource,
    private readonly blocks: readonly Block[],
  ) {}

  read(start: number, end: number): Uint8Array {
    // Keeps the blocks that overlap the half-open range. They are in ascending order, so the
    // pieces can be joined as they come.
    const pieces = this.blocks
      .filter((block) => block.start < end && block.start + block.size > start)
      .map((block) =>
        this.#piece(block, Math.max(start, block.start), Math.min(end, block.start + block.size)),
      );
    // A single piece is returned without copying. From a compressed block it is a view of the
    // cached bytes, so callers must not write to it.
    if (pieces.length === 1) return pieces[0]!;
    const all = new Uint8Array(end - start);
    let at = 0;
    for (const piece of pieces) {
      all.set(piece, at);
      at += piece.length;
    }
    return all;
  }

  #piece(block: Block, start: number, end: number): Uint8Array {
    // Uncompressed blocks bypass the cache, and just the wanted bytes are taken from the source.
    if (block.packing === UNPACKED) {
      const packedStart = block.packedStart + start - block.start;
      return this.source.slice(packedStart, packedStart + end - start);
    }
    return this.#unpack(block).subarray(start - block.start, end - block.start);
  }

  #unpack(block: Block): Uint8Array {
    let bytes = this.#cache.get(block);
    // A Map iterates in insertion order, so deleting and setting the block again makes it the most
    // recently used. Its bytes are already counted.
    if (bytes) this.#cache.delete(block);
    else {
      bytes = unpack(this.source, block);
      this.#cachedBytes += bytes.length;
    }
    this.#cache.set(block, bytes);
    for (const [oldest, { length }] of this.#cache) {
      // Eviction stops at the block just requested, so one that is larger than the whole cache
      // still stays until another is unpacked.
      if (this.#cachedBytes <= CACHE_BYTES || oldest === block) break;
      this.#cache.delete(oldest);
      this.#cachedBytes -= length;
    }
    return bytes;
  }
}
