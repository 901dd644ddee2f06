/** Decodes textures of a bundle to RGBA, rows downwards. */

import { isNumber, recordOf, textOf } from '../../core/loose';
import { decodeBc7 } from './bc7';
import { BC1_BYTES, BC3_BYTES, BLOCK, decodeDxt1, decodeDxt5 } from './colourBlocks';
import { decodeCrunched, readCrunchHeader } from './crunch';
import type { RgbaImage } from './downscale';
import type { Fields } from './objectReader';
import { bundleFault } from './unityByteReader';

/** Reads bytes of another file in the bundle, where streamed textures are. */
export type ResolveResource = (path: string, offset: number, size: number) => Uint8Array;

export interface DecodeOptions {
  /** Maximum length of the longer side in pixels, if the texture has a mipmap that small. */
  readonly maxSize?: number;
}

/**
 * How a format is stored. `decode` keeps the row order of its source; the callers turn the picture
 * over afterwards.
 */
interface Format {
  /** Bytes per pixel, or per block of 4 x 4. */
  readonly bytes: number;
  readonly isBlocks: boolean;
  decode(source: Uint8Array, width: number, height: number): Uint8Array;
}

/**
 * Builds a format without blocks from a function that copies one pixel. `at` moves by the stored
 * size and `out` by four, so a copy function handles only the order of the channels.
 */
const pixels = (
  bytes: number,
  copy: (from: Uint8Array, at: number, to: Uint8Array, out: number) => void,
) => ({
  bytes,
  isBlocks: false,
  decode: (source: Uint8Array, width: number, height: number) => {
    const out = new Uint8Array(width * height * 4);
    // Runs until the output is full and does not look at the length of the source;
    // `decodeTexture2D` checks that beforehand. Extra bytes at the end, such as smaller mipmaps,
    // are not touched.
    for (let at = 0, to = 0; to < out.length; at += bytes, to += 4) copy(source, at, out, to);
    return out;
  },
});
const blocks = (bytes: number, decode: Format['decode']) => ({ bytes, isBlocks: true, decode });

const ALPHA8 = 1;
const RGB24 = 3;
const RGBA32 = 4;
const ARGB32 = 5;
const DXT1 = 10;
const DXT5 = 12;
const BC7 = 25;
/**
 * Both take the same path, because the stream itself tells whether it has alpha.
 */
const CRUNCHED = [28, 29];

const FORMATS = new Map<number, Format>([
  [
    ALPHA8,
    pixels(1, (from, at, to, out) => {
      // The colours keep the zeros of the new array, so the result is black with varying alpha.
      to[out + 3] = from[at]!;
    }),
  ],
  [
    RGB24,
    pixels(3, (from, at, to, out) => {
      for (let part = 0; part < 3; part++) to[out + part] = from[at + part]!;
      to[out + 3] = 255;
    }),
  ],
  [
    RGBA32,
    pixels(4, (from, at, to, out) => {
      for (let part = 0; part < 4; part++) to[out + part] = from[at + part]!;
    }),
  ],
  [
    ARGB32,
    pixels(4, (from, at, to, out) => {
      // Alpha comes first in the source: red, green and blue are taken from 1, 2 and 3, and alpha
      // from (3 + 1) % 4 = 0.
      for (let part = 0; part < 4; part++) to[out + part] = from[at + ((part + 1) % 4)]!;
    }),
  ],
  [DXT1, blocks(BC1_BYTES, decodeDxt1)],
  [DXT5, blocks(BC3_BYTES, decodeDxt5)],
  [BC7, blocks(BC3_BYTES, decodeBc7)],
]);

/** Texture arrays name their formats by other numbers, most of them twice: linear and sRGB. */
const FORMAT_OF_LIST = new Map([
  [3, RGB24],
  [4, RGBA32],
  [7, RGB24],
  [8, RGBA32],
  [96, DXT1],
  [97, DXT1],
  [100, DXT5],
  [101, DXT5],
  [108, BC7],
  [109, BC7],
]);

/** The first version of Unity whose crunched textures can be read; earlier ones used another codec. */
const CRUNCH_SINCE = [2017, 3] as const;

function hasNewCrunch(unityVersion: string): boolean {
  // '2019.4.40f1' gives 2019 and 4; the rest is not used. A missing part counts as 0, and one that
  // is not a number makes the comparisons false.
  const [year = 0, part = 0] = unityVersion.split('.').map(Number);
  // The part matters only within 2017: 2017.2 is refused, 2017.3 and 2018.1 are accepted.
  return year > CRUNCH_SINCE[0] || (year === CRUNCH_SINCE[0] && part >= CRUNCH_SINCE[1]);
}

/**
 * `decodeTexture2D` is not given the Unity version, so this is where old crunched textures are
 * told apart. Ask here before decoding.
 */
export const canDecode = (textureFormat: number, unityVersion: string): boolean =>
  CRUNCHED.includes(textureFormat) ? hasNewCrunch(unityVersion) : FORMATS.has(textureFormat);
export const canDecodeList = (graphicsFormat: number): boolean => FORMAT_OF_LIST.has(graphicsFormat);

/**
 * Halves and rounds down per level, but not below one pixel: a side of 5 gives 5, 2, 1, 1.
 */
const sizeAt = (side: number, level: number) => Math.max(1, side >> level);

function bytesAt({ bytes, isBlocks }: Format, width: number, height: number, level: number): number {
  const [w, h] = [sizeAt(width, level), sizeAt(height, level)];
  // Blocks at the edge count in full even if the picture fills only a part of them: 10 x 6 pixels
  // take 3 x 2 = 6 blocks.
  return isBlocks ? Math.ceil(w / BLOCK) * Math.ceil(h / BLOCK) * bytes : w * h * bytes;
}

/** The largest mipmap within `maxSize`, or the smallest there is. */
function levelFor(width: number, height: number, levels: number, maxSize: number): number {
  let level = 0;
  // 1024 x 512 with a `maxSize` of 256 stops at level 2, which is 256 x 128. A mipmap count of 0
  // or 1 stays at level 0.
  while (level < levels - 1 && Math.max(sizeAt(width, level), sizeAt(height, level)) > maxSize) level++;
  return level;
}

/**
 * Textures are stored from the bottom row up. Returns a new array; the length must be a multiple
 * of the row length.
 */
function flipped(data: Uint8Array, width: number): Uint8Array {
  const out = new Uint8Array(data.length);
  const row = width * 4;
  for (let at = 0; at < data.length; at += row) out.set(data.subarray(at, at + row), data.length - row - at);
  return out;
}

/**
 * 64-bit fields may arrive as bigint. Anything that is not a number becomes 0, which the callers
 * treat as missing.
 */
const whole = (value: unknown): number => (isNumber(value) || typeof value === 'bigint' ? Number(value) : 0);

/** The texture's bytes, or `range` of them, from its own fields or from a streamed file. */
function readBytes(
  fields: Fields,
  resolve: ResolveResource | null,
  range?: { readonly offset: number; readonly size: number },
): Uint8Array {
  const name = textOf(fields['m_Name']);
  const own = fields['image data'];
  const stream = recordOf(fields['m_StreamData']);
  const streamSize = whole(stream['size']);
  // The texture's own bytes go first. An empty array is returned only when there is no stream
  // either, so that the caller can name the fault with its sizes.
  if (own instanceof Uint8Array && (own.length > 0 || streamSize === 0)) {
    // A view of the same memory. `subarray` cuts at the end, so the result may be shorter than the
    // range.
    return range ? own.subarray(range.offset, range.offset + range.size) : own;
  }
  if (streamSize === 0) throw bundleFault(`${name} carries no image data`);
  const path = textOf(stream['path']);
  if (!resolve) throw bundleFault(`${name} streams from ${path} and no resource resolver was given`);
  const { offset, size } = range ?? { offset: 0, size: streamSize };
  // A range is relative to this texture's part of the resource file, and is kept within it: 32
  // bytes at 64 of a stream of 80 become 16. Past its end the size is 0, not negative.
  return resolve(path, whole(stream['offset']) + offset, Math.max(0, Math.min(size, streamSize - offset)));
}

/** Such a stream has its own mipmaps. */
function decodeCrunchedImage(stream: Uint8Array, maxSize: number): RgbaImage {
  // Size and mipmap count come from the stream's own header, not from the fields of the texture.
  const { width: fullWidth, height: fullHeight, levels } = readCrunchHeader(stream);
  const level = levelFor(fullWidth, fullHeight, levels, maxSize);
  const { hasAlpha, blocks } = decodeCrunched(stream, level);
  const [width, height] = [sizeAt(fullWidth, level), sizeAt(fullHeight, level)];
  // The unpacked stream consists of ordinary DXT blocks, so the decoders for those finish the
  // work.
  const data = (hasAlpha ? decodeDxt5 : decodeDxt1)(blocks, width, height);
  return { width, height, data: flipped(data, width) };
}

export function decodeTexture2D(
  fields: Fields,
  resolve: ResolveResource | null,
  { maxSize = Infinity }: DecodeOptions = {},
): RgbaImage {
  const name = textOf(fields['m_Name']);
  const number = whole(fields['m_TextureFormat']);
  // Must come before the lookup in `FORMATS`, which does not list the crunched formats and would
  // refuse them.
  if (CRUNCHED.includes(number)) {
    const stream = readBytes(fields, resolve);
    if (stream.length === 0) throw bundleFault(`${name} carries no image data`);
    return decodeCrunchedImage(stream, maxSize);
  }
  const format = FORMATS.get(number);
  if (!format) throw bundleFault(`${name} is TextureFormat ${number}, which this reader does not decode`);
  const [fullWidth, fullHeight] = [whole(fields['m_Width']), whole(fields['m_Height'])];
  if (fullWidth < 1 || fullHeight < 1) throw bundleFault(`${name} is ${fullWidth}x${fullHeight} pixels`);
  const level = levelFor(fullWidth, fullHeight, whole(fields['m_MipCount']), maxSize);
  const [width, height] = [sizeAt(fullWidth, level), sizeAt(fullHeight, level)];
  let offset = 0;
  // Mipmaps lie one after the other, largest first. For a 4 x 4 RGBA32 texture, level 2 starts at
  // 64 + 16 = 80 and has 4 bytes.
  for (let larger = 0; larger < level; larger++) offset += bytesAt(format, fullWidth, fullHeight, larger);
  const size = bytesAt(format, fullWidth, fullHeight, level);
  // Level 0 asks for no range and gets all bytes, including any smaller mipmaps behind it.
  const source = readBytes(fields, resolve, level > 0 ? { offset, size } : undefined);
  // Without this check the pixel loop would read past the end and fill the rest of the picture
  // with zeros.
  if (!format.isBlocks && source.length < size) {
    throw bundleFault(
      `${name} carries ${source.length} bytes for ${width}x${height} at ${format.bytes} bytes a texel`,
    );
  }
  return { width, height, data: flipped(format.decode(source, width, height), width) };
}

/** The layers of a texture array, each with the fields of a single texture, so that they can be decoded one by one. */
export function splitTexture2DArray(fields: Fields, resolve: ResolveResource | null): readonly Fields[] {
  const name = textOf(fields['m_Name']);
  const number = whole(fields['m_Format']);
  const format = FORMAT_OF_LIST.get(number);
  if (format === undefined) {
    throw bundleFault(`${name} is GraphicsFormat ${number}, which this reader does not decode`);
  }
  const bytes = readBytes(fields, resolve);
  const layers = whole(fields['m_Depth']);
  if (bytes.length === 0 || layers < 1) throw bundleFault(`${name} carries no image data`);
  // `m_DataSize` covers all layers together; if it is 0 or missing, the bytes at hand are divided
  // instead. 128 bytes in 2 layers give 64 each.
  const size = Math.floor((whole(fields['m_DataSize']) || bytes.length) / layers);
  if (size < 1) throw bundleFault(`${name} carries ${bytes.length} bytes for ${layers} layers`);
  // Each layer is a view into the shared bytes, so splitting copies no pixels. A stream has
  // already been resolved, so the layers carry no `m_StreamData`. With a mipmap count of 1, only
  // the largest image of a layer gets decoded.
  return Array.from({ length: layers }, (_, layer) => ({
    m_Name: layerName(name, layer),
    m_Width: fields['m_Width'],
    m_Height: fields['m_Height'],
    m_MipCount: 1,
    m_TextureFormat: format,
    'image data': bytes.subarray(layer * size, (layer + 1) * size),
  }));
}

/**
 * Layers count from 0: the first one of 'wall' is 'wall[0]'.
 */
export const layerName = (name: string, layer: number): string => `${name}[${layer}]`;
