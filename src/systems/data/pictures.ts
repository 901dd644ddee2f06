/** Pictures of the data folder for windows: faces, things, the figure that wears them. */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import type { TextureFile } from '../../assets/classic/textureFile';
import { type Bitmap, MASK_INDEX } from '../../assets/records';
import { folderChanged, getBytes } from './dataSource';
import { readArchive } from './standInArt';

const archives = new Map<number, TextureFile | null>();
const underWay = new Map<number, Promise<TextureFile | null>>();
// The menu shows faces before there is a folder.
folderChanged.on(() => {
  archives.clear();
  underWay.clear();
});

/** The archive if it was read before; undefined until then, null when the folder lacks it. */
export const knownArchive = (archive: number): TextureFile | null | undefined => archives.get(archive);

export function pictureArchive(archive: number): Promise<TextureFile | null> {
  let reading = underWay.get(archive);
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
    underWay.set(archive, reading);
  }
  return reading;
}

/** Lays pictures of one size over each other, the first at the bottom. */
export function layTogether(layers: readonly Bitmap[]): ImageData | null {
  const [first] = layers;
  if (!first || first.width === 0 || first.height === 0) return null;
  const image = new ImageData(first.width, first.height);
  const pixels = image.data;
  for (const { data, palette, width, height } of layers) {
    if (!data || !palette || width !== first.width || height !== first.height) continue;
    const { rgb } = palette;
    for (let pixel = 0; pixel < data.length; pixel++) {
      const index = data[pixel]!;
      if (index === MASK_INDEX) continue;
      pixels[pixel * 4] = rgb[index * 3]!;
      pixels[pixel * 4 + 1] = rgb[index * 3 + 1]!;
      pixels[pixel * 4 + 2] = rgb[index * 3 + 2]!;
      pixels[pixel * 4 + 3] = 255;
    }
  }
  return image;
}
