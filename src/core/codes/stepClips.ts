/** File names of recorded footsteps that players can add. The name gives the folder and the sound that it replaces. */

import { SOUND } from './sounds';

const HIGH = 'HQ_';
/** First words that name armour; any other first word names the ground. */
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

/** The clip's folder, relative to the folder of all clips. */
export const footstepSoundFolder = (name: string): string =>
  FOLDERS[kindOf(name)][name.startsWith(HIGH) ? 0 : 1];

/** Number of the sound that a clip replaces, by folder and first word. Footsteps have two that take turns. */
const SOUND_OF_CLIP: Readonly<Record<string, Readonly<Record<string, number>>>> = {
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

/** Landing plays one sound, as both feet hit the ground at once. */
const LANDINGS: Readonly<Record<string, number>> = {
  Stone: SOUND.LandStone,
  Path: SOUND.LandStone,
  Tile: SOUND.LandStone,
  Wood: SOUND.LandWood,
  Water: SOUND.LandWater,
  Grass: SOUND.LandSoft,
};

/** Undefined for clips of lower quality and for unknown words. */
export function soundOfStepClip(name: string): number | undefined {
  const folder = footstepSoundFolder(name);
  if (folder === FOLDERS.landing[0]) return LANDINGS[firstWord(name)];
  const sound = SOUND_OF_CLIP[folder]?.[firstWord(name)];
  const variant = Number(/_(\d)$/.exec(name)?.[1] ?? Number.NaN);
  return sound === undefined || Number.isNaN(variant) ? undefined : sound + ((variant + 1) % 2);
}
