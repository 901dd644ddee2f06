/** An image of the whole map, with light from the north-west, borders, roads and places. */

import type { MapsFile } from '../../../src/assets/classic/mapsFile';
import type { WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import { CLIMATE, LOCATION } from '../../../src/core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { baseElevation } from '../../../src/land/ground/elevation';

type Colour = readonly [red: number, green: number, blue: number];

const LAND: Readonly<Record<number, Colour>> = {
  [CLIMATE.Sea]: [52, 92, 130],
  [CLIMATE.Desert]: [214, 184, 124],
  [CLIMATE.Badlands]: [176, 128, 88],
  [CLIMATE.Mountains]: [150, 148, 152],
  [CLIMATE.Jungle]: [62, 118, 58],
  [CLIMATE.Marsh]: [96, 112, 78],
  [CLIMATE.Steppe]: [186, 176, 108],
  [CLIMATE.Highlands]: [134, 150, 96],
  [CLIMATE.Woodlands]: [92, 138, 74],
  [CLIMATE.Moor]: [128, 126, 92],
};

/** Size of a map pixel in the image. */
const SCALE = 2;

export function drawMap(
  maps: MapsFile,
  woods: WoodsWldReader,
): { width: number; height: number; rgb: Uint8Array } {
  const width = WORLD_WIDTH * SCALE;
  const height = WORLD_HEIGHT * SCALE;
  const rgb = new Uint8Array(width * height * 3);
  const paint = (x: number, y: number, colour: Colour, light = 1) => {
    rgb.set(
      colour.map((part) => Math.min(255, Math.max(0, part * light))),
      (y * width + x) * 3,
    );
  };
  const heightAt = (x: number, y: number) => baseElevation(woods.getHeightMapValue(x, y));

  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const px = Math.floor(x / SCALE);
      const py = Math.floor(y / SCALE);
      const slope = heightAt(px, py) - heightAt(px - 1, py - 1);
      const region = maps.getRegionIndex(px, py);
      const border = region !== maps.getRegionIndex(px + 1, py) || region !== maps.getRegionIndex(px, py + 1);
      const sea = maps.getClimateIndex(px, py) === CLIMATE.Sea;
      const light = sea ? 1 + heightAt(px, py) / 80 : 1 + Math.max(-0.5, Math.min(0.5, slope / 90));
      paint(x, y, LAND[maps.getClimateIndex(px, py)] ?? [255, 0, 255], border && !sea ? light * 0.75 : light);
      const pixel = py * WORLD_WIDTH + px;
      if (maps.planes.roads[pixel]) paint(x, y, [110, 60, 40]);
      else if (maps.planes.tracks[pixel] && (x + y) % 2 === 0) paint(x, y, [120, 80, 50]);
    }
  }
  for (const region of maps.regions) {
    for (const { mapId, locationType, dungeonType, discovered } of region.mapTable) {
      const x = (mapId % WORLD_WIDTH) * SCALE;
      const y = Math.floor(mapId / WORLD_WIDTH) * SCALE;
      const city = locationType === LOCATION.City;
      const colour: Colour = city ? [250, 240, 200] : dungeonType === null ? [230, 200, 120] : [170, 30, 40];
      const size = city ? (discovered ? 3 : 2) : 1;
      for (let j = 0; j < size; j++) for (let i = 0; i < size; i++) paint(x + i, y + j, colour);
    }
  }
  return { width, height, rgb };
}
