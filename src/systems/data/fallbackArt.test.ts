/*
 * Tests how `readArchive` chooses between the folder's textures and the game's own. Pixel values
 * and palette shades differ by source, so a pair such as 1 and 10 shows where a picture and its
 * colours came from.
 */
import { expect, it } from 'vitest';
import { encodePicture, writePictures } from '../../assets/classic/baseImageFile';
import { CORVPalette } from '../../assets/classic/corvPalette';
import { readArchive } from './fallbackArt';

const colours = (shade: number) => ({ rgb: new Uint8Array(768).fill(shade) });
const pictures = (...pixels: readonly number[]) =>
  writePictures(
    pixels.map((pixel) =>
      encodePicture({
        framesPerSecond: 1,
        worldWidth: 1,
        worldHeight: 1,
        glows: false,
        frames: [{ width: 1, height: 1, data: Uint8Array.of(pixel), palette: null }],
      }),
    ),
  );
const missing = async (name: string): Promise<Uint8Array> => {
  throw new Error(`${name}: 404`);
};

it.each<[what: string, folder: boolean, own: boolean, shown: readonly number[] | string]>([
  ["uses the folder's texture, with its colours", true, true, [1, 10]],
  ["falls back to the game's own texture, with its own colours", false, true, [2, 20]],
  ["reports the folder's error if both are missing", false, false, 'TEXTURE.1500'],
])('%s', async (_, folder, own, shown) => {
  // The game's reader is asked for both the archive and the palette, so it answers by name.
  const readOwn = async (name: string) =>
    name.startsWith('TEXTURE') ? pictures(2, 3) : CORVPalette.write(colours(20));
  const reading = readArchive(
    1500,
    colours(10),
    folder ? async () => pictures(1) : missing,
    own ? readOwn : missing,
  );
  // With both readers failing, the rejection must name the archive.
  if (typeof shown === 'string') await expect(reading).rejects.toThrow(shown);
  else {
    const archive = await reading;
    const [frame, newest] = [0, 1].map((record) => archive.getRecord(record).frames[0]!);
    // The folder's archive has one record and the game's has two, so record 1 is added with pixel
    // 3 and keeps shade 20.
    expect([frame!.data?.[0], frame!.palette?.rgb[0]]).toEqual(shown);
    // An older folder lacks the newest item.
    expect([archive.recordCount, newest!.data?.[0], newest!.palette?.rgb[0]]).toEqual([2, 3, 20]);
  }
});
