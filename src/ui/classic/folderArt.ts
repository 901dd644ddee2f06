/** Fonts, frames and windows of the classic skin, taken from the data folder. */

import { CORVPalette, PALETTE_FILE } from '../../assets/classic/corvPalette';
import { FntFile } from '../../assets/classic/fntFile';
import { ImgFile } from '../../assets/classic/imgFile';
import { pixelFace } from '../../assets/classic/pixelFace';
import { folderChanged, getBytes } from '../../systems/data/dataSource';
import { compositeLayers } from '../../systems/data/pictures';
import { BANK_ART, type BankArt, loadBankWindowArt } from './bankArt';

/**
 * The folder's fonts by role. The large ones cover more alphabets. `rows` is chosen so that common text sizes
 * show each font pixel as one screen pixel.
 */
const FACES = {
  heading: { file: 'FONT0000.FNT', rows: 18 },
  text: { file: 'FONT0001.FNT', rows: 18 },
  small: { file: 'FONT0004.FNT', rows: 12 },
} as const;

const pictures = new Map<string, Promise<HTMLCanvasElement | null>>();

/** Reads an image; `name` is the file name without its extension. */
async function readPicture(name: string): Promise<HTMLCanvasElement> {
  const [bytes, palette] = await Promise.all([getBytes(`${name}.IMG`), getBytes(PALETTE_FILE)]);
  const image = compositeLayers([new ImgFile(name, bytes, new CORVPalette(palette)).getBitmap()]);
  if (!image) throw new Error(`${name} is empty`);
  return canvasOf(image.width, image.height, (context) => context.putImageData(image, 0, 0));
}

/** The images of the classic windows as data URLs. Null if the last attempt to read one failed. */
const windowImages = new Map<string, string | null>();
/** The window of inventory and trade. */
export const SHELVES_ART = 'INVE00I0';
export const TALK_ART = 'TALK01I0';
/** Windows that are loaded with the skin, so that they open without a delay. */
const PRELOADED_WINDOWS = [SHELVES_ART, TALK_ART, BANK_ART];

/** The image of a window, if it was read before. */
export const knownWindowImage = (name: string): string | null | undefined => windowImages.get(name);

/** Reads a window's image. Null, with one warning, if it is missing; the next call tries again. */
export async function readWindowImage(name: string): Promise<string | null> {
  const image = windowImages.get(name) ?? (await folderPicture(name))?.toDataURL() ?? null;
  windowImages.set(name, image);
  return image;
}

const bank: BankArt<HTMLCanvasElement> = { background: null, arrows: null };

/** The images of the classic bank window. */
export async function bankArt(): Promise<Readonly<BankArt<HTMLCanvasElement>>> {
  await loadBankWindowArt(bank, readPicture);
  return bank;
}

/** An image of the data folder, cached. Null, with one warning, if it is missing. */
export function folderPicture(name: string): Promise<HTMLCanvasElement | null> {
  let reading = pictures.get(name);
  if (!reading) {
    reading = readPicture(name).catch((error: unknown) => {
      console.warn(`[ui] ${name} is unavailable; the plain window stands in:`, error);
      pictures.delete(name);
      return null;
    });
    pictures.set(name, reading);
  }
  return reading;
}

function canvasOf(
  width: number,
  height: number,
  draw: (context: CanvasRenderingContext2D) => void,
): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (context) draw(context);
  return canvas;
}

async function applyFont(role: keyof typeof FACES): Promise<void> {
  const { file, rows } = FACES[role];
  try {
    const font = new FntFile().load(await getBytes(file), file);
    document.fonts.add(await new FontFace(`folder-${role}`, pixelFace(font, rows)).load());
  } catch (error) {
    console.warn(`[ui] the ${role} face did not load - the skin's own letters stand:`, error);
  }
}

/** The frame's border in pixels of the source image, and the part of the wood that is repeated. */
const BORDER = 12;
const WOOD = { left: 14, top: 82, width: 60, height: 52 } as const;

/**
 * Builds a frame for windows of any size from a small image: its corners, its sides and a piece of its wood.
 */
function cutFrame(picture: HTMLCanvasElement): string {
  const { left, top, width, height } = WOOD;
  const right = picture.width - BORDER;
  const bottom = picture.height - BORDER;
  const columns = [
    [0, BORDER, 0],
    [left, width, BORDER],
    [right, BORDER, BORDER + width],
  ] as const;
  const rows = [
    [0, BORDER, 0],
    [top, height, BORDER],
    [bottom, BORDER, BORDER + height],
  ] as const;
  const frame = canvasOf(width + BORDER * 2, height + BORDER * 2, (context) => {
    for (const [fromX, wide, x] of columns)
      for (const [fromY, high, y] of rows)
        context.drawImage(picture, fromX, fromY, wide, high, x, y, wide, high);
  });
  return `url(${frame.toDataURL()})`;
}

let applying: Promise<void> | undefined;

/** Applies the folder's fonts and frames. What is missing keeps the skin's own look. */
export function applyFolderArt(): Promise<void> {
  applying ??= (async () => {
    const { style } = document.documentElement;
    const [frame, button] = await Promise.all([
      folderPicture('ITEM00I0'),
      folderPicture('INVE01I0'),
      ...Object.keys(FACES).map((role) => applyFont(role as keyof typeof FACES)),
      ...PRELOADED_WINDOWS.map(readWindowImage),
    ]);
    if (frame) style.setProperty('--folder-frame', cutFrame(frame));
    if (button) style.setProperty('--folder-button', `url(${button.toDataURL()})`);
  })();
  return applying;
}

// The menu appears before a data folder is chosen.
folderChanged.on(() => {
  pictures.clear();
  windowImages.clear();
  if (!applying) return;
  applying = undefined;
  void applyFolderArt();
});
