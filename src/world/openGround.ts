/** The ground outdoors. */

import { isInDeepWater } from '../combat/foes/enemySteering';
import { GROUND } from '../core/codes/ground';
import { CLIMATE } from '../core/codes/places';
import { facing, TILE_METRES, type Vec3 } from '../core/units';
import { RIVERS_FROM_M, surfaceOn } from '../land/ground/ground';
import { BOAT_KEY } from './sailing/boatView';
import type { Uses } from './uses';

/** Number of directions in which water is searched. */
const DIRECTIONS = 8;
/** Metres above the water that are higher than every bridge. */
const ABOVE_BRIDGES_M = 5;

/** Surface of the ground at a scene position, as it is drawn. One of GROUND; grass if no land is loaded there. */
export function surfaceAt({ streamer }: Uses<'streamer'>, x: number, z: number): number {
  const pixel = streamer.pixelAt(x, z);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  const ground = streamer.at(pixel.x, pixel.y)?.ground;
  return ground ? surfaceOn(ground.picture.surfaces, x - corner[0], z - corner[2]) : GROUND.Grass;
}

/** Whether there is water at a point outdoors: the sea, a lake, or a river, which lies above sea level. */
const isWetAt = (world: Uses<'controller' | 'groundHeight' | 'streamer'>, x: number, z: number): boolean =>
  (world.controller.scene.waterAt(x, z) ?? -Infinity) > world.groundHeight(x, z) ||
  surfaceAt(world, x, z) === GROUND.Water;

/** Distance in metres to the nearest point for which `fits` returns true, up to `metres`; Infinity if there is none. */
function metresTo({ body }: Uses<'body'>, metres: number, fits: (x: number, z: number) => boolean): number {
  const [x, , z] = body.pos;
  for (let away = 0; away <= metres; away += TILE_METRES / 2)
    for (let turn = 0; turn < DIRECTIONS; turn++) {
      const [east, , north] = facing((turn * 2 * Math.PI) / DIRECTIONS);
      if (fits(x + east * away, z + north * away)) return away;
    }
  return Infinity;
}

/** Whether there is water within some metres of the player. */
export const isByWater = (
  world: Uses<'body' | 'controller' | 'groundHeight' | 'streamer'>,
  metres: number,
): boolean => metresTo(world, metres, (x, z) => isWetAt(world, x, z)) < Infinity;

/** Metres to the nearest river or brook, up to `metres`; Infinity if there is none. Pools in marshes do not flow. */
export const metresToRiver = (
  world: Uses<'body' | 'climateHere' | 'groundHeight' | 'streamer'>,
  metres: number,
): number =>
  world.climateHere() === CLIMATE.Marsh
    ? Infinity
    : metresTo(
        world,
        metres,
        (x, z) => surfaceAt(world, x, z) === GROUND.Water && world.groundHeight(x, z) > RIVERS_FROM_M,
      );

/** Height of the ground, or above water that of the bridge or pier there. Decks of boats do not count. */
export function roadHeight(world: Uses<'controller' | 'groundHeight'>, x: number, z: number): number {
  const { scene } = world.controller;
  const ground = world.groundHeight(x, z);
  const water = scene.waterAt(x, z) ?? -Infinity;
  if (ground >= water) return ground;
  const top = water + ABOVE_BRIDGES_M;
  const { dist, key } = scene.stage.collider.raycastHit([x, top, z], [0, -1, 0], top - ground);
  return key === null || key.startsWith(BOAT_KEY) ? ground : top - dist;
}

/** Whether there is deep water at a point. False on bridges. */
export const isDeepAt = (world: Uses<'controller' | 'groundHeight'>, x: number, z: number): boolean =>
  isInDeepWater(world.controller.scene, [x, roadHeight(world, x, z), z]);

/**
 * Whether water at this height belongs to the sea. Lakes lie as low, but have land on all sides; rivers and brooks lie
 * higher.
 */
export function isSeaWater(
  { controller, data, streamer }: Uses<'controller' | 'data' | 'streamer'>,
  height: number,
): boolean {
  const { x, y } = streamer.current;
  const isBesideSea = () =>
    [-1, 0, 1].some((dx) =>
      [-1, 0, 1].some((dy) => data.maps.getClimateIndex(x + dx, y + dy) === CLIMATE.Sea),
    );
  return controller.mode === 'exterior' && height <= 0 && isBesideSea();
}

/** The ground `metres` in front of the player. Null if it is under water, also under that of a river. */
export function dryGroundAhead(
  world: Uses<'body' | 'control' | 'controller' | 'groundHeight' | 'streamer'>,
  metres: number,
): Vec3 | null {
  const { body, control } = world;
  const [east, , north] = facing(control.camera.yaw);
  const [x, z] = [body.pos[0] + east * metres, body.pos[2] + north * metres];
  return isWetAt(world, x, z) ? null : [x, world.groundHeight(x, z), z];
}
