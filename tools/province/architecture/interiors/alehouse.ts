/** Alehouses: a low room full of barrels, a cellar behind it, and a shared loft for sleeping. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import type { ModelStore } from '../stage';
import { hearthFire, laidTable, sleepingCorner } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Lays out an alehouse as one scene. The ground floor is joined up and furnished first, then the
 * sleeping floor above it, and finish() turns the result into a ScenePart. Positions are [x,
 * height, z], with z growing to the north, and both storeys share one origin, so the loft overlaps
 * the taproom in plan and is kept clear of it by UP.
 */
const TAPROOM: RoomLook = { wall: 'logs', floor: 'flagstones', ceiling: 'boards', trim: 'beam' };
const CELLAR: RoomLook = { wall: 'fieldstone', floor: 'packedEarth', ceiling: 'boards', trim: 'beam' };
const LOFT: RoomLook = { wall: 'boards', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };

/**
 * The taproom is 2.9 high, which leaves 0.5 between its ceiling and this floor. A taproom higher
 * than 3.4 would reach into the loft.
 */
const UP = 3.4;

export function alehouse(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, TAPROOM);
  const taproom = d.room([0, 8.8], [0, 6.6], { height: 2.9 });
  const cellar = d.room([0, 4.4], [6.9, 10.4], { height: 2.6, look: CELLAR });
  d.entrance(taproom, 'south', 5.6);
  d.windows(taproom, 'south', [1.6, 3.5], 'windowShutters');
  d.door(taproom, cellar, { at: 0.9 });
  d.beams(taproom);

  // The barrels are in view, with the landlord in front of them.
  d.piece('counter', [3.6, 0, 4.9], Math.PI);
  for (const x of [2.3, 3.05, 3.8, 4.55]) d.stage.flat('decor', 'barrel', [x, 0, 6.25]);
  // The counter's top is at 1.07, so the jug, the goblet and the candle stand at that height.
  d.stage.flat('decor', 'jug', [3.1, 1.07, 4.7]);
  d.stage.flat('decor', 'goblet', [3.9, 1.07, 4.75]);
  d.lamp(taproom, 'candle', 4.6, 4.75, 1.07);
  d.stage.person('innkeeperWoman', [3.6, 0, 5.55], Math.PI, FACTION.Merchants);
  hearthFire(d, taproom, 'north', 7);
  // With no list given, the place picks the things: 2.1 * 3 + 2.6 rounds to 9, which leaves 0, so
  // a goblet and a jug are set out.
  laidTable(d, taproom, 2.1, 2.6, 'tableLong', { seat: 'bench' });
  // An empty list is not replaced by the default meal. The top stays free for the cards, which lie
  // at its height of 0.76.
  laidTable(d, taproom, 7.1, 3.5, 'tableSquare', { on: [] });
  d.piece('cardsOnTable', [7.1, 0.76, 3.5]);
  d.stage.marker('cards', [7.1, 0.72, 3.5]);
  d.lamp(taproom, 'lantern', 4.5, 3, 2);
  d.lamp(taproom, 'lantern', 0.35, 0.35, 1.7);
  d.stage.person('drinkerMan', [4.6, 0, 1.9], 2.1, FACTION.None);
  d.stage.person('drinkerWoman', [1, 0, 4.6], 1.2, FACTION.None);
  d.stage.flat('decor', 'hangingMeat', [5.6, 1.4, 6.3]);
  d.stage.flat('decor', 'woodpile', [8.3, 0, 6.1]);
  d.stage.flat('decor', 'broom', [0.35, 0, 1]);
  d.stage.marker('quest', [5.3, 0, 4], 2.6);
  d.stage.marker('quest', [0.7, 0, 1.5], 0.8);
  d.stage.marker('questItem', [8.2, 0, 1]);

  for (const [x, z] of [
    [3.9, 7.4],
    [3.9, 8.2],
    [3.9, 9],
    [3.2, 9.9],
  ] as const)
    d.stage.flat('decor', 'barrel', [x, 0, z]);
  d.against(cellar, 'west', 9, 'wineRack');
  d.stage.flat('decor', 'sack', [2.2, 0, 9.9]);
  d.stage.flat('loot', 'crateLoot', [1, 0, 9.9]);
  d.lamp(cellar, 'lantern', 2.1, 8.4, 1.9);
  d.stage.marker('questItem', [2.4, 0, 8.6]);

  // The stairs beside the hearth lead up under the roof.
  const upper = { floor: UP, height: 2.4, look: LOFT };
  const landing = d.room([13.7, 15.2], [0.6, 4.6], upper);
  // The landing begins 4.9 east of the taproom and lies 3.4 higher, so this passage has to climb.
  // It covers z 0.8 to 2, which is inside both rooms.
  d.passage(taproom, landing, { at: 1.4, width: 1.2, height: 2.2 });
  const loft = d.room([4.6, 13.4], [2.9, 8.2], upper);
  d.passage(landing, loft, { at: 3.8, width: 1.1 });
  const chamber = d.room([0, 4.3], [2.9, 8.2], upper);
  d.door(loft, chamber, { at: 5.5 });
  // The middle of the loft is at x 9, so the beds at 5.4 and 8 get their bedside on the east and
  // the one at 10.6 on the west.
  for (const x of [5.4, 8, 10.6]) sleepingCorner(d, loft, 'north', x, 'bedPoor');
  sleepingCorner(d, loft, 'south', 7, 'bedPoor', { chest: 'chest' });
  d.windows(loft, 'north', [7, 9.6], 'windowShutters');
  d.lamp(loft, 'lantern', 9, 5.5, 1.9);
  d.stage.flat('decor', 'hayBale', [12.7, UP, 7.6]);
  d.stage.flat('decor', 'bucket', [12.7, UP, 3.4]);
  sleepingCorner(d, chamber, 'west', 7.2, 'bedDouble', { chest: 'wardrobe' });
  d.windows(chamber, 'north', [2.6], 'windowShutters');
  d.stage.marker('quest', [11.8, UP, 5.2], -2);
  d.stage.marker('questItem', [3.6, UP, 3.6]);
  d.lamp(landing, 'lantern', 14.45, 2.6, 1.9);
  return d.finish();
}
