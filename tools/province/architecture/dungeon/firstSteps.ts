/**
 * The dungeon where a new character starts: an open cell, a weapon beside a corpse, rats, a person to talk to, and a
 * portcullis with the exit and its guard in view.
 */

import type { DungeonBlock } from '../../../../src/assets/records';
import { FOE } from '../../../../src/core/codes/foes';
import { DUNGEON } from '../../../../src/core/codes/places';
import { drawBox } from '../kit/shapes';
import type { ModelStore } from '../stage';
import { DungeonBuilder, daylightDoor } from './dungeonBuilder';
import { THEMES, type Theme } from './themes';

export const FIRST_STEPS = 'FIRSTSTEPS.RDB';

const THEME: Theme = {
  ...THEMES[DUNGEON.HumanStronghold],
  code: 'FIRS',
  look: { wall: 'dungeonWall', floor: 'dungeonFloor', ceiling: 'dungeonCeiling', trim: 'ashlar' },
  clutter: ['barrel', 'crate', 'sack', 'cobweb', 'bucket'],
};

export function buildFirstSteps(store: ModelStore): DungeonBlock {
  const d = new DungeonBuilder(store, 'first steps', THEME);

  // A candle-lit gallery with a survivor: the first position for a person of a quest.
  const gallery = d.room([14, 23], [37, 42], { height: 3, floor: 1.2 });
  d.quests(gallery, [[20.4, 40.4]]);
  d.piece('bedPoor', [22, 1.2, 40.6], Math.PI / 2);
  d.piece('stool', [19, 1.2, 41.2]);
  d.lamp(gallery, 'candle', 19, 41.2, 0.46);

  // The starting cell, with straw on the floor.
  const cell = d.room([4, 9.4], [4, 9], { height: 2.8, look: { ...THEME.look, floor: 'strawFloor' } });
  d.piece('bedPoor', [4, 0, 6.6], Math.PI / 2);
  d.piece('stool', [8.7, 0, 8.3]);
  d.lamp(cell, 'candle', 8.7, 8.3, 0.46);
  d.torch(cell, 'north', 5.3);
  d.stage.flat('decor', 'jug', [4.6, 0, 8.4]);
  d.stage.flat('decor', 'skull', [8.9, 0, 7.1]);
  d.stage.flat('decor', 'chainsHanging', [4.25, 1.3, 7.9]);
  // Daylight from a hole that is too small to leave through.
  d.hollow.opening(cell, 'east', {
    at: 6.4,
    above: 1.75,
    width: 0.8,
    height: 0.6,
    fill: 'daylight',
    depth: 0.5,
  });
  const bars = d.store.named('window bars', (b) => {
    for (const z of [-0.25, 0, 0.25]) {
      drawBox(b, 'rustyIron', [0, 0, z - 0.03], [0.05, 0.6, z + 0.03], { hidden: ['top', 'bottom'] });
    }
  });
  d.stage.model(bars, [9.5, 1.75, 6.4]);
  d.stage.light([8.7, 1.7, 6.4], 6, [0.75, 0.88, 1]);
  d.stage.marker('start', [6.9, 0, 4.8], 0.12);
  const corridor = d.room([5.2, 8.2], [9.3, 22], { height: 2.6, vault: 0.8 });
  d.hang(cell, corridor, { at: 6.7, leaf: 'doorIron' });

  // A corpse in a niche, with loot.
  const niche = d.room([8.8, 12], [11.4, 14.6], { height: 2.4 });
  d.arch(corridor, niche, 1.8);
  d.torch(corridor, 'west', 13);
  d.stage.flat('decor', 'skeletonChained', [11.6, 0.6, 12]);
  d.treasure(niche, 11, 13.6, 'corpseHeap');
  d.quests(niche, [], [[9.8, 13]]);
  d.foes(corridor, [[6.7, 19.6]], FOE.GiantRat);

  const guardroom = d.room([3, 12], [23, 32], { height: 3.2 });
  d.arch(corridor, guardroom, 2);
  d.piece('tableSquare', [6, 0, 27]);
  d.piece('stool', [6, 0, 26]);
  d.piece('stool', [7, 0, 27], Math.PI / 2);
  d.stage.flat('decor', 'plateOfFood', [5.8, 0.76, 26.8]);
  d.stage.flat('decor', 'goblet', [6.3, 0.76, 27.3]);
  d.against(guardroom, 'west', 30.6, 'shelfGoods');
  d.light(guardroom, 3.8, 23.9);
  d.torch(guardroom, 'north', 9.6);
  d.scatter(guardroom, [
    [11.3, 31.2],
    [10.2, 31.4],
    [3.8, 28],
  ]);
  d.treasure(guardroom, 11.2, 23.8);
  d.quests(
    guardroom,
    [
      [9, 25],
      [5, 30],
    ],
    [[8.4, 31]],
  );

  // The old hall: pillars, and straight ahead a portcullis with daylight and the guard behind it.
  const hall = d.room([14, 28.4], [20, 34], { height: 3.8, vault: 2.2 });
  d.hang(guardroom, hall, { at: 28 });
  d.pillars(hall, [
    [18, 24],
    [24.4, 24],
    [18, 30],
    [24.4, 30],
  ]);
  d.light(hall, 15, 21);
  d.light(hall, 27.4, 33);
  d.scatter(hall, [
    [15, 33.2],
    [27.6, 20.8],
    [21.2, 20.8],
  ]);
  d.foes(hall, [[25.6, 22.4]], FOE.GiantRat);
  d.quests(
    hall,
    [
      [16, 26.8],
      [21.2, 32.6],
      [26.6, 28.6],
    ],
    [[21.2, 27]],
  );

  d.arch(hall, gallery, 2, 18);
  d.torch(gallery, 'west', 38.4);
  d.scatter(gallery, [
    [14.8, 41.2],
    [22.2, 37.8],
  ]);
  d.quests(gallery, [[16, 40.6]], [[15, 38]]);

  // The lever is beside the portcullis, so that the player sees its effect.
  const store1 = d.room([36, 47], [20, 33], { height: 3.6 });
  const cage = d.arch(hall, store1, 2.2, 27);
  const raised = d.addRaiseAction(cage.height);
  d.portcullis(cage, raised);
  d.lever(hall, 'east', 29.6, raised);
  d.inscription(hall, 'east', 31, 'hall');
  d.foes(store1, [[41.6, 27]], FOE.SkeletalWarrior);
  d.light(store1, 40.4, 24.8);

  // Smugglers' goods, some of them behind a secret door.
  d.piece('shelfGoods', [47, 0, 24], -Math.PI / 2);
  d.piece('wineRack', [47, 0, 26], -Math.PI / 2);
  d.light(store1, 36.9, 32.1);
  d.torch(store1, 'south', 44.4);
  d.scatter(store1, [
    [46.2, 31.8],
    [45, 32.2],
    [46.2, 21],
    [36.8, 21],
    [38, 20.8],
  ]);
  d.treasure(store1, 46, 29.4, 'crateLoot');
  d.stage.marker('treasure', [44, 0, 21.2]);
  const closet = d.room([38, 45], [13, 19.7], { height: 2.6 });
  d.secretDoor(store1, closet, 40);
  d.treasure(closet, 44.2, 14);
  d.treasure(closet, 42.8, 13.9, 'goldPile');
  d.torch(closet, 'west', 15);
  d.quests(closet, [[41, 17]], [[43.6, 18.4]]);
  d.quests(
    store1,
    [
      [40, 23],
      [43.6, 27.4],
      [38, 26],
      [42, 31],
    ],
    [],
  );

  // The exit, with treasure beside it.
  const landing = d.room([39, 45], [41, 47], { height: 3, floor: 3.6, vault: 1 });
  d.arch(store1, landing, 2.4, 42);
  d.treasure(landing, 39.9, 45.8);
  daylightDoor(d, landing, 'north', 42, { width: 1.8, height: 2.5 });
  d.quests(landing, [
    [40.2, 45],
    [43.8, 42.4],
  ]);
  return { name: FIRST_STEPS, scene: d.finish() };
}
