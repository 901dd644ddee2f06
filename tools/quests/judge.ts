/** What no player would forgive a script: that nobody can win it, or not in time, or that it shows its codes. */

import { MINUTES_PER_DAY } from '../../src/core/clock';
import { nextStep } from '../../src/quests/journal/nextStep';
import { timeLeftOf } from '../../src/quests/journal/taskAnalysis';
import { QuestEngine } from '../../src/quests/machine/engine';
import { completeHost, TestGame } from '../../src/quests/machine/testGame';
import type { QuestLibrary } from '../../src/quests/script/library';
import { playQuest, playToSuccess, QUESTOR } from './playQuest';

/** Days of the cautious way to the farthest place of its region that a town of the province has. */
export const FARTHEST = 10;
/** Quests reckon with cautious travellers; whoever has a deadline hurries. */
const HASTE = 0.5;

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
    isTooLate(library, key) && 'its deadline ends before one could be back',
  ];
  return { tells, faults: faults.filter((fault) => fault !== false) };
}

/** Whether a deadline ends before one could be back from the farthest place that the quest may lead to. */
function isTooLate(library: QuestLibrary, key: string): boolean {
  const game = new TestGame();
  game.journey = FARTHEST;
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.setUp(key, QUESTOR);
  if (!quest) return false;
  engine.startQuestImmediate(quest);
  const [away, left] = [nextStep(quest)?.site?.daysAway ?? 0, timeLeftOf(quest)];
  return left !== null && left < 2 * HASTE * away * MINUTES_PER_DAY;
}
