/**
 * What a quest has given before its reward: gold and standing. When the quest begins again it does not give them a second
 * time. Things are taken back instead: later tasks may need them.
 */

import type { Line } from '../statements/line';
import type { Quest, QuestTask } from './quest';

const gainId = ({ symbol }: QuestTask, { fields }: Line<Quest>) => `${symbol} ${fields['person'] ?? 'law'}`;

const raisesStanding = ({ typeName, fields }: Line<Quest>): boolean =>
  (typeName === 'ChangeRepute' || typeName === 'LegalRepute') && Number(fields['amount']) > 0;

/** Everything that this quest, and those that it was begun again from, have given. */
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

/** Whether an earlier run of the quest has raised the player's standing by this line already. */
export function wasGainedBefore(quest: Quest, line: Line<Quest>): boolean {
  const task = quest.gainedBefore.size > 0 && raisesStanding(line) ? quest.taskOf(line) : undefined;
  return task !== undefined && quest.gainedBefore.has(gainId(task, line));
}
