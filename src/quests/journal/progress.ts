/** How far a quest has come, as a text that changes exactly when something of it has been done. */

import type { Quest } from '../machine/quest';

/** Entries of the journal, deeds that are done, and foes that were killed or hurt. */
export function questProgressFingerprint(
  quest: Pick<Quest, 'log' | 'questComplete' | 'ending' | 'tasks' | 'resources'> | null,
): string {
  if (!quest) return '';
  const { log, questComplete, ending, tasks, resources } = quest;
  const deeds = [...tasks.values()].flatMap(({ triggered, actions }) => [
    Number(triggered),
    ...actions.map(({ isComplete }) => Number(isComplete)),
  ]);
  const foes = [...resources.values()].flatMap((resource) =>
    resource.kind === 'Foe' ? [`${resource.killCount}${resource.injuredTrigger ? 'i' : ''}`] : [],
  );
  return [log.size, Number(questComplete), Number(ending), ...deeds, ...foes].join();
}
