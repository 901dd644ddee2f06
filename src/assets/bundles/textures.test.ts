/*
 * Checks the texture decoders from single blocks up to whole textures, and the faults raised for
 * input that cannot be read. Block tests call the decoders directly and compare a few pixels,
 * written as hexadecimal RGBA, with fixed values. Texture tests pass plain field objects to
 * `decodeTexture2D` and `splitTexture2DArray`, so no bundle has to be built. The same small
 * picture is spread into most refusal cases with one or two fields changed. The last tests cover
 * downscaling and the version checks of `parseSerializedFile`.
 */
import { expect, it } from 'vitest';
import { decodeBc7 } from './bc7';
import { decodeBc1Block, decodeBc4AlphaBlock } from './colourBlocks';
import { boxDownscaleRgba } from './downscale';
import { parseSerializedFile } from './serializedFile';
import { decodeTexture2D, splitTexture2DArray } from './textures';

const fromHex = (hex: string) => Uint8Array.from(hex.match(/../g)!, (pair) => Number.parseInt(pair, 16));
const toHex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
/**
 * `at` counts pixels row by row from the start of the data, four bytes each: in a picture 4 wide,
 * pixel 6 is the third of the second row.
 */
const pixel = (picture: Uint8Array, at: number) => toHex(picture.subarray(at * 4, at * 4 + 4));

/** Pixels 0, 6, 11 and 15, as a GPU decodes them. */
it.each([
  ['d3a7d60dc23ecdaf20af69962652657e', 'd409deff 769543ff 68804eff d48d8fff'],
  ['e6bb44d09f5a5b7daab9da5e96026405', 'bf89dfff 48b481ff 2dc575ff 12d76aff'],
  ['cc1f47c1b297525b27fceab1da90cd46', '9e6b59ff 1b60dfff 2f55c5ff b55ac6ff'],
  ['d873b26a4f82af8e47af13e6098a1972', '3913a3ff d5d527ff d5d527ff 615ea7ff'],
  ['503eb00c3a27300f79e5b7c8027a94ac', 'f7450063 f7710063 5653a1ab 0826efce'],
  ['e0dcea1759067e03947f56051ed19474', 'b4b096b3 ab919681 b0a04999 b9bf96cb'],
  ['c06ebf9463006525901bb99fdedba41a', 'ba4a1864 fa72804a f16c714e be4d1f62'],
  ['80cc709b9147fe373007245c9cadb630', '3840bb1d b3689a30 b3689a30 db208210'],
])('decodes the BC7 block %s', (block, drawn) => {
  const picture = decodeBc7(fromHex(block), 4, 4);
  expect([0, 6, 11, 15].map((at) => pixel(picture, at)).join(' ')).toBe(drawn);
});

/** Both end colours are equal, and one row has each of the four indices. */
it.each([
  [true, '00000000'],
  [false, 'ff0000ff'],
])('decodes a BC1 block of one colour, with transparent pixels allowed: %s', (punchThrough, last) => {
  // The picture has three rows and the block four, so the decoder must also leave out the row that
  // does not fit.
  const picture = new Uint8Array(4 * 3 * 4);
  // 0xf800, low byte first, is pure red in 5-6-5 bits. 0b11100100 read from the low end gives the
  // indices 0, 1, 2, 3. Only index 3 depends on the flag: transparent, or a mix of red with red.
  decodeBc1Block(Uint8Array.of(0, 0xf8, 0, 0xf8, 0b11100100, 0, 0, 0), 0, picture, 4, 3, 0, 0, punchThrough);
  expect([0, 1, 2, 3].map((at) => pixel(picture, at))).toEqual(['ff0000ff', 'ff0000ff', 'ff0000ff', last]);
});

it('an alpha block with equal ends also has the values 0 and 255', () => {
  const picture = new Uint8Array(4 * 4 * 4);
  // Indices have three bits, lowest first: 110 is 6, 111 is 7, then 0. With equal ends, 6 stands
  // for 0 and 7 for 255, while 0 takes the first end, 100.
  decodeBc4AlphaBlock(Uint8Array.of(100, 100, 0b00111110, 0, 0, 0, 0, 0), 0, picture, 4, 4, 0, 0);
  expect([0, 1, 2].map((at) => picture[at * 4 + 3])).toEqual([0, 255, 100]);
});

/**
 * Needs 4 * 4 * 4 = 64 bytes as format 4, but carries none itself; the cases below add their own
 * data.
 */
const picture = { m_Name: 'wall', m_Width: 4, m_Height: 4, m_MipCount: 1, m_TextureFormat: 4 };
const stream = { offset: 0, size: 64, path: 'archive:/CAB/CAB.resS' };

/** Six blocks with transparent rows, in 12 x 8 pixels, that take their colours from all places that a block can name. */
const CRUNCHED = `
  SHgASgAAAAAA9gAAAAwACAEBAgAAAAAAAAAAAAAAAAAAAACGAAAhAAIAAKcAAA4AAgAAtQAAKgACAADfAAAUAAIAPAAASgAA
  APMBZmAAQAAAAAAQAAAIAAAAAAAAAAgAUwAAAAAAAACAAUwAAAAAAAACAAUwAAAAAAAACAAUwAAAAAAAACAAgiAAQAAAAAcA
  AAAEBAmAAQAAAAAAYAAAAAAAAABgJgQAQmAAQAAAAAAYABAFUAQCIABAAAAABgAAAAAAAAAAAAAAAAAAAAAAAABAAAAAAAAA
  AAAAAAAGEAECYABAAAAAABgAAAAAAAAAEAAwBdLY`;
/**
 * `atob` skips the line breaks and spaces of the literal.
 */
const crunched = Uint8Array.from(atob(CRUNCHED), (letter) => letter.charCodeAt(0));

it('decodes a crunched texture', () => {
  // No width or height is given, since a crunched stream brings its own.
  const { width, height, data } = decodeTexture2D({ m_TextureFormat: 29, 'image data': crunched }, null);
  expect([width, height]).toEqual([12, 8]);
  // Left and right half of each block in the second row of pixels, then in the last one.
  const rowAt = (y: number) => [0, 2, 4, 6, 8, 10].map((x) => pixel(data, y * width + x)).join(' ');
  expect(rowAt(1)).toBe('ff0000ff 0000ffff 00ff009a 00ff009a 00ff009a 0000009a');
  expect(rowAt(7)).toBe('ff0000ff ff0000ff ff0000ff 0000ffff 00ff009a 00ff009a');
  // The first row of the third half-block is transparent, while the row below it, checked above,
  // has alpha 9a.
  expect(pixel(data, 4)).toBe('00ff0000');
});

it('damage to a crunched texture is reported as an error', () => {
  const fields = { m_TextureFormat: 29, m_Name: 'wall' };
  for (let at = 0; at < crunched.length; at++) {
    // `with` returns a copy, so the damage does not add up from one round to the next.
    const flipped = crunched.with(at, crunched[at]! ^ 0xff);
    // Each position is tried with one inverted byte and with the stream cut off there. The cut at
    // 0 leaves no bytes, hence the second message in the pattern.
    for (const damaged of [flipped, crunched.slice(0, at)]) {
      try {
        decodeTexture2D({ ...fields, 'image data': damaged }, null);
      } catch (error) {
        // Damage may still decode to some picture, which is accepted. If an error comes, it must
        // be one of the reader's own and not, say, a RangeError.
        expect((error as Error).message).toMatch(/^(crunch: |unity bundle: wall carries no image data)/);
      }
    }
  }
});

it.each([
  [{ ...picture }, 'unity bundle: wall carries no image data'],
  [{ ...picture, 'image data': new Uint8Array() }, 'wall carries 0 bytes for 4x4 at 4 bytes a texel'],
  [{ ...picture, 'image data': new Uint8Array(60) }, 'wall carries 60 bytes for 4x4 at 4 bytes a texel'],
  [
    { ...picture, m_StreamData: stream },
    'wall streams from archive:/CAB/CAB.resS and no resource resolver was given',
  ],
  [{ ...picture, m_TextureFormat: 34 }, 'wall is TextureFormat 34, which this reader does not decode'],
  [{ ...picture, m_TextureFormat: 28, 'image data': new Uint8Array() }, 'wall carries no image data'],
  [{ ...picture, m_TextureFormat: 28, 'image data': new Uint8Array(99) }, 'crunch: not a CRN stream'],
])('refuses the texture %j', (fields, fault) => {
  // A string given to `toThrow` needs to be only a part of the message.
  expect(() => decodeTexture2D(fields, null)).toThrow(fault);
});

it('refuses texture arrays of unknown formats or without layers', () => {
  const list = { ...picture, m_Depth: 0, 'image data': new Uint8Array(64) };
  // The depth of 0 is wrong here too, so this also fixes the order: the format is checked before
  // the layers.
  expect(() => splitTexture2DArray({ ...list, m_Format: 50 }, null)).toThrow('wall is GraphicsFormat 50');
  expect(() => splitTexture2DArray({ ...list, m_Format: 8 }, null)).toThrow('wall carries no image data');
});

it.each([
  ['the average of colours and alpha', [255, 0, 0, 255, 0, 0, 255, 255], '800080ff'],
  ['no colour from transparent pixels', [255, 0, 0, 255, 0, 255, 0, 0], 'ff0000ff'],
  ['transparent black if nothing is visible', [9, 9, 9, 0, 9, 9, 9, 0], '00000000'],
] as const)('downscaling gives %s', (_, data, wanted) => {
  // Red and blue average to 127.5, rounded to 80 in hexadecimal. In the second case the invisible
  // green pixel changes neither the colour nor the alpha of the result.
  const smaller = boxDownscaleRgba({ width: 2, height: 1, data: Uint8Array.from(data) }, 1, 1);
  expect(toHex(smaller.data)).toBe(wanted);
});

it.each([
  [13, 0, 'old carries no type tree'],
  [13, 1, 'SerializedFile 13 (Unity 5.0 or older) is older than this reader'],
  [8, 1, 'SerializedFile version 8 is older than this reader'],
])('refuses files of version %i with type trees: %i', (version, trees, fault) => {
  // Sizes, version and data offset with the high byte first, then four zero bytes for
  // little-endian, the text '5' with its end, the platform as 19, 0, 0, 0, and the type tree flag.
  // Nothing follows, so each case must fail by then.
  const head = [
    0,
    0,
    0,
    40,
    0,
    0,
    0,
    40,
    0,
    0,
    0,
    version,
    0,
    0,
    0,
    40,
    0,
    0,
    0,
    0,
    53,
    0,
    19,
    0,
    0,
    0,
    trees,
  ];
  expect(() => parseSerializedFile(Uint8Array.from(head), 'old')).toThrow(fault);
});
