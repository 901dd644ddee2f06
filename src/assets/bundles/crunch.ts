/**
 * Decodes crunched textures to DXT blocks. The stream has lists of all colours and patterns that occur, and says for each
 * block of each mipmap which of them it takes.
 */

import { BC1_BYTES, BC3_BYTES, BLOCK } from './colourBlocks';
import { BitReader, crunchFault, type HuffmanCode, readCode } from './huffman';
import { UnityByteReader } from './unityByteReader';

interface Section {
  readonly ofs: number;
  readonly size: number;
}

/** A list without repetitions. */
interface Palette extends Section {
  readonly num: number;
}

export interface CrunchHeader {
  readonly headerSize: number;
  readonly dataSize: number;
  readonly width: number;
  readonly height: number;
  readonly levels: number;
  readonly faces: number;
  readonly format: number;
  readonly flags: number;
  readonly colorEndpoints: Palette;
  readonly colorSelectors: Palette;
  readonly alphaEndpoints: Palette;
  readonly alphaSelectors: Palette;
  readonly tablesSize: number;
  readonly tablesOfs: number;
  readonly levelOfs: readonly number[];
}

const SIGNATURE = 0x4878;
/** Without the offsets of the levels, 4 bytes each. */
const HEADER_BYTES = 70;
const DXT1 = 0;
const DXT5 = 2;
/** Flag: the levels are in another file. */
const IS_SPLIT = 1;
const MAX_LEVELS = 16;
/**
 * Limit for one list, checked before its code tables and entries are read.
 */
const MAX_ENTRIES = 8192;

/**
 * Throws unless the fixed part and all level offsets fit in. Byte 16 is the same level count that
 * `levels` reads below, so a stream with 3 levels needs 70 + 4 * 3 = 82 bytes.
 */
export function readCrunchHeader(bytes: Uint8Array): CrunchHeader {
  const reader = new UnityByteReader(bytes);
  const isShort = bytes.length < HEADER_BYTES || bytes.length < HEADER_BYTES + 4 * bytes[16]!;
  if (isShort || reader.u16() !== SIGNATURE) throw crunchFault('not a CRN stream');
  const u24 = () => reader.u8() * 0x10000 + reader.u16();
  const palette = (): Palette => ({ ofs: u24(), size: u24(), num: reader.u16() });
  const headerSize = reader.u16();
  reader.position = 6;
  const dataSize = reader.u32();
  reader.position = 12;
  const [width, height, levels, faces, format, flags] = [
    reader.u16(),
    reader.u16(),
    reader.u8(),
    reader.u8(),
    reader.u8(),
    reader.u16(),
  ];
  reader.position = 33;
  // The properties are read in the order they are written here, which is their order in the
  // stream. Four lists of 8 bytes, then 2 and 3 bytes lead from position 33 to 70, where the level
  // offsets start.
  return {
    headerSize,
    dataSize,
    width,
    height,
    levels,
    faces,
    format,
    flags,
    colorEndpoints: palette(),
    colorSelectors: palette(),
    alphaEndpoints: palette(),
    alphaSelectors: palette(),
    tablesSize: reader.u16(),
    tablesOfs: u24(),
    levelOfs: Array.from({ length: levels }, () => reader.u32()),
  };
}

/**
 * Ensures what the later steps rely on: `bitsOf` takes `dataSize` as the end of the stream, and
 * `decodeCrunched` subtracts neighbouring offsets, so these must not decrease.
 */
function checkHeader(header: CrunchHeader, bytes: Uint8Array): void {
  const { headerSize, dataSize, width, height, levels, faces, format, flags, levelOfs } = header;
  const ends = [...levelOfs, dataSize];
  // The level count is limited by halving the longer side down to one pixel: 256 x 64 allows
  // log2(256) + 1 = 9 levels.
  const isSound =
    headerSize >= HEADER_BYTES + 4 * levels &&
    dataSize <= bytes.length &&
    Math.min(width, height) >= 1 &&
    levels >= 1 &&
    levels <= Math.min(MAX_LEVELS, Math.floor(Math.log2(Math.max(width, height))) + 1) &&
    faces === 1 &&
    ends.every((end, at) => end >= (at === 0 ? headerSize : ends[at - 1]!));
  if (!isSound) throw crunchFault('a damaged header');
  if ((format !== DXT1 && format !== DXT5) || flags & IS_SPLIT)
    throw crunchFault(`a stream of kind ${format}, which this reader does not decode`);
}

/** What all levels share. The lists hold the parts of the finished blocks. */
interface Shared {
  readonly references: HuffmanCode;
  readonly colours: BlockParts;
  /** Null for DXT1. */
  readonly alphas: BlockParts | null;
}

/**
 * `endpointSteps` gives the distance from the entry used last, `selectorNumbers` the entry itself.
 * Both codes have at most as many symbols as their list has entries, so a selector number never
 * points past its list.
 */
interface BlockParts {
  readonly endpointSteps: HuffmanCode;
  readonly selectorNumbers: HuffmanCode;
  readonly endpoints: Uint8Array;
  readonly endpointCount: number;
  readonly selectors: Uint8Array;
}

/**
 * Bytes per list entry. Each pair adds up to 8, the size of a DXT1 block and of the alpha half of
 * a DXT5 block.
 */
const COLOUR = { endpoints: 4, selectors: 4 } as const;
const ALPHA = { endpoints: 2, selectors: 6 } as const;
/** Order of a block's indices along the line from the first to the second colour, or alpha. */
const COLOUR_INDEXES = [0, 2, 3, 1] as const;
const ALPHA_INDEXES = [0, 2, 3, 4, 5, 6, 7, 1] as const;

/**
 * Opens a section as a view on the stream. Its end is compared with `dataSize`, which
 * `checkHeader` has already limited to the real length, so the view is never cut short.
 */
function bitsOf(
  bytes: Uint8Array,
  { headerSize, dataSize }: CrunchHeader,
  { ofs, size }: Section,
): BitReader {
  if (ofs < headerSize || ofs + size > dataSize) throw crunchFault('a section outside the stream');
  return new BitReader(bytes.subarray(ofs, ofs + size));
}

/**
 * An empty list would turn the remainder by `endpointCount` into NaN; the upper limit bounds what
 * is allocated for the list.
 */
function checkCount({ num }: Palette): void {
  if (num < 1 || num > MAX_ENTRIES) throw crunchFault(`a list of ${num} entries`);
}

/** Each colour differs from the one before by a few steps. */
function readColours(bits: BitReader, count: number): Uint8Array {
  const redBlue = readCode(bits, 32);
  const greens = readCode(bits, 64);
  const out = new Uint8Array(count * COLOUR.endpoints);
  // Red, green and blue of the first colour, then of the second. They carry over from entry to
  // entry.
  const values = [0, 0, 0, 0, 0, 0];
  for (let at = 0; at < out.length; ) {
    for (let part = 0; part < values.length; part++) {
      const isGreen = part % 3 === 1;
      // Sums wrap around, so a large step lowers a value: red 30 plus 31 gives 61 & 31 = 29.
      values[part] = (values[part]! + (isGreen ? greens : redBlue).read(bits)) & (isGreen ? 63 : 31);
    }
    for (let first = 0; first < values.length; first += 3) {
      // Packs 5, 6 and 5 bits, low byte first as DXT stores them: pure red is 0xf800 and becomes
      // 0, 248.
      const colour = (values[first]! << 11) | (values[first + 1]! << 5) | values[first + 2]!;
      out[at++] = colour & 255;
      out[at++] = colour >> 8;
    }
  }
  return out;
}

function readAlphas(bits: BitReader, count: number): Uint8Array {
  const steps = readCode(bits, 256);
  const out = new Uint8Array(count * ALPHA.endpoints);
  // Each value builds on the same one of the entry before, two bytes back, or on 0 in the first
  // entry. Storing in a byte wraps: 250 + 10 becomes 4.
  for (let at = 0; at < out.length; at++) out[at] = (out[at - ALPHA.endpoints] ?? 0) + steps.read(bits);
  return out;
}

/** Patterns: an index for each of the 16 pixels. Each pattern stores which bits differ from the one before. */
function readSelectors(bits: BitReader, count: number, indexes: readonly number[]): Uint8Array {
  const size = Math.log2(indexes.length);
  const code = readCode(bits, indexes.length ** 2);
  const out = new Uint8Array(count * size * 2);
  const pixels = new Uint8Array(BLOCK * BLOCK);
  let at = 0;
  for (let left = count; left > 0; left--) {
    for (let pixel = 0; pixel < pixels.length; pixel += 2) {
      const changes = code.read(bits);
      // One symbol changes two pixels. With 4 indexes, the symbol 6 (binary 01 10) flips the bits
      // of 2 in the first pixel and of 1 in the second.
      pixels[pixel]! ^= changes & (indexes.length - 1);
      pixels[pixel + 1]! ^= changes >> size;
    }
    // Collects bits from the lowest up and writes each full byte. 16 pixels of 2 or 3 bits make 4
    // or 6 whole bytes, so nothing is left over for the next pattern.
    let [packed, held] = [0, 0];
    for (const value of pixels) {
      packed |= indexes[value]! << held;
      for (held += size; held >= 8; held -= 8) {
        out[at++] = packed & 255;
        packed >>= 8;
      }
    }
  }
  return out;
}

function readShared(bytes: Uint8Array, header: CrunchHeader): Shared {
  const { tablesOfs, tablesSize, colorEndpoints, colorSelectors, alphaEndpoints, alphaSelectors } = header;
  // The codes lie one after another in this section, and this single reader passes through them:
  // references, colour steps, colour selectors, then the two for alpha. Changing the order of the
  // calls would read the wrong tables.
  const tables = bitsOf(bytes, header, { ofs: tablesOfs, size: tablesSize });
  const open = (palette: Palette) => bitsOf(bytes, header, palette);
  const references = readCode(tables, 256);
  const readParts = (
    endpoints: Palette,
    selectors: Palette,
    readEndpoints: typeof readColours,
    indexes: readonly number[],
  ): BlockParts => {
    checkCount(endpoints);
    checkCount(selectors);
    return {
      endpointSteps: readCode(tables, endpoints.num),
      selectorNumbers: readCode(tables, selectors.num),
      endpoints: readEndpoints(open(endpoints), endpoints.num),
      endpointCount: endpoints.num,
      selectors: readSelectors(open(selectors), selectors.num, indexes),
    };
  };
  return {
    references,
    colours: readParts(colorEndpoints, colorSelectors, readColours, COLOUR_INDEXES),
    alphas:
      header.format === DXT5 ? readParts(alphaEndpoints, alphaSelectors, readAlphas, ALPHA_INDEXES) : null,
  };
}

/** Where a block gets its colours and alpha values from. */
const NEW = 0;
/**
 * The block decoded just before, which for the first of a row is the last of the row above,
 * padding included.
 */
const LAST = 1;
const ABOVE = 2;

/** The blocks of one mipmap: DXT5 if `hasAlpha`, otherwise DXT1. */
export function decodeCrunched(
  bytes: Uint8Array,
  level: number,
): { readonly hasAlpha: boolean; readonly blocks: Uint8Array } {
  const header = readCrunchHeader(bytes);
  checkHeader(header, bytes);
  const { references, colours, alphas } = readShared(bytes, header);
  const ofs = header.levelOfs[level];
  if (ofs === undefined) throw crunchFault(`there is no level ${level}`);
  const size = (header.levelOfs[level + 1] ?? header.dataSize) - ofs;
  const bits = bitsOf(bytes, header, { ofs, size });
  const columns = Math.ceil(Math.max(1, header.width >> level) / BLOCK);
  const rows = Math.ceil(Math.max(1, header.height >> level) / BLOCK);
  // Blocks are stored in squares of four, also at the edges.
  const [allColumns, allRows] = [columns + (columns % 2), rows + (rows % 2)];
  // Each pattern takes at least one bit. A damaged header must not allocate gigabytes.
  if (allColumns * allRows * (alphas ? 2 : 1) > size * 8) throw crunchFault('a level ends too early');

  const blocks = new Uint8Array(columns * rows * (alphas ? BC3_BYTES : BC1_BYTES));
  let at = 0;
  const append = (list: Uint8Array, entry: number, length: number) => {
    for (let from = entry * length, end = from + length; from < end; ) blocks[at++] = list[from++]!;
  };
  let [colour, alpha, square] = [0, 0, 0];
  const coloursAbove = new Uint16Array(allColumns);
  const alphasAbove = new Uint16Array(allColumns);
  const referencesBelow = new Uint8Array(allColumns);
  for (let y = 0; y < allRows; y++) {
    for (let x = 0; x < allColumns; x++) {
      let reference = referencesBelow[x]!;
      if (y % 2 === 0) {
        // One symbol holds four references of 2 bits, from the lowest up: top left, bottom left,
        // top right, bottom right. 0x49 means 1, 2, 0, 1 in that order. The lower two wait in
        // `referencesBelow` for the next row.
        square = x % 2 === 0 ? references.read(bits) : square >> 4;
        reference = square & 3;
        referencesBelow[x] = (square >> 2) & 3;
      }
      if (reference === NEW) {
        // Steps run around the end of the list: from entry 8 of 10, a step of 5 leads to entry 3.
        colour = (colour + colours.endpointSteps.read(bits)) % colours.endpointCount;
        if (alphas) alpha = (alpha + alphas.endpointSteps.read(bits)) % alphas.endpointCount;
      } else if (reference === ABOVE && y > 0) [colour, alpha] = [coloursAbove[x]!, alphasAbove[x]!];
      else if (reference !== LAST) throw crunchFault('a block refers to none');
      coloursAbove[x] = colour;
      alphasAbove[x] = alpha;
      const colourSelector = colours.selectorNumbers.read(bits);
      const alphaSelector = alphas ? alphas.selectorNumbers.read(bits) : 0;
      // Padding blocks are left out only here, after their symbols are read, because their bits
      // and the entries they choose affect the blocks that follow.
      if (x >= columns || y >= rows) continue;
      if (alphas) {
        append(alphas.endpoints, alpha, ALPHA.endpoints);
        append(alphas.selectors, alphaSelector, ALPHA.selectors);
      }
      append(colours.endpoints, colour, COLOUR.endpoints);
      append(colours.selectors, colourSelector, COLOUR.selectors);
    }
  }
  return { hasAlpha: alphas !== null, blocks };
}
