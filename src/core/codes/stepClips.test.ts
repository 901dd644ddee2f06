import { expect, it } from 'vitest';
import { SOUND } from './sounds';
import { footstepSoundFolder, soundOfStepClip } from './stepClips';

it.each([
  ['HQ_Plate_Swaying_1', 'High_Quality/Armor_Swaying', SOUND.SwayPlate],
  ['HQ_Grass_Landing_2', 'High_Quality/Fall_Landing', SOUND.LandSoft],
  ['HQ_Chain_Footstep_2', 'High_Quality/Armor_Footsteps', SOUND.BootChain2],
  ['HQ_Gravel_Footstep_1', 'High_Quality/Climate_Footsteps', SOUND.StepGravel],
  ['LQ_Plate_Footstep_1', 'Low_Quality/Armor', undefined],
  ['LQ_Snow_Swaying_12', 'Low_Quality/Climate', undefined],
])('%s is in %s', (name, folder, sound) => {
  expect([footstepSoundFolder(name), soundOfStepClip(name)]).toEqual([folder, sound]);
});
