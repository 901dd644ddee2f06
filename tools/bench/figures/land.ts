/**
 * Measures how long the workers take to build terrain. A walking player enters a new map pixel every few minutes, a
 * rider sooner.
 */

import { readFileSync } from 'node:fs';
import { WOODS_FILE, WoodsWldReader } from '../../../src/assets/classic/woodsFile';
import { CLIMATE, type Climate } from '../../../src/core/codes/places';
import { buildGround } from '../../../src/land/ground/ground';
import { blendOuterGround } from '../../../src/land/ground/outerGround';
import { bakeWaterTile } from '../../../src/land/water/bakeWaterTile';
import { SeaBed } from '../../../src/land/water/seaBed';
import { WaterMask } from '../../../src/land/water/waterMask';
import { placeNodes } from '../../../src/rules/crafts/nodePlaces';
import { type Figure, type Figures, processorMs } from '../figure';

const woods = new WoodsWldReader();
woods.load(readFileSync(`build/province/${WOODS_FILE}`));
const land = blendOuterGround(woods);
const seaBed = new SeaBed(woods);

const build = (px: number, py: number, climate: Climate) =>
  buildGround(land, seaBed, {
    px,
    py,
    climates: new Array<number>(9).fill(climate),
    place: null,
    roads: { roads: 32 | 2, roadCorners: 0, paths: 0, pathCorners: 0 },
  });

function measure(work: () => void): Figure {
  const points = Float32Array.from({ length: 129 * 129 }, () => Math.random());
  return {
    value: processorMs(60, work),
    unit: 'ms',
    yardstick: processorMs(60, () => points.slice().sort()),
    yardstickIs: 'as many heights sorted',
  };
}

export const figures: Figures = {
  'land: ground of a forest': () => measure(() => build(450, 90, CLIMATE.Woodlands)),
  'land: ground of a mountain': () => measure(() => build(880, 100, CLIMATE.Mountains)),
  'land: ground of the open sea': () => measure(() => build(450, 280, CLIMATE.Sea)),
  'land: trees, veins and herbs of a forest'() {
    const { heights, picture } = build(450, 90, CLIMATE.Woodlands);
    const place = () =>
      placeNodes({ x: 450, y: 90 }, CLIMATE.Woodlands, {
        heights,
        surfaces: picture.surfaces,
        wild: null,
        rect: null,
        burnt: false,
      });
    const ground = processorMs(20, () => build(450, 90, CLIMATE.Woodlands));
    return { value: processorMs(60, place), unit: 'ms', yardstick: ground, yardstickIs: 'their ground' };
  },
  'land: water of a coast'() {
    const { heights, tiles } = build(150, 220, CLIMATE.Woodlands);
    const mask = new WaterMask(woods);
    const job = {
      px: 150,
      py: 220,
      samples: heights,
      tilemap: tiles,
      tilemapBytes: tiles,
      climates: new Array<number>(9).fill(CLIMATE.Woodlands),
      waterDepth: 8,
      spawnSurfaces: true,
    };
    return measure(() => bakeWaterTile(job, mask));
  },
};
