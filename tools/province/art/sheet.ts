/** Contact sheets: many images side by side, for visual checks. */

import { type Bitmap, MASK_INDEX, type Palette } from '../../../src/assets/records';
import { encodePng } from './png';

/**
 * Places the images first, since the sheet's height is known only after the last row, then fills
 * an RGB buffer with the ground colour, copies each image in through the palette, and enlarges the
 * result for PNG encoding.
 */
const GROUND = [96, 104, 92];
const GAP = 6;

export interface SheetItem {
  readonly picture: Bitmap;
  /** Repetitions in both directions, to check that the texture tiles. */
  readonly repeat?: number;
}

/** Arranges the images in rows up to `width` wide. Returns a PNG, scaled by `zoom`. */
export function drawSheet(items: readonly SheetItem[], palette: Palette, width: number, zoom = 1): Buffer {
  const places: { item: SheetItem; x: number; y: number }[] = [];
  let x = GAP;
  let y = GAP;
  let rowHeight = 0;
  for (const item of items) {
    const repeat = item.repeat ?? 1;
    // With a width of 100, two images 40 wide land at x = 6 and x = 52, as 52 + 40 + 6 = 98 still
    // fits; a third starts a new row. The check on `x` keeps an image at the start of a row from
    // leaving an empty row above it.
    if (x + item.picture.width * repeat + GAP > width && x > GAP) {
      x = GAP;
      y += rowHeight + GAP;
      rowHeight = 0;
    }
    places.push({ item, x, y });
    x += item.picture.width * repeat + GAP;
    rowHeight = Math.max(rowHeight, item.picture.height * repeat);
  }
  const sheet = new Uint8Array(width * (y + rowHeight + GAP) * 3);
  for (let at = 0; at < sheet.length; at++) sheet[at] = GROUND[at % 3]!;
  for (const place of places) lay(sheet, width, palette, place.item, place.x, place.y);
  return encodePng(width * zoom, (sheet.length / width / 3) * zoom, enlarge(sheet, width, zoom));
}

function lay(
  sheet: Uint8Array,
  sheetWidth: number,
  palette: Palette,
  item: SheetItem,
  left: number,
  top: number,
): void {
  const { width, height, data } = item.picture;
  const repeat = item.repeat ?? 1;
  for (let y = 0; y < height * repeat; y++) {
    for (let x = 0; x < width * repeat; x++) {
      // The remainders repeat the picture. Without data, every pixel counts as masked, so the
      // ground colour stays visible.
      const index = data?.[(y % height) * width + (x % width)] ?? MASK_INDEX;
      if (index === MASK_INDEX) continue;
      sheet.set(palette.rgb.subarray(index * 3, index * 3 + 3), ((top + y) * sheetWidth + left + x) * 3);
    }
  }
}

function enlarge(rgb: Uint8Array, width: number, zoom: number): Uint8Array {
  if (zoom === 1) return rgb;
  const height = rgb.length / width / 3;
  const result = new Uint8Array(rgb.length * zoom * zoom);
  for (let y = 0; y < height * zoom; y++) {
    for (let x = 0; x < width * zoom; x++) {
      // Nearest source pixel, without blending: at zoom 2, columns 4 and 5 both read column 2.
      // This needs a whole-number zoom.
      const from = (Math.floor(y / zoom) * width + Math.floor(x / zoom)) * 3;
      result.set(rgb.subarray(from, from + 3), (y * width * zoom + x) * 3);
    }
  }
  return result;
}
