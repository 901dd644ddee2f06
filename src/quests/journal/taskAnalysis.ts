/** What a quest's tasks amount to, for a journal that wants to name its deadline. */

import type { Quest } from '../machine/quest';
import type { QuestTask } from '../machine/task';

export interface TaskSummary {
  /** Names of the statements that the task runs. */
  readonly types: ReadonlySet<string>;
  /** It costs the player standing. */
  readonly lowers: boolean;
  /** It ends the quest. */
  readonly settles: boolean;
}

const SUCCESS = ['GivePc', 'GivePcNothing'];
/** What a deadline may do besides ending the quest. */
const HARMLESS = new Set([
  'EndQuest',
  'Say',
  'LogMessage',
  'RemoveLogMessage',
  'MakePermanent',
  'DropFace',
  'HideNpc',
  'RestoreNpc',
  'RemoveFoe',
  'HaveItem',
]);
const STARTERS = ['StartTask', 'SetVar'];

/** The task's own statements, and unless `alone` those of the tasks it starts without further condition. */
export function taskSummary(quest: Quest, symbol: string, { alone = false } = {}): TaskSummary {
  const types = new Set<string>();
  let lowers = false;
  const seen = new Set<string>();
  const follow = (name: string) => {
    const task = quest.getTask(name);
    if (!task || seen.has(name)) return;
    seen.add(name);
    for (const { typeName, fields } of task.work) {
      types.add(typeName);
      if ((typeName === 'ChangeRepute' || typeName === 'LegalRepute') && Number(fields['amount']) < 0) {
        lowers = true;
      }
      if (!alone && STARTERS.includes(typeName)) follow(String(fields['task']));
    }
  };
  follow(symbol);
  return { types, lowers, settles: types.has('EndQuest') };
}

const refersTo = (task: QuestTask, symbol: string, positive = false) =>
  task.conditions.some(({ fields }) => {
    const terms = fields['expression'];
    return (
      Array.isArray(terms) &&
      terms.some(
        (term) =>
          typeof term === 'object' &&
          'op' in term &&
          term.task === symbol &&
          !(positive && term.op.endsWith('not')),
      )
    );
  });

/** Whether a resource's own task does something or is waited for. */
export function taskIsUsed(quest: Quest, resource: { readonly symbol: string }): boolean {
  const { symbol } = resource;
  const own = quest.getTask(symbol);
  if (!own) return false;
  if (own.work.length > 0 || own.pendingLines.length > 0) return true;
  return [...quest.tasks.values()].some((task) => task.targetSymbol === symbol || refersTo(task, symbol));
}

/** Whether reaching the task fails the quest. */
export function taskFailsQuest(quest: Quest, symbol: string): boolean {
  if (taskSummary(quest, symbol).lowers) return true;
  const { types } = taskSummary(quest, symbol, { alone: true });
  if (types.has('EndQuest') && !SUCCESS.some((type) => types.has(type))) return true;
  return [...quest.tasks.values()].some(
    (task) => refersTo(task, symbol, true) && taskSummary(quest, task.symbol).settles,
  );
}

/** Whether the quest is over when this clock runs out. */
export function clockIsDeadline(quest: Quest, clock: string): boolean {
  const starts = quest
    .getTask('0')
    ?.work.some(
      ({ typeName, fields }) =>
        typeName === 'StartStopTimer' && fields['order'] === 'start' && fields['clock'] === clock,
    );
  if (!starts || taskSummary(quest, '0').settles) return false;
  const { types, lowers } = taskSummary(quest, clock);
  return types.has('EndQuest') && !lowers && [...types].every((type) => HARMLESS.has(type));
}

/** Game minutes until the quest's deadline; null when nothing presses. */
export function timeLeftOf(quest: Quest): number | null {
  for (const resource of quest.resources.values()) {
    if (resource.kind !== 'Clock' || resource.endsAt === null) continue;
    if (clockIsDeadline(quest, resource.symbol)) return resource.endsAt - quest.commons.time;
  }
  return null;
}
