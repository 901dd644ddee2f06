/** Texture archives in which the player's own images replace some textures. */

import { boxDownscaleRgba, type RgbaImage } from '../../assets/bundles/downscale';
import type { PicturePlace } from '../../assets/bundles/unityBundle';
import { TextureFile } from '../../assets/classic/textureFile';
import { type Bitmap, MASK_INDEX, type Palette, type TextureRecord } from '../../assets/records';
import { getPref } from '../settings/uiPrefs';
import { decodeFromBundle } from '../workers/bundles';
import { type Corvmod, corvmodFile } from './corvmodStore';
import { type ModPicture, modPictures } from './corvmodTextures';
import { packChanged, packFile, packNames, textureKey } from './packs';

type Pictures = ReadonlyMap<string, RgbaImage>;

/** Maximum side length in pixels; larger images would need too much GPU memory. */
const MAX_PIXELS = 1024;
/** Memory in bytes for all replaced images of an archive. With many images, each is scaled down. */
const MAX_ARCHIVE_BYTES = 8e6;
const SOLID = 128;

/** Keys of single image files, which have priority, and images of mods. */
let own: Promise<readonly [loose: readonly string[], mods: ReadonlyMap<string, ModPicture>]> | null = null;
packChanged.on((pack) => {
  if (pack === 'textures') own = null;
});

/** A power of two, as halving loses the least quality, and images of one size can share a texture array. */
const maxPixels = (pictures: number) =>
  Math.min(
    getPref('textureDetail') || MAX_PIXELS,
    2 ** Math.floor(Math.log2(Math.sqrt(MAX_ARCHIVE_BYTES / 4 / Math.max(1, pictures)))),
  );

/** The player's images for an archive, by key. */
async function packPictures(archive: number): Promise<Pictures> {
  own ??= Promise.all([packNames('textures'), modPictures()]);
  const [loose, mods] = await own;
  const isOurs = (key: string) => key.startsWith(`${archive}_`);
  const keys = loose.filter(isOurs);
  const rest = [...mods].filter(([key]) => isOurs(key) && !keys.includes(key));
  const maxSize = maxPixels(keys.length + rest.length);
  const pictures = new Map<string, RgbaImage>();
  await Promise.all([
    ...keys.map(async (key) => {
      const picture = await loosePicture(key, maxSize);
      if (picture) pictures.set(key, picture);
    }),
    ...[...new Set(rest.map(([, { mod }]) => mod))].map(async (mod) => {
      const wanted = rest.filter(([, one]) => one.mod === mod);
      const places = wanted.map(([, { picture }]) => picture);
      const found = await bundledPictures(mod, places, maxSize);
      for (const [at, picture] of found.entries()) {
        if (typeof picture !== 'string') pictures.set(wanted[at]![0], picture);
        else console.warn(`[packs] ${mod.title}: ${picture}; the game's own picture stays`);
      }
    }),
  ]);
  return pictures;
}

async function loosePicture(key: string, maxSize: number): Promise<RgbaImage | null> {
  const file = await packFile('textures', key);
  const picture = file && (await createImageBitmap(file).catch(() => null));
  if (!picture) {
    console.warn(`[packs] the picture ${key} cannot be read; the game's own stays`);
    return null;
  }
  const scale = Math.min(1, maxSize / Math.max(picture.width, picture.height));
  const width = Math.max(1, Math.round(picture.width * scale));
  const height = Math.max(1, Math.round(picture.height * scale));
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  return { width, height, data: new Uint8Array(context.getImageData(0, 0, width, height).data.buffer) };
}

/** Images of a mod, or error messages for those that cannot be decoded. Empty if its file cannot be read. */
export async function bundledPictures(
  { title, fingerprint }: Corvmod,
  places: readonly PicturePlace[],
  maxSize: number,
): Promise<readonly (RgbaImage | string)[]> {
  try {
    const file = await corvmodFile(title);
    if (!file) throw new Error('its file has gone');
    return await decodeFromBundle({ bundle: `${title} ${fingerprint}`, file, places, maxSize });
  } catch (error) {
    console.warn(`[packs] the texture mod ${title} cannot be read; the game's own pictures stay:`, error);
    return [];
  }
}

/** Number of bits per colour channel that are compared when searching the palette. */
const KEPT_BITS = 5;
const LOST_BITS = 8 - KEPT_BITS;

/** Returns a function that finds the nearest palette colour. Results are cached. */
function nearestIn({ rgb }: Palette): (red: number, green: number, blue: number) => number {
  const known = new Uint8Array(1 << (3 * KEPT_BITS)).fill(MASK_INDEX);
  return (red, green, blue) => {
    const key =
      ((red >> LOST_BITS) << (2 * KEPT_BITS)) | ((green >> LOST_BITS) << KEPT_BITS) | (blue >> LOST_BITS);
    if (known[key] !== MASK_INDEX) return known[key]!;
    let [best, least] = [0, Infinity];
    for (let index = 0; index < MASK_INDEX; index++) {
      const away =
        (rgb[index * 3]! - red) ** 2 + (rgb[index * 3 + 1]! - green) ** 2 + (rgb[index * 3 + 2]! - blue) ** 2;
      if (away < least) [best, least] = [index, away];
    }
    known[key] = best;
    return best;
  };
}

export class RepaintedFile extends TextureFile {
  #nearest: ReturnType<typeof nearestIn> | null = null;
  #pictures: Pictures = new Map();
  #looks = 0;

  constructor(
    archive: number,
    bytes: Uint8Array,
    private readonly palette: Palette,
  ) {
    super(archive, bytes, palette);
  }

  /** Loads the player's current images for this archive. Records read afterwards contain them. */
  async reloadPacks(): Promise<void> {
    const look = ++this.#looks;
    const pictures = await packPictures(this.archive);
    // Another call may have started meanwhile.
    if (look === this.#looks) this.#pictures = pictures;
  }

  override getRecord(record: number): TextureRecord {
    const plain = super.getRecord(record);
    if (this.#pictures.size === 0) return plain;
    const pictures = plain.frames.map((_, frame) =>
      this.#pictures.get(textureKey(this.archive, record, frame)),
    );
    const [first] = pictures;
    if (pictures.every((picture) => !picture)) return plain;
    // All frames must have one size. Use that of the new images only if all frames are replaced.
    const { width, height } = first && pictures.every(Boolean) ? first : plain.frames[0]!;
    const frames = plain.frames.map((frame, at) =>
      pictures[at] ? this.#paint(boxDownscaleRgba(pictures[at], width, height)) : frame,
    );
    return { ...plain, frames };
  }

  #paint({ width, height, data: from }: RgbaImage): Bitmap {
    this.#nearest ??= nearestIn(this.palette);
    const data = new Uint8Array(width * height).fill(MASK_INDEX);
    const colours = new Uint8Array(from.length);
    for (let pixel = 0, at = 0; pixel < data.length; pixel++, at += 4) {
      // In the world, pixels are either opaque or transparent.
      if (from[at + 3]! < SOLID) continue;
      for (let part = 0; part < 3; part++) colours[at + part] = from[at + part]!;
      colours[at + 3] = 255;
      data[pixel] = this.#nearest(from[at]!, from[at + 1]!, from[at + 2]!);
    }
    return { width, height, data, palette: this.palette, colours };
  }
}
