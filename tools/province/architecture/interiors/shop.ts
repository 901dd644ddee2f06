/** Shops: a counter, shelves with the shop's goods, and a store room behind. */

import type { ScenePart } from '../../../../src/assets/records';
import { FACTION } from '../../../../src/core/codes/factions';
import { BUILDING, type BuildingType } from '../../../../src/core/codes/places';
import type { RoomLook } from '../kit/rooms';
import type { Decor, ModelStore, Person } from '../stage';
import { container, sleepingCorner } from './corners';
import type { Furniture } from './furniture';
import { InteriorBuilder } from './interiorBuilder';

/**
 * Builds any shop from one floor plan, with a table entry for each trade supplying the keeper,
 * shelves, wares and changes to the room's look. `shop` looks up the entry, lays out a front room,
 * a store room and a sleeping chamber, and then deals the wares out to fixed places on the counter
 * or the floor. A new trade needs only a new entry, as long as its lists fit those places.
 */
interface Trade {
  readonly keeper: Person;
  /** Furniture along the walls. */
  readonly shelves: readonly Furniture[];
  /** Small ones stand on the counter. */
  readonly wares: readonly Decor[];
  readonly look?: Partial<RoomLook>;
}

/**
 * The base for each trade, and the whole look of the two back rooms, whatever is sold in front.
 */
const LOOK: RoomLook = { wall: 'plasterInside', floor: 'floorBoards', ceiling: 'boards', trim: 'beam' };

/**
 * `shop` needs three shelves from each entry, and has places for four small wares and six large
 * ones. The order of the wares decides where they stand.
 */
export const TRADES: Partial<Record<BuildingType, Trade>> = {
  [BUILDING.GeneralStore]: {
    keeper: 'shopkeeperWoman',
    shelves: ['shelfGoods', 'shelfGoods', 'wineRack'],
    wares: ['barrel', 'sack', 'masonTable', 'basket', 'broom', 'bucket'],
  },
  [BUILDING.Alchemist]: {
    keeper: 'alchemistWoman',
    shelves: ['shelfPotions', 'shelfPotions', 'bookshelf'],
    wares: ['cauldron', 'basket', 'bottles', 'urn', 'pottedPlant', 'skull'],
    look: { floor: 'flagstones' },
  },
  [BUILDING.Armorer]: {
    keeper: 'smithWoman',
    shelves: ['shelfArms', 'shelfArms', 'shelfArms'],
    wares: ['forge', 'armourStand', 'anvil', 'armourStand', 'weaponRack', 'crate'],
    look: { wall: 'fieldstone', floor: 'flagstones' },
  },
  [BUILDING.WeaponSmith]: {
    keeper: 'smithMan',
    shelves: ['shelfArms', 'shelfArms', 'shelfArms'],
    wares: ['forge', 'barrel', 'anvil', 'armourStand', 'weaponRack', 'weaponRack'],
    look: { wall: 'fieldstone', floor: 'flagstones' },
  },
  [BUILDING.Bookseller]: {
    keeper: 'scholarMan',
    shelves: ['bookshelf', 'bookshelf', 'bookshelf'],
    wares: ['books', 'scrolls', 'globe', 'books', 'openBook', 'crate'],
    look: { wall: 'panelling' },
  },
  [BUILDING.ClothingStore]: {
    keeper: 'shopkeeperMan',
    shelves: ['shelfCloth', 'shelfCloth', 'shelfCloth'],
    wares: ['loom', 'spinningWheel', 'basket', 'crate', 'basket', 'flowersVase'],
  },
  [BUILDING.FurnitureStore]: {
    keeper: 'shopkeeperMan',
    shelves: ['shelfGoods', 'bookshelf', 'wineRack'],
    wares: ['woodpile', 'crate', 'workbench', 'basket', 'woodpile', 'broom'],
  },
  [BUILDING.GemStore]: {
    keeper: 'shopkeeperWoman',
    shelves: ['shelfGoods', 'shelfPotions', 'shelfGoods'],
    wares: ['statueGoddess', 'urn', 'jewellerTable', 'flowersVase', 'urn', 'goblet'],
    look: { wall: 'panelling', floor: 'chequerFloor' },
  },
  [BUILDING.PawnShop]: {
    keeper: 'shopkeeperMan',
    shelves: ['shelfGoods', 'bookshelf', 'shelfGoods'],
    wares: ['statueKnight', 'globe', 'jewellerTable', 'armourStand', 'urn', 'crate'],
  },
};

/**
 * A ware missing from this list goes on the floor.
 */
const SMALL: readonly Decor[] = ['books', 'openBook', 'scrolls', 'skull', 'bottles', 'goblet', 'flowersVase'];

export function shop(store: ModelStore, name: string, type: BuildingType): ScenePart {
  const trade = TRADES[type];
  if (!trade) throw new Error(`[province] building type ${type} is no shop`);
  // An entry replaces only the surfaces it names: the armourer gets fieldstone walls and
  // flagstones but keeps the ceiling of boards and the beam trim.
  const d = new InteriorBuilder(store, name, { ...LOOK, ...trade.look });
  const front = d.room([0, 8.4], [0, 6.6], { height: 3.1 });
  // The rooms are 0.3 m apart, from 6.6 to 6.9 and from 4.6 to 4.9, which is short enough for
  // `door` to hang its leaves.
  const back = d.room([0, 4.6], [6.9, 10.4], { look: LOOK, height: 2.8 });
  const chamber = d.room([4.9, 8.4], [6.9, 10.4], { look: LOOK, height: 2.8 });
  d.entrance(front, 'south', 4.2);
  d.windows(front, 'south', [1.5, 6.9]);
  d.door(front, back, { at: 3.9 });
  // The chamber is joined to the store room alone, so reaching it means passing this lock.
  d.door(back, chamber, { at: 9.6, lock: 4 });
  d.beams(front);

  // A gap at the counter's western end lets people pass.
  d.piece('counterLong', [5.7, 0, 5], Math.PI);
  d.stage.person(trade.keeper, [5.6, 0, 5.7], Math.PI, FACTION.Merchants);
  // 1.07 is the height of the counter's top, shared with `onCounter` below. The candle stands east
  // of the wares, whose places end at x 6.5.
  d.lamp(front, 'candle', 7.2, 4.7, 1.07);
  // Lamp and painted chain need 2.35 + 0.85 = 3.2 m, more than the ceiling's 3.1, so `lamp` adds
  // no rod.
  d.lamp(front, 'chandelier', 4.2, 2.6, 2.35);
  d.lamp(front, 'wallTorch', 4.75, 6.5, 1.7);
  d.piece(type === BUILDING.Armorer || type === BUILDING.WeaponSmith ? 'rugRed' : 'rugBlue', [4.6, 0, 2.9]);
  // Three shelves fill five places: the first is used once, the second and third twice each.
  d.against(front, 'north', 6, trade.shelves[0]!);
  d.against(front, 'north', 7.6, trade.shelves[1]!);
  d.against(front, 'west', 2.2, trade.shelves[1]!);
  d.against(front, 'west', 3.85, trade.shelves[2]!);
  d.against(front, 'east', 2.2, trade.shelves[2]!);
  // Along the walls. The first place has room for a forge.
  const onFloor = [
    [1, 0, 5.6],
    [7.8, 0, 0.7],
    [7.55, 0, 3.45],
    [0.6, 0, 0.7],
    [2.65, 0, 6.1],
    [5.7, 0, 0.45],
  ] as const;
  const onCounter = [6.5, 4.6, 4, 5.1].map((x) => [x, 1.07, 4.65] as const);
  // Each iterator remembers its own position, so a ware takes the next free place of its kind. For
  // the bookseller, books, scrolls, books and the open book go to x 6.5, 4.6, 4 and 5.1 on the
  // counter, while the globe and crate take the first two floor places. A fifth small ware would
  // get no position.
  const [small, large] = [onCounter.values(), onFloor.values()];
  for (const ware of trade.wares)
    d.stage.flat('decor', ware, (SMALL.includes(ware) ? small : large).next().value!);
  d.stage.marker('quest', [2, 0, 1.2], 0.6);
  d.stage.marker('questItem', [6.6, 0, 1.4]);

  d.stage.flat('decor', 'crate', [0.6, 0, 9.8]);
  d.stage.flat('decor', 'barrel', [1.4, 0, 9.9]);
  d.stage.flat('decor', 'sack', [0.6, 0, 8.9]);
  container(d, back, 'west', 7.6, 'crateLoot');
  // Shares x and z with the barrel and stands on it. Below 1.5 m `lamp` adds no rod.
  d.lamp(back, 'lantern', 1.4, 9.9, 0.9);
  d.stage.marker('quest', [2.6, 0, 8.2], Math.PI);
  d.stage.marker('questItem', [3.2, 0, 9.6]);
  sleepingCorner(d, chamber, 'east', 7.7, 'bedInn', { chest: 'wardrobe', rest: false });
  return d.finish();
}
