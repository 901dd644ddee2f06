/** Starts the game outdoors. A separate chunk, loaded when needed. */

import { MAP_PIXEL_METRES } from '../core/units';
import { inMiddle } from './landings';
import type { Spot } from './namedPlaces';
import type { SavedPlace } from './savedPlace';
import type { Uses } from './uses';
import { walkToView } from './widestView';

/** Places the player at a named spot or a saved place. `onward` then leads through a door. */
export async function bootExterior(
  world: Uses<'body' | 'control' | 'groundHeight' | 'moveTo' | 'streamer' | 'until'>,
  start: Spot | SavedPlace,
  onward?: () => Promise<unknown>,
): Promise<void> {
  if ('outside' in start) {
    await world.moveTo({ ...start, exactly: true }, onward);
    world.control.camera.pitch = start.pitch;
    return;
  }
  const { pixel, east, north, yaw, onTo } = start;
  await world.moveTo(inMiddle(pixel, east, north, yaw), onward);
  if (onTo === 'shore') await walkToShore(world, yaw);
  if (onTo === 'view') await walkToView(world);
}

/** Walks on to the edge of the water and looks along it. */
async function walkToShore(
  world: Uses<'body' | 'control' | 'groundHeight' | 'streamer' | 'until'>,
  yaw: number,
): Promise<void> {
  const [x, , z] = world.body.pos;
  const ahead = (way: number) => [x + Math.sin(yaw) * way, z + Math.cos(yaw) * way] as const;
  await world.until(() => world.streamer.isReadyAt(...ahead(MAP_PIXEL_METRES)));
  for (let way = 0; way < MAP_PIXEL_METRES * 1.4; way += 2) {
    const [east, north] = ahead(way);
    const height = world.groundHeight(east, north);
    if (height > 0.25) continue;
    world.body.place([east, height, north]);
    world.control.face(yaw - 0.9);
    return;
  }
}
