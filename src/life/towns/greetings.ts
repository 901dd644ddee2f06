/** Chooses a greeting by a person's job, relation to the player, time and weather. */

import { pick, type RandomSource } from '../../core/random';
import type { Standing } from './personCard';
import type { Job } from './residents';

export interface Meeting {
  /** From 0 (dislikes people like the player) to 4 (likes them very much). */
  readonly mood: number;
  /** Previous relation to the player; null for strangers. */
  readonly standing: Standing | null;
  readonly job: Job | null;
  readonly hour: number;
  readonly wet: boolean;
}

const LINES = 3;
/** Jobs with their own greetings. */
const SPEAKS_OF_WORK: readonly Job[] = [
  'keeper',
  'guildsman',
  'priest',
  'guard',
  'child',
  'elder',
  'courtier',
];

/** Returns a text key. */
export function greetingFor({ mood, standing, job, hour, wet }: Meeting, random: RandomSource): string {
  const line = (kind: string) => `talk.greet.${kind}.${Math.floor(random() * LINES)}`;
  if (standing === 'hostile') return line('hostile');
  if (mood < 2) return line(String(mood));
  if (standing === 'friend') return line(random() < 0.5 ? 'friend' : '4');
  const apt = [
    ...(standing === 'known' ? ['known', 'known', '3'] : [String(mood)]),
    ...(job && SPEAKS_OF_WORK.includes(job) ? [job, job] : []),
    ...(hour < 9 && hour >= 5 ? ['morning'] : hour >= 20 || hour < 5 ? ['night'] : []),
    ...(wet ? ['rain'] : []),
  ];
  return line(pick(random, apt));
}
