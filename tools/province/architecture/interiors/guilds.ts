/** Halls of the guilds, and the houses that some of them hide in. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import type { RoomLook } from '../kit/rooms';
import { drawColumn } from '../kit/shapes';
import type { ModelStore, Person } from '../stage';
import { container, hearthFire, laidTable } from './corners';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Builds the interiors of three kinds of guild house as scene parts. Each exported function opens
 * an InteriorBuilder with a default room look, lays out rooms as ranges of x and z, joins them
 * with doors and passages, furnishes them and returns the result of finish. Rooms come first
 * because doors, lamps and wall furniture take the room objects as arguments. The hall of arms and
 * the den serve two owners each, and a record passed in supplies their people and factions.
 */
const SCHOLARLY: RoomLook = {
  wall: 'panelling',
  floor: 'flagstones',
  ceiling: 'plasterInside',
  trim: 'woodDark',
};
const MARTIAL: RoomLook = { wall: 'fieldstone', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };
const PLAIN: RoomLook = { wall: 'plasterInside', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };
const CELLAR: RoomLook = { wall: 'mossyStone', floor: 'flagstones', ceiling: 'dungeonCeiling', trim: 'beam' };

/**
 * Positions are x, height, z, with x growing to the east and z to the north. Neighbouring rooms
 * leave 0.3 for the wall between them: the hall ends at x 11 and the books begin at 11.3.
 * Furniture is mostly placed by plain numbers, so moving a room means moving its contents and
 * neighbours too.
 */
export function magesGuild(store: ModelStore, name: string): ScenePart {
  const d = new InteriorBuilder(store, name, SCHOLARLY);
  const guild = FACTION.MagesGuild;
  const hall = d.room([0, 11], [0, 8], { height: 4, vault: 1.4 });
  const circle = d.room([1.5, 9.5], [9.5, 17.5], {
    height: 4.2,
    look: { ...SCHOLARLY, wall: 'ashlar', ceiling: 'runes' },
  });
  const books = d.room([11.3, 17], [0, 8], { height: 3.2 });
  const brews = d.room([-5.3, -0.3], [0, 6], { height: 3, look: { ...SCHOLARLY, wall: 'fieldstone' } });
  d.entrance(hall, 'south', 5.5, 'doorPanelled', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [2, 9], 'windowArched');
  // No position is given; both rooms are centred on x 5.5. The passage bridges 1.5, from z 8 to z
  // 9.5, instead of the usual 0.3.
  d.passage(hall, circle, { width: 2.4, height: 3, arched: true });
  d.door(hall, books, { at: 4, leaf: 'doorPanelled' });
  d.door(hall, brews, { at: 4, leaf: 'doorPanelled' });
  d.piece('rugBlue', [5.5, 0, 3]);
  d.piece('desk', [2, 0, 5.6], Math.PI / 2);
  d.lamp(hall, 'candelabra', 0.6, 7.4);
  d.lamp(hall, 'candelabra', 10.4, 7.4);
  d.lamp(hall, 'magicOrb', 5.5, 3, 3.6);
  // Things on a desk are placed at height 0.8 and things on a table at 0.76. The ball therefore
  // rests on the desk at x 2, across from the mage at x 1.3.
  d.stage.flat('decor', 'crystalBall', [2.4, 0.8, 5.6]);
  d.stage.flat('decor', 'enchantingTable', [9.6, 0, 3]);
  d.stage.person('mageWoman', [1.3, 0, 5.6], Math.PI / 2, guild);
  d.stage.person('mageMan', [9.8, 0, 6], -2, guild);

  // A stepped ring of stone around the place of summoning.
  const ring = store.named('summoning ring', (b) => {
    // The upper disc starts at 0.16, where the lower one ends, and its radius of 1.9 against 2.6
    // leaves a step 0.7 wide.
    drawColumn(b, 'ashlar', [0, 0], 0, 0.16, 2.6, { sides: 16, capped: true });
    drawColumn(b, 'runes', [0, 0], 0.16, 0.3, 1.9, { sides: 16, capped: true });
  });
  // The shape is drawn around its own origin and set in the middle of the room: (1.5 + 9.5) / 2 =
  // 5.5 and (9.5 + 17.5) / 2 = 13.5. The braziers stand 0.9 from both walls of their corners, well
  // outside the ring.
  d.stage.model(ring, [5.5, 0, 13.5]);
  for (const [x, z] of [
    [2.4, 10.4],
    [8.6, 10.4],
    [2.4, 16.6],
    [8.6, 16.6],
  ] as const) {
    d.lamp(circle, 'brazier', x, z);
  }
  d.lamp(circle, 'magicOrb', 5.5, 13.5, 2.2);
  d.stage.person('mageMan', [5.5, 0, 16.9], Math.PI, guild);

  // The break between 2.85 and 6.9 keeps the eastern wall free for the way upstairs, which opens
  // there from z 4.3 to 5.5.
  for (const z of [1.2, 2.85, 6.9]) d.against(books, 'east', z, 'bookshelf');
  for (const x of [12.4, 14.05, 15.7]) d.against(books, 'north', x, 'bookshelf');
  laidTable(d, books, 14, 3.6, 'tableLong', { seat: 'chair', yaw: Math.PI / 2, on: ['openBook', 'scrolls'] });
  d.lamp(books, 'candle', 14, 4.6, 0.76);
  d.stage.flat('decor', 'telescope', [12, 0, 0.7]);
  d.stage.person('scholarWoman', [16, 0, 5.3], -1.5, guild);

  for (const z of [1.2, 2.9]) d.against(brews, 'west', z, 'shelfPotions');
  d.piece('tableLong', [-2.6, 0, 2.2], Math.PI / 2);
  // Bottles and skull lie 0.6 to either side of the table's middle at z 2.2, where the candle
  // stands.
  d.stage.flat('decor', 'bottles', [-2.6, 0.76, 1.6]);
  d.stage.flat('decor', 'skull', [-2.6, 0.76, 2.8]);
  d.stage.flat('decor', 'cauldron', [-4.4, 0, 5.2]);
  d.lamp(brews, 'candle', -2.6, 2.2, 0.76);
  d.stage.person('alchemistMan', [-1.2, 0, 1], -2, guild);

  // Members sleep upstairs.
  const upper = { floor: 4.4, height: 2.8, look: PLAIN };
  const landing = d.room([23.4, 25], [4.2, 10.5], upper);
  const dormitory = d.room([15.8, 23.1], [5.8, 10.5], upper);
  // Climbs 4.4 over the 6.4 between x 17 and x 23.4. At 1.2 wide around z 4.9 it reaches z 5.5,
  // just short of the dormitory, which begins at 5.8.
  d.passage(books, landing, { at: 4.9, width: 1.2 });
  d.door(landing, dormitory, { at: 9.6 });
  // Pieces, flats and markers must spell out the upper floor's height of 4.4. Lamps are given
  // their room instead, and their optional height counts from its floor.
  for (const x of [16.6, 18.4, 20.2]) d.piece('bedInn', [x, 4.4, 5.8], 0);
  d.lamp(dormitory, 'candelabra', 16.3, 10);
  d.stage.flat('loot', 'wardrobe', [18.5, 4.4, 10.1]);
  d.stage.marker('rest', [19.3, 4.4, 8.8]);
  d.stage.marker('quest', [7.6, 0, 1.4], -0.4);
  d.stage.marker('quest', [3.4, 0, 12], 0.8);
  d.stage.marker('questItem', [12.2, 0, 6.2]);
  d.stage.marker('questItem', [-0.9, 0, 5.2]);
  d.lamp(landing, 'candelabra', 24.7, 7.4);
  return d.finish();
}

/** The staff of a fighters' hall: the person who gives quests, the trainer, the smith, and a member who trains. */
export interface HallOfArms {
  /**
   * Order matters: entry 0 stands at the desk, 1 and 3 in the yard, and 2 by the weapon racks
   * there.
   */
  readonly people: readonly [Person, Person, Person, Person];
  /**
   * Runs parallel to people, so the faction at an index belongs to the person at that index.
   */
  readonly factions: readonly [number, number, number, number];
}
export const FIGHTERS: HallOfArms = {
  people: ['fighterWoman', 'fighterMan', 'smithMan', 'knightWoman'],
  factions: [
    FACTION.FighterQuesters,
    FACTION.FighterTrainers,
    FACTION.FighterEquippers,
    FACTION.FightersGuild,
  ],
};
/**
 * The same figure may appear twice with different duties: knightMan is a quest giver at index 0
 * and a RandomKnight at index 3.
 */
export const KNIGHTS: HallOfArms = {
  people: ['knightMan', 'knightWoman', 'smithWoman', 'knightMan'],
  factions: [FACTION.OrderQuesters, FACTION.KnightlyOrder, FACTION.OrderSmiths, FACTION.RandomKnight],
};

export function hallOfArms(store: ModelStore, name: string, owners: HallOfArms): ScenePart {
  const d = new InteriorBuilder(store, name, MARTIAL);
  const hall = d.room([0, 9], [0, 7], { height: 3.6 });
  const yard = d.room([0, 12], [7.3, 17], { height: 5, look: { ...MARTIAL, floor: 'strawFloor' } });
  const mess = d.room([9.3, 16], [0, 7], { height: 3.2 });
  const dormitory = d.room([12.3, 19], [7.3, 13], { height: 2.8 });
  d.entrance(hall, 'south', 4.5, 'doorPlank', { width: 1.4, height: 2.4 });
  d.windows(hall, 'south', [1.5, 7.5]);
  d.passage(hall, yard, { at: 2.5, width: 2, height: 2.8 });
  d.door(hall, mess, { at: 2 });
  // The two rooms overlap only from x 12.3 to 16, so the door has to lie within that stretch.
  d.door(mess, dormitory, { at: 14.6 });
  d.beams(hall);
  d.piece('desk', [7.2, 0, 4.4], -Math.PI / 2);
  d.against(hall, 'west', 3, 'shelfGoods');
  d.stage.flat('decor', 'weaponRack', [0.7, 0, 5.6]);
  d.stage.flat('decor', 'armourStand', [8.4, 0, 6.4]);
  d.stage.flat('decor', 'banner', [4.5, 0, 6.6]);
  d.lamp(hall, 'wallTorch', 0.2, 1.2, 1.6);
  d.lamp(hall, 'wallTorch', 8.8, 1, 1.6);
  const places = [
    [7.9, 4.4, -Math.PI / 2],
    [3.6, 13, 1.4],
    [10.4, 9, -1],
    [6.2, 13.2, -1.6],
  ] as const;
  // Index ties place, person and faction together. All three lists hold four entries, which is
  // what makes the non-null marks hold.
  places.forEach(([x, z, yaw], index) => {
    d.stage.person(owners.people[index]!, [x, 0, z], yaw, owners.factions[index]!);
  });

  const dummy = store.named('straw figure', (b) => {
    // The post needs no cap, since its top at 1.2 is buried in the straw body, which reaches from
    // 0.75 to 1.45.
    drawColumn(b, 'woodDark', [0, 0], 0, 1.2, 0.06, { sides: 5 });
    drawColumn(b, 'straw', [0, 0], 0.75, 1.45, 0.24, { sides: 7, topRadius: 0.2, capped: true });
    drawColumn(b, 'straw', [0, 0], 1.45, 1.75, 0.14, { sides: 6, capped: true });
  });
  for (const x of [2, 5, 8]) d.stage.model(dummy, [x, 0, 15.6]);
  for (const [x, z] of [
    [0.2, 10],
    [0.2, 15],
    [11.8, 14.8],
    [6, 16.8],
  ] as const) {
    d.lamp(yard, 'wallTorch', x, z, 1.8);
  }
  d.stage.flat('decor', 'weaponRack', [11.2, 0, 8]);
  d.stage.flat('decor', 'weaponRack', [11.2, 0, 11]);
  d.stage.flat('decor', 'hayBale', [0.8, 0, 16.2]);

  laidTable(d, mess, 12.8, 2.4, 'tableFeast', { seat: 'stool' });
  hearthFire(d, mess, 'east', 3.4);
  container(d, mess, 'north', 10.2, 'crateLoot');
  for (const z of [8.2, 9.9, 11.6]) d.piece('bedPoor', [19, 0, z], -Math.PI / 2);
  // This side has no bed at z 8.2, which leaves more room around the door from the mess at x 14.6.
  for (const z of [9.9, 11.6]) d.piece('bedPoor', [12.3, 0, z], Math.PI / 2);
  d.lamp(dormitory, 'candelabra', 15.6, 12.4);
  d.stage.flat('loot', 'chest', [13, 0, 12.5]);
  d.stage.marker('rest', [15.7, 0, 10]);
  d.stage.marker('quest', [5.5, 0, 1.3], 0);
  d.stage.marker('quest', [9, 0, 12], -2);
  d.stage.marker('questItem', [15.2, 0, 0.8]);
  d.stage.marker('questItem', [15.6, 0, 8.3]);
  return d.finish();
}

interface Den {
  /**
   * Given to the old woman upstairs only; the people in the cellar take theirs from trades.
   */
  readonly faction: number;
  /**
   * At most three, because the den has three places for them. The type does not enforce this.
   */
  readonly people: readonly Person[];
  /**
   * One faction for each entry of people, in the same order.
   */
  readonly trades: readonly number[];
}
export const THIEVES: Den = {
  faction: FACTION.ThievesGuild,
  people: ['thiefMan', 'thiefWoman', 'thiefMan'],
  trades: [FACTION.ShadowTrainers, FACTION.ShadowAppraisers, FACTION.ThievesGuild],
};
export const BROTHERHOOD: Den = {
  faction: FACTION.DarkBrotherhood,
  people: ['assassinWoman', 'assassinMan', 'assassinWoman'],
  trades: [FACTION.DarkTrainers, FACTION.DarkBrotherhood, FACTION.DarkBrotherhood],
};

/** An ordinary home with a hidden guild in its cellar. */
export function den(store: ModelStore, name: string, owners: Den): ScenePart {
  const d = new InteriorBuilder(store, name, PLAIN);
  const room = d.room([0, 7], [0, 5.6], { height: 2.9 });
  d.entrance(room, 'south', 2);
  d.windows(room, 'south', [4.8], 'windowShutters');
  d.beams(room);
  hearthFire(d, room, 'west', 3.4);
  laidTable(d, room, 3.4, 3.2, 'tableSquare');
  container(d, room, 'east', 1, 'drawers');
  d.stage.person('oldWoman', [5.2, 0, 1.4], -0.6, owners.faction);

  const cellar = { floor: -3.6, height: 2.8, look: CELLAR } as const;
  // The cellar lies north of the house rather than under it: the room above ends at z 5.6 and no
  // cellar room begins before z 7.
  const lobby = d.room([4.6, 7], [10.6, 13], cellar);
  const hall = d.room([-3.4, 4.3], [7, 14], { ...cellar, vault: 1 });
  const store2 = d.room([-3.4, 4.3], [14.3, 18], cellar);
  const bunks = d.room([4.6, 9], [13.3, 18], cellar);
  // Goes down 3.6 over the 5 between z 5.6 and z 10.6.
  d.passage(room, lobby, { at: 5.8, width: 1.1, height: 2.3 });
  // The hall is reached only through this locked door, and the store room only through the hall,
  // so the loot lies behind both locks. The bunks open from the lobby without one.
  d.door(lobby, hall, { at: 11.8, leaf: 'doorIron', lock: 8 });
  d.door(hall, store2, { at: 3, lock: 6 });
  d.door(lobby, bunks, { at: 5.8 });
  laidTable(d, hall, 0, 10.4, 'tableLong', { seat: 'stool', on: ['scrolls', 'goblet'] });
  d.stage.flat('decor', 'weaponRack', [-2.7, 0 - 3.6, 13.2]);
  d.lamp(hall, 'brazier', -2.6, 7.8);
  d.lamp(hall, 'brazier', 3.4, 13.2);
  d.lamp(lobby, 'wallTorch', 6.8, 11.8, 1.6);
  owners.people.forEach((person, index) => {
    const place = [
      [1.9, -3.6, 8.2],
      [-2.4, -3.6, 11.2],
      [6.4, -3.6, 15],
    ] as const;
    // The third person stands in the bunks, the first two in the hall. The turn grows by 2.2 with
    // each index: -1, 1.2, 3.4.
    d.stage.person(person, place[index]!, index * 2.2 - 1, owners.trades[index]!);
  });
  d.stage.flat('loot', 'chest', [-2.8, -3.6, 17.4]);
  d.stage.flat('loot', 'goldPile', [-1.6, -3.6, 17.5]);
  d.stage.flat('loot', 'crateLoot', [1, -3.6, 17.5]);
  d.lamp(store2, 'lantern', 2, 17.5, 0);
  for (const z of [14.6, 16.6]) d.piece('bedPoor', [9, -3.6, z], -Math.PI / 2);
  d.lamp(bunks, 'candle', 8.6, 15.6, 0);
  d.stage.marker('rest', [6.2, -3.6, 16.6]);
  d.stage.marker('quest', [1.2, 0, 1.6], 1);
  d.stage.marker('quest', [2, -3.6, 12.6], 3);
  d.stage.marker('questItem', [-1, -3.6, 15.4]);
  return d.finish();
}
