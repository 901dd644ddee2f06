/** Purposes of the small rooms in built dungeons, each with its own furniture, decorations and loot. */

import type { Decor, FlatName } from '../../stage';
import type { PieceName } from './pieces';

/**
 * Describes a room by names only and holds no positions or sizes. The same word can be a piece of
 * furniture in one list and a decoration in another, as with the cage in the questioning room, so
 * a name has to exist in the type of the list it is added to.
 */
export interface Purpose {
  /**
   * Left out where the furniture belongs along the walls only, as in the ossuary or the dormitory.
   * Code that reads it must handle undefined.
   */
  readonly middle?: PieceName;
  /** Along the walls, as many as fit. */
  readonly along: readonly PieceName[];
  /**
   * A repeated name asks for another copy, so two urns in the list are not a mistake to be merged.
   */
  readonly things: readonly Decor[];
  /** Container with the room's loot. */
  readonly holds: FlatName<'loot'>;
}

/**
 * The check against Purpose catches misspelt pieces, while the keys and values keep their literal
 * types. A plain Record annotation would widen the keys to string, and ChamberPurpose would then
 * accept every name. Because some entries have no middle, an entry chosen by a variable key has to
 * be read as a Purpose before that field can be used.
 */
export const PURPOSES = {
  graves: {
    middle: 'sarcophagus',
    along: ['burialShelves', 'burialShelves', 'burialShelves', 'burialShelves'],
    things: ['urn', 'altarCandles', 'cobweb'],
    holds: 'bonesLoot',
  },
  embalming: {
    middle: 'slab',
    along: ['potions', 'cloth', 'coffins'],
    things: ['urn', 'urn', 'bucket'],
    holds: 'drawers',
  },
  ossuary: {
    along: ['skullWall', 'skullWall', 'skullWall', 'skullWall', 'skullWall'],
    things: ['skull', 'bonesHeap', 'altarCandles', 'bonesHeap'],
    holds: 'bonesLoot',
  },
  chapel: {
    middle: 'pews',
    along: ['altar', 'books'],
    things: ['statueGoddess', 'altarCandles', 'banner'],
    holds: 'heap',
  },
  openGraves: {
    middle: 'openGrave',
    along: ['coffins', 'coffins'],
    things: ['gravestone', 'wheelbarrow', 'graveCross'],
    holds: 'bonesLoot',
  },
  dormitory: {
    along: ['bed', 'bed', 'bed', 'bed', 'bed'],
    things: ['bucket', 'books', 'broom'],
    holds: 'drawers',
  },
  armoury: {
    along: ['arms', 'arms', 'arms', 'crates'],
    things: ['armourStand', 'weaponRack', 'armourStand', 'weaponRack'],
    holds: 'crateLoot',
  },
  mess: {
    middle: 'messTable',
    along: ['hearth', 'goods', 'vats'],
    things: ['hangingMeat', 'sack', 'basket'],
    holds: 'crateLoot',
  },
  guardroom: {
    middle: 'gamingTable',
    along: ['bed', 'arms', 'goods'],
    things: ['weaponRack', 'barrel', 'bucket'],
    holds: 'satchel',
  },
  cellar: {
    along: ['vats', 'wine', 'vats', 'wine', 'crates'],
    things: ['barrel', 'barrel', 'sack', 'cobweb'],
    holds: 'crateLoot',
  },
  library: {
    middle: 'readingTable',
    along: ['books', 'books', 'books', 'books', 'desk'],
    things: ['globe', 'scrolls', 'books'],
    holds: 'shelf',
  },
  cells: {
    along: ['cage', 'cage', 'cage'],
    things: ['chainsHanging', 'bucket', 'skull'],
    holds: 'corpseHeap',
  },
  questioning: {
    middle: 'rack',
    along: ['stocks', 'cage'],
    things: ['chainsHanging', 'cage', 'skeletonChained'],
    holds: 'corpseHeap',
  },
  alchemy: {
    middle: 'workTable',
    along: ['still', 'potions', 'potions', 'still'],
    things: ['crystalBall', 'bottles', 'cage'],
    holds: 'shelf',
  },
  brewing: {
    middle: 'brew',
    along: ['potions', 'goods', 'pelts'],
    things: ['hangingHerbs', 'hangingHerbs', 'mushroomsCave', 'skull'],
    holds: 'sackLoot',
  },
  shrine: {
    along: ['idol', 'idol', 'idol'],
    things: ['altarCandles', 'bonesHeap', 'altarCandles', 'cobweb'],
    holds: 'heap',
  },
  smithy: {
    along: ['smithy', 'arms', 'crates'],
    things: ['anvil', 'woodpile', 'weaponRack', 'bucket'],
    holds: 'crateLoot',
  },
  den: {
    middle: 'spit',
    along: ['pelts', 'pelts', 'pelts', 'trophies'],
    things: ['hangingMeat', 'bonesHeap', 'skull'],
    holds: 'sackLoot',
  },
  trophies: {
    along: ['trophies', 'trophies', 'pelts', 'vats'],
    things: ['skull', 'weaponRack', 'banner'],
    holds: 'sackLoot',
  },
  parlour: {
    middle: 'parlour',
    along: ['fineBed', 'books', 'cloth'],
    things: ['statueKnight', 'banner', 'flowersVase'],
    holds: 'wardrobe',
  },
  coffinRoom: {
    middle: 'sarcophagus',
    along: ['coffins', 'coffins', 'wine'],
    things: ['cobweb', 'statueKnight', 'urn'],
    holds: 'drawers',
  },
  wellRoom: {
    middle: 'well',
    along: ['goods', 'vats'],
    things: ['bucket', 'bucket', 'barrel'],
    holds: 'heap',
  },
  stores: {
    along: ['crates', 'goods', 'crates', 'vats'],
    things: ['barrel', 'sack', 'crate', 'basket'],
    holds: 'crateLoot',
  },
} as const satisfies Record<string, Purpose>;

/**
 * Follows the table's keys, so a new room needs no second list. Renaming a key breaks its users at
 * compile time. Keys are separate from piece names even where they match: the trophies room also
 * contains pieces called trophies.
 */
export type ChamberPurpose = keyof typeof PURPOSES;

/**
 * Every field is optional, so an empty object is valid and the code that takes it has to supply
 * the defaults.
 */
export interface ChamberOptions {
  readonly purpose?: ChamberPurpose;
  /**
   * A number of foes and not their positions; the room's layout has to find a spot for each.
   */
  readonly foes?: number;
  /** Adds a treasure chest. */
  readonly hoard?: boolean;
}
