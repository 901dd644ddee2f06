/** Voices of people in a fight. */

import { SOUND } from '../../core/codes/sounds';
import { pick, type RandomSource } from '../../core/random';
import type { Entity } from '../../rules/entity';

const HURT = {
  male: [SOUND.Ugh1, SOUND.Ugh2, SOUND.Agh1, SOUND.Agh2, SOUND.Agh3],
  female: [SOUND.GruntFemale, SOUND.GroanFemale, SOUND.CryFemale],
} as const;

export const hurtVoice = ({ gender }: Entity, random: RandomSource): number => pick(random, HURT[gender]);

/**
 * Takes no random source, unlike `hurtVoice`: a strike has one fixed sound per gender, and a
 * woman's is the same `GruntFemale` that can also answer a hit.
 */
export const strikeVoice = ({ gender }: Entity): number =>
  gender === 'female' ? SOUND.GruntFemale : SOUND.Hah;
