/** Plays a quest and reports whether it cannot be won, cannot be won in time, or shows codes in its texts. */

import { QUEST_REACH } from '../../src/quests/machine/journey';
import type { QuestLibrary } from '../../src/quests/script/library';
import { playQuest, playToSuccess } from './playQuest';

/** For players who only follow the quest hints. */
const OBEDIENT = { manner: 'obedient', tries: 40 } as const;

/** A quest that cannot be won any more must end within this number of days. */
const MAX_HOPELESS_DAYS = 3;

export interface Verdict {
  /** The outcome for an active player and for one who ignores the quest. */
  readonly summary: string;
  readonly faults: readonly string[];
}

export function judgeQuest(library: QuestLibrary, key: string): Verdict {
  const eager = playToSuccess(library, key);
  const idle = playQuest(library, key, { manner: 'idle', maxSteps: 1300 });
  if (!eager || !idle) return { summary: '', faults: ['it cannot be set up'] };
  const { outcome, seed, canBeWon } = eager;
  const won = outcome === 'won' ? `won (seed ${seed})` : outcome;
  const summary = `${won.padEnd(16)} left alone: ${idle.outcome}`;
  // These only show how to write scripts.
  if (key.startsWith('__DEMO')) return { summary, faults: [] };
  const [unfilled] = [...eager.unfilled, ...idle.unfilled];
  const faults = [
    unfilled !== undefined && `a code is not replaced: ${unfilled}`,
    canBeWon && outcome !== 'won' && 'no play has won it',
    canBeWon && outcome === 'won' && checkHints(library, key),
  ];
  return { summary, faults: faults.filter((fault) => fault !== false) };
}

/** Plays by the quest hints alone, with all places near and with all as far away as possible. */
function checkHints(library: QuestLibrary, key: string): string | false {
  const isWon = (away: number) => playToSuccess(library, key, { ...OBEDIENT, away })?.outcome === 'won';
  if (!isWon(0)) return 'it cannot be won by following the quest hints';
  if (!isWon(QUEST_REACH)) return 'its deadline ends before the player can arrive';
  return isHopelessAfterDay(library, key) && 'after the first day it cannot be won, but goes on';
}

/** Whether a player who does nothing on the first day misses something, but is not told so. */
function isHopelessAfterDay(library: QuestLibrary, key: string): boolean {
  const late = playToSuccess(library, key, { ...OBEDIENT, late: 24 });
  return late !== null && late.outcome !== 'won' && late.days > MAX_HOPELESS_DAYS;
}
