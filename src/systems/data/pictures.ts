/** Images of the data folder for windows: faces, items, and the figure in the inventory. */

import { inSizeOf } from '../../assets/bitmaps';
import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import type { TextureFile } from '../../assets/classic/textureFile';
import { type Bitmap, MASK_INDEX } from '../../assets/records';
import { packChanged } from '../packs/packs';
import { folderChanged, getBytes } from './dataSource';
import { readArchive } from './fallbackArt';

const archives = new Map<number, TextureFile | null>();
const pendingReads = new Map<number, Promise<TextureFile | null>>();
const clearCache = () => {
  archives.clear();
  pendingReads.clear();
};
// The menu shows faces before a data folder is chosen.
folderChanged.on(clearCache);
packChanged.on(clearCache);

/** The cached archive; undefined if it was not loaded yet, null if it does not exist. */
export const knownArchive = (archive: number): TextureFile | null | undefined => archives.get(archive);

export function pictureArchive(archive: number): Promise<TextureFile | null> {
  let reading = pendingReads.get(archive);
  if (!reading) {
    reading = getBytes(PALETTE_FILE)
      .then((palette) => readArchive(archive, new CORVPalette(palette), getBytes))
      .catch((error: unknown) => {
        console.warn(`[pictures] the pictures ${archive} cannot be read:`, error);
        return null;
      })
      .then((file) => {
        archives.set(archive, file);
        return file;
      });
    pendingReads.set(archive, reading);
  }
  return reading;
}

/** Draws layers on top of each other, the first at the bottom. All are scaled to its size. */
export function compositeLayers(layers: readonly Bitmap[]): ImageData | null {
  const [first] = layers;
  if (!first || first.width === 0 || first.height === 0) return null;
  const image = new ImageData(first.width, first.height);
  const pixels = image.data;
  for (const layer of layers) {
    const { data, palette, colours } = inSizeOf(first, layer);
    if (!data || !palette) continue;
    const from = colours ?? palette.rgb;
    for (let pixel = 0; pixel < data.length; pixel++) {
      const index = data[pixel]!;
      if (index === MASK_INDEX) continue;
      const at = colours ? pixel * 4 : index * 3;
      pixels[pixel * 4] = from[at]!;
      pixels[pixel * 4 + 1] = from[at + 1]!;
      pixels[pixel * 4 + 2] = from[at + 2]!;
      pixels[pixel * 4 + 3] = 255;
    }
  }
  return image;
}
