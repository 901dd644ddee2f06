/** The recordings of steps that players bring along: their names say what is heard, and so does the folder of each. */

import { SOUND } from './sounds';

const HIGH = 'HQ_';
/** First words that name what one wears; any other names the ground. */
const ARMOUR = ['Leather', 'Chain', 'Chainmail', 'Plate'] as const;

const FOLDERS = {
  sway: ['High_Quality/Armor_Swaying', 'Low_Quality/Armor_Swaying'],
  landing: ['High_Quality/Fall_Landing', 'Low_Quality/Fall_Landing'],
  armour: ['High_Quality/Armor_Footsteps', 'Low_Quality/Armor'],
  ground: ['High_Quality/Climate_Footsteps', 'Low_Quality/Climate'],
} as const;

const firstWord = (name: string): string => name.slice(HIGH.length).split('_')[0] ?? '';

function kindOf(name: string): keyof typeof FOLDERS {
  if (/_Swaying_\d$/.test(name)) return 'sway';
  if (/_Landing_\d$/.test(name)) return 'landing';
  return (ARMOUR as readonly string[]).includes(firstWord(name)) ? 'armour' : 'ground';
}

/** Where a clip lies below the folder of all of them. */
export const footstepSoundFolder = (name: string): string =>
  FOLDERS[kindOf(name)][name.startsWith(HIGH) ? 0 : 1];

/** The sound that a clip stands in for, by its folder and first word; steps have two that take turns. */
const STANDS_FOR: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  [FOLDERS.ground[0]]: {
    Grass: SOUND.StepGrass,
    Gravel: SOUND.StepGravel,
    Sand: SOUND.StepSand,
    Mud: SOUND.StepMud,
    Snow: SOUND.StepSnow,
    Path: SOUND.StepStone,
    Stone: SOUND.StepStone,
    Tile: SOUND.StepTile,
    Wood: SOUND.StepWood,
    Water: SOUND.StepWater,
  },
  [FOLDERS.armour[0]]: {
    Leather: SOUND.BootLeather,
    Chain: SOUND.BootChain,
    Chainmail: SOUND.BootChain,
    Plate: SOUND.BootPlate,
  },
  [FOLDERS.sway[0]]: {
    Leather: SOUND.SwayLeather,
    Chain: SOUND.SwayChain,
    Chainmail: SOUND.SwayChain,
    Plate: SOUND.SwayPlate,
  },
};

/** One lands on both feet at once. */
const LANDINGS: Readonly<Record<string, number>> = {
  Stone: SOUND.LandStone,
  Path: SOUND.LandStone,
  Tile: SOUND.LandStone,
  Wood: SOUND.LandWood,
  Water: SOUND.LandWater,
  Grass: SOUND.LandSoft,
};

/** Nothing for clips of lower quality, and for words that nobody steps on. */
export function soundOfStepClip(name: string): number | undefined {
  const folder = footstepSoundFolder(name);
  if (folder === FOLDERS.landing[0]) return LANDINGS[firstWord(name)];
  const sound = STANDS_FOR[folder]?.[firstWord(name)];
  const variant = Number(/_(\d)$/.exec(name)?.[1] ?? Number.NaN);
  return sound === undefined || Number.isNaN(variant) ? undefined : sound + ((variant + 1) % 2);
}
