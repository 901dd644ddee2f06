/** Looks and decorations of every kind of dungeon. */

import { DUNGEON, type DungeonType } from '../../../../src/core/codes/places';
import type { Surface } from '../../catalogue';
import type { RoomLook } from '../kit/rooms';
import type { Decor, Lamp } from '../stage';
import type { ChamberPurpose } from './rooms/chambers';
import type { DenPurpose } from './rooms/dens';

/** Water level in dungeons with water: all deeper floors are flooded. */
export const WATER_LEVEL = -0.875;

/**
 * Plain data for one kind of dungeon. Built themes give `chambers` and hollowed ones `dens`; the
 * type leaves both optional, so the compiler won't notice a list that is absent or doesn't suit
 * `made`. As purposes are used in turn, repeating one makes it more frequent: 'graves' fills two
 * of the five places in the crypt's list.
 */
export interface Theme {
  /** Four letters that all names of its blocks start with. */
  readonly code: string;
  /** Built by people, or natural caves and burrows. */
  readonly made: 'built' | 'hollowed';
  /**
   * The texture of `look.wall` is also recorded in the table dungeonWalls.csv, and a test compares
   * the two. Another wall surface for a theme therefore needs its row changed as well.
   */
  readonly look: RoomLook;
  /**
   * Required for hollowed themes too, so even the caves name a door.
   */
  readonly door: Surface;
  /**
   * One kind of lamp for the theme. Furniture can bring lamps of its own, as the hearth and the
   * cauldron do.
   */
  readonly lamp: Lamp;
  /**
   * A list and not a set: entries may repeat, as 'cobweb' does in the spider nest. Taking out
   * duplicates would change its length and the share of each thing.
   */
  readonly clutter: readonly Decor[];
  /** Purposes of the small rooms, used in turn. Built dungeons only. */
  readonly chambers?: readonly ChamberPurpose[];
  /** Purposes of the chambers, used in turn. Caves only. */
  readonly dens?: readonly DenPurpose[];
  /** Purpose of the great room. */
  readonly heart:
    | 'tombs'
    | 'barracks'
    | 'cells'
    | 'shrine'
    | 'workshop'
    | 'throne'
    | 'den'
    | 'digging'
    | 'lava';
  /**
   * Says only whether there is water; the level is the same for all themes. At -0.875 a floor at
   * -1 lies under 0.125 m of water, while a floor at 0 stays dry.
   */
  readonly water: boolean;
}

/**
 * All four parameters have the same type, so swapped arguments still compile. The order is wall,
 * floor, ceiling, trim.
 */
function look(wall: Surface, floor: Surface, ceiling: Surface, trim: Surface): RoomLook {
  return { wall, floor, ceiling, trim };
}

/**
 * Looks with a name of their own; the other themes call `look` in place. The trim also reaches the
 * furniture: pieces such as the slab or the idol's pedestal take it from the look of the room they
 * stand in.
 */
const MASONRY = look('tallyWall', 'dungeonFloor', 'dungeonCeiling', 'ashlar');
/**
 * Differs from `MASONRY` in the wall alone.
 */
const CRYPT = look('cryptWall', 'dungeonFloor', 'dungeonCeiling', 'ashlar');
const CASTLE = look('castleStone', 'floorBoards', 'boards', 'beam');
/**
 * Bare earth below, but boards and beams above, as these strongholds are built and not dug.
 */
const ORCISH = look('orcWall', 'packedEarth', 'boards', 'beam');
/**
 * Ceiling and trim repeat the wall, so the rock goes on overhead without a visible border.
 */
const ROCK = look('caveRock', 'caveFloor', 'caveRock', 'caveRock');

/**
 * Shared by the crypt and the cemetery, so a change here shows in both.
 */
const DEAD: readonly Decor[] = ['urn', 'skull', 'bonesHeap', 'cobweb', 'altarCandles'];
/**
 * 'stalagmite' is listed twice and thus makes up two of the five entries.
 */
const WILD: readonly Decor[] = ['stalagmite', 'mushroomsCave', 'bonesHeap', 'stalagmite', 'skull'];
/**
 * The human stronghold uses this list as it is. The orcs and the barbarians append two things
 * each, which gives them seven entries and leaves the first five in their places.
 */
const STORES: readonly Decor[] = ['barrel', 'crate', 'sack', 'weaponRack', 'woodpile'];

/**
 * The record type demands a theme for every dungeon type. `kindOf` numbers the themes by their
 * place in this object, separately for built and hollowed ones, and finds them by `code`, so codes
 * have to be unique within each group. Changing `made` moves a theme to the other group and shifts
 * the numbers of those after it in both. JavaScript lists integer keys in ascending order,
 * whatever order they are written in, so the position in the source doesn't settle the number.
 */
export const THEMES: Readonly<Record<DungeonType, Theme>> = {
  [DUNGEON.Crypt]: {
    code: 'CRYP',
    made: 'built',
    look: CRYPT,
    door: 'doorIron',
    lamp: 'brazier',
    clutter: DEAD,
    chambers: ['graves', 'embalming', 'ossuary', 'chapel', 'graves'],
    heart: 'tombs',
    water: false,
  },
  [DUNGEON.OrcStronghold]: {
    code: 'ORCS',
    made: 'built',
    look: ORCISH,
    door: 'doorPlank',
    lamp: 'standingTorch',
    clutter: [...STORES, 'hangingMeat', 'skull'],
    chambers: ['den', 'armoury', 'smithy', 'trophies', 'stores', 'cells'],
    heart: 'barracks',
    water: false,
  },
  [DUNGEON.HumanStronghold]: {
    code: 'HOLD',
    made: 'built',
    look: CASTLE,
    door: 'doorPlank',
    lamp: 'standingTorch',
    clutter: STORES,
    chambers: ['dormitory', 'mess', 'armoury', 'guardroom', 'stores', 'wellRoom'],
    heart: 'barracks',
    water: false,
  },
  [DUNGEON.Prison]: {
    code: 'PRIS',
    made: 'built',
    look: MASONRY,
    door: 'doorIron',
    lamp: 'standingTorch',
    clutter: ['chainsHanging', 'cage', 'bucket', 'skeletonChained', 'barrel'],
    chambers: ['cells', 'guardroom', 'questioning', 'cells', 'wellRoom', 'stores'],
    heart: 'cells',
    water: false,
  },
  [DUNGEON.DesecratedTemple]: {
    code: 'FANE',
    made: 'built',
    look: look('friezeWall', 'chequerFloor', 'mossyStone', 'marble'),
    door: 'doorTemple',
    lamp: 'brazier',
    clutter: ['altarCandles', 'urn', 'statueGoddess', 'cobweb', 'bonesHeap'],
    chambers: ['chapel', 'shrine', 'library', 'embalming', 'shrine'],
    heart: 'shrine',
    water: true,
  },
  [DUNGEON.Mine]: {
    code: 'MINE',
    made: 'hollowed',
    look: look('mineWall', 'packedEarth', 'mineWall', 'beam'),
    door: 'doorPlank',
    lamp: 'lantern',
    clutter: ['woodpile', 'barrel', 'wheelbarrow', 'crate', 'bucket'],
    dens: ['diggings', 'minersCamp', 'diggings'],
    heart: 'digging',
    water: false,
  },
  [DUNGEON.NaturalCave]: {
    code: 'CAVE',
    made: 'hollowed',
    look: ROCK,
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: WILD,
    dens: ['grove', 'crystals', 'grove'],
    heart: 'den',
    water: true,
  },
  [DUNGEON.Coven]: {
    code: 'COVN',
    made: 'built',
    look: look('rootWall', 'packedEarth', 'rootWall', 'beam'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: ['cauldron', 'hangingHerbs', 'skull', 'mushroomsCave', 'altarCandles'],
    chambers: ['brewing', 'shrine', 'den', 'brewing', 'library'],
    heart: 'shrine',
    water: true,
  },
  [DUNGEON.VampireHaunt]: {
    code: 'HAUN',
    made: 'built',
    look: look('damaskWall', 'chequerFloor', 'woodDark', 'marble'),
    door: 'doorPanelled',
    lamp: 'candelabra',
    clutter: ['cobweb', 'statueKnight', 'urn', 'skeletonChained', 'banner'],
    chambers: ['coffinRoom', 'parlour', 'library', 'cellar', 'coffinRoom', 'questioning'],
    heart: 'tombs',
    water: false,
  },
  [DUNGEON.Laboratory]: {
    code: 'LABO',
    made: 'built',
    look: look('workshopWall', 'flagstones', 'dungeonCeiling', 'iron'),
    door: 'doorIron',
    lamp: 'magicOrb',
    clutter: ['cauldron', 'crystalBall', 'telescope', 'bottles', 'cage'],
    chambers: ['alchemy', 'library', 'cells', 'alchemy', 'embalming', 'stores'],
    heart: 'workshop',
    water: false,
  },
  [DUNGEON.HarpyNest]: {
    code: 'HARP',
    made: 'hollowed',
    look: look('strataRock', 'strawFloor', 'strataRock', 'strataRock'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: ['hayBale', 'bonesHeap', 'skull', 'stalagmite', 'bonesHeap'],
    dens: ['roost', 'boneyard', 'roost'],
    heart: 'den',
    water: false,
  },
  [DUNGEON.RuinedCastle]: {
    code: 'CAST',
    made: 'built',
    look: look('mossyStone', 'flagstones', 'castleStone', 'ashlar'),
    door: 'doorPlank',
    lamp: 'standingTorch',
    clutter: ['statueKnight', 'armourStand', 'banner', 'cobweb', 'barrel'],
    chambers: ['parlour', 'armoury', 'cellar', 'chapel', 'library', 'trophies'],
    heart: 'throne',
    water: true,
  },
  [DUNGEON.SpiderNest]: {
    code: 'SPID',
    made: 'hollowed',
    look: look('webbedRock', 'caveFloor', 'webbedRock', 'caveRock'),
    door: 'doorPlank',
    lamp: 'magicOrb',
    clutter: ['cobweb', 'cobweb', 'skeletonChained', 'stalagmite', 'bonesHeap'],
    dens: ['larder', 'eggSacs', 'larder'],
    heart: 'den',
    water: false,
  },
  [DUNGEON.GiantStronghold]: {
    code: 'GIAN',
    made: 'hollowed',
    look: look('paintedRock', 'packedEarth', 'paintedRock', 'woodBark'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: ['hangingMeat', 'barrel', 'bonesHeap', 'woodpile', 'cauldron'],
    dens: ['bedOfGiants', 'butchery'],
    heart: 'den',
    water: false,
  },
  [DUNGEON.DragonsDen]: {
    code: 'DRAG',
    made: 'hollowed',
    look: look('scorchedRock', 'bones', 'scorchedRock', 'scorchedRock'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: ['bonesHeap', 'skull', 'stalagmite', 'armourStand', 'bonesHeap'],
    dens: ['boneyard', 'spoils'],
    heart: 'den',
    water: false,
  },
  [DUNGEON.BarbarianStronghold]: {
    code: 'BARB',
    made: 'built',
    look: look('logs', 'strawFloor', 'boards', 'beam'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: [...STORES, 'hangingMeat', 'hayBale'],
    chambers: ['den', 'trophies', 'cellar', 'den', 'smithy', 'stores'],
    heart: 'barracks',
    water: false,
  },
  [DUNGEON.VolcanicCaves]: {
    code: 'VOLC',
    made: 'hollowed',
    look: look('basaltWall', 'scorchedRock', 'basaltWall', 'basaltWall'),
    door: 'doorIron',
    lamp: 'lavaGlow',
    clutter: ['stalagmite', 'skull', 'stalagmite', 'bonesHeap', 'urn'],
    dens: ['embers', 'columns'],
    heart: 'lava',
    water: false,
  },
  [DUNGEON.ScorpionNest]: {
    code: 'SCOR',
    made: 'hollowed',
    look: look('hive', 'caveFloor', 'hive', 'hive'),
    door: 'doorPlank',
    lamp: 'magicOrb',
    clutter: ['bonesHeap', 'stalagmite', 'skull', 'bonesHeap', 'mushroomsCave'],
    dens: ['brood', 'combs'],
    heart: 'den',
    water: false,
  },
  [DUNGEON.Cemetery]: {
    code: 'CEME',
    made: 'built',
    look: look('graveWall', 'dungeonFloor', 'dungeonCeiling', 'ashlar'),
    door: 'doorIron',
    lamp: 'candelabra',
    clutter: DEAD,
    chambers: ['openGraves', 'graves', 'chapel', 'openGraves', 'embalming'],
    heart: 'tombs',
    water: false,
  },
};

/** Index of a theme among those with the same `made`. */
export const kindOf = ({ made, code }: Theme): number =>
  Object.values(THEMES)
    .filter((theme) => theme.made === made)
    .findIndex((theme) => theme.code === code);
