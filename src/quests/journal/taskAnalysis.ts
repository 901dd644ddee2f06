/** Analyses the tasks of a quest: its deadline, and what is left to do. */

import { isRewarding, type Quest, type QuestTask } from '../machine/quest';
import type { Evaluation } from '../statements/operands';

/** What a task does, with the tasks that it starts. */
interface TaskSummary {
  /** Names of the statements. */
  readonly types: ReadonlySet<string>;
  /** It lowers the player's reputation. */
  readonly lowers: boolean;
  /** It ends the quest. */
  readonly settles: boolean;
}

/** Statements that a deadline may have besides `end quest`. */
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
const REPUTES = ['ChangeRepute', 'LegalRepute'];

/** The task, and those that it starts unconditionally. */
function withStarted(quest: Quest, symbol: string, found = new Set<QuestTask>()): ReadonlySet<QuestTask> {
  const task = quest.getTask(symbol);
  if (!task || found.has(task)) return found;
  found.add(task);
  for (const { typeName, fields } of task.work)
    if (STARTERS.includes(typeName)) withStarted(quest, String(fields['task']), found);
  return found;
}

function taskSummary(quest: Quest, symbol: string): TaskSummary {
  const lines = [...withStarted(quest, symbol)].flatMap(({ work }) => work);
  const types = new Set(lines.map(({ typeName }) => typeName));
  const lowers = lines.some(
    ({ typeName, fields }) => REPUTES.includes(typeName) && Number(fields['amount']) < 0,
  );
  return { types, lowers, settles: types.has('EndQuest') };
}

/** The terms of each `when` line. Any one line can set the task. */
const linesOf = (task: QuestTask): readonly (readonly Evaluation[])[] =>
  task.conditions.map(({ fields }) => {
    const terms = fields['expression'];
    return Array.isArray(terms)
      ? terms.filter((term): term is Evaluation => typeof term === 'object' && 'op' in term)
      : [];
  });

const termsOf = (task: QuestTask): readonly Evaluation[] => linesOf(task).flat();

const names = (terms: readonly Evaluation[], symbol: string, positive = false) =>
  terms.some(({ op, task: other }) => other === symbol && !(positive && op.endsWith('not')));

const refersTo = (task: QuestTask, symbol: string, positive = false) =>
  names(termsOf(task), symbol, positive);

/** Whether the task with a resource's symbol has statements or is used by others. */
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
  const task = quest.getTask(symbol);
  if (task?.work.some(({ typeName }) => typeName === 'EndQuest') && !isRewarding(task)) return true;
  return leadsToEnd(quest, symbol);
}

/** Whether a task that waits for this one ends the quest, directly or through tasks without lines of their own. */
function leadsToEnd(quest: Quest, symbol: string): boolean {
  const causes = new Set([symbol]);
  // The loop includes new entries.
  for (const cause of causes)
    for (const other of quest.tasks.values()) {
      if (!refersTo(other, cause, true)) continue;
      if (taskSummary(quest, other.symbol).settles) return true;
      if (other.work.length === 0) causes.add(other.symbol);
    }
  return false;
}

/**
 * Whether the player has done what they were sent to do, and only has to report it. Not while somebody has to be brought
 * along, or something delivered.
 */
export function onlyReportIsLeft(quest: Quest): boolean {
  const waitsFor = (symbol: string, event: string) =>
    quest.getTask(symbol)?.conditions.some(({ typeName }) => typeName === event) === true;
  const isMet = ({ op, task }: Evaluation) =>
    op.endsWith('not') ? !quest.isSet(task) : quest.isSet(task) || waitsFor(task, 'ClickedNpc');
  const isKill = ({ task }: Evaluation) => quest.isSet(task) && waitsFor(task, 'KilledFoe');
  return [...quest.tasks.values()].some(
    (reward) =>
      [...withStarted(quest, reward.symbol)].some(isRewarding) &&
      linesOf(reward).some(
        (terms) => terms.every(isMet) && (terms.some(isKill) || isDoneForGiver(quest, terms)),
      ),
  );
}

/** Whether all terms are met except a talk with the giver, or with anybody if the quest began with a letter. */
function isDoneForGiver(quest: Quest, terms: readonly Evaluation[]): boolean {
  if ([...quest.resources.values()].some((one) => 'companion' in one && one.companion)) return false;
  const isReport = ({ task }: Evaluation) =>
    quest
      .getTask(task)
      ?.conditions.some(
        ({ typeName, fields }) =>
          typeName === 'ClickedNpc' &&
          (quest.giver === undefined || quest.getPerson(String(fields['person']))?.isQuestor === true),
      ) === true;
  const wanted = terms.filter(({ op }) => !op.endsWith('not'));
  const deeds = wanted.filter((term) => !isReport(term)).flatMap(({ task }) => quest.getTask(task) ?? []);
  return (
    deeds.length < wanted.length &&
    // Somebody who was to come along may have left the player at the deadline.
    !deeds.some(({ work }) => work.some(({ typeName }) => typeName === 'AddFace')) &&
    deeds.every((deed) => quest.taskIsSet(deed) && deed.states.length === 0) &&
    // Variables only tell one story of the quest from another.
    deeds.some(({ head }) => head !== 'variable')
  );
}

/** Whether the quest ends when this clock runs out. */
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

const isDenied = ({ op }: Evaluation): boolean => /^(when|and) not$/.test(op);

/** Whether the player has already done what this clock limits, so that its end has no effect. */
function isInTime(quest: Quest, clock: string): boolean {
  if (taskSummary(quest, clock).settles) return false;
  const waiting = [...quest.tasks.values()].flatMap(linesOf).filter((terms) => names(terms, clock, true));
  return waiting.every((terms) => terms.some((term) => isDenied(term) && quest.isSet(term.task)));
}

/** Whether the player has come for this reward, and was refused because of something else. */
const isRefused = (quest: Quest, task: QuestTask): boolean =>
  linesOf(task).some(
    (terms) =>
      terms.some((term) => isDenied(term) && quest.isSet(term.task)) &&
      terms.every((term) => isDenied(term) || quest.isSet(term.task)),
  );

/** Whether the quest pays nothing any more once this clock has run out, although it may go on. */
function endsReward(quest: Quest, clock: string): boolean {
  const paying = [...quest.tasks.values()].filter((task) => isRewarding(task) && !isRefused(quest, task));
  const isInVain = (task: QuestTask) => termsOf(task).some((term) => term.task === clock && isDenied(term));
  return paying.length > 0 && paying.every(isInVain);
}

/** Whether the quest fails, or the player loses reputation or the reward, when this clock runs out. */
function presses(quest: Quest, clock: { readonly symbol: string }): boolean {
  const { symbol } = clock;
  if (clockIsDeadline(quest, symbol) || endsReward(quest, symbol)) return true;
  // Something that lasts until then is not a deadline.
  if ([...quest.tasks.values()].some((task) => task.targetSymbol === symbol)) return false;
  return taskIsUsed(quest, clock) && taskFailsQuest(quest, symbol) && !isInTime(quest, symbol);
}

/** Whether something happens when this clock runs out, and a journal entry says in how many days. */
function isForetold(quest: Quest, clock: { readonly symbol: string }): boolean {
  const code = `=${clock.symbol.replace(/^_/, '')}_`;
  const entries = [...quest.log.values()].flatMap(({ of }) => quest.getMessage(of?.message ?? 0) ?? []);
  return taskIsUsed(quest, clock) && entries.flat().some(({ text }) => text.includes(code));
}

/** Game minutes until the first of these clocks runs out; null if none is running. */
function minutesUntil(quest: Quest, counts: typeof presses): number | null {
  const ends = [...quest.resources.values()].flatMap((resource) =>
    resource.kind === 'Clock' && resource.endsAt !== null && counts(quest, resource) ? [resource.endsAt] : [],
  );
  return ends.length > 0 ? Math.max(0, Math.min(...ends) - quest.host.now()) : null;
}

/** Game minutes until the next deadline; null if there is none. */
export const deadlineOf = (quest: Quest): number | null => minutesUntil(quest, presses);

/** Game minutes until the next deadline, otherwise until a meeting or danger that the journal names. Null if unknown. */
export const timeLeftOf = (quest: Quest): number | null =>
  deadlineOf(quest) ?? minutesUntil(quest, isForetold);
