/*
 * Checks the searches for water in openGround on a single made-up piece of land, where the sea
 * stands at height 0 and a river is a strip of water cells in a grid of grass.
 */
import { expect, it } from 'vitest';
import { GROUND } from '../core/codes/ground';
import { CLIMATE } from '../core/codes/places';
import { TILE_METRES } from '../core/units';
import { SURFACE_SIDE } from '../land/ground/ground';
import { dryGroundAhead, isByWater, metresToRiver } from './openGround';
import { testWorld } from './testWorld';

it.each([
  { where: 'on the bank of a river in the hills', height: 50, river: 1, isBeside: true },
  { where: 'far from that river', height: 50, river: 9, isBeside: false },
  { where: 'on the shore', height: -1, isBeside: true },
])('a net, but no campfire, goes into the water $where: $isBeside', ({ height, river, isBeside }) => {
  const here = { x: 5, y: 5 };
  const surfaces = new Uint8Array(SURFACE_SIDE * SURFACE_SIDE).fill(GROUND.Grass);
  // River 1 fills cells 2 and 3 of the first 18 rows, river 9 cells 18 and 19. Without a river the
  // loop does not run, so the shore is wet only because 0 lies above its ground at -1.
  for (let row = 0; river && row < 18; row++) {
    const at = row * SURFACE_SIDE + river * 2;
    surfaces.fill(GROUND.Water, at, at + 2);
  }
  const world = testWorld({
    body: { pos: [TILE_METRES / 2, height, TILE_METRES * 4] },
    control: { camera: { yaw: Math.PI / 2 } },
    controller: { scene: { waterAt: () => 0 } },
    // Not a marsh, for which `metresToRiver` returns Infinity without searching.
    climateHere: () => CLIMATE.Woodlands,
    groundHeight: () => height,
    streamer: {
      pixelAt: () => here,
      pixelTranslation: () => [0, 0, 0],
      at: () => ({ ground: { picture: { surfaces } } }),
    },
  });
  expect(isByWater(world, 12)).toBe(isBeside);
  expect(dryGroundAhead(world, TILE_METRES) === null).toBe(isBeside);
  // The sea does not flow.
  expect(metresToRiver(world, 12) <= 12).toBe(isBeside && height > 0);
});
