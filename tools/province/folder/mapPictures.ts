/** Paints the classic travel map: hills lit from the north-west, coasts and borders. */

import { encodePicture, writePictures } from '../../../src/assets/classic/baseImageFile';
import type { MapPlanes } from '../../../src/assets/classic/mapsFile';
import type { RegionRecord } from '../../../src/assets/records';
import { CLIMATE } from '../../../src/core/codes/places';
import { clamp } from '../../../src/core/maths/scalar';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { type MapSheet, PROVINCE_SHEET, regionSheets } from '../../../src/land/places/mapSheets';
import { hash } from '../art/noise';
import { colour, RAMP, type Ramp } from '../art/palette';

/**
 * The planes and the heights share one layout, row by row, so an index from `pixelAt` fits all of
 * them.
 */
interface Land {
  readonly planes: Pick<MapPlanes, 'climates' | 'regions'>;
  /** One byte per map pixel. */
  readonly heights: Uint8Array;
}

/**
 * Base shades, before slopes and neighbours change them. Climates without an entry, the sea among
 * them, make `paint` look further.
 */
const INKS: Readonly<Partial<Record<number, readonly [ramp: Ramp, shade: number]>>> = {
  [CLIMATE.Desert]: [RAMP.straw, 11],
  [CLIMATE.Badlands]: [RAMP.brick, 10],
  [CLIMATE.Mountains]: [RAMP.stone, 10],
  [CLIMATE.Jungle]: [RAMP.grass, 7],
  [CLIMATE.Marsh]: [RAMP.olive, 7],
  [CLIMATE.Steppe]: [RAMP.olive, 12],
  [CLIMATE.Highlands]: [RAMP.olive, 10],
  [CLIMATE.Woodlands]: [RAMP.grass, 10],
  [CLIMATE.Moor]: [RAMP.tan, 10],
};
/**
 * The sea keeps this shade exactly, since `paint` gives it neither slope light nor the darkening
 * of neighbours.
 */
const SEA: readonly [Ramp, number] = [RAMP.blue, 6];
const BORDER = colour(RAMP.wood, 2);
/** Picture pixels for each map pixel. */
const REGION_SCALE = 2;
/**
 * One picture pixel stands for three map pixels in both directions.
 */
const PROVINCE_SCALE = 1 / 3;
/** Difference in height that is lit by one more shade, and the most shades that slopes differ by. */
const SLOPE_PER_SHADE = 14;
const MAX_SLOPE_SHADES = 2;
/** Shades by which neighbouring regions are darker than the picture's own. */
const NEIGHBOUR_SHADES = 3;

/**
 * Pictures are painted only when the caller asks for the next one. The province comes first, with
 * no region of its own, so nothing on it is darkened as a neighbour.
 */
export function* mapPictures(
  land: Land,
  regions: readonly RegionRecord[],
): Generator<readonly [name: string, bytes: Uint8Array<ArrayBuffer>]> {
  yield paint(land, PROVINCE_SHEET, PROVINCE_SCALE, null);
  for (const { index } of regions)
    for (const sheet of regionSheets(land.planes.regions, index))
      yield paint(land, sheet, REGION_SCALE, index);
}

function paint(land: Land, sheet: MapSheet, scale: number, own: number | null) {
  const [width, height] = [Math.round(sheet.width * scale), Math.round(sheet.height * scale)];
  const { climates, regions } = land.planes;
  const data = new Uint8Array(width * height);
  // Signed 16-bit numbers, because the sea is marked with -1, which must differ from any region
  // byte.
  const owners = new Int16Array(width * height);
  for (let row = 0, place = 0; row < height; row++) {
    for (let column = 0; column < width; column++, place++) {
      // Samples lie at the centres of picture pixels. At scale 2, columns 0 and 1 read `left` +
      // 0.25 and + 0.75; at scale 1/3, column 0 reads `left` + 1.5, the middle of three map
      // pixels.
      const x = sheet.left + (column + 0.5) / scale;
      const y = sheet.top + (row + 0.5) / scale;
      // Climates fade into each other, coasts and borders are smooth.
      const blur = (hash(column, row, 7) - 0.5) * 1.6;
      const isSea = strongest(climates, x, y) === CLIMATE.Sea;
      const owner = isSea ? -1 : strongest(regions, x, y);
      owners[place] = owner;
      const fading = climates[pixelAt(x + blur, y + blur)]!;
      // Near a coast the shifted sample can land in the sea, which has no ink. The unshifted
      // climate then decides, and straw is the last resort.
      const [ramp, shade] = isSea
        ? SEA
        : (INKS[fading] ?? INKS[strongest(climates, x, y)] ?? [RAMP.straw, 10]);
      // Rows run southwards, so this is the south-east height minus the north-west one: positive
      // where the ground faces the light.
      const slope = land.heights[pixelAt(x + 1, y + 1)]! - land.heights[pixelAt(x - 1, y - 1)]!;
      // A difference of 21 gives 1.5 shades, and one of -60 is held at -2.
      const light = isSea ? 0 : clamp(slope / SLOPE_PER_SHADE, -MAX_SLOPE_SHADES, MAX_SLOPE_SHADES);
      const isNeighbour = own !== null && owner !== own && !isSea;
      // Only the left and upper pixels are compared, as the others have no owner yet. The checks
      // for 0 keep the first column from being compared with the end of the previous row.
      const atBorder =
        (column > 0 && owners[place - 1] !== owner) || (row > 0 && owners[place - width] !== owner);
      // A neighbour's woodland on a slope of 28 gets shade 10 + 2 - 3 = 9.
      data[place] = atBorder ? BORDER : colour(ramp, shade + light - (isNeighbour ? NEIGHBOUR_SHADES : 0));
    }
  }
  const frames = [{ width, height, data, palette: null }];
  const picture = { frames, framesPerSecond: 0, worldWidth: 1, worldHeight: 1, glows: false };
  return [`${sheet.name}.IMG`, writePictures([encodePicture(picture)])] as const;
}

/**
 * Points beyond the map read the nearest edge pixel, so slopes and corners need no checks of their
 * own.
 */
const pixelAt = (x: number, y: number): number =>
  clamp(Math.floor(y), 0, WORLD_HEIGHT - 1) * WORLD_WIDTH + clamp(Math.floor(x), 0, WORLD_WIDTH - 1);

/** The value with the greatest weight among the four map pixels around a point. */
function strongest(plane: Uint8Array, x: number, y: number): number {
  // Half a pixel is taken off because weights count from pixel centres. For x = 10.25, `left` is 9
  // and `right` 0.75, so pixel 10 weighs three times as much as pixel 9.
  const [left, top] = [Math.floor(x - 0.5), Math.floor(y - 0.5)];
  const [right, below] = [x - 0.5 - left, y - 0.5 - top];
  const corners = [
    [plane[pixelAt(left, top)]!, (1 - right) * (1 - below)],
    [plane[pixelAt(left + 1, top)]!, right * (1 - below)],
    [plane[pixelAt(left, top + 1)]!, (1 - right) * below],
    [plane[pixelAt(left + 1, top + 1)]!, right * below],
  ] as const;
  // Equal corners add up and can outvote the nearest one: with weights 0.36, 0.24, 0.24 and 0.16,
  // three equal corners win by 0.64. This rounds off the steps of the map pixels.
  const weightOf = (value: number) =>
    corners.reduce((sum, [other, weight]) => (other === value ? sum + weight : sum), 0);
  let [best, most] = [corners[0][0], 0];
  for (const [value] of corners) {
    const weight = weightOf(value);
    // On a tie the earlier corner stays, so the result does not depend on chance.
    if (weight > most) [best, most] = [value, weight];
  }
  return best;
}
