/** Starts the game inside a building or dungeon. A separate chunk, loaded when needed. */

import type { MapPixel } from '../core/units';
import { ARENA_BLOCK, ARENA_KEY, arenaPlan } from '../scenes/arena/arenaPlan';
import { HOLE_KEY } from '../scenes/dungeon/holePlan';
import type { Arrival, InnerScene } from '../scenes/innerScene';
import { beforeDoor } from '../scenes/sceneController';
import { enterBlueHole } from './sailing/blueHoles';
import type { WorldRuntime } from './worldRuntime';

export interface InnerStart {
  readonly pixel: MapPixel;
  /** 0 for the dungeon under the place. */
  readonly buildingKey: number;
  arrive(scene: InnerScene): Arrival;
  readonly outsideYaw: number;
}

/**
 * Enters from the player's position outside, where the exit will lead. False if the rooms no longer exist.
 */
export async function bootDungeon(world: WorldRuntime, start: InnerStart): Promise<boolean> {
  const { controller, body } = world;
  const here: Arrival = { position: [...body.pos], yaw: start.outsideYaw };
  if (start.buildingKey === HOLE_KEY) return enterBlueHole(world, start.pixel, here, start.arrive);
  const town = world.townOn(start.pixel);
  if (!town) return false;
  if (start.buildingKey === 0) {
    if (!town.plan.location.dungeon) return false;
    await world.until(() => town.dungeonWay !== null || town.isWhole);
    const outside = town.dungeonWay ? beforeDoor(town.dungeonWay) : here;
    return controller.enterDungeon(town.plan.location, outside, start.arrive);
  }
  if (start.buildingKey === ARENA_KEY) {
    const block = world.data.blocks.getDungeonBlock(ARENA_BLOCK);
    return block !== null && controller.enter(arenaPlan(town.plan.location, block), here, start.arrive);
  }
  const site = town.sites.find(({ key }) => key === start.buildingKey);
  return site !== undefined && controller.enterInterior(site, here, start.arrive);
}
