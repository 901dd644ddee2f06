/** The progress of a quest as a text, which changes whenever the player has achieved something. */

import type { Quest } from '../machine/quest';

/** Contains journal entries, finished tasks, and killed or wounded foes. */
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
