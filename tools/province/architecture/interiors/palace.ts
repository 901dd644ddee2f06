/** The ruler's house: gate hall, throne room, feast hall, and the rooms of those who serve there. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { PEOPLE } from '../../../../src/core/codes/people';
import type { Vec3 } from '../../../../src/core/units';
import { individualsAt } from '../../../../src/quests/individuals';
import { thingsOf } from '../../../../src/quests/roomThings';
import type { Room, RoomLook } from '../kit/rooms';
import { drawBox } from '../kit/shapes';
import type { ModelStore, Person } from '../stage';
import { colonnade, hearthFire, kitchen, laidTable, sleepingCorner } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Assembles the palace as one scene part from fixed coordinates in metres, with x growing to the
 * east and z to the north. `palace` lays out the rooms, then splits the court: some people stand
 * in the throne room, and the others go to `chambers`, which adds a passage and a row of private
 * rooms behind the throne. Rooms, openings and objects all collect in one `InteriorBuilder`. Its
 * `finish` draws the shell from the rooms and openings gathered so far, so it has to come last.
 */
const ROYAL: RoomLook = { wall: 'ashlar', floor: 'chequerFloor', ceiling: 'plasterInside', trim: 'marble' };
const FINE: RoomLook = {
  wall: 'panelling',
  floor: 'floorBoards',
  ceiling: 'plasterInside',
  trim: 'woodDark',
};
const SERVANTS: RoomLook = { wall: 'plasterInside', floor: 'flagstones', ceiling: 'boards', trim: 'beam' };
const STRONG: RoomLook = { wall: 'castleStone', floor: 'flagstones', ceiling: 'castleStone', trim: 'iron' };

/**
 * The number serves twice: the stage gets it as the person's faction, and `thingsOf` uses it to
 * find the furniture that belongs to them.
 */
type Courtier = readonly [look: Person, faction: number];

/** Positions of the court: the thrones first, then around the hall. */
const COURT_PLACES: readonly (readonly [position: Vec3, yaw: number])[] = [
  [[6, 1.2, 31.9], Math.PI],
  [[8, 1.2, 31.9], Math.PI],
  [[3, 0.6, 27.4], 2],
  [[11.2, 0.6, 24], -1.8],
  [[2.6, 0.6, 21], 1.6],
  [[11.6, 0.6, 19], -1.5],
];
/**
 * The order matters, because people in the hall take `COURT_PLACES` by index. With nobody moved to
 * a chamber, the king and queen get the two places at the thrones.
 */
const ANY_COURT: readonly Courtier[] = [
  ['king', FACTION.RandomRuler],
  ['queen', FACTION.RandomRuler],
  ['courtierMan', FACTION.Seneschal],
  ['courtierWoman', FACTION.RandomNoble],
  ['nobleMan', FACTION.RandomNoble],
];

/** The named people of a town's court. Random ones are not added. */
function courtOf(town: number): readonly Courtier[] {
  // A look that is not in `PEOPLE` becomes 'king', which also keeps that person in the hall, since
  // kings get no chamber.
  return individualsAt(town, false).map(({ id, look }) => [
    PEOPLE.find((known) => known === look) ?? 'king',
    id,
  ]);
}

const TERRACE: RoomLook = { wall: 'adobe', floor: 'chequerFloor', ceiling: 'summerSky', trim: 'marble' };
/**
 * Chambers repeat every 6.6 + 0.3 = 6.9 m.
 */
const CHAMBER = { width: 6.6, depth: 6.2, apart: 0.3 } as const;

/** A passage behind the throne, and a chamber for each of them. `questRooms.csv` has the furniture. */
function chambers(d: InteriorBuilder, throne: Room, court: readonly Courtier[]): void {
  // Starts 0.3 m behind the throne room's north wall at z 34. Its 28.4 m has space for four
  // chambers, the fourth ending at x 14.3; the door of a fifth would be at x 17.9, past the
  // passage's end.
  const passage = d.room([-13, 15.4], [34.3, 36.5], { floor: 0.6, height: 3, look: FINE });
  // One opening on each side of the dais, which covers x 2 to 12.
  for (const at of [-0.5, 14.3]) d.passage(throne, passage, { at, width: 1.7, height: 2.6, arched: true });
  for (const x of [-9, 2, 12]) d.lamp(passage, 'candelabra', x, 34.7);
  for (const [index, [look, faction]] of court.entries()) {
    // The first chamber spans x -13 to -6.4 with its middle at -9.7, and the second starts at
    // -6.1.
    const west = -13 + index * (CHAMBER.width + CHAMBER.apart);
    const middle = west + CHAMBER.width / 2;
    const isOpen = look === 'queen' && faction === FACTION.QueenAkorithi;
    const room = d.room([west, west + CHAMBER.width], [36.8, 36.8 + CHAMBER.depth], {
      floor: 0.6,
      height: 3.2,
      look: isOpen ? TERRACE : FINE,
    });
    // The rooms start at z 36.8, 0.3 m after the passage ends. `door` hangs a leaf only in ways up
    // to 0.31 m long, so a wider gap would leave the doorway open.
    d.door(passage, room, { at: middle, width: 1.5, leaf: 'doorPanelled' });
    if (isOpen) {
      // Sky fills nearly the whole north wall, 6 of 6.6 m, and matches the ceiling. A plain light
      // takes the place of the lamp and windows of the other chambers.
      d.hollow.opening(room, 'north', { at: middle, above: 0.05, width: 6, height: 3, fill: 'summerSky' });
      d.stage.light([middle, 3.4, 41], 12, [1, 0.96, 0.84]);
    } else {
      d.windows(room, 'north', [west + 1.2, west + CHAMBER.width - 1.2], 'windowArched');
      d.lamp(room, 'chandelier', middle, 39.6, 2.6);
    }
    d.stage.person(look, [middle, 0.6, 41], Math.PI, faction);
  }
}

/** `town` is the number of a capital with a named court. */
export function palace(store: ModelStore, name: string, town?: number): ScenePart {
  const d = new InteriorBuilder(store, name, ROYAL);
  const gate = d.room([0, 14], [0, 9], { height: 4.6, vault: 1.8 });
  // The floor is 0.6 higher than in the gate hall, and the 3 m between the two rooms leave the
  // passage space to climb.
  const throne = d.room([-2, 16], [12, 34], { height: 6, vault: 4, floor: 0.6 });
  d.entrance(gate, 'south', 7, 'doorPanelled', { width: 2.2, height: 3 });
  d.passage(gate, throne, { width: 4, height: 4.2, arched: true });
  d.lamp(gate, 'chandelier', 7, 4.5, 3.6);
  for (const x of [3.1, 10.9]) d.lamp(gate, 'standingTorch', x, 8.4);
  d.piece('runnerRed', [7, 0, 5.6]);
  for (const x of [1.6, 12.4]) {
    d.stage.flat('decor', 'statueKnight', [x, 0, 1.2]);
    d.stage.flat('decor', 'banner', [x, 0, 8.6]);
  }
  d.stage.person('guardMan', [4.4, 0, 8], Math.PI, FACTION.None);
  d.stage.person('guardWoman', [9.6, 0, 8], Math.PI, FACTION.None);

  // Three broad steps lead up to the throne.
  const dais = store.named('dais', (b) => {
    // Each step is 0.2 high, and the upper ones are smaller. They all end at the model's z 0,
    // which stands against the north wall, so their north faces can be left out.
    for (const [size, top] of [
      [5, 0.2],
      [4.2, 0.4],
      [3.4, 0.6],
    ] as const) {
      drawBox(b, 'marble', [-size, top - 0.2, -size], [size, top, 0], { hidden: ['bottom', 'north'] });
    }
  });
  // On a floor at 0.6 the steps reach 0.8, 1 and 1.2, the last being the height of the thrones.
  // The lowest step begins at z 29, the second at 29.8 and the top one at 30.6.
  d.stage.model(dais, [7, 0.6, 34]);
  const court = town === undefined ? ANY_COURT : courtOf(town);
  // Whoever has things of their own gets a chamber, except kings, who stay at the throne.
  const withRoom = court.filter(([look, faction]) => look !== 'king' && thingsOf(faction).length > 0);
  // The filter keeps the order, so when someone moves to a chamber, the people after them each
  // move up one place.
  const inHall = court.filter((courtier) => !withRoom.includes(courtier));
  // Kings of the story bring their own throne.
  const sits = inHall.some(([, faction]) => thingsOf(faction).some(({ thing }) => thing === 'throne'));
  // Only the western throne depends on this. The eastern one is always there.
  if (!sits) d.piece('throne', [6, 1.2, 33.2], Math.PI);
  d.piece('throne', [8, 1.2, 33.2], Math.PI);
  colonnade(d, throne, [0.6, 13.4], [15.5, 20, 24.5, 29], 6);
  for (const z of [15.5, 24.5, 29]) {
    for (const x of [-1.6, 15.6]) d.stage.flat('decor', 'banner', [x, 0.6, z]);
  }
  for (const z of [18, 26]) d.lamp(throne, 'chandelier', 7, z, 6);
  // Halfway between the rows of the colonnade: 17.7 lies between 15.5 and 20.
  for (const z of [17.7, 22.2, 26.7]) {
    for (const x of [0.6, 13.4]) d.lamp(throne, 'brazier', x, z);
  }
  for (const z of [17.2, 27.2]) d.piece('runnerRed', [7, 0.6, z]);
  for (const [index, [look, faction]] of inHall.entries()) {
    // There are six places, so the hall takes six people at most. A seventh would find no entry
    // and fail here.
    const [position, yaw] = COURT_PLACES[index]!;
    const [x, y, z] = position;
    // With the western throne left out, the first person stands further back, at z 32.7 instead of
    // 31.9.
    d.stage.person(look, sits && index === 0 ? [x, y, z + 0.8] : position, yaw, faction);
  }
  if (withRoom.length > 0) chambers(d, throne, withRoom);
  // On the lowest step.
  d.stage.person('knightMan', [10.8, 0.8, 29.6], Math.PI, FACTION.RandomKnight);
  d.stage.person('knightWoman', [3.2, 0.8, 29.6], Math.PI, FACTION.RandomKnight);
  d.stage.person('bardMan', [12, 0.6, 14], -1, FACTION.Bards);

  const feast = d.room([16.3, 27], [13, 27], { height: 4.4, floor: 0.6, look: FINE });
  const back = d.room([16.3, 23], [27.3, 33], { height: 3, floor: 0.6, look: SERVANTS });
  d.passage(throne, feast, { at: 18, width: 2.4, height: 3, arched: true });
  d.door(feast, back, { at: 21.8 });
  laidTable(d, feast, 20.6, 18, 'tableFeast', {
    seat: 'chair',
    yaw: Math.PI / 2,
    on: ['plateOfFood', 'goblet', 'bread'],
  });
  laidTable(d, feast, 20.6, 23.2, 'tableFeast', {
    seat: 'chair',
    yaw: Math.PI / 2,
    on: ['jug', 'plateOfFood', 'cheese'],
  });
  hearthFire(d, feast, 'east', 20);
  // The chandelier and its painted chain end 3.4 + 0.85 = 4.25 above the floor, so `lamp` adds a
  // rod of 0.15 m up to the ceiling at 4.4.
  d.lamp(feast, 'chandelier', 20.6, 20.4, 3.4);
  d.stage.person('servantMan', [24, 0.6, 15], -2, FACTION.None);
  d.stage.person('dancerWoman', [24.4, 0.6, 24.6], -2, FACTION.Dancers);
  kitchen(d, back, 'east', 'north');
  d.piece('tableLong', [19, 0.6, 29.4]);
  // Heights for `flat` and `piece` count from zero and not from the room's floor: 1.36 is 0.76
  // above the floor at 0.6.
  d.stage.flat('decor', 'plateOfFood', [19, 1.36, 29.4]);
  d.stage.person('servantWoman', [20.6, 0.6, 31], 1, FACTION.None);

  const books = d.room([-10, -2.3], [13, 21], { height: 3.6, floor: 0.6, look: FINE });
  const treasury = d.room([-10, -5], [21.3, 26], { height: 2.8, floor: 0.6, look: STRONG });
  d.door(throne, books, { at: 18, leaf: 'doorPanelled' });
  // The treasury is joined to no other room, so this locked door is its way in.
  d.door(books, treasury, { at: -9, leaf: 'doorIron', lock: 18 });
  for (const z of [14.3, 16, 19.9]) d.against(books, 'west', z, 'bookshelf');
  for (const x of [-8.8, -7.1, -5.4]) d.against(books, 'south', x, 'bookshelf');
  d.piece('desk', [-6, 0.6, 17], Math.PI);
  d.piece('armchair', [-6, 0.6, 18], Math.PI);
  // `lamp` adds the room's floor itself, so 0.8 puts the candle at y 1.4, above the desk.
  d.lamp(books, 'candle', -5.5, 16.6, 0.8);
  d.lamp(books, 'candelabra', -2.9, 20.4);
  d.stage.flat('decor', 'globe', [-3, 0.6, 13.7]);
  d.stage.person('scholarMan', [-4, 0.6, 16], 1.4, FACTION.None);
  for (const [thing, x, z] of [
    ['chest', -9.4, 25.4],
    ['goldPile', -8.2, 25.3],
    ['chest', -7, 25.4],
    ['chest', -5.6, 24.8],
  ] as const) {
    d.stage.flat('loot', thing, [x, 0.6, z]);
  }
  d.lamp(treasury, 'wallTorch', -7.5, 21.5, 1.6);

  // The ruler's chambers are above the gate hall.
  const upper = { floor: 7.4, height: 3.2, look: FINE };
  const gallery = d.room([26.4, 29], [0, 12], upper);
  // Bridges 12.4 m, from x 14 to 26.4, while climbing 7.4 m. It runs between z 2 and 4, so the
  // bedroom has to stay north of that. Its middle is at x 20.2 and y 3.7; the torch placed at the
  // end hangs there, 1.6 m higher. Moving either room means moving the torch by hand.
  d.passage(gate, gallery, { at: 3, width: 2, height: 2.8 });
  const bedroom = d.room([16.3, 26.1], [5, 12], upper);
  const guests = d.room([29.3, 36], [5.3, 11], upper);
  const study = d.room([29.3, 35], [0, 5], upper);
  // `at` is a z coordinate here and must lie within both rooms: 10.6 fits the gallery's 0 to 12
  // and the bedroom's 5 to 12.
  d.door(gallery, bedroom, { at: 10.6, leaf: 'doorPanelled' });
  d.door(gallery, guests, { at: 10, leaf: 'doorPanelled' });
  d.door(gallery, study, { at: 2.5, leaf: 'doorPanelled' });
  sleepingCorner(d, bedroom, 'west', 8.5, 'bedRich', { chest: 'chest' });
  d.piece('rugRed', [20.6, 7.4, 8.5], Math.PI / 2);
  d.piece('armchair', [23.6, 7.4, 6], 0);
  d.lamp(bedroom, 'candelabra', 16.8, 11.4);
  d.lamp(bedroom, 'candelabra', 25.4, 5.6);
  d.windows(bedroom, 'south', [19, 22.6], 'windowArched');
  sleepingCorner(d, guests, 'east', 6.4, 'bedRich', { chest: 'wardrobe' });
  d.against(study, 'east', 1.4, 'bookshelf');
  d.piece('armchair', [30.6, 7.4, 3.8], Math.PI);
  d.lamp(study, 'candelabra', 34.4, 4.4);
  d.lamp(gallery, 'candelabra', 28.6, 0.6);
  d.stage.flat('loot', 'drawers', [30.6, 7.4, 5.8]);
  d.stage.marker('quest', [4, 0, 4], 0);
  d.stage.marker('quest', [7, 0.6, 22], 0);
  d.stage.marker('quest', [-8, 0.6, 18], 1);
  d.stage.marker('quest', [30, 7.4, 8.6], 1);
  d.stage.marker('questItem', [25.6, 0.6, 26]);
  // This one lies in the treasury, behind the lock.
  d.stage.marker('questItem', [-6.4, 0.6, 22.6]);
  d.stage.marker('questItem', [13, 0, 8]);
  // Halfway up the stairs to the gallery.
  d.stage.lamp('wallTorch', [20.2, 5.3, 2.15]);
  return d.finish();
}
