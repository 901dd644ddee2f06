/** More plans for houses in towns, so that neighbours differ: by trade, by wealth, and by how many live there. */

import type { ScenePart } from '../../../../src/assets/records';
import type { Room } from '../kit/rooms';
import { drawBox, drawStairs } from '../kit/shapes';
import type { ModelStore, Person } from '../stage';
import { container, hearthFire, kitchen, laidTable, sleepingCorner } from './corners';
import { FINE, household, PLAIN, UP } from './homes';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Five house plans for towns, each returning a finished scene part. A plan makes its ground floor,
 * connects and furnishes it, passes the residents to household with three places to stand, then
 * does the same for the upper rooms, and ends with finish(). Places are x, y, z and a turn. Upper
 * rooms mostly spread UPPER, so their floors agree with the pieces placed at UP; the loft of the
 * family hall has its own height, 3.3. Two plans share the hall and stairs from stairHall, and
 * must keep their other rooms clear of that strip.
 */
const UPPER = { floor: UP, height: 2.6 } as const;

/** A small hall behind the front door, with stairs along the eastern wall to a landing at the back. */
function stairHall(d: InteriorBuilder, x: readonly [number, number]): { hall: Room; landing: Room } {
  const hall = d.room(x, [0, 2.7]);
  // Hall and landing have the same x range, but z 2.7 to 7.2 between them is left empty: the
  // passage climbs to the upper floor in these 4.5 metres. A ground floor room placed there would
  // cut into the stairs.
  const landing = d.room(x, [7.2, 8.5], UPPER);
  // Door and stairs share this centre line. For x from 4.6 to 6.4 it is 5.5, so a passage 1.1 wide
  // takes 4.95 to 6.05 and stays between the walls.
  const middle = (x[0] + x[1]) / 2;
  d.entrance(hall, 'south', middle);
  d.passage(hall, landing, { at: middle, width: 1.1, height: 2.3 });
  d.lamp(landing, 'candelabra', x[1] - 0.25, 8.25);
  return { hall, landing };
}

/** A widow lives on the ground floor, and lets four small rooms above. */
export function lodgings(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const { hall, landing } = stairHall(d, [4.6, 6.4]);
  const parlour = d.room([0, 4.3], [0, 5.1]);
  const bedroom = d.room([0, 4.3], [5.4, 8.5]);
  // This opening covers z 0.8 to 2.2. It has to fit the hall, which ends at 2.7, and not just the
  // much deeper parlour. The bedroom is then reached through the parlour alone.
  d.passage(hall, parlour, { at: 1.5, width: 1.4 });
  d.door(parlour, bedroom, { at: 3.6 });
  d.windows(parlour, 'south', [1.2, 3.1]);
  d.windows(bedroom, 'north', [3], 'windowShutters');
  d.beams(parlour);
  hearthFire(d, parlour, 'west', 2.5);
  laidTable(d, parlour, 2.05, 2.6, 'tableLong', { seat: 'chair', on: ['plateOfFood', 'bread', 'jug'] });
  container(d, parlour, 'north', 0.7, 'drawers');
  d.stage.flat('decor', 'pottedPlant', [0.4, 0, 0.4]);
  d.stage.flat('decor', 'broom', [2.8, 0, 4.85]);
  sleepingCorner(d, bedroom, 'west', 7.7, 'bedDouble');
  d.piece('armchair', [3.5, 0, 7.8], -2.4);
  d.piece('sewingBasket', [2.7, 0, 7.9], Math.PI);
  d.against(bedroom, 'south', 1.2, 'bookshelf');
  d.stage.flat('animal', 'cat', [2.9, 0, 6.6]);
  household(d, who, [
    [2.3, 0, 4.4, -2.4],
    [3.5, 0, 0.8, -0.8],
    [2.4, 0, 6.4, 2.6],
  ]);
  d.stage.marker('quest', [0.9, 0, 4.2], 1.4);
  d.stage.marker('questItem', [3.8, 0, 0.5]);

  // The corridor runs the full depth of the house, so that it meets the landing at the back as
  // well as all four rooms. The opening to the landing covers z 7.4 to 8.4, which barely fits the
  // landing's 7.2 to 8.5.
  const corridor = d.room([3.1, 4.3], [0, 8.5], UPPER);
  d.passage(landing, corridor, { at: 7.9, width: 1 });
  d.lamp(corridor, 'lantern', 3.7, 4.2, 2);
  d.piece('bedside', [3.7, UP, 0.3]);
  d.stage.flat('decor', 'flowersVase', [3.7, UP + 0.46, 0.3]);
  // Each lodger has other things.
  for (const [z, thing, chest] of [
    [0, 'books', 'satchel'],
    [2.95, 'armourStand', 'chest'],
    [5.9, 'banner', 'wardrobe'],
  ] as const) {
    // With a depth of 2.6 and starts 2.95 apart, 0.35 remains for each wall between lodgers, and
    // the last room ends at 5.9 + 2.6 = 8.5, level with the corridor. The door, 1 wide at z + 1.9,
    // ends 0.2 before the room does.
    const room = d.room([0, 2.8], [z, z + 2.6], UPPER);
    d.door(corridor, room, { at: z + 1.9, width: 1 });
    sleepingCorner(d, room, 'west', z + 0.6, 'bedInn');
    container(d, room, 'north', 0.5, chest);
    d.stage.flat('decor', thing, [1.5, UP, z + 2.3]);
  }
  // This room reaches z 3.6, beyond the hall below it, and so lies over the foot of the stairs.
  // Making it deeper brings its floor over higher steps.
  const front = d.room([4.6, 6.4], [0, 3.6], UPPER);
  d.door(corridor, front, { at: 2.9, width: 1 });
  sleepingCorner(d, front, 'south', 5.85, 'bedPoor', { rest: false });
  d.windows(front, 'east', [1.6], 'windowShutters');
  d.stage.flat('decor', 'sack', [6, UP, 3.2]);
  d.stage.marker('quest', [3.7, UP, 6], Math.PI);
  d.stage.marker('questItem', [5, UP, 3.2]);
  return d.finish();
}

/** Books downstairs and upstairs, with a telescope at the window, and a small kitchen behind. */
export function scholarsHouse(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const { hall, landing } = stairHall(d, [4.6, 6.4]);
  // The kitchen has no door to the hall: the way to it leads through the study. Spreading PLAIN
  // changes just the floor and keeps the other surfaces of the house.
  const back = d.room([0, 4.3], [5.4, 8.5], { height: 2.8, look: { ...PLAIN, floor: 'flagstones' } });
  const study = d.room([0, 4.3], [0, 5.1], { look: FINE });
  d.door(hall, study, { at: 1.6, leaf: 'doorPanelled' });
  d.door(study, back, { at: 3.6 });
  d.windows(study, 'south', [2.1], 'windowArched');
  for (const at of [1.1, 2.75]) d.against(study, 'west', at, 'bookshelf');
  d.against(study, 'north', 1, 'bookshelf');
  d.piece('rugBlue', [2.2, 0, 2.4]);
  // The things on the desk are placed separately, at a height of 0.8 and close to its x and z. If
  // the desk moves, the open book, scrolls and candle must move too.
  d.piece('desk', [2.3, 0, 3.2], Math.PI);
  d.piece('armchair', [2.3, 0, 3.95], Math.PI);
  d.stage.flat('decor', 'openBook', [2.1, 0.8, 2.85]);
  d.stage.flat('decor', 'scrolls', [2.7, 0.8, 2.8]);
  d.lamp(study, 'candle', 1.7, 2.8, 0.8);
  d.lamp(study, 'candelabra', 3.1, 0.35);
  d.stage.flat('decor', 'globe', [0.5, 0, 4]);
  d.stage.flat('decor', 'books', [3.9, 0, 0.4]);
  kitchen(d, back, 'west', 'north');
  laidTable(d, back, 2.7, 6.8, 'tableSmall', { on: ['bread', 'jug'] });
  household(d, who, [
    [1.5, 0, 1.5, 0.4],
    [1.5, 0, 6, 1.8],
    [2.8, 0, 1.2, -0.6],
  ]);
  d.stage.marker('quest', [3.3, 0, 2.2], -1.8);
  d.stage.marker('questItem', [3.8, 0, 7.9]);

  // One long room under the beams, with the bed behind the shelves.
  const library = d.room([0, 4.3], [0, 8.5], { ...UPPER, look: FINE });
  const chamber = d.room([4.6, 6.4], [0, 3.6], UPPER);
  d.passage(landing, library, { at: 7.9, width: 1 });
  d.door(library, chamber, { at: 2.9, width: 1 });
  d.windows(library, 'south', [1.2, 3.1], 'windowArched');
  d.windows(library, 'west', [2.2], 'windowArched');
  d.stage.flat('decor', 'telescope', [2.1, UP, 0.8]);
  d.piece('lectern', [3.4, UP, 1.7], Math.PI);
  d.stage.flat('decor', 'openBook', [3.4, UP + 1.1, 1.7]);
  d.stage.flat('decor', 'crystalBall', [0.4, UP, 0.5]);
  // Two shelves share each point, one turned by half a circle, so they stand back to back and show
  // books on both sides. The row stays in the west; the way from the landing at z 7.9 to the front
  // of the room and the chamber door passes its eastern end.
  for (const at of [0.8, 2.4]) {
    d.piece('bookshelf', [at, UP, 5.1], Math.PI);
    d.piece('bookshelf', [at, UP, 5.1]);
  }
  d.piece('rugRed', [2.1, UP, 3]);
  d.piece('armchair', [0.6, UP, 3.6], 2.2);
  sleepingCorner(d, library, 'west', 7.6, 'bedDouble');
  container(d, library, 'north', 3.1, 'wardrobe');
  d.lamp(library, 'candelabra', 3.9, 4.5);
  d.against(chamber, 'south', 5.6, 'bedDouble');
  d.windows(chamber, 'east', [1.6], 'windowShutters');
  container(d, chamber, 'north', 5.9, 'chest');
  d.stage.marker('quest', [2.6, UP, 4], Math.PI);
  d.stage.marker('questItem', [3.9, UP, 6.2]);
  d.lamp(hall, 'lantern', 5.5, 1.4, 2.1);
  d.lamp(chamber, 'candelabra', 6.15, 2.5);
  return d.finish();
}

/** Looms and cloth behind the living room, and sleeping rooms over them. */
export function weaversHouse(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const front = d.room([0, 7.9], [0, 3.4]);
  const looms = d.room([0, 6], [3.7, 8.9], { look: { ...PLAIN, wall: 'boards' } });
  // The loom room ends at x 6, which frees a strip along the east for the stairs. They run from
  // the front room at z 3.4 to this landing at 7.8, and take x 6.55 to 7.65.
  const landing = d.room([6.3, 7.9], [7.8, 8.9], UPPER);
  d.entrance(front, 'south', 5.6);
  d.windows(front, 'south', [1.3, 3.6]);
  d.windows(looms, 'north', [1.6, 4.4]);
  d.passage(front, looms, { at: 4.2, width: 2, height: 2.4 });
  d.passage(front, landing, { at: 7.1, width: 1.1, height: 2.3 });
  d.beams(front);
  d.beams(looms);
  hearthFire(d, front, 'west', 1.7);
  laidTable(d, front, 2.2, 1.5, 'tableSmall', { on: ['bread', 'cheese'] });
  container(d, front, 'north', 2.4, 'drawers');
  d.stage.flat('decor', 'hangingHerbs', [1.5, 1.7, 3.1]);
  d.stage.flat('decor', 'pottedPlant', [7.5, 0, 0.4]);
  for (const [x, z] of [
    [1.2, 7.8],
    [3.2, 7.8],
    [1.2, 5.4],
  ] as const)
    d.stage.flat('decor', 'loom', [x, 0, z]);
  for (const at of [5.1, 6.8]) d.against(looms, 'east', at, 'shelfCloth');
  d.piece('stool', [3.2, 0, 6.9]);
  // The linen lies at 0.76, the height of the table top, on either side of the table's middle at x
  // 3.4.
  d.piece('tableLong', [3.4, 0, 5.2]);
  d.piece('linen', [2.8, 0.76, 5.2]);
  d.piece('linen', [3.9, 0.76, 5.2], 0.1);
  d.piece('sewingBasket', [5.2, 0, 8.3], Math.PI);
  d.stage.flat('decor', 'spinningWheel', [0.6, 0, 6.6]);
  d.stage.flat('decor', 'sack', [2.2, 0, 8.5]);
  d.stage.flat('loot', 'crateLoot', [0.5, 0, 4.2]);
  d.lamp(looms, 'lantern', 2.4, 6.6, 2);
  household(d, who, [
    [2.2, 0, 7, 0.2],
    [4.9, 0, 1.6, 2.8],
    [0.9, 0, 2.9, 1.6],
  ]);
  d.stage.marker('quest', [6.6, 0, 2.4], -2.2);
  d.stage.marker('questItem', [4.8, 0, 7.9]);

  // The dividing wall upstairs is at z 4.3 to 4.6, not above the one below at 3.4 to 3.7. The
  // second room is entered through the first, whose door from the landing takes z 7.8 to 8.8 and
  // so begins right at the landing's edge.
  const first = d.room([0, 6], [4.6, 8.9], UPPER);
  const second = d.room([0, 6], [0, 4.3], UPPER);
  d.door(landing, first, { at: 8.3, width: 1 });
  d.door(first, second, { at: 5.2 });
  d.windows(first, 'north', [1.8], 'windowShutters');
  d.windows(second, 'south', [1.6, 4.2], 'windowShutters');
  sleepingCorner(d, first, 'west', 7.9, 'bedDouble', { chest: 'chest' });
  d.piece('cradle', [2.9, UP, 8.2], 0.3);
  d.piece('rugBlue', [3.2, UP, 6.3]);
  container(d, first, 'south', 2.6, 'wardrobe');
  d.lamp(first, 'candelabra', 0.3, 4.9);
  sleepingCorner(d, second, 'west', 0.7, 'bedInn');
  sleepingCorner(d, second, 'west', 3.6, 'bedInn', { rest: false });
  d.piece('gown', [4.9, UP, 0.8]);
  d.against(second, 'east', 1.6, 'shelfCloth');
  d.stage.marker('quest', [3.6, UP, 6], 2);
  d.stage.marker('questItem', [3.4, UP, 0.6]);
  d.lamp(landing, 'candelabra', 7.6, 8.6);
  return d.finish();
}

/** One hall for everybody: a long table, beds in three alcoves, and more under the roof. */
export function familyHall(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const hall = d.room([0, 7.9], [0, 5.8]);
  // The loft has the same outline as the hall, which lets a well join them directly. Its pieces
  // use 3.3 as their floor, not UP, so a change here must be repeated in each of them.
  const loft = d.room([0, 7.9], [0, 5.8], { floor: 3.3, height: 2.4, look: { ...PLAIN, wall: 'boards' } });
  d.entrance(hall, 'south', 5.6);
  d.windows(hall, 'south', [1.4, 3.4]);
  d.beams(hall);
  hearthFire(d, hall, 'west', 2.9);
  laidTable(d, hall, 3.4, 2.8, 'tableFeast', {
    seat: 'chair',
    on: ['plateOfFood', 'bread', 'jug', 'cheese'],
  });
  d.stage.flat('decor', 'cauldron', [0.6, 0, 4.6]);
  d.stage.flat('decor', 'bucket', [0.4, 0, 0.5]);
  d.stage.flat('decor', 'hangingMeat', [2.4, 1.6, 0.25]);
  d.stage.flat('decor', 'woodpile', [0.7, 0, 1.2]);
  d.stage.flat('animal', 'dog', [6.6, 0, 3]);
  for (const [x, bed] of [
    [0, 'bedDouble'],
    [2.75, 'bedDouble'],
    [5.5, 'bedPoor'],
  ] as const) {
    // Each alcove is 2.4 wide, and starts lie 2.75 apart, so 0.35 is left between neighbours and
    // the last ends at 5.5 + 2.4 = 7.9, flush with the hall.
    const alcove = d.room([x, x + 2.4], [6, 8.3], { height: 2.4, look: { ...PLAIN, wall: 'boards' } });
    d.passage(hall, alcove, { width: 1.7, height: 2.1 });
    sleepingCorner(d, alcove, 'west', 7.5, bed);
  }
  // At x 2.6 the drawers stand against the piece of wall between the first two alcoves, which lie
  // either side of 2.4 to 2.75, and so keep clear of their openings.
  container(d, hall, 'north', 2.6, 'drawers');
  d.piece('cradle', [7.3, 0, 2.2], 0.2);
  d.lamp(hall, 'lantern', 5.8, 4.2, 1.9);
  household(d, who, [
    [6.4, 0, 1.2, -0.6],
    [1.6, 0, 4.9, 2.4],
    [4, 0, 0.8, 0.4],
  ]);
  d.stage.marker('quest', [6.2, 0, 4.6], -2.4);
  d.stage.marker('quest', [3.2, 0, 4.9], Math.PI);
  d.stage.marker('questItem', [0.5, 0, 5.4]);

  // The ladder at z 4.5 is in the middle of this hole, which covers z 3.9 to 5.1. The upper marker
  // is at x 6.2, half a metre west of the edge at 6.7, so that it has loft floor beneath it. Keep
  // loft furniture out of the hole as well.
  d.hollow.well(loft, hall, [6.7, 7.8], [3.9, 5.1]);
  d.against(hall, 'east', 4.5, 'ladder');
  d.stage.marker('ladderBottom', [6.5, 0, 4.5], Math.PI / 2, 0);
  d.stage.marker('ladderTop', [6.2, 3.3, 4.5], -Math.PI / 2, 0);
  d.windows(loft, 'west', [2.9], 'windowShutters');
  for (const x of [0.7, 2, 3.3, 4.6]) d.piece('bedPoor', [x, 3.3, 0], 0);
  d.stage.flat('loot', 'chest', [0.6, 3.3, 5.3]);
  d.stage.flat('decor', 'basket', [1.8, 3.3, 5.3]);
  d.stage.flat('decor', 'hayBale', [3.2, 3.3, 5.2]);
  // A lamp's height counts from the floor of its room: 1.9 here hangs under the loft roof,
  // although the loft floor itself is at 3.3.
  d.lamp(loft, 'lantern', 3.6, 3.8, 1.9);
  d.stage.marker('questItem', [4.4, 3.3, 5]);
  return d.finish();
}

/** A hall as high as the house, with open stairs to a gallery and a chamber beside it. */
export function galleryHouse(store: ModelStore, name: string, who: readonly Person[]): ScenePart {
  const d = new InteriorBuilder(store, name, FINE);
  const [deep, wide] = [5.8, 6];
  // UP + 2.6 is the floor of UPPER plus its height, so the ceilings of hall and gallery are level.
  // If UPPER changes, this sum must follow.
  const hall = d.room([0, wide], [0, deep], { height: UP + 2.6, look: { ...FINE, floor: 'chequerFloor' } });
  // The gallery begins exactly where the hall ends, with no gap for a wall, because the two are
  // open to each other. The dining room below keeps the usual 0.3.
  const gallery = d.room([0, wide], [deep, 8.5], UPPER);
  const dining = d.room([0, wide], [deep + 0.3, 8.5]);
  const back = d.room([6.3, 9.4], [0, 4.6], { look: { ...PLAIN, floor: 'flagstones' } });
  const chamber = d.room([6.3, 9.4], [3.6, 8.5], UPPER);
  d.entrance(hall, 'south', 3.6, 'doorPanelled');
  d.windows(hall, 'south', [1.4, 5.2], 'windowArched');
  for (const at of [1.4, 3.6, 5.2])
    d.hollow.opening(hall, 'south', {
      at,
      above: 3.9,
      width: 1,
      height: 1.3,
      depth: 0.2,
      fill: 'windowArched',
    });
  d.passage(hall, dining, { at: 3.6, width: 3, height: 2.4 });
  d.door(hall, back, { at: 3.6 });
  // The gallery is open to the hall.
  const view = { at: wide / 2, width: wide - 0.2, height: 2.3 };
  d.hollow.opening(hall, 'north', { ...view, above: UP });
  d.hollow.opening(gallery, 'south', { ...view, above: 0 });
  const stairs = store.named('gallery stairs', (b) => {
    drawStairs(b, 'floorBoards', 0.1, 1.2, UP, 4.6, { sides: 'boards' });
  });
  // The stairs are 4.6 long and start at 5.8 - 4.6 = 1.2, so the top step meets the edge of the
  // gallery. Both uses of 4.6 must stay equal.
  d.stage.model(stairs, [0, 0, deep - 4.6]);
  const rail = store.named('gallery rail', (b) => {
    // The posts begin at x 1.3, past the stairs, which end at 1.2, so the way up stays open. They
    // stand at 1.3, 1.75 and so on to 5.8, eleven in a gallery 6 wide. Their ends touch the floor
    // and the handrail at 0.92, so those faces are not drawn.
    for (let x = 1.3; x < wide - 0.1; x += 0.45)
      drawBox(b, 'woodLight', [x, 0, 0.06], [x + 0.05, 0.92, 0.11], { hidden: ['top', 'bottom'] });
    drawBox(b, 'woodDark', [1.25, 0.92, 0.04], [wide - 0.02, 1, 0.13], { hidden: ['east'] });
  });
  d.stage.model(rail, [0, UP, deep]);

  d.piece('rugRed', [3.7, 0, 2.6]);
  d.lamp(hall, 'chandelier', 3.6, 2.9, 3.4);
  hearthFire(d, hall, 'east', 1.7);
  d.piece('armchair', [4.3, 0, 2.7], 2);
  d.stage.flat('decor', 'statueKnight', [5.5, 0, 5.3]);
  d.stage.flat('decor', 'pottedPlant', [0.5, 0, 0.4]);
  laidTable(d, dining, 3, 7.3, 'tableLong', { seat: 'chair', on: ['flowersVase', 'plateOfFood', 'goblet'] });
  d.lamp(dining, 'candelabra', 0.4, 8.1);
  d.lamp(dining, 'candelabra', 5.6, 8.1);
  container(d, dining, 'west', 7, 'drawers');
  kitchen(d, back, 'east', 'south');
  d.stage.flat('decor', 'hangingMeat', [6.8, 1.6, 4.2]);
  household(d, who, [
    [2.6, 0, 3.8, 2.6],
    [7.6, 0, 3.7, 2.2],
    [2.2, 0, 1.2, 0.8],
  ]);
  d.stage.marker('quest', [2.2, 0, 4.8], 2.4);
  d.stage.marker('questItem', [7, 0, 1.3]);

  d.door(gallery, chamber, { at: 7.2, leaf: 'doorPanelled' });
  for (const at of [1, 2.7]) d.against(gallery, 'north', at, 'bookshelf');
  d.piece('armchair', [4.4, UP, 7.8], Math.PI);
  d.lamp(gallery, 'candelabra', 5.6, 8.1);
  // The two values of 7.5 differ in meaning: here it is z along the eastern wall, and for the beds
  // on the southern wall it is x.
  sleepingCorner(d, chamber, 'east', 7.5, 'bedRich');
  for (const at of [7.5, 8.8]) d.against(chamber, 'south', at, 'bedInn');
  d.windows(chamber, 'north', [7.4], 'windowArched');
  container(d, chamber, 'west', 4.6, 'wardrobe');
  d.stage.marker('quest', [3.6, UP, 7], Math.PI);
  d.stage.marker('questItem', [6.8, UP, 6.2]);
  return d.finish();
}
