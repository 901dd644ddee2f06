/** Temples: a nave between pillars, an altar, and the priests' rooms beside it. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import type { ModelStore } from '../stage';
import { colonnade, container, sleepingCorner } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Lays out a temple around one axis at x 6: nave, choir, altar and statue all stand on it, and
 * side rooms open from the nave to the east and west. Rooms come first, then the openings between
 * them, then furniture, lamps, people and markers, and finish() returns the result. The caller's
 * faction goes only to the priests in the nave and choir; those in the side rooms have fixed ones.
 */
const SACRED: RoomLook = { wall: 'ashlar', floor: 'chequerFloor', ceiling: 'plasterInside', trim: 'marble' };
const CELL: RoomLook = { wall: 'plasterInside', floor: 'flagstones', ceiling: 'boards', trim: 'beam' };

export function temple(store: ModelStore, name: string, faction: number): ScenePart {
  const d = new InteriorBuilder(store, name, SACRED);
  const nave = d.room([0, 12], [0, 19], { height: 5, vault: 3 });
  // The choir lies 0.36 above the nave. Whatever stands in it without being given the room must
  // add this itself: the candles at 1.41 are 1.05 above the choir floor.
  const choir = d.room([2.5, 9.5], [20, 26], { height: 4.4, vault: 1.8, floor: 0.36 });
  const healing = d.room([12.3, 18], [3, 10], { height: 3.2, look: CELL });
  const brewing = d.room([12.3, 18], [10.3, 16], { height: 3.2, look: CELL });
  const cells = d.room([-6, -0.3], [3, 10], { height: 3.2, look: CELL });
  d.entrance(nave, 'south', 6, 'doorTemple', { width: 2, height: 3 });
  d.passage(nave, choir, { width: 5, height: 4.4, arched: false });
  d.door(nave, healing, { at: 5, leaf: 'doorPanelled' });
  d.door(nave, brewing, { at: 14, leaf: 'doorPanelled' });
  d.door(nave, cells, { at: 5, leaf: 'doorPanelled' });
  colonnade(d, nave, [1.9, 10.1], [3.4, 7.6, 11.8, 16], 5);
  for (const z of [4.6, 6.1, 7.6, 9.1, 10.6]) {
    for (const x of [4.2, 7.9]) d.piece('pew', [x, 0, z]);
  }
  // Both windows lie north of z 10, where the cells beside the western wall end. Further south
  // they would open into those rooms. They reach from 2 to 4.6, below the wall height of 5.
  for (const at of [12, 16.5]) {
    d.hollow.opening(nave, 'west', {
      at,
      above: 2,
      width: 1.4,
      height: 2.6,
      arched: true,
      fill: 'windowArched',
      depth: 0.25,
    });
  }
  d.piece('runnerRed', [6.05, 0, 14.4]);
  d.piece('altar', [6, 0.36, 24.6], Math.PI);
  d.stage.flat('decor', 'altarCandles', [6, 1.41, 24]);
  d.stage.flat('decor', 'statueGoddess', [6, 0.36, 25.4]);
  for (const x of [3.4, 8.6]) d.lamp(choir, 'candelabra', x, 24.8);
  for (const z of [5.5, 14]) d.lamp(nave, 'chandelier', 6, z, 4.4);
  for (const x of [2.6, 9.4]) for (const z of [5.4, 9.7]) d.lamp(nave, 'candelabra', x, z);
  d.lamp(nave, 'brazier', 3, 18);
  d.lamp(nave, 'brazier', 9, 18);
  d.stage.person('priestWoman', [6, 0.36, 22.6], Math.PI, faction);
  d.stage.person('priestMan', [3.3, 0, 2], 0.6, faction);

  // The beds are set on the line of the eastern wall, x 18, and turned to point into the room. The
  // bed at x -6 in the cells has the opposite turn, because it stands at a western wall.
  for (const z of [6.6, 8.6]) d.piece('bedPoor', [18, 0, z], -Math.PI / 2);
  d.against(healing, 'south', 14, 'shelfPotions');
  d.lamp(healing, 'candelabra', 15.4, 3.4);
  d.stage.person('priestWoman', [15, 0, 6.2], -Math.PI / 2, FACTION.TempleHealers);
  // The position along a wall is z for east and west walls, but x for north and south ones, as
  // with the shelf at 14 in the healing room.
  d.against(brewing, 'east', 12, 'shelfPotions');
  d.against(brewing, 'east', 13.7, 'shelfPotions');
  d.piece('tableLong', [15, 0, 12.4]);
  d.stage.flat('decor', 'bottles', [14.6, 0.76, 12.4]);
  d.stage.flat('decor', 'cauldron', [13, 0, 11]);
  d.lamp(brewing, 'candle', 15.6, 12.4, 0.76);
  d.stage.person('priestMan', [15, 0, 13.6], Math.PI, FACTION.TempleBlessers);
  sleepingCorner(d, cells, 'west', 3.8, 'bedPoor', { chest: 'chest' });
  d.piece('bedPoor', [-6, 0, 9], Math.PI / 2);
  d.against(cells, 'north', -2.2, 'bookshelf');
  container(d, cells, 'south', -1.4, 'drawers');
  d.stage.marker('quest', [9, 0, 2], -0.5);
  d.stage.marker('quest', [13.4, 0, 7.6], 1);
  d.stage.marker('questItem', [-1.4, 0, 8.2]);
  d.stage.marker('questItem', [8.6, 0.36, 21.2]);
  return d.finish();
}
