/** What no player would forgive a script: that nobody can win it, or not in time, or that it shows its codes. */

import type { QuestLibrary } from '../../src/quests/script/library';
import { playQuest, playToSuccess } from './playQuest';

/** Days of the cautious way to the farthest place of its region that a town of the province has. */
export const FARTHEST = 10;
/** Plays of somebody who does only what the card says. */
const OBEDIENT = { manner: 'obedient', tries: 40 } as const;

export interface Verdict {
  /** How it went for whoever tried, and for whoever let it be. */
  readonly tells: string;
  readonly faults: readonly string[];
}

export function judge(library: QuestLibrary, key: string): Verdict {
  const eager = playToSuccess(library, key);
  const idle = playQuest(library, key, { manner: 'idle', mostSteps: 1300 });
  if (!eager || !idle) return { tells: '', faults: ['it cannot be set up'] };
  const { outcome, seed, canBeWon } = eager;
  const won = outcome === 'won' ? `won (seed ${seed})` : outcome;
  const tells = `${won.padEnd(16)} left alone: ${idle.outcome}`;
  // They show how scripts are written.
  if (key.startsWith('__DEMO')) return { tells, faults: [] };
  const [unfilled] = [...eager.unfilled, ...idle.unfilled];
  const faults = [
    unfilled !== undefined && `a code stays as written: ${unfilled}`,
    canBeWon && outcome !== 'won' && 'nobody has won it',
    canBeWon && outcome === 'won' && followed(library, key),
  ];
  return { tells, faults: faults.filter((fault) => fault !== false) };
}

/** What comes of doing what the card says, near by and where all is as far away as the province has it. */
function followed(library: QuestLibrary, key: string): string | false {
  const isWon = (away: number) => playToSuccess(library, key, { ...OBEDIENT, away })?.outcome === 'won';
  if (!isWon(0)) return 'whoever does what the card says does not win it';
  return !isWon(FARTHEST) && 'its deadline ends before one could be there';
}
