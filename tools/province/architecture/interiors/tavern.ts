/** Taverns: a common room with a bar, a kitchen, and rooms to let upstairs. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import type { ModelStore } from '../stage';
import { hearthFire, kitchen, laidTable, sleepingCorner } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Builds the whole inside of a tavern and returns it as one scene part. An InteriorBuilder gathers
 * everything: rooms are made first, because doors, windows, beams and lamps are placed by handing
 * a room back to it, and finish() ends the work. All positions share one frame for the house, with
 * x growing to the east and z to the north. Calls that take no room, such as piece and marker,
 * need the floor height written into their y.
 */
const COMMON: RoomLook = { wall: 'timberPlaster', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };
const KITCHEN: RoomLook = { wall: 'plasterInside', floor: 'flagstones', ceiling: 'boards', trim: 'beam' };
const UPSTAIRS: RoomLook = { wall: 'plasterInside', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };

export function tavern(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, COMMON);
  const common = d.room([0, 10], [0, 8], { height: 3.4 });
  // The kitchen starts at z 8.3 and the common room ends at 8, which leaves 0.3 for the wall. The
  // door at x 9.2 has to lie within the x range of both rooms.
  const back = d.room([5, 10], [8.3, 12], { height: 3, look: KITCHEN });
  d.entrance(common, 'south', 3);
  d.windows(common, 'south', [6, 8.4]);
  d.windows(common, 'west', [2, 5]);
  d.door(common, back, { at: 9.2 });
  d.beams(common);

  d.piece('counterLong', [7.3, 0, 6.5], Math.PI);
  d.against(common, 'north', 6, 'wineRack');
  d.against(common, 'north', 7.65, 'shelfGoods');
  d.stage.flat('decor', 'jug', [6.1, 1.07, 6.2]);
  d.stage.flat('decor', 'bottles', [8.2, 1.07, 6.2]);
  d.lamp(common, 'candle', 7.2, 6.2, 1.07);
  hearthFire(d, common, 'north', 2.4);
  laidTable(d, common, 1.7, 4.6, 'tableSquare');
  laidTable(d, common, 7.2, 1.7, 'tableLong', { seat: 'bench' });
  // The empty list leaves this table top bare for the cards, which are placed by hand at the same
  // x and z. Move all three together.
  laidTable(d, common, 4.6, 3.9, 'tableSquare', { on: [] });
  d.piece('cardsOnTable', [4.6, 0.76, 3.9]);
  d.stage.marker('cards', [4.6, 0.72, 3.9]);
  d.lamp(common, 'chandelier', 3.2, 3, 2.5);
  d.lamp(common, 'chandelier', 7, 3, 2.5);
  d.stage.person('innkeeperMan', [7.3, 0, 7.2], Math.PI, FACTION.Merchants);
  d.stage.person('drinkerMan', [8.9, 0, 3.1], -2.2, FACTION.None);
  d.stage.person('drinkerWoman', [3.4, 0, 5.2], 2.4, FACTION.None);
  d.stage.person('bardWoman', [0.9, 0, 6.8], 2.2, FACTION.Bards);
  d.stage.marker('quest', [5.7, 0, 5], Math.PI);
  d.stage.marker('quest', [0.8, 0, 2.6], 1.6);
  d.stage.marker('questItem', [9.3, 0, 4.6]);

  kitchen(d, back, 'north', 'west');
  d.piece('tableSmall', [7.4, 0, 9.9], Math.PI / 2);
  d.stage.flat('decor', 'cheese', [7.4, 0.78, 9.7]);
  d.stage.person('servantWoman', [9.2, 0, 10.9], -2, FACTION.None);
  d.stage.marker('questItem', [6.3, 0, 9]);

  // The stairs lead from the common room to the corridor above it.
  const upper = { floor: 3.8, height: 2.7, look: UPSTAIRS };
  // The floor at 3.8 clears the common room's ceiling at 3.4. The landing begins 5.6 east of that
  // room's wall, and this gap is the run in which the passage climbs.
  const landing = d.room([15.6, 17.2], [0.6, 4.5], upper);
  d.passage(common, landing, { at: 1.4, width: 1.3, height: 2.4 });
  const corridor = d.room([0, 15.3], [3.1, 4.5], upper);
  d.passage(landing, corridor, { at: 3.8, width: 1.2 });
  d.lamp(corridor, 'candelabra', 10, 4.2);
  d.lamp(corridor, 'candelabra', 1, 4.2);
  // South rooms end at z 2.8 and north rooms begin at 4.8, each 0.3 from the corridor. There is no
  // sixth room at x 10 to 15.3 in the south, because the stairs pass there.
  const rooms = [
    { x: [0, 4.7], z: [0, 2.8], bed: 'bedInn' },
    { x: [5, 9.7], z: [0, 2.8], bed: 'bedInn' },
    { x: [0, 4.7], z: [4.8, 8.4], bed: 'bedDouble' },
    { x: [5, 9.7], z: [4.8, 8.4], bed: 'bedInn' },
    { x: [10, 15.3], z: [4.8, 8.4], bed: 'bedRich' },
  ] as const;
  for (const { x, z, bed } of rooms) {
    const room = d.room(x, z, upper);
    // Doors sit 0.9 from the eastern end of a room, away from the bed in the west: x 3.8 for a
    // room that ends at 4.7.
    d.door(corridor, room, { at: x[1] - 0.9 });
    sleepingCorner(d, room, 'west', z[0] === 0 ? 0.56 : 7.4, bed, { chest: 'drawers' });
    d.windows(room, z[0] === 0 ? 'south' : 'north', [(x[0] + x[1]) / 2 + 0.4], 'windowShutters');
    if (bed === 'bedRich') d.piece('rugBlue', [13, 3.8, 6.4]);
  }
  d.stage.marker('quest', [14.4, 3.8, 7.6], Math.PI);
  d.lamp(landing, 'candelabra', 16.9, 4.2);
  return d.finish();
}
