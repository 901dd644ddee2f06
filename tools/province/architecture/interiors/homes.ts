/** Where people live, from a cottage with a sleeping loft to a house with a library. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import { drawBox } from '../kit/shapes';
import type { ModelStore, Person } from '../stage';
import { container, hearthFire, kitchen, laidTable, sleepingCorner } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Builds dwellings, from a cottage to a manor, along with a barn and a warehouse, as scene parts.
 * Each function creates an InteriorBuilder with a default look, adds rooms, joins and furnishes
 * them, and returns the result of finish. The dwellings also take a list of people and spread them
 * over fixed places by index. Upper storeys are ordinary rooms with a raised floor, reached by a
 * passage or a ladder, while the barn's hayloft is a model inside a single room.
 */
export const PLAIN: RoomLook = {
  wall: 'plasterInside',
  floor: 'floorBoards',
  ceiling: 'boards',
  trim: 'beam',
};
/**
 * Copies the plain look and replaces just the floor, so a change to the walls or ceiling there
 * shows here too.
 */
export const EARTH: RoomLook = { ...PLAIN, floor: 'packedEarth' };
export const FINE: RoomLook = {
  wall: 'panelling',
  floor: 'floorBoards',
  ceiling: 'plasterCeiling',
  trim: 'woodDark',
};

/** Height of the upper floor. */
export const UP = 3.4;

/** Where the members of a household stand in the daytime. */
type Places = readonly (readonly [x: number, y: number, z: number, yaw: number])[];

/**
 * Pairs people and places by index. There must be at least as many places as people, since taking
 * apart a missing place throws. Spare places stay empty.
 */
export function household(d: InteriorBuilder, who: readonly Person[], places: Places): void {
  who.forEach((person, index) => {
    const [x, y, z, yaw] = places[index]!;
    d.stage.person(person, [x, y, z], yaw, FACTION.None);
  });
}

/** One room with a hearth, and a loft with a ladder. */
export function cottage(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, EARTH);
  const room = d.room([0, 6.4], [0, 5.2], { height: 2.8 });
  // Has the same outline as the room below. Its floor at 3.05 leaves 0.25 above the ceiling at
  // 2.8.
  const loft = d.room([0, 6.4], [0, 5.2], { floor: 3.05, height: 2.4, look: PLAIN });
  d.entrance(room, 'south', 3.2);
  d.windows(room, 'south', [1.2, 5.2], 'windowShutters');
  d.windows(loft, 'west', [2.6], 'windowShutters');
  d.beams(room);

  // The bed fills the northern half of the western wall.
  hearthFire(d, room, 'west', 1.8);
  laidTable(d, room, 3.4, 3.3, 'tableSmall');
  sleepingCorner(d, room, 'north', 0.8, 'bedPoor');
  container(d, room, 'east', 1, 'drawers');
  d.stage.flat('decor', 'spinningWheel', [5.8, 0, 2.3]);
  d.stage.flat('decor', 'broom', [0.3, 0, 0.3]);
  d.stage.flat('decor', 'hangingHerbs', [1.6, 1.7, 0.25]);
  who.forEach((person, index) => {
    // Steps each person east and north: the first stands at x 2, the second at 4.4. The room holds
    // two this way, since a third would come to x 6.8, past the wall at 6.4.
    d.stage.person(person, [2 + index * 2.4, 0, 1.4 + index], index * 2.5, FACTION.None);
  });

  // The ladder leans against the eastern wall, under its hole.
  d.hollow.well(loft, room, [5.2, 6.3], [3.9, 5.1]);
  // Leans at z 4.5, the middle of the hole that runs from 3.9 to 5.1. Ladder, hole and both
  // markers have to move together.
  d.against(room, 'east', 4.5, 'ladder');
  d.stage.marker('ladderBottom', [5, 0, 4.5], Math.PI / 2, 0);
  // Lies 0.5 west of the hole's edge at x 5.2, so whoever arrives stands on boards and not over
  // the opening.
  d.stage.marker('ladderTop', [4.7, 3.05, 4.5], -Math.PI / 2, 0);
  // Heights inside the callback count from the loft floor, so 0 there means 3.05 in the house.
  // Adding the floor height again would lift the things off the boards.
  d.stage.within([0, 3.05, 0], 0, () => {
    d.piece('bedPoor', [1.2, 0, 0], 0);
    d.piece('bedPoor', [2.8, 0, 0], 0);
    d.stage.flat('decor', 'sack', [0.6, 0, 4.6]);
    d.stage.flat('decor', 'hayBale', [1.8, 0, 4.5]);
    d.stage.lamp('lantern', [2, 0, 2.9]);
    d.stage.flat('loot', 'chest', [4.2, 0, 0.6]);
    d.stage.marker('questItem', [3.4, 0, 3.4]);
  });
  d.stage.marker('quest', [4.5, 0, 1], -0.6);
  d.stage.marker('questItem', [5.7, 0, 1.6]);
  return d.finish();
}

/** Two floors: living room and kitchen below, three chambers above. */
export function townHouse(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const hall = d.room([0, 7.2], [0, 5.4], { height: 3 });
  const back = d.room([0, 4.2], [5.7, 9], { height: 2.8, look: { ...PLAIN, floor: 'flagstones' } });
  d.entrance(hall, 'south', 5.6);
  d.windows(hall, 'south', [1.5, 3.6]);
  d.windows(back, 'north', [3.3]);
  d.door(hall, back, { at: 3.4 });
  d.beams(hall);
  hearthFire(d, hall, 'west', 2.9);
  laidTable(d, hall, 3.4, 2.9, 'tableLong', { seat: 'chair' });
  d.against(hall, 'east', 3.2, 'bookshelf');
  container(d, hall, 'east', 4.6, 'drawers');
  d.lamp(hall, 'candelabra', 0.6, 0.6);
  d.stage.flat('decor', 'pottedPlant', [6.7, 0, 0.5]);
  kitchen(d, back, 'west', 'north');
  d.piece('tableSmall', [3, 0, 7.9]);
  d.stage.flat('decor', 'bread', [3, 0.76, 7.9]);
  who.forEach((person, index) => {
    // The second place is in the kitchen, the others in the hall. The remainder makes a longer
    // list start over: a fourth person would share the first one's spot, though with another turn.
    const place = [
      [1.6, 0, 1.2],
      [2.2, 0, 6.5],
      [6.2, 0, 2],
    ] as const;
    d.stage.person(person, place[index % 3]!, index * 2 + 0.5, FACTION.None);
  });
  d.stage.marker('quest', [4.9, 0, 2.3], 2.6);
  d.stage.marker('questItem', [1, 0, 8.2]);

  const upper = { floor: UP, height: 2.6 };
  const landing = d.room([4.6, 6.1], [10.3, 11.9], upper);
  // Climbs 3.4 over the 4.9 between z 5.4 and z 10.3. It takes up x 4.75 to 5.95 and so passes
  // east of the kitchen, which ends at x 4.2.
  d.passage(hall, landing, { at: 5.35, width: 1.2, height: 2.3 });
  // Runs the whole depth of the upper floor, because it is the only link between the landing and
  // the three chambers.
  const corridor = d.room([2.9, 4.3], [0, 11.9], upper);
  d.passage(landing, corridor, { width: 1.1 });
  const first = d.room([0, 2.6], [0, 5], upper);
  const second = d.room([0, 2.6], [5.3, 9.4], upper);
  // Ends at z 5, before the stairs begin at z 5.4, since both lie in the same strip of x. It also
  // reaches 0.6 farther east than the hall below.
  const third = d.room([4.6, 7.8], [0, 5], upper);
  d.door(corridor, first, { at: 4.2 });
  d.door(corridor, second, { at: 8.6 });
  d.door(corridor, third, { at: 4.2 });
  d.lamp(corridor, 'candelabra', 3.3, 0.5);
  d.lamp(corridor, 'candelabra', 3.3, 11.5);
  sleepingCorner(d, first, 'south', 0.7, 'bedInn');
  container(d, first, 'west', 3.9, 'wardrobe');
  sleepingCorner(d, second, 'south', 0.7, 'bedInn');
  sleepingCorner(d, third, 'south', 7.04, 'bedDouble', { chest: 'chest' });
  // Only these two touch the southern front; the second chamber lies behind the first. The middle
  // of each x range gives windows at 1.3 and 6.2.
  for (const room of [first, third])
    d.windows(room, 'south', [(room.x[0] + room.x[1]) / 2], 'windowShutters');
  d.stage.marker('quest', [7, UP, 4], 3);
  d.stage.marker('questItem', [0.7, UP, 8.7]);
  return d.finish();
}

/** A hall with a broad staircase, a dining room, a study with a locked strongbox, and chambers above. */
export function manor(
  store: ModelStore,
  name: string,
  who: readonly Person[] = ['nobleMan', 'nobleWoman', 'servantMan', 'servantWoman'],
): ScenePart {
  const d = new InteriorBuilder(store, name, FINE);
  const hall = d.room([5, 12], [0, 8], { height: 3.8, look: { ...FINE, floor: 'chequerFloor' } });
  const dining = d.room([-3.3, 4.7], [0, 6], { height: 3.2 });
  const study = d.room([12.3, 18.3], [0, 6], { height: 3.2 });
  const back = d.room([-3.3, 4.7], [6.3, 10.6], { height: 3, look: { ...PLAIN, floor: 'flagstones' } });
  d.entrance(hall, 'south', 8.5, 'doorPanelled', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [6.2, 10.8], 'windowArched');
  d.windows(dining, 'south', [-1.5, 2.5], 'windowArched');
  d.windows(study, 'south', [14, 16.6], 'windowArched');
  d.door(hall, dining, { at: 3, leaf: 'doorPanelled' });
  d.door(hall, study, { at: 3, leaf: 'doorPanelled' });
  d.door(dining, back, { at: 3.8 });
  d.piece('rugRed', [8.5, 0, 3]);
  d.lamp(hall, 'chandelier', 8.5, 3.4, 2.8);
  d.stage.flat('decor', 'statueKnight', [5.6, 0, 7.3]);
  d.stage.flat('decor', 'statueGoddess', [11.4, 0, 7.3]);
  d.stage.flat('decor', 'pottedPlant', [5.5, 0, 0.6]);
  d.stage.flat('decor', 'pottedPlant', [11.5, 0, 0.6]);

  // Set in the middle of the room, as (-3.3 + 4.7) / 2 = 0.7 and (0 + 6) / 2 = 3. The chandelier
  // hangs over the same point.
  laidTable(d, dining, 0.7, 3, 'tableFeast', { seat: 'chair', on: ['plateOfFood', 'flowersVase', 'goblet'] });
  hearthFire(d, dining, 'west', 3);
  d.lamp(dining, 'chandelier', 0.7, 3, 2.2);
  container(d, dining, 'north', -1.6, 'drawers');
  kitchen(d, back, 'west', 'north');
  d.piece('tableLong', [1.4, 0, 8.3]);
  d.stage.flat('decor', 'cheese', [1, 0.76, 8.3]);
  d.stage.flat('decor', 'hangingMeat', [4.4, 1.6, 9.9]);

  for (const at of [13.4, 15.2, 17]) d.against(study, 'north', at, 'bookshelf');
  d.piece('desk', [16, 0, 3.4], Math.PI);
  d.piece('armchair', [16, 0, 4.3], Math.PI);
  d.piece('rugBlue', [14.6, 0, 2]);
  d.lamp(study, 'candle', 15.4, 3, 0.8);
  d.stage.flat('decor', 'globe', [17.7, 0, 0.7]);
  d.stage.flat('loot', 'chest', [17.8, 0, 4.9]);
  const places = [
    [14, 0, 4.3],
    [-2.3, 0, 1],
    [6.3, 0, 5.4],
    [2.8, 0, 9.7],
  ] as const;
  // The order of the list decides the room: study, dining room, hall, kitchen. With the default
  // household the nobles get the first two and the servants the others. A fifth person would start
  // again in the study.
  who.forEach((person, index) => {
    // The faction follows from the figure's name, so a new noble figure needs the same prefix to
    // count as one.
    const noble = person.startsWith('noble');
    d.stage.person(person, places[index % 4]!, index * 1.6 - 2, noble ? FACTION.RandomNoble : FACTION.None);
  });
  d.stage.marker('quest', [13.2, 0, 1.2], 0.7);
  d.stage.marker('quest', [9.8, 0, 6.2], Math.PI);
  d.stage.marker('questItem', [17.6, 0, 2.2]);

  const upper = { floor: 4.2, height: 2.9 };
  const landing = d.room([6, 11], [14, 16.2], upper);
  // Rises 4.2 over the 6 between z 8 and z 14. Its x range of 7.3 to 9.7 stays clear of the guest
  // room, which ends at 5.7, and the master bedroom, which begins at 11.3.
  d.passage(hall, landing, { at: 8.5, width: 2.4, height: 2.8, look: FINE });
  d.piece('curtain', [8.5, 4.2, 16.2], Math.PI);
  d.lamp(landing, 'candelabra', 6.4, 15.8);
  d.lamp(landing, 'candelabra', 10.6, 15.8);
  const master = d.room([11.3, 17.6], [9.6, 16.2], upper);
  const guest = d.room([0.6, 5.7], [11.4, 16.2], upper);
  d.door(landing, master, { at: 15.2, leaf: 'doorPanelled' });
  d.door(landing, guest, { at: 15.2, leaf: 'doorPanelled' });
  sleepingCorner(d, master, 'east', 12, 'bedRich', { chest: 'wardrobe' });
  d.piece('rugRed', [13.8, 4.2, 12]);
  // This wall can have windows because the room starts at z 9.6, well behind the study, which ends
  // at z 6.
  d.windows(master, 'south', [13, 15.8], 'windowArched');
  d.against(master, 'west', 11.4, 'bookshelf');
  d.lamp(master, 'candelabra', 11.8, 13.6);
  sleepingCorner(d, guest, 'west', 12.6, 'bedDouble', { chest: 'drawers' });
  d.stage.marker('quest', [12.6, 4.2, 10.5], 1);
  d.stage.marker('questItem', [5, 4.2, 12.2]);
  return d.finish();
}

/** Stalls, hay and tools under one roof, with a hayloft over the far end. */
export function barn(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, {
    wall: 'boards',
    floor: 'strawFloor',
    ceiling: 'boards',
    trim: 'beam',
  });
  const floor = d.room([0, 12], [0, 8], { height: 5 });
  d.entrance(floor, 'south', 6);
  const loft = store.named('hayloft', (b) => {
    // The deck spans the full depth of the barn, so the three faces that meet walls are left out.
    // The eastern edge, top and underside stay visible.
    drawBox(b, 'floorBoards', [0, 2.5, 0], [4, 2.65, 8], { hidden: ['west', 'north', 'south'] });
    // Posts end at 2.5, right under the deck, so their tops and feet are never seen.
    for (const z of [1.6, 4, 6.4])
      drawBox(b, 'beam', [3.8, 0, z - 0.1], [4, 2.5, z + 0.1], { hidden: ['top', 'bottom'] });
  });
  d.stage.model(loft, [0, 0, 0]);
  // Stands just outside the deck's edge at x 4, midway between the posts at z 4 and 6.4.
  d.piece('ladder', [4.02, 0, 5.2], Math.PI / 2);
  d.stage.marker('ladderBottom', [4.7, 0, 5.2], -Math.PI / 2, 0);
  // Top and bottom markers lie 0.7 to either side of the deck's edge. The height of 2.65 is the
  // upper side of the deck, as for the hay bales and the quest item up there.
  d.stage.marker('ladderTop', [3.3, 2.65, 5.2], -Math.PI / 2, 0);
  for (const [thing, x, y, z] of [
    ['hayBale', 1, 2.65, 1],
    ['hayBale', 2.2, 2.65, 1.2],
    ['hayBale', 1, 2.65, 7],
    ['hayBale', 11, 0, 7.2],
    ['hayBale', 9.8, 0, 7.3],
    ['sack', 1, 0, 1.4],
    ['barrel', 1.2, 0, 2.6],
    ['wheelbarrow', 2, 0, 6.8],
    ['bucket', 8, 0, 0.7],
  ] as const) {
    d.stage.flat('decor', thing, [x, y, z]);
  }
  for (const z of [2.2, 4.4]) {
    d.piece('stallFence', [10.4, 0, z]);
    // Each animal stands 1 south of its fence: the horse at z 1.2, the cow at z 3.4, between the
    // two fences.
    d.stage.flat('animal', z < 3 ? 'horse' : 'cow', [10.6, 0, z - 1]);
  }
  d.lamp(floor, 'lantern', 6, 7.6, 2);
  d.lamp(floor, 'lantern', 11.6, 5.6, 1.8);
  d.stage.flat('loot', 'crateLoot', [0.8, 0, 4.2]);
  d.stage.marker('quest', [6, 0, 5], Math.PI);
  d.stage.marker('questItem', [2.4, 2.65, 3]);
  d.lamp(floor, 'lantern', 4.5, 1.2, 2.2);
  return d.finish();
}

/** Goods from everywhere, stacked in rows, and a clerk's corner. */
export function warehouse(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, {
    wall: 'brick',
    floor: 'floorBoards',
    ceiling: 'boards',
    trim: 'beam',
  });
  const hall = d.room([0, 11], [0, 9], { height: 4.4 });
  const office = d.room([11.3, 15], [5, 9], { height: 2.8, look: PLAIN });
  d.entrance(hall, 'south', 5.5, 'doorPlank', { width: 1.6, height: 2.5 });
  d.door(hall, office, { at: 7 });
  d.beams(hall);
  // The front row has a single stack, at x 1.4, which leaves the floor behind the entrance at x
  // 5.5 open.
  for (const [x, z] of [
    [1.4, 2],
    [1.4, 5.2],
    [4.4, 5.2],
    [7.4, 5.2],
  ] as const) {
    // Two rows of crates with something soft on top.
    d.piece('crateStack', [x, 0, z]);
    // The height of 1.9 puts the sack on top of the stack, so it depends on that model's height.
    d.stage.flat('decor', 'sack', [x - 0.4, 1.9, z]);
  }
  for (const [thing, x, z] of [
    ['barrel', 10.3, 0.7],
    ['barrel', 9.4, 0.6],
    ['barrel', 10.4, 1.7],
    ['crate', 8.3, 8.4],
    ['basket', 9.6, 8.3],
    ['sack', 1, 8.3],
    ['sack', 2, 8.4],
  ] as const) {
    d.stage.flat('decor', thing, [x, 0, z]);
  }
  d.piece('desk', [13.6, 0, 7.2], Math.PI);
  d.piece('stool', [13.6, 0, 8.2]);
  d.lamp(office, 'candle', 13, 6.8, 0.8);
  d.lamp(hall, 'lantern', 5.5, 8.7, 2.4);
  d.lamp(hall, 'lantern', 0.3, 3.6, 2.2);
  d.stage.flat('loot', 'crateLoot', [10.3, 0, 4]);
  d.stage.flat('loot', 'chest', [14.4, 0, 5.5]);
  d.stage.person('sailorMan', [6.6, 0, 2], 2.6, FACTION.None);
  d.stage.marker('quest', [3.4, 0, 2.4], 0);
  d.stage.marker('questItem', [6, 0, 7.6]);
  d.lamp(hall, 'lantern', 8.6, 2.4, 2.4);
  return d.finish();
}
