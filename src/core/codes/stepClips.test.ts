/*
 * Checks which folder and sounds the file name of a clip gives, for both qualities and for one
 * name that is refused.
 */
import { expect, it } from 'vitest';
import { SOUND, takesOf } from './sounds';
import { footstepSoundFolder, readStepClip } from './stepClips';

it.each([
  ['HQ_Plate_Swaying_1', 'High_Quality/Armor_Swaying', [SOUND.SwayPlate, SOUND.SwayPlate2]],
  ['HQ_Mud_Landing_2', 'High_Quality/Fall_Landing', [SOUND.LandSoft]],
  ['HQ_Chain_Footstep_3', 'High_Quality/Armor_Footsteps', [SOUND.BootChain, SOUND.BootChain2]],
  [
    'HQ_Gravel_Footstep_1',
    'High_Quality/Climate_Footsteps',
    [SOUND.StepGravel, SOUND.StepGravel2].flatMap(takesOf),
  ],
  ['LQ_Plate_Footstep_1', 'Low_Quality/Armor', [SOUND.BootPlate, SOUND.BootPlate2]],
  ['LQ_Snow_Swaying_12', 'Low_Quality/Climate', undefined],
])('%s is in %s', (name, folder, sounds) => {
  // `LQ_Snow_Swaying_12` ends in two digits, so it falls to the ground folder and reads as null,
  // which `?.` turns into undefined.
  expect([footstepSoundFolder(name), readStepClip(name)?.sounds]).toEqual([folder, sounds]);
});
