/** Texture archives in which pictures of the player's own stand in for some, in the colours that everything is painted with. */

import { TextureFile } from '../../assets/classic/textureFile';
import { type Bitmap, MASK_INDEX, type Palette, type TextureRecord } from '../../assets/records';
import { packChanged, packFile, packNames, textureKey } from './packs';

/** Pictures of one size share an array on the graphics card: larger ones would take too much of it. */
const MOST_PIXELS = 256;
/** Of a colour's bits those that tell it from its neighbours. */
const KEPT_BITS = 5;

let names: Promise<readonly string[]> | null = null;
packChanged.on((pack) => {
  if (pack === 'textures') names = null;
});

/** The pack's pictures for an archive, by their keys. */
export async function packPictures(archive: number): Promise<ReadonlyMap<string, ImageBitmap>> {
  names ??= packNames('textures');
  const own = (await names).filter((name) => name.startsWith(`${archive}_`));
  const pictures = new Map<string, ImageBitmap>();
  await Promise.all(
    own.map(async (name) => {
      const file = await packFile('textures', name);
      const picture = file && (await createImageBitmap(file).catch(() => null));
      if (picture) pictures.set(name, picture);
      else console.warn(`[packs] the picture ${name} cannot be read; the game's own stays`);
    }),
  );
  return pictures;
}

/** The palette's nearest colour to each one that has been asked for. */
function nearestIn({ rgb }: Palette): (red: number, green: number, blue: number) => number {
  const known = new Map<number, number>();
  return (red, green, blue) => {
    const lost = 8 - KEPT_BITS;
    const key = ((red >> lost) << (2 * KEPT_BITS)) | ((green >> lost) << KEPT_BITS) | (blue >> lost);
    const before = known.get(key);
    if (before !== undefined) return before;
    let [best, least] = [0, Infinity];
    for (let index = 0; index < MASK_INDEX; index++) {
      const away =
        (rgb[index * 3]! - red) ** 2 + (rgb[index * 3 + 1]! - green) ** 2 + (rgb[index * 3 + 2]! - blue) ** 2;
      if (away < least) [best, least] = [index, away];
    }
    known.set(key, best);
    return best;
  };
}

export class RepaintedFile extends TextureFile {
  readonly #nearest: ReturnType<typeof nearestIn>;

  constructor(
    archive: number,
    bytes: Uint8Array,
    private readonly palette: Palette,
    private readonly pictures: ReadonlyMap<string, ImageBitmap>,
  ) {
    super(archive, bytes, palette);
    this.#nearest = nearestIn(palette);
  }

  override getRecord(record: number): TextureRecord {
    const own = super.getRecord(record);
    const pictures = own.frames.map((_, frame) => this.pictures.get(textureKey(this.archive, record, frame)));
    const [first] = pictures;
    if (pictures.every((picture) => !picture)) return own;
    // All frames have one size: that of the new pictures only where all of them are new.
    const { width, height } = first && pictures.every(Boolean) ? sizeOf(first) : own.frames[0]!;
    const frames = own.frames.map((frame, at) =>
      pictures[at] ? this.#paint(pictures[at], width, height) : frame,
    );
    return { ...own, frames };
  }

  #paint(picture: ImageBitmap, width: number, height: number): Bitmap {
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.drawImage(picture, 0, 0, width, height);
    const pixels = context.getImageData(0, 0, width, height).data;
    const data = new Uint8Array(width * height).map((_, pixel) => {
      const at = pixel * 4;
      return pixels[at + 3]! < 128
        ? MASK_INDEX
        : this.#nearest(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!);
    });
    return { width, height, data, palette: this.palette };
  }
}

function sizeOf({ width, height }: ImageBitmap): { readonly width: number; readonly height: number } {
  const scale = Math.min(1, MOST_PIXELS / Math.max(width, height));
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}
