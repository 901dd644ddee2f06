/** How each kind of dungeon looks, and what stands about in it. */

import { DUNGEON, type DungeonType } from '../../../../src/core/codes/places';
import type { Surface } from '../../catalogue';
import type { RoomLook } from '../kit/rooms';
import type { Decor, Lamp } from '../stage';

/** Where water stands, in dungeons that have it: whatever lies deeper is flooded. */
export const WATER_LEVEL = -0.875;

export interface Theme {
  /** Four letters that begin the names of its blocks. */
  readonly code: string;
  /** Laid out by masons, or hollowed by water and claws. */
  readonly made: 'built' | 'hollowed';
  readonly look: RoomLook;
  readonly door: Surface;
  readonly lamp: Lamp;
  readonly clutter: readonly Decor[];
  /** What the great room is for. */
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
  readonly water: boolean;
}

function look(wall: Surface, floor: Surface, ceiling: Surface, trim: Surface): RoomLook {
  return { wall, floor, ceiling, trim };
}

const MASONRY = look('tallyWall', 'dungeonFloor', 'dungeonCeiling', 'ashlar');
const CRYPT = look('cryptWall', 'dungeonFloor', 'dungeonCeiling', 'ashlar');
const CASTLE = look('castleStone', 'flagstones', 'castleStone', 'ashlar');
const ORCISH = look('orcWall', 'packedEarth', 'boards', 'beam');
const ROCK = look('caveRock', 'caveFloor', 'caveRock', 'caveRock');

const DEAD: readonly Decor[] = ['urn', 'skull', 'bonesHeap', 'cobweb', 'altarCandles'];
const WILD: readonly Decor[] = ['stalagmite', 'mushroomsCave', 'bonesHeap', 'stalagmite', 'skull'];
const STORES: readonly Decor[] = ['barrel', 'crate', 'sack', 'weaponRack', 'woodpile'];

export const THEMES: Readonly<Record<DungeonType, Theme>> = {
  [DUNGEON.Crypt]: {
    code: 'CRYP',
    made: 'built',
    look: CRYPT,
    door: 'doorIron',
    lamp: 'brazier',
    clutter: DEAD,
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
    heart: 'den',
    water: false,
  },
  [DUNGEON.GiantStronghold]: {
    code: 'GIAN',
    made: 'hollowed',
    look: look('caveRock', 'packedEarth', 'caveRock', 'woodBark'),
    door: 'doorPlank',
    lamp: 'campfire',
    clutter: ['hangingMeat', 'barrel', 'bonesHeap', 'woodpile', 'cauldron'],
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
    heart: 'barracks',
    water: false,
  },
  [DUNGEON.VolcanicCaves]: {
    code: 'VOLC',
    made: 'hollowed',
    look: look('basaltWall', 'caveFloor', 'basaltWall', 'basaltWall'),
    door: 'doorIron',
    lamp: 'lavaGlow',
    clutter: ['stalagmite', 'skull', 'stalagmite', 'bonesHeap', 'urn'],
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
    heart: 'tombs',
    water: false,
  },
};
