/** Data for the dungeon map: explored floors, water, stairs, and marks for doors, levers and chests. */

import type { Vec3 } from '../../core/units';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { InnerScene } from '../../scenes/innerScene';
import type { DungeonMapHost, DungeonSign, SeenFloor } from '../../ui/map/dungeonMap';
import { CELL, ExploredMap } from './exploredMap';

/**
 * Stairs: how many metres the floor rises over two cells, and how far the middle may deviate from an even
 * slope.
 */
const STAIRS = { least: 0.9, most: 3.4, uneven: 0.25 } as const;

/** Floor height under an explored cell, in scene coordinates. */
function groundUnder(scene: InnerScene, level: number, column: number, row: number): number {
  const [x, y, z] = scene.toScene([(column + 0.5) * CELL, ExploredMap.heightOf(level), (row + 0.5) * CELL]);
  // Starts 1 m above the floor, so that it hits no lower ceiling.
  return y + 1 - scene.stage.collider.raycast([x, y + 1, z], [0, -1, 0], 12);
}

function seenFloor(scene: InnerScene, map: ExploredMap, level: number): SeenFloor {
  const cells = map.cellsOf(level);
  const heights = new Map(cells.map(([x, z]) => [`${x},${z}`, groundUnder(scene, level, x, z)]));
  const at = (x: number, z: number) => heights.get(`${x},${z}`) ?? Number.NaN;
  const climbs = (before: number, here: number, after: number) => {
    const rise = Math.abs(after - before);
    const isEven = Math.abs(here - (before + after) / 2) < STAIRS.uneven;
    return isEven && rise > STAIRS.least && rise < STAIRS.most;
  };
  const water = scene.waterAt() ?? Number.NEGATIVE_INFINITY;
  return {
    level,
    cells,
    wet: cells.filter(([x, z]) => Number.isFinite(at(x, z)) && at(x, z) < water),
    stairs: cells.filter(
      ([x, z]) =>
        climbs(at(x - 1, z), at(x, z), at(x + 1, z)) || climbs(at(x, z - 1), at(x, z), at(x, z + 1)),
    ),
  };
}

/** All possible marks, explored or not. */
function* signsIn(scene: InnerScene, fights: FightStage | null): Generator<readonly [DungeonSign, Vec3]> {
  yield ['exit', scene.arrival(0).position];
  for (const { entry, position } of scene.stage.doors.values())
    yield [entry.currentLockValue > 0 ? 'locked' : 'door', position];
  for (const { kind, position } of scene.stage.things) if (kind === 'lever') yield ['lever', position];
  for (const { items, label, position } of fights?.piles.all ?? [])
    if (items.length > 0 && label !== null) yield ['chest', position];
}

export function dungeonMapOf(
  scene: InnerScene,
  map: ExploredMap,
  fights: FightStage | null,
): Pick<DungeonMapHost, 'floors' | 'marks'> {
  const levels = [...map.floors.keys()].sort((a, b) => a - b);
  const isSeen = (level: number, x: number, z: number) => {
    const cells = map.floors.get(level);
    // Doors and levers lie in walls, so the cells next to them count as well.
    return [-0.5, 0, 0.5].some((dx) =>
      [-0.5, 0, 0.5].some((dz) => cells?.has(`${Math.floor(x + dx)},${Math.floor(z + dz)}`)),
    );
  };
  return {
    floors: levels.map((level) => seenFloor(scene, map, level)),
    marks: [...signsIn(scene, fights)].flatMap(([sign, position]) => {
      const [px, y, pz] = scene.fromScene(position);
      const [x, z, level] = [px / CELL, pz / CELL, ExploredMap.floorOf(y)];
      return isSeen(level, x, z) ? [{ sign, x, z, floor: levels.indexOf(level) }] : [];
    }),
  };
}
