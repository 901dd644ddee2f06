/** How somebody opens a conversation: by what they are, what they know of the player, and what the hour brings. */

import { pick, type RandomSource } from '../../core/random';
import type { Standing } from './personCard';
import type { Job } from './residents';

export interface Meeting {
  /** 0 for whoever cannot stand the player's kind, 4 for whoever thinks the world of it. */
  readonly mood: number;
  /** What was between them until now; null for strangers. */
  readonly standing: Standing | null;
  readonly job: Job | null;
  readonly hour: number;
  readonly wet: boolean;
}

const LINES = 3;
/** Whoever has a trade speaks of it. */
const SPEAKS_OF_WORK: readonly Job[] = [
  'keeper',
  'guildsman',
  'priest',
  'guard',
  'child',
  'elder',
  'courtier',
];

/** The key of a text. */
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
