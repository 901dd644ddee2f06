/** Updates a quest: runs its tasks in the order of the file, until a pass changes nothing. */

import { isStory } from '../script/definition';
import type { QuestAction } from '../statements/statement';
import type { QuestEvent } from './events';
import type { Quest, QuestTask } from './quest';
import { isAtSite, standsAt } from './whereabouts';

/** More passes than any correct script needs. The rest continues in the next update. */
const MAX_PASSES = 50;

const NO_EVENTS: readonly QuestEvent[] = [];

/** Statements that an `until` block repeats while it is active. */
const REPEATED = new Set(['ClearTask', 'UnsetTask', 'RestoreNpc']);

/** Runs the tasks. Their messages are added to `quest.raised`. */
export function runTasks(quest: Quest, events: readonly QuestEvent[]): void {
  quest.serial++;
  quest.events = events;
  const talk = events.find((event) => event.kind === 'talk');
  quest.talkingTo = talk ? talk.faction : 0;
  let passes = 0;
  do {
    quest.changed = false;
    for (const task of quest.tasks.values()) {
      takeTurn(quest, task);
      quest.raiseQuestions();
    }
    // Events are visible in the first pass only.
    quest.events = NO_EVENTS;
  } while (quest.changed && ++passes < MAX_PASSES);
  if (passes === MAX_PASSES) console.warn(`[quest] ${quest.definition.key} turns in circles`);
  quest.talkingTo = 0;
}

function takeTurn(quest: Quest, task: QuestTask): void {
  if (task.head === 'until') followTarget(quest, task);
  else if (task.flag >= 0) followFlag(quest, task);
  if (task.states.length > 0) followStates(quest, task);
  if (!quest.taskIsSet(task)) {
    const met = task.conditions.find((condition) => holds(quest, task, condition));
    if (!met) return;
    quest.raiseTask(task);
    sayOf(quest, met);
  }
  if (task.unfinished > 0) runLines(quest, task);
}

function holds(quest: Quest, task: QuestTask, condition: QuestAction): boolean {
  const { role, holds } = condition.type.body;
  if (role === 'event') {
    if (quest.events.length === 0 || task.clearedIn === quest.serial) return false;
  } else if (role === 'state' || task.heldOff) return false;
  return holds?.(condition.fields, quest, condition) ?? false;
}

function sayOf(quest: Quest, condition: QuestAction): void {
  const message = condition.fields['message'];
  if (typeof message !== 'number') return;
  if (condition.typeName === 'InjuredFoe') quest.cry(message);
  else quest.say(message);
}

/** A task whose conditions include states is set exactly while one of them holds. */
function followStates(quest: Quest, task: QuestTask): void {
  if (task.heldOff) quest.reviewConditions(task);
  const met = task.heldOff
    ? undefined
    : task.states.find((state) => state.type.body.holds?.(state.fields, quest, state));
  const isSet = quest.taskIsSet(task);
  if (met && !isSet) {
    task.refresh();
    quest.raiseTask(task);
  } else if (!met && isSet && task.states.length === task.conditions.length) quest.lowerTask(task);
}

function followFlag(quest: Quest, task: QuestTask): void {
  const isSet = quest.taskIsSet(task);
  if (isSet === task.triggered) return;
  // Another quest has set or cleared the flag.
  task.triggered = isSet;
  if (isSet) task.wasSet = true;
  else task.refresh();
  quest.taskChanged();
}

function followTarget(quest: Quest, task: QuestTask): void {
  const target = quest.getTask(task.targetSymbol ?? '');
  const isDaily = target?.states.some(({ typeName }) => typeName === 'DailyFrom') ?? false;
  const targetIsSet = target !== undefined && quest.taskIsSet(target);
  // Its lines run once, even if the target was set first.
  const inForce = !task.begun || !(isDaily ? targetIsSet : targetIsSet || target?.wasSet);
  task.begun = true;
  if (inForce === task.triggered) return;
  if (inForce) {
    task.refresh();
    task.triggered = true;
  } else quest.lowerTask(task);
}

/** Statements with which a person is no longer where they were. */
const DEPARTURES = ['HideNpc', 'DestroyNpc', 'PlaceNpc'];

/** Whether a person in the player's room would vanish, or appear elsewhere, only because a clock has run out. */
function takesCompany(quest: Quest, { symbol, work }: QuestTask): boolean {
  if (!quest.getClock(symbol)) return false;
  return work.some(({ typeName, fields, isComplete }) => {
    const person = isComplete ? undefined : quest.getPerson(String(fields['person']));
    if (!person || !DEPARTURES.includes(typeName) || fields['place'] === person.at) return false;
    const site = standsAt(quest, person);
    return site !== null && site.siteType !== 'Town' && isAtSite(quest.commons.here, site);
  });
}

/**
 * Whether a courier has a letter of this task and cannot reach the player, or would have to catch up with them on a
 * journey. Couriers bring the letters of tasks that a clock starts, and all of the main story.
 */
function awaitsCourier(quest: Quest, { symbol, work }: QuestTask): boolean {
  const isLetter = ({ typeName, fields, isComplete }: QuestAction) =>
    typeName === 'GivePcQuietly' && Number(fields['message']) > 0 && !isComplete;
  if (!work.some(isLetter) || !(isStory(quest.definition.key) || quest.getClock(symbol))) return false;
  return quest.commons.jumping || !quest.host.canBeReached();
}

/**
 * Whether a task that is set has to wait. Nothing that a letter speaks of happens before the player has it: deadlines,
 * people who move. Nobody leaves, dies or moves while the player is with them, except for what the player does.
 */
export const isPostponed = (quest: Quest, task: QuestTask): boolean =>
  awaitsCourier(quest, task) || takesCompany(quest, task);

function runLines(quest: Quest, task: QuestTask): void {
  if (isPostponed(quest, task)) return;
  task.restarts = false;
  for (const action of task.work) {
    if (action.isComplete) continue;
    const waits = action.type.body.run?.(action.fields, quest, action) === true;
    if (waits || (task.head === 'until' && REPEATED.has(action.typeName))) continue;
    action.isComplete = true;
    task.unfinished--;
    quest.changed = true;
  }
  // A task that clears itself still runs its other lines, and starts from the beginning the next time.
  if (task.restarts) task.refresh();
}
