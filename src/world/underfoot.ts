/** Kinds of ground under a player's feet, and the sounds of steps on them. */

import { GROUND } from '../core/codes/ground';
import { BUILDING, CLIMATE } from '../core/codes/places';
import { SOUND } from '../core/codes/sounds';
import type { Vec3 } from '../core/units';
import { WILD_KEY } from '../scenes/exterior/wildStage';
import { isOn } from '../scenes/stage';
import { isDeepAt, surfaceAt } from './openGround';
import { BOAT_KEY } from './sailing/boatView';
import type { Uses } from './uses';

export const GROUND_SOUNDS = {
  grass: SOUND.StepGrass,
  gravel: SOUND.StepGravel,
  sand: SOUND.StepSand,
  mud: SOUND.StepMud,
  snow: SOUND.StepSnow,
  earth: SOUND.StepEarth,
  stone: SOUND.StepStone,
  tile: SOUND.StepTile,
  wood: SOUND.StepWood,
  water: SOUND.StepWater,
} as const;
export type Underfoot = keyof typeof GROUND_SOUNDS;

type Sea = Uses<'body' | 'controller' | 'groundHeight'>;

/** Whether only deep water is below the player. With magic they can walk on it or float above it. */
export const isOverDeepWater = (world: Sea): boolean =>
  world.controller.mode === 'exterior' &&
  world.body.groundKey === null &&
  isDeepAt(world, world.body.pos[0], world.body.pos[2]);

/** Whether the player is on a deck, in the water or above it. */
export const isAfloat = (world: Sea & Uses<'sea'>): boolean =>
  world.body.isPlayerSwimming || world.sea.afloat.first() !== null || isOverDeepWater(world);

/** Metres between two sounds of hoofs at a gallop. */
export const GALLOP_STRIDE_M = 5.2;
/** Metres between two swimming sounds. */
export const STROKE_M = 1.8;

const SURFACES: Readonly<Record<number, Underfoot>> = {
  [GROUND.Water]: 'water',
  [GROUND.Earth]: 'earth',
  [GROUND.Grass]: 'grass',
  [GROUND.Stone]: 'stone',
  [GROUND.Cobbles]: 'stone',
  [GROUND.Track]: 'gravel',
  [GROUND.Planks]: 'wood',
  [GROUND.Field]: 'earth',
};
/** Ground by floor texture. */
const FLOORS: Readonly<Record<string, Underfoot>> = {
  '10_3': 'stone',
  '10_4': 'stone',
  '10_6': 'wood',
  '10_8': 'tile',
  '10_10': 'stone',
  '10_20': 'wood',
  '10_21': 'stone',
  '10_22': 'tile',
  '10_23': 'stone',
  '10_24': 'earth',
  '10_25': 'grass',
  '10_26': 'grass',
  '10_27': 'grass',
};
export const STONE_HALLS: ReadonlySet<number> = new Set([
  BUILDING.Palace,
  BUILDING.Temple,
  BUILDING.Bank,
  BUILDING.Library,
  BUILDING.GuildHall,
]);
/** Without a mod, the finer kinds of ground use the sound of a similar one. */
const PLAIN: Partial<Record<Underfoot, 'earth' | 'stone'>> = {
  gravel: 'earth',
  sand: 'earth',
  mud: 'earth',
  tile: 'stone',
};

export const plainStepSound = (ground: Underfoot): number => GROUND_SOUNDS[PLAIN[ground] ?? ground];

/** Water depth in metres from which steps splash. */
const SPLASHING_DEPTH_M = 0.08;

type World = Uses<'climateHere' | 'controller' | 'renderer' | 'sky' | 'streamer'>;

/** Negative infinity without water. */
export const waterDepth = ({ controller }: Pick<World, 'controller'>, [x, y, z]: Vec3): number =>
  (controller.scene.waterAt(x, z) ?? Number.NEGATIVE_INFINITY) - y;

/** The ground at a position. `groundKey` is the key of the object that it is on, if any. */
export function underfootAt(world: World, at: Vec3, groundKey: string | null): Underfoot {
  const { controller, sky } = world;
  const { scene, inner } = controller;
  if (waterDepth(world, at) > SPLASHING_DEPTH_M) return 'water';
  const floor = inner?.floorUnder(at);
  if (floor && FLOORS[floor]) return FLOORS[floor];
  if (scene.mode === 'dungeon') return 'stone';
  if (scene.site) return STONE_HALLS.has(scene.site.building.data.buildingType) ? 'stone' : 'wood';
  if (groundKey !== null) return builtGround(world, at, groundKey);
  if (sky.environment.air.snow > 0.3) return 'snow';
  return openGround(world, at);
}

/** Sites in the wilderness that are built of wood. */
const WOODEN_SITE = /_(BanditFort|Docks)_/;

/** Ground by texture on decks, piers, bridges and stairs outdoors. */
function builtGround({ streamer }: World, at: Vec3, key: string): Underfoot {
  if (key.startsWith(BOAT_KEY)) return 'wood';
  if (key.startsWith(WILD_KEY)) {
    const site = streamer.loaded.get(key.slice(WILD_KEY.length))?.wild?.site;
    return site && WOODEN_SITE.test(site.layoutName) ? 'wood' : 'stone';
  }
  const { town, wayside } = streamer.here ?? {};
  const built = [...(town?.groups ?? []), wayside].find((one) => one && isOn(key, one.key));
  return FLOORS[built?.surfaceUnder(at) ?? ''] ?? 'stone';
}

/** Snow covers grass and earth all winter. Earth is sand in deserts and mud in the rain. */
function openGround(world: World, [x, , z]: Vec3): Underfoot {
  const ground = SURFACES[surfaceAt(world, x, z)] ?? 'grass';
  if ((ground === 'grass' || ground === 'earth') && world.renderer.isSnowyAt(x, z)) return 'snow';
  if (ground !== 'earth') return ground;
  const climate = world.climateHere();
  if (climate === CLIMATE.Desert || climate === CLIMATE.Badlands) return 'sand';
  return world.sky.environment.air.rain > 0.3 ? 'mud' : 'earth';
}
