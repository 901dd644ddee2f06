/*
 * Runs the full drainage over one artificial valley whose heights both tests share. The first test
 * supplies its own sea and a single barred pixel, so it looks at routing and masks alone. The
 * second goes through `rainedLand`, where the mountains bar the water too.
 */
import { expect, it } from 'vitest';
import { CoarseHeights } from '../../assets/classic/woodsFile';
import { CLIMATE } from '../../core/codes/places';
import { runToEnd } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { WildSites } from '../wilderness/sites';
import { layWaterways, rainedLand } from './waterways';

/** Land that falls westwards to the sea, with a valley from east to west and a town in it. */
const VALLEY = 100;
/**
 * Column 40 of the valley's floor, in the direct path of the water.
 */
const TOWN = VALLEY * WORLD_WIDTH + 40;
const heights = Uint8Array.from({ length: WORLD_WIDTH * WORLD_HEIGHT }, (_, place) => {
  const [x, y] = [place % WORLD_WIDTH, Math.floor(place / WORLD_WIDTH)];
  // The cap keeps steep land below 256, where a Uint8Array would wrap round to low ground. At x
  // 40, y 103 the height is 5 + 6 = 11.
  return Math.min(250, Math.floor(x / 8) + Math.abs(y - VALLEY) * 2);
});

it('the rain of a valley becomes a stream, then a river that reaches the sea and avoids the town', () => {
  const isSea = (place: number) => place % WORLD_WIDTH < 5;
  const { rivers, streams } = runToEnd(layWaterways({ heights, isSea, isBarred: (place) => place === TOWN }));
  const inValley = (plane: Uint8Array, x: number) =>
    [-2, -1, 0, 1, 2].some((aside) => plane[(VALLEY + aside) * WORLD_WIDTH + x]! > 0);
  expect([inValley(rivers, 6), inValley(rivers, 41), inValley(rivers, 39)]).toEqual([true, true, true]);
  expect(rivers[TOWN]! | streams[TOWN]!).toBe(0);
  // Water that leaves a map pixel must enter its neighbour: east is 32, west 2, south 128, north 8.
  const opposite = [
    [32, 2, 1],
    [128, 8, WORLD_WIDTH],
  ] as const;
  for (const plane of [rivers, streams]) {
    // The last row has no southern neighbour. At a row's end, `place + 1` is the next row's first
    // pixel, which still agrees because water never crosses the map's sides.
    for (let place = 0; place < plane.length - WORLD_WIDTH; place++) {
      for (const [out, into, step] of opposite) {
        if (Boolean(plane[place]! & out) !== Boolean(plane[place + step]! & into))
          throw new Error(`the water at ${place} ends at its border`);
      }
    }
  }
});

it('rivers do not climb the mountains of the wilderness', () => {
  const plane = () => new Uint8Array(heights.length);
  const climates = heights.map((_, place) => (place % WORLD_WIDTH < 5 ? CLIMATE.Sea : CLIMATE.Woodlands));
  const map = {
    heights,
    climates,
    regions: plane(),
    roads: plane(),
    tracks: plane(),
    places: plane(),
    ambush: -1,
  };
  const { rivers, streams } = runToEnd(layWaterways(rainedLand(map)));
  const mountains = new WildSites(new CoarseHeights(heights), map).mountainsNear(500, 250, 500);
  // With few or no mountains, the empty list below would prove little.
  expect(mountains.length).toBeGreaterThan(500);
  const wet = mountains.filter(({ px, py }) =>
    [-2, -1, 0, 1, 2].some((aside) => {
      const [across, along] = [py * WORLD_WIDTH + px + aside, (py + aside) * WORLD_WIDTH + px];
      return rivers[across]! | streams[across]! | rivers[along]! | streams[along]!;
    }),
  );
  expect(wet).toEqual([]);
  expect(rivers.some((mask) => mask > 0)).toBe(true);
});
