/** More plans for cottages in villages and poor quarters. */

import type { ScenePart } from '../../../../src/assets/records';
import type { RoomLook } from '../kit/rooms';
import type { ModelStore, Person } from '../stage';
import { container, hearthFire, laidTable, sleepingCorner } from './corners';
import { EARTH, household, PLAIN } from './homes';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Lays out four cottages, each as a finished ScenePart within the same footprint of 6.9 by 5.9. A
 * plan makes its rooms, joins them with openings, furnishes them through the shared corner
 * helpers, gives household the places for the people in who, and sets markers before finish().
 * Rooms side by side are 0.1 to 0.3 apart, and an opening has to lie within the stretch of wall
 * that both share.
 */
const LOGS: RoomLook = { ...PLAIN, wall: 'logs' };
const CELLAR: RoomLook = { wall: 'fieldstone', floor: 'packedEarth', ceiling: 'boards', trim: 'beam' };

/** A workshop full of wood behind the door, with the living room and a bedroom beside it. */
export function joinersCottage(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, LOGS);
  const shop = d.room([3.8, 6.9], [0, 5.9], { height: 2.8, look: { ...LOGS, floor: 'packedEarth' } });
  const living = d.room([0, 3.5], [0, 3.3], { height: 2.6 });
  const bedroom = d.room([0, 3.5], [3.6, 5.9], { height: 2.6 });
  d.entrance(shop, 'south', 4.8);
  d.windows(living, 'south', [1.8], 'windowShutters');
  d.windows(shop, 'east', [1.7], 'windowShutters');
  d.windows(bedroom, 'north', [2.4], 'windowShutters');
  // The opening covers z 0.95 to 2.25 and is in line with the hearth, which is also at 1.6 on the
  // far wall. Move them together.
  d.passage(shop, living, { at: 1.6, width: 1.3, height: 2.1 });
  d.door(living, bedroom, { at: 2.05, width: 1 });
  d.beams(shop);
  d.stage.flat('decor', 'workbench', [5.6, 0, 4.9]);
  d.stage.flat('decor', 'woodpile', [6.4, 0, 3.6]);
  d.stage.flat('decor', 'woodpile', [4.4, 0, 5.4]);
  d.stage.flat('decor', 'wheelbarrow', [6.2, 0, 0.7]);
  d.stage.flat('decor', 'bucket', [6.5, 0, 2.6]);
  d.stage.flat('loot', 'crateLoot', [6.5, 0, 5.5]);
  d.lamp(shop, 'lantern', 5.3, 3, 1.9);
  hearthFire(d, living, 'west', 1.6);
  // The default meal depends on the place: 2 * 3 + 1.4 rounds to 7, which leaves 1, so the table
  // gets a jug and bread. Moving the table can change what is on it.
  laidTable(d, living, 2, 1.4, 'tableSmall');
  d.stage.flat('decor', 'jug', [0.4, 0, 3]);
  d.stage.flat('decor', 'hangingHerbs', [3.1, 1.7, 0.3]);
  // The way in is between the beds.
  sleepingCorner(d, bedroom, 'north', 0.78, 'bedDouble');
  container(d, living, 'north', 3.1, 'chest');
  // Half a turn puts the headboard on the north wall. The double bed ends at x 1.53 and this one
  // begins at 2.525, which matches the door at 1.55 to 2.55. As a bare piece it brings no candle
  // and no marker for resting; those come with the double bed.
  d.piece('bedPoor', [3, 0, 5.9], Math.PI);
  household(d, who, [
    [4.9, 0, 3.9, 0.8],
    [3, 0, 0.8, -0.6],
    [1.2, 0, 2.9, 1.6],
  ]);
  d.stage.marker('quest', [5.8, 0, 2], -2.4);
  d.stage.marker('questItem', [6.3, 0, 1.6]);
  d.stage.marker('questItem', [2, 0, 4.1]);
  return d.finish();
}

/** One room to live and sleep in, over a cellar full of stores. */
export function cellarCottage(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, EARTH);
  const room = d.room([0, 6.9], [0, 5.9], { height: 2.7, look: PLAIN });
  // With a height of 2.3 the cellar's ceiling comes to -0.3, which leaves 0.3 below the floor of
  // the room above. A deeper room or a higher cellar must keep that gap.
  const depth = -2.6;
  const cellar = d.room([0, 6.9], [1.5, 5.9], { floor: depth, height: 2.3, look: CELLAR });
  d.entrance(room, 'south', 2);
  d.windows(room, 'south', [4.6], 'windowShutters');
  d.windows(room, 'west', [2], 'windowShutters');
  d.beams(room);
  hearthFire(d, room, 'east', 2);
  laidTable(d, room, 4.6, 2, 'tableSquare');
  // From the bed at 0.9 the bedside comes to x 2 and the chest to 2.85, short of the second bed,
  // which begins at 3.625.
  sleepingCorner(d, room, 'north', 0.9, 'bedDouble', { chest: 'chest' });
  d.piece('bedPoor', [4.1, 0, 5.9], Math.PI);
  d.stage.flat('decor', 'spinningWheel', [0.6, 0, 3]);
  d.stage.flat('decor', 'broom', [0.3, 0, 0.9]);
  d.stage.flat('decor', 'hangingHerbs', [3.3, 1.6, 0.3]);
  household(d, who, [
    [3, 0, 3.4, 2.8],
    [1, 0, 1.6, 1.2],
    [3.4, 0, 0.8, 0.5],
  ]);
  d.stage.marker('quest', [2.7, 0, 2.2], -2.8);
  d.stage.marker('questItem', [6.4, 0, 0.5]);

  // The opening must lie inside the plan of both rooms. Here it takes the north-east corner,
  // beyond the fireplace, whose mantelpiece ends at z 3.2.
  d.hollow.well(room, cellar, [5.7, 6.8], [4.4, 5.6]);
  // The ladder is 3.6 long, so from the cellar floor at -2.6 it stands out 1 above the floor of
  // the room.
  d.against(cellar, 'east', 5, 'ladder');
  d.stage.marker('ladderBottom', [5.5, depth, 5], Math.PI / 2, 0);
  // The upper marker is at x 5.2, which is 0.5 outside the edge of the opening at 5.7. Inside the
  // opening there would be no floor under it. The two markers are turned opposite ways.
  d.stage.marker('ladderTop', [5.2, 0, 5], -Math.PI / 2, 0);
  d.against(cellar, 'west', 3.6, 'wineRack');
  for (const [thing, x, z] of [
    ['barrel', 1.2, 5.5],
    ['barrel', 2, 5.5],
    ['barrel', 2.8, 5.4],
    ['sack', 3.6, 5.5],
    ['sack', 1.4, 1.9],
    ['crate', 2.4, 2],
    ['urn', 3.3, 1.9],
  ] as const)
    d.stage.flat('decor', thing, [x, depth, z]);
  d.stage.flat('loot', 'crateLoot', [6.3, depth, 2.1]);
  d.lamp(cellar, 'lantern', 3.8, 3.6, 1.8);
  d.stage.marker('questItem', [4.6, depth, 2.4]);
  return d.finish();
}

/** The animals live under the same roof, behind a fence. */
export function herdersCottage(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, { ...PLAIN, wall: 'fieldstone' });
  const living = d.room([0, 6.9], [0, 3.4], { height: 2.6 });
  const byre = d.room([3.1, 6.9], [3.5, 5.9], {
    height: 2.6,
    look: { wall: 'boards', floor: 'strawFloor', ceiling: 'boards', trim: 'beam' },
  });
  const bedroom = d.room([0, 2.8], [3.7, 5.9], { height: 2.6 });
  d.entrance(living, 'south', 3.6);
  d.windows(living, 'south', [1.5, 5.7], 'windowShutters');
  d.windows(bedroom, 'north', [1.9], 'windowShutters');
  // The passage covers x 3.2 to 6.8, nearly the whole side of the byre, so that both read as one
  // space under one roof.
  d.passage(living, byre, { at: 5, width: 3.6, height: 2.3 });
  d.door(living, bedroom, { at: 2.2, width: 1 });
  d.beams(living);
  hearthFire(d, living, 'west', 1.7);
  laidTable(d, living, 2, 1.6, 'tableSmall', { on: ['cheese', 'jug'] });
  // The fence is 3 long and centred on its origin, so it covers x 3.8 to 6.8 and leaves 0.6 of the
  // passage open at its west end.
  d.piece('stallFence', [5.3, 0, 3.7]);
  d.stage.flat('animal', 'goat', [5.7, 0, 4.6]);
  d.stage.flat('animal', 'sheep', [4.7, 0, 5.2]);
  d.stage.flat('animal', 'hen', [6.2, 0, 2.6]);
  d.stage.flat('decor', 'hayBale', [6.3, 0, 5.4]);
  d.stage.flat('decor', 'bucket', [6.5, 0, 3]);
  // The cheese lies on the bench placed next, whose top is at 0.45.
  d.stage.flat('decor', 'cheese', [5.9, 0.45, 0.35]);
  d.piece('bench', [5.9, 0, 0.35]);
  d.lamp(living, 'lantern', 4.4, 2.6, 1.8);
  container(d, living, 'north', 0.8, 'drawers');
  sleepingCorner(d, bedroom, 'north', 0.78, 'bedDouble');
  household(d, who, [
    [4.4, 0, 1.7, -0.8],
    [3, 0, 2.7, 2.6],
    [2.9, 0, 0.6, -0.4],
  ]);
  d.stage.marker('quest', [5.2, 0, 1.4], -1.8);
  d.stage.marker('quest', [2.45, 0, 4.85], 3);
  d.stage.marker('questItem', [6.3, 0, 1.2]);
  d.stage.marker('questItem', [2.3, 0, 5.3]);
  return d.finish();
}

/** Herbs dry over a kettle, and the beds are in two small rooms behind. */
export function herbalistsCottage(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const room = d.room([0, 6.9], [0, 3.2], { height: 2.7, look: { ...PLAIN, floor: 'flagstones' } });
  const left = d.room([0, 3.3], [3.5, 5.9], { height: 2.5 });
  const right = d.room([3.6, 6.9], [3.5, 5.9], { height: 2.5 });
  d.entrance(room, 'south', 4.8);
  d.windows(room, 'south', [1.4, 3], 'windowShutters');
  d.windows(left, 'west', [4.2], 'windowShutters');
  d.windows(right, 'east', [4.2], 'windowShutters');
  d.door(room, left, { at: 2.7, width: 1 });
  d.door(room, right, { at: 4.2, width: 1 });
  d.beams(room);
  d.piece('kettle', [1.1, 0, 1.6]);
  // The kettle is just a model, so its glow is a separate light at the same spot, above the lid at
  // 0.66. It has the colour of a hearth fire but a strength of 6 instead of 8.
  d.stage.light([1.1, 0.9, 1.6], 6, [1, 0.6, 0.3], true);
  for (const [x, z] of [
    [0.4, 0.25],
    [2.2, 0.25],
    [1.5, 2.95],
    [0.4, 2.95],
    [6.5, 0.25],
  ] as const)
    d.stage.flat('decor', 'hangingHerbs', [x, 1.6, z]);
  // The shelf is 1.6 wide and begins at x 5.1, clear of the door to the right room, which ends at
  // 4.7.
  d.against(room, 'north', 5.9, 'shelfPotions');
  laidTable(d, room, 3, 1.15, 'tableSmall', { on: ['pottedPlant', 'bottles'] });
  d.stage.flat('decor', 'pottedPlant', [6.5, 0, 1.4]);
  d.stage.flat('decor', 'pottedPlant', [6.5, 0, 0.5]);
  d.stage.flat('animal', 'cat', [1.9, 0, 2.4]);
  d.lamp(room, 'lantern', 4, 1.8, 1.8);
  sleepingCorner(d, left, 'west', 5.1, 'bedDouble');
  // The room's middle is z 4.7 and the bed lies north of it, so the bedside goes south: 5.3 -
  // 0.525 - 0.35 = 4.425.
  sleepingCorner(d, right, 'east', 5.3, 'bedInn');
  container(d, right, 'west', 4.8, 'chest');
  household(d, who, [
    [1.9, 0, 1.9, -1],
    [5.8, 0, 1.2, -1.2],
    [4.2, 0, 2.6, 3],
  ]);
  d.stage.marker('quest', [5.7, 0, 2], -2.2);
  d.stage.marker('quest', [2.8, 0, 4.9], Math.PI);
  d.stage.marker('questItem', [0.5, 0, 0.7]);
  d.stage.marker('questItem', [4.2, 0, 5.4]);
  return d.finish();
}
