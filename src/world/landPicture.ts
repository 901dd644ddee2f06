/** The whole land as a picture, a pixel a map pixel: climates as washes of colour, heights as light and shade. */

import { WOODS_FILE, WoodsWldReader } from '../assets/classic/woodsFile';
import { CLIMATE, type Climate } from '../core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../core/units';
import type { WorldData } from '../scenes/worldData';

type Colour = readonly [red: number, green: number, blue: number];

const WASHES: Readonly<Record<Climate, Colour>> = {
  [CLIMATE.Sea]: [150, 170, 172],
  [CLIMATE.Desert]: [228, 202, 142],
  [CLIMATE.Badlands]: [212, 172, 124],
  [CLIMATE.Mountains]: [196, 186, 166],
  [CLIMATE.Jungle]: [160, 176, 110],
  [CLIMATE.Marsh]: [170, 174, 128],
  [CLIMATE.Steppe]: [212, 200, 134],
  [CLIMATE.Highlands]: [192, 192, 138],
  [CLIMATE.Woodlands]: [176, 190, 124],
  [CLIMATE.Moor]: [190, 178, 142],
};
/** How much darker the land is where it meets the sea. */
const SHORE = 52;
/** How much steeper land looks than it is. */
const RELIEF = 2.2;

export async function landPicture({ maps, readFile }: WorldData): Promise<ImageData> {
  const heights = new WoodsWldReader();
  heights.load(await readFile(WOODS_FILE));
  const image = new ImageData(WORLD_WIDTH, WORLD_HEIGHT);
  const { climates } = maps.planes;
  for (let y = 0; y < WORLD_HEIGHT; y++) {
    for (let x = 0; x < WORLD_WIDTH; x++) {
      const place = y * WORLD_WIDTH + x;
      const climate = climates[place] as Climate;
      const isSea = climate === CLIMATE.Sea;
      const wash = WASHES[climate] ?? WASHES[CLIMATE.Sea];
      const isShore =
        !isSea && [1, -1, WORLD_WIDTH, -WORLD_WIDTH].some((step) => climates[place + step] === CLIMATE.Sea);
      // The light falls from the north-west.
      const slope = isSea
        ? 0
        : heights.getHeightMapValue(x, y) - heights.getHeightMapValue(Math.max(0, x - 1), Math.max(0, y - 1));
      const light = Math.max(-46, Math.min(34, slope * RELIEF)) - (isShore ? SHORE : 0);
      for (const [channel, value] of wash.entries()) {
        image.data[place * 4 + channel] = Math.max(0, Math.min(255, value + light));
      }
      image.data[place * 4 + 3] = 255;
    }
  }
  return image;
}
