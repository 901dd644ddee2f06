/** Houses where a town does its business: bank, library, town hall. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import { drawBox } from '../kit/shapes';
import type { ModelStore } from '../stage';
import { laidTable } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Builds the interiors of a bank, a library and a town hall as scene parts. Each function starts
 * an InteriorBuilder with the shared stately look, adds its rooms, joins them, places furniture,
 * people, lamps and quest markers, and returns what finish gives. Single rooms or whole houses
 * override parts of that look. Public rooms lie to the south behind the entrance, and the more
 * private ones are reached through them.
 */
const STATELY: RoomLook = {
  wall: 'panelling',
  floor: 'chequerFloor',
  ceiling: 'plasterInside',
  trim: 'woodDark',
};
const STRONG: RoomLook = { wall: 'ashlar', floor: 'flagstones', ceiling: 'ashlar', trim: 'iron' };

export function bank(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, STATELY);
  const hall = d.room([0, 10], [0, 7.6], { height: 3.8 });
  const office = d.room([0, 4.6], [7.9, 12], { height: 3 });
  const vault = d.room([4.9, 10], [7.9, 12], { height: 2.6, look: STRONG });
  d.entrance(hall, 'south', 5, 'doorPanelled', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [2, 8], 'windowArched');
  d.door(hall, office, { at: 0.9 });
  // The vault has no door to the hall. The way in leads through the office and this lock.
  d.door(office, vault, { at: 11, leaf: 'doorIron', lock: 15 });
  // The two counters and the joint between them form one barrier from about x 1.5 to the eastern
  // wall. The gap left at the western end leads to the office door at x 0.9.
  d.piece('counterLong', [3.63, 0, 5.2], Math.PI);
  d.piece('counterLong', [7.96, 0, 5.2], Math.PI);
  // A grille of iron bars above the counters.
  const bars = store.named('bank grille', (b) => {
    // Bars are 0.04 wide and 0.3 apart. They start at 1.07, the height at which the candle stands
    // on the counter, and end at 2.2 under the rail, so their end faces can be left out.
    for (let x = -3.9; x <= 3.9; x += 0.3) {
      drawBox(b, 'iron', [x - 0.02, 1.07, -0.02], [x + 0.02, 2.2, 0.02], { hidden: ['top', 'bottom'] });
    }
    drawBox(b, 'iron', [-3.94, 2.2, -0.03], [3.94, 2.26, 0.03]);
  });
  d.stage.model(bars, [6, 0, 4.95]);
  // Closes the gap between the counters. Not part of the grille, which would not be symmetric for mirrored banks.
  const joint = store.named('bank counter joint', (b) =>
    drawBox(b, 'panelling', [-0.065, 0, -0.275], [0.065, 1, 0.275], {
      hidden: ['top', 'bottom', 'east', 'west'],
    }),
  );
  // Halfway between the counters: (3.63 + 7.96) / 2 = 5.795. The joint is 0.13 wide, so moving
  // either counter calls for a new width and position here.
  d.stage.model(joint, [5.795, 0, 4.875]);
  d.piece('rugRed', [5, 0, 2.4]);
  for (const [x, z] of [
    [1.2, 4.2],
    [8.8, 1],
    [1.2, 1],
  ] as const) {
    d.piece('pillarMarbleLow', [x, 0, z]);
  }
  d.stage.person('bankerMan', [3.6, 0, 5.9], Math.PI, FACTION.Merchants);
  d.stage.person('bankerWoman', [7.4, 0, 5.9], Math.PI, FACTION.Merchants);
  d.stage.person('guardMan', [6.4, 0, 0.8], 0, FACTION.None);
  d.lamp(hall, 'chandelier', 5, 3, 2.7);
  d.lamp(hall, 'candle', 5.2, 4.9, 1.07);
  d.piece('desk', [2.4, 0, 10], Math.PI);
  d.piece('chair', [2.4, 0, 10.8], Math.PI);
  d.against(office, 'west', 9.9, 'bookshelf');
  d.lamp(office, 'candle', 1.9, 9.6, 0.8);
  d.stage.flat('loot', 'goldPile', [9.3, 0, 11.3]);
  d.stage.flat('loot', 'chest', [9.4, 0, 10]);
  d.stage.flat('loot', 'chest', [8, 0, 11.5]);
  d.lamp(vault, 'wallTorch', 7.4, 8.15, 1.5);
  d.stage.marker('quest', [3, 0, 2], 0.4);
  d.stage.marker('quest', [3.9, 0, 8.7], 2);
  d.stage.marker('questItem', [6.2, 0, 9]);
  return d.finish();
}

export function library(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, { ...STATELY, floor: 'floorBoards' });
  const hall = d.room([0, 12], [0, 9], { height: 4, vault: 1.6 });
  const archive = d.room([12.3, 17], [2, 9], { height: 3 });
  d.entrance(hall, 'south', 6, 'doorPanelled', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [2.6, 9.4], 'windowArched');
  d.door(hall, archive, { at: 3, leaf: 'doorPanelled', lock: 3 });
  // Gives seven cases, at x 1.1, 2.75 and so on up to 11. The limit of 11.5 lies well clear of the
  // last one, so rounding in the repeated addition can't add or drop a case.
  for (let x = 1.1; x < 11.5; x += 1.65) d.against(hall, 'north', x, 'bookshelf');
  for (const z of [2, 3.65, 5.3]) d.against(hall, 'west', z, 'bookshelf');
  for (const x of [3.2, 8.8]) {
    // Double cases stand back to back in the room.
    d.piece('bookshelf', [x, 0, 5.7], 0);
    // Shares its position with the case above; only the half turn about that point sends it to the
    // other side.
    d.piece('bookshelf', [x, 0, 5.7], Math.PI);
  }
  laidTable(d, hall, 3.6, 3.4, 'tableLong', { seat: 'chair', on: ['openBook', 'books'] });
  laidTable(d, hall, 8.4, 3.4, 'tableLong', { seat: 'chair', on: ['scrolls', 'openBook'] });
  d.lamp(hall, 'candle', 3.6, 3.2, 0.76);
  d.lamp(hall, 'candle', 8.4, 3.2, 0.76);
  d.lamp(hall, 'chandelier', 6, 4.5, 3.2);
  // Stands on the line of the entrance at x 6, with a free aisle between the double cases at 3.2
  // and 8.8.
  d.piece('lectern', [6, 0, 6.4], Math.PI);
  d.stage.flat('decor', 'globe', [11.4, 0, 0.7]);
  d.stage.person('scholarWoman', [6, 0, 7.2], Math.PI, FACTION.None);
  d.stage.person('scholarMan', [10.8, 0, 5.4], -2, FACTION.None);
  for (const z of [2.9, 4.6, 6.3, 8]) d.against(archive, 'east', z, 'bookshelf');
  d.piece('tableSmall', [14, 0, 6.4]);
  d.stage.flat('decor', 'scrolls', [14, 0.76, 6.4]);
  d.lamp(archive, 'candelabra', 12.8, 8.5);
  d.stage.marker('quest', [6, 0, 4.6], 0);
  d.stage.marker('quest', [14, 0, 4.4], 2);
  d.stage.marker('questItem', [10.9, 0, 1.8]);
  d.stage.marker('questItem', [13.4, 0, 8]);
  return d.finish();
}

export function townHall(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, STATELY);
  const hall = d.room([0, 12], [0, 8], { height: 4 });
  // Chamber and office share a wall but no door, so each is entered from the hall.
  const chamber = d.room([0, 7], [8.3, 13], { height: 3.2 });
  const office = d.room([7.3, 12], [8.3, 13], { height: 3.2 });
  d.entrance(hall, 'south', 6, 'doorPanelled', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [2, 10], 'windowArched');
  d.door(hall, chamber, { at: 2, leaf: 'doorPanelled' });
  d.door(hall, office, { at: 10, leaf: 'doorPanelled' });
  // Pews lie 3.4 to either side of x 6, which keeps an aisle from the entrance to the lectern.
  for (const x of [2.6, 9.4]) {
    for (const z of [2.2, 3.9, 5.6]) d.piece('pew', [x, 0, z], 0);
  }
  d.piece('lectern', [6, 0, 6.9], Math.PI);
  // Hangs on the northern wall between the doors at x 2 and x 10, with a candelabra 1.6 to either
  // side.
  d.piece('curtain', [6, 0, 8], Math.PI);
  d.lamp(hall, 'chandelier', 6, 3.6, 2.9);
  d.lamp(hall, 'candelabra', 4.4, 7.4);
  d.lamp(hall, 'candelabra', 7.6, 7.4);
  laidTable(d, chamber, 3.5, 10.8, 'tableFeast', { seat: 'chair', on: ['scrolls', 'goblet', 'openBook'] });
  // Hangs over the middle of the table, so the two positions have to change together.
  d.lamp(chamber, 'chandelier', 3.5, 10.8, 2.2);
  d.piece('desk', [9.6, 0, 11], Math.PI);
  d.piece('chair', [9.6, 0, 11.9], Math.PI);
  d.against(office, 'east', 9.4, 'bookshelf');
  d.lamp(office, 'candle', 9.1, 10.6, 0.8);
  d.stage.flat('loot', 'drawers', [7.8, 0, 12.4]);
  d.stage.person('courtierMan', [9.6, 0, 12.6], Math.PI, FACTION.None);
  d.stage.person('courtierWoman', [6, 0, 7.5], Math.PI, FACTION.None);
  d.stage.person('guardWoman', [7.4, 0, 0.8], 0, FACTION.None);
  d.stage.marker('quest', [6, 0, 4], 0);
  d.stage.marker('quest', [8.3, 0, 9.3], 0.8);
  d.stage.marker('questItem', [1, 0, 12.3]);
  return d.finish();
}
