/** Whether people answer the player: by what they think of them, and by the tone. */

import { skillOf } from '../character/attributes';
import type { Entity, Skill, SocialGroup } from '../entity';
import { attitudeOf, factionOf } from '../guilds/factions';

/** From the most courteous to the most direct. */
export const TONES = ['polite', 'normal', 'blunt'] as const;
export type Tone = (typeof TONES)[number];

const SKILLS_OF_TONES = {
  polite: 'Etiquette',
  normal: null,
  blunt: 'Streetwise',
} as const satisfies Record<Tone, Skill | null>;
export const skillOfTone = (tone: Tone): Skill | null => SKILLS_OF_TONES[tone];

/** These trust a blunt tone, all others a polite one. */
const ROUGH_COMPANY: readonly SocialGroup[] = ['commoners', 'underworld'];
/** Fraction of the skill that counts in the wrong company. */
const MISPLACED = 0.5;
/** Skill from which a tone helps. Below, it does harm. */
const SKILLED_FROM = 15;
const LEAST_LIKING = -20;

/** Whether a member of a faction answers a question in this tone. */
export function isWillingToTalk(player: Entity, faction: number, tone: Tone): boolean {
  const skill = skillOfTone(tone);
  const isRough = ROUGH_COMPANY.some((group) => group === factionOf(faction)?.social);
  const known = skill ? skillOf(player, skill) * (isRough === (tone === 'blunt') ? 1 : MISPLACED) : 0;
  const manner = skill ? (known - SKILLED_FROM) / 2 : 0;
  return attitudeOf(faction, player) + manner > LEAST_LIKING;
}
