/** What happens to spawned foes when the player leaves the scene. */

import { taskSummary } from '../journal/taskAnalysis';
import type { Quest } from './quest';

/** Game minutes until foes whom the quest needs dead find the player again. */
const SEARCH_MINUTES = 20;
const SPAWNERS = ['CreateFoe', 'SendFoe'];

/** Whether the quest still waits for the foe's death, and does not punish it. */
function mustDie(quest: Quest, foe: string): boolean {
  return [...quest.tasks.values()].some(
    (task) =>
      !quest.taskIsSet(task) &&
      task.conditions.some(({ typeName, fields }) => typeName === 'KilledFoe' && fields['foe'] === foe) &&
      !taskSummary(quest, task.symbol).lowers,
  );
}

/**
 * Spawned foes stay behind. A spawner with a limited number of tries gets back those of foes that must die: otherwise
 * the quest could not be won any more.
 */
export function loseFoes(quest: Quest): void {
  for (const foe of quest.resources.values()) {
    if (foe.kind !== 'Foe' || foe.spawned === 0) continue;
    let lost = Math.ceil(foe.spawned / foe.count);
    foe.spawned = 0;
    if (!mustDie(quest, foe.symbol)) continue;
    for (const task of quest.tasks.values()) {
      for (const line of task.work) {
        const { typeName, fields, memory } = line;
        if (!SPAWNERS.includes(typeName) || fields['foe'] !== foe.symbol) continue;
        const tries = Number(fields['times']);
        const left = memory['left'] ?? tries;
        const back = Math.min(lost, tries - left);
        if (back <= 0) continue;
        lost -= back;
        memory['left'] = left + back;
        memory['next'] = Math.max(memory['next'] ?? 0, quest.commons.time + SEARCH_MINUTES);
        if (!line.isComplete) continue;
        line.isComplete = false;
        task.unfinished++;
      }
    }
  }
}
