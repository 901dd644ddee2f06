/** The squares that dungeons are made of. */

import type { DungeonBlock } from '../../../../src/assets/records';
import { FOE } from '../../../../src/core/codes/foes';
import { Dwelling } from '../interiors/dwelling';
import type { RoomLook } from '../kit/rooms';
import type { ModelStore } from '../stage';

const STONE: RoomLook = {
  wall: 'dungeonWall',
  floor: 'dungeonFloor',
  ceiling: 'dungeonCeiling',
  trim: 'ashlar',
};

export function buildDungeonBlocks(store: ModelStore): DungeonBlock[] {
  const d = new Dwelling(store, 'first steps', STONE);
  const cell = d.room([10, 16], [10, 16], { height: 3 });
  const hall = d.room([16.3, 28], [9, 20], { height: 3.4, vault: 2 });
  const way = d.room([20.5, 23.5], [20.3, 30], { height: 2.4, vault: 0.9 });
  const last = d.room([17, 27], [34, 42], { height: 3.6, floor: 1.6, vault: 1.6 });
  d.door(cell, hall, { at: 13 });
  d.passage(hall, way, { width: 2.2, height: 2.4, arched: true });
  d.passage(way, last, { width: 2.2, height: 2.4, arched: true });
  d.entrance(last, 'north', 22, 'doorIron');
  d.lamp(cell, 'wallTorch', 10.3, 13, 1.6);
  d.lamp(hall, 'brazier', 18, 18);
  d.lamp(hall, 'brazier', 26.5, 10.5);
  d.lamp(last, 'standingTorch', 18, 41);
  d.lamp(last, 'standingTorch', 26, 41);
  d.stage.marker('start', [12, 0, 12], 0.8);
  d.stage.marker('foe', [25, 0, 17], -2.3, FOE.GiantRat);
  d.stage.marker('foe', [19, 1.6, 36], 0.5, FOE.SkeletalWarrior);
  d.stage.marker('treasure', [26.6, 0, 18.6]);
  d.stage.flat('loot', 'chest', [26.6, 0, 18.6]);
  d.stage.marker('quest', [18, 0, 11]);
  d.stage.marker('questItem', [26, 1.6, 35]);
  return [{ name: 'FIRST.RDB', scene: d.finish() }];
}
