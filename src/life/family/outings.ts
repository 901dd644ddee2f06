/** What two people who court do together. Each outing has a scene with three answers, from courteous to bold. */

import { t } from '../../text/textManager';
import type { Bond } from './family';

/** In this order, then again from the start. */
const OUTINGS = ['well', 'market', 'inn', 'rain', 'supper', 'hill'] as const;
/** Those that need no daylight. */
const AFTER_DARK = ['inn', 'supper'] as const;
const [DAWN_HOUR, DUSK_HOUR] = [7, 20];

export interface Outing {
  /** Text key of the scene; `.title` is its title. */
  readonly key: string;
  readonly scene: string;
  readonly choices: readonly string[];
  /** Applies the answer, and returns how it went. The answer that the person likes best wins favour. */
  end(choice: number): string;
}

/** `taste` is the person's favourite manner, from 0 to 2. */
export function outingOf(bond: Bond, taste: number, hour: number): Outing {
  const outings = hour >= DAWN_HOUR && hour < DUSK_HOUR ? OUTINGS : AFTER_DARK;
  const key = `family.outing.${outings[(bond.outings ?? 0) % outings.length]!}`;
  const [given = bond.name] = bond.name.split(' ');
  const args = { name: given };
  return {
    key,
    scene: t(key, args),
    choices: [0, 1, 2].map((manner) => t(`${key}.${manner}`, args)),
    end(choice) {
      bond.outings = (bond.outings ?? 0) + 1;
      const isLiked = choice === taste;
      if (isLiked) bond.favour++;
      return t(`${key}.${isLiked ? 'good' : 'fair'}`, args);
    },
  };
}
