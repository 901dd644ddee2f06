/**
 * Gold and reputation that a quest gave before its end. A restarted quest does not give them again. Items are taken
 * back instead, as later tasks may need them.
 */

import type { Line } from '../statements/line';
import type { Quest, QuestTask } from './quest';

const gainId = ({ symbol }: QuestTask, { fields }: Line<Quest>) => `${symbol} ${fields['person'] ?? 'law'}`;

export const raisesStanding = ({ typeName, fields }: Line<Quest>): boolean =>
  (typeName === 'ChangeRepute' || typeName === 'LegalRepute') && Number(fields['amount']) > 0;

/** All gains of this quest, including earlier runs of it. */
export function gainsOf(quest: Quest): ReadonlySet<string> {
  const gains = new Set(quest.gainedBefore);
  for (const item of quest.resources.values()) {
    if (item.kind === 'Item' && item.at === 'spent') gains.add(item.symbol);
  }
  for (const task of quest.tasks.values()) {
    for (const line of task.wasSet ? task.work : []) if (raisesStanding(line)) gains.add(gainId(task, line));
  }
  return gains;
}

/** Whether an earlier run of the quest already gave the reputation of this line. */
export function wasGainedBefore(quest: Quest, line: Line<Quest>): boolean {
  const task = quest.gainedBefore.size > 0 && raisesStanding(line) ? quest.taskOf(line) : undefined;
  return task !== undefined && quest.gainedBefore.has(gainId(task, line));
}
