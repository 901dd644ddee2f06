/** File names of recorded footsteps that players can add. The name gives the folder and the sound that it replaces. */

import { SOUND, takesOf } from './sounds';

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

/** The sound that a clip replaces, by kind and first word. */
const SOUND_OF_CLIP: Readonly<Record<keyof typeof FOLDERS, Readonly<Record<string, number>>>> = {
  ground: {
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
  armour: {
    Leather: SOUND.BootLeather,
    Chain: SOUND.BootChain,
    Chainmail: SOUND.BootChain,
    Plate: SOUND.BootPlate,
  },
  sway: {
    Leather: SOUND.SwayLeather,
    Chain: SOUND.SwayChain,
    Chainmail: SOUND.SwayChain,
    Plate: SOUND.SwayPlate,
  },
  landing: {
    Stone: SOUND.LandStone,
    Path: SOUND.LandStone,
    Tile: SOUND.LandStone,
    Wood: SOUND.LandWood,
    Water: SOUND.LandWater,
    Grass: SOUND.LandSoft,
    Gravel: SOUND.LandSoft,
    Sand: SOUND.LandSoft,
    Mud: SOUND.LandSoft,
    Snow: SOUND.LandSoft,
  },
};

export interface StepClip {
  /** The sounds that it replaces. Steps have one for each foot. */
  readonly sounds: readonly number[];
  readonly isLowQuality: boolean;
}

/** Null for other names. */
export function readStepClip(name: string): StepClip | null {
  const kind = kindOf(name);
  const sound = SOUND_OF_CLIP[kind][firstWord(name)];
  if (sound === undefined || !/^[A-Z]{2}_.*_\d$/.test(name)) return null;
  const sounds = kind === 'landing' ? [sound] : [sound, sound + 1].flatMap(takesOf);
  return { sounds, isLowQuality: footstepSoundFolder(name) === FOLDERS[kind][1] };
}
