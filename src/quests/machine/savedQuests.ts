/** Running quests in a save: everything that was chosen or has happened. */

import type { Json } from '../../core/saveSection';
import { alike } from '../../rules/items/stacks';
import type { QuestText } from '../questHost';
import type { QuestDefinition } from '../script/definition';
import type { QuestTables } from '../script/tables';
import { type AnyFields, Line } from '../statements/line';
import { termsOf } from '../statements/operands';
import { statementType } from '../statements/registry';
import type { QuestAction } from '../statements/statement';
import type { QuestEvent } from './events';
import { Quest, type QuestCommons, type QuestTask, type RaisedMessage } from './quest';
import type { QuestResource } from './resources';
import { makeTasks } from './setUp';
import { Task } from './task';
import type { Together } from './togetherState';

interface SavedAction {
  readonly type: string;
  readonly fields: AnyFields;
  readonly done?: true;
  readonly memory?: Record<string, number>;
}

interface SavedTask {
  readonly symbol: string;
  readonly set: boolean;
  readonly wasSet: boolean;
  readonly heldOff: boolean;
  readonly begun: boolean;
  readonly actions: readonly SavedAction[];
}

/** A quest that cannot run or was given up. Its saved record is kept unchanged, and its clocks are stopped. */
export interface ShelvedQuest {
  readonly key: string;
  readonly since: number;
  readonly quest: Json;
  /** It gave the player something before they gave it up, so it is not offered again until it is continued. */
  readonly isPaid?: boolean;
}

/** Paths of game minutes in a saved quest. */
export const QUEST_MOMENTS = ['startedAt', 'resources.*.endsAt', 'tasks.*.actions.*.memory.next'] as const;

export interface SavedQuest {
  readonly uid: number;
  readonly key: string;
  readonly questor: string;
  readonly regionName: string;
  readonly startedAt: number;
  readonly won: boolean;
  readonly movedTheStory?: boolean;
  readonly ending: boolean;
  readonly endedBy?: string;
  readonly gainedBefore?: readonly string[];
  readonly resources: readonly QuestResource[];
  readonly tasks: readonly SavedTask[];
  readonly log: readonly (readonly [number, QuestText])[];
  readonly pages?: readonly QuestText[];
  readonly linked: readonly string[];
  readonly known: readonly string[];
  readonly rumours: readonly number[];
  readonly strangers: Readonly<Record<string, string>>;
  readonly questions: readonly RaisedMessage[];
  readonly waitingEvents: readonly QuestEvent[];
  readonly together?: Together;
}

function writeAction({ typeName, fields, isComplete, memory }: QuestAction): SavedAction {
  return {
    type: typeName,
    fields,
    ...(isComplete ? { done: true as const } : {}),
    ...(Object.keys(memory).length > 0 ? { memory } : {}),
  };
}

function writeTask(task: QuestTask): SavedTask {
  const { symbol, triggered: set, wasSet, heldOff, begun } = task;
  return { symbol, set, wasSet, heldOff, begun, actions: task.actions.map(writeAction) };
}

export function writeQuest(quest: Quest): Json {
  const saved: SavedQuest = {
    uid: quest.uid,
    key: quest.definition.key,
    questor: quest.questor,
    regionName: quest.regionName,
    startedAt: quest.startedAt,
    won: quest.won,
    movedTheStory: quest.movedTheStory,
    ending: quest.ending,
    endedBy: quest.endedBy,
    gainedBefore: [...quest.gainedBefore],
    resources: [...quest.resources.values()],
    tasks: [...quest.tasks.values()].map(writeTask),
    log: [...quest.log],
    pages: [...quest.pages.values()],
    linked: [...quest.linked],
    known: [...quest.known],
    rumours: [...quest.rumours],
    strangers: quest.strangers,
    questions: quest.questions,
    waitingEvents: quest.waitingEvents,
    ...(quest.together ? { together: quest.together } : {}),
  };
  // A copy, as the quest continues while the save is written.
  return JSON.parse(JSON.stringify(saved)) as Json;
}

/** Null if the line's statement no longer exists. */
function readAction({ type: name, fields, done, memory }: SavedAction): QuestAction | null {
  const type = statementType(name);
  if (!type) return null;
  const action = new Line(type, { ...type.absent, ...fields });
  action.isComplete = done === true;
  action.memory = { ...memory };
  return action;
}

/** The names of `until` blocks end in their position, which may have changed. */
function findTask({ tasks }: Quest, symbol: string): QuestTask | undefined {
  const [block] = /^until \S+ /.exec(symbol) ?? [];
  return (
    tasks.get(symbol) ??
    (block ? [...tasks.values()].find((task) => task.symbol.startsWith(block)) : undefined)
  );
}

/** A task that the script no longer has, as saved lines of other tasks may wait for it. Null for `until` blocks. */
function removedTask(quest: Quest, symbol: string): QuestTask | null {
  if (symbol.includes(' ')) return null;
  const task: QuestTask = new Task({ symbol, head: 'task', line: 0, lines: [] }, -1, [], []);
  quest.tasks.set(symbol, task);
  return task;
}

/**
 * Whether today's conditions can replace those of a saved task: it must not be set, and must still do the same. Tasks
 * that the save does not have may never be set there, unless they have conditions of their own or a flag.
 */
function takesConditions(
  quest: Quest,
  task: QuestTask,
  saved: readonly QuestAction[],
  known: ReadonlySet<string>,
): boolean {
  const isAsBefore = ({ typeName, fields }: QuestAction, at: number) =>
    typeName === saved[at]?.typeName && alike(fields, saved[at].fields);
  const canBeSet = (symbol: string) => {
    const other = quest.tasks.get(symbol);
    return known.has(symbol) || (other !== undefined && (other.flag >= 0 || other.conditions.length > 0));
  };
  return (
    !task.triggered &&
    task.work.length === saved.length &&
    task.work.every(isAsBefore) &&
    termsOf(task).every(({ task: symbol }) => canBeSet(symbol))
  );
}

/**
 * Removes new tasks that would take an item that a saved task with its old conditions still needs: the saved task could
 * never be set.
 */
function removeConflictingTasks({ tasks }: Quest, known: ReadonlySet<string>): void {
  const handovers = ({ conditions }: QuestTask) =>
    conditions.flatMap(({ typeName, fields: { item, person } }) =>
      typeName === 'TotingItemAndClickedNpc' ? `${item} ${person}` : [],
    );
  const awaited = new Set(
    [...tasks.values()].flatMap((task) => (known.has(task.symbol) ? handovers(task) : [])),
  );
  for (const task of tasks.values())
    if (!known.has(task.symbol) && handovers(task).some((one) => awaited.has(one))) tasks.delete(task.symbol);
}

/** Throws if the record does not fit the quest. */
export function readQuest(
  raw: Json,
  definition: QuestDefinition,
  commons: QuestCommons,
  tables: QuestTables,
): Quest {
  const saved = JSON.parse(JSON.stringify(raw)) as SavedQuest;
  const quest = new Quest(saved.uid, definition, commons, tables);
  quest.questor = saved.questor;
  quest.regionName = saved.regionName;
  quest.startedAt = saved.startedAt;
  quest.won = saved.won;
  quest.movedTheStory = saved.movedTheStory === true;
  quest.ending = saved.ending;
  quest.endedBy = saved.endedBy ?? '';
  quest.gainedBefore = new Set(saved.gainedBefore);
  for (const resource of saved.resources) quest.resources.set(resource.symbol, resource);
  makeTasks(quest);
  const known = new Set(saved.tasks.map(({ symbol }) => symbol));
  // Another task may do now what a removed one did. Then the quest ends as it began.
  const isWhole = [...known].every((symbol) => findTask(quest, symbol) !== undefined);
  for (const { symbol, set, wasSet, heldOff, begun, actions } of saved.tasks) {
    const task = findTask(quest, symbol) ?? removedTask(quest, symbol);
    if (!task) continue;
    task.triggered = set;
    task.wasSet = wasSet;
    task.heldOff = heldOff;
    task.begun = begun;
    const lines = actions.map(readAction).filter((action) => action !== null);
    const work = lines.filter((line) => !line.isTriggerCondition);
    // So that a correction of the script reaches quests that run for months.
    const isCorrected = isWhole && takesConditions(quest, task, work, known);
    task.setActions(isCorrected ? [...task.conditions, ...work] : lines);
  }
  removeConflictingTasks(quest, known);
  for (const [step, text] of saved.log) quest.log.set(step, text);
  for (const text of saved.pages ?? []) quest.keepPage(text);
  for (const symbol of saved.linked) quest.linked.add(symbol);
  for (const symbol of saved.known) quest.known.add(symbol);
  for (const message of saved.rumours) quest.rumours.add(message);
  Object.assign(quest.strangers, saved.strangers);
  quest.questions = [...saved.questions];
  quest.waitingEvents = [...saved.waitingEvents];
  quest.together = saved.together ?? null;
  return quest;
}
