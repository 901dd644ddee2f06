/**
 * Quests that friends do together. Each friend's game runs the whole quest, with the same people and places. Its state
 * is divided into parts, such as a task or an item. A changed part gets a higher turn, and the other games take it over,
 * so all of them agree in the end, in whatever order the news arrives.
 */

import * as v from 'valibot';
import type { Json } from '../../core/saveSection';
import { book, count, list, readStrict, text } from '../../core/schema';
import type { QuestAction } from '../statements/statement';
import type { QuestEvent } from './events';
import type { Quest, QuestTask } from './quest';
import type { FoeResource, ItemResource, PersonResource, QuestResource } from './resources';
import type { Part, Together } from './togetherState';

const MANY = 1_000_000;
const name = text(120);
const names = list(name, 500);

const NEWS = v.object({
  id: name,
  /** Name, turn, player and state of each part. */
  parts: list(v.tuple([name, count(MANY), name, v.custom<Json>((state) => state !== undefined)]), 500),
  /** As in `Together`. */
  told: book(count(MANY), 500),
  picks: count(MANY),
  /** By all players, also by the sender. */
  kills: book(book(count(MANY), 100), 100),
  known: names,
  linked: names,
  rumours: list(count(MANY), 500),
});

/** The state of a quest as one game sends it to the others. */
export type QuestNews = v.InferOutput<typeof NEWS>;

export const readNews = (raw: unknown): QuestNews | null => readStrict(NEWS, raw) ?? null;

export function beginTogether(quest: Quest, id: string, self: string): Together {
  const together: Together = { id, self, turn: 0, parts: {}, told: {}, picks: 0, kills: {} };
  quest.together = together;
  return together;
}

/** Tasks that follow the player, the time or the player's story. Each game decides on them. */
const isOwn = ({ head, flag, states, conditions }: QuestTask): boolean =>
  head === 'until' || flag >= 0 || (states.length > 0 && states.length === conditions.length);

// --- The parts

const taskState = ({ triggered, wasSet, heldOff, work }: QuestTask): Json => [
  triggered,
  wasSet,
  heldOff,
  work.map(({ isComplete }) => (isComplete ? '1' : '0')).join(''),
];

function resourceState(resource: QuestResource, now: number): Json {
  switch (resource.kind) {
    case 'Place':
      return null;
    case 'Person': {
      const { at, marker, hidden, destroyed, muted, companion, isQuestor } = resource;
      return [at, marker, hidden, destroyed, muted, companion, isQuestor];
    }
    case 'Item':
      return [resource.at, resource.marker, resource.permanent];
    case 'Foe': {
      const {
        at,
        marker,
        waiting,
        restrained,
        team,
        infighting,
        companion,
        spells,
        spellsOfPlace = 0,
      } = resource;
      return [at, marker, waiting, restrained, team, infighting, companion, [...spells], spellsOfPlace];
    }
    case 'Clock':
      return resource.endsAt === null ? null : resource.endsAt - now;
  }
}

/** `now` is subtracted from the ends of clocks: each player has their own time. */
function* partsOf(quest: Quest, now: number): Generator<readonly [name: string, state: Json]> {
  for (const task of quest.tasks.values()) if (!isOwn(task)) yield [`task ${task.symbol}`, taskState(task)];
  for (const resource of quest.resources.values())
    if (resource.kind !== 'Place') yield [`thing ${resource.symbol}`, resourceState(resource, now)];
  const steps = [...quest.log].map(([step, { of }]): Json => [step, of?.message ?? 0]);
  yield ['log', steps];
  yield ['end', [quest.won, quest.movedTheStory, quest.ending, quest.endedBy]];
  // Only that there is something new: each game adds what the others know to its own.
  yield ['known', quest.known.size + quest.linked.size + quest.rumours.size];
  // The player who is asked decides for all.
  yield ['asked', quest.questions.map(({ message }) => message)];
}

/** Gives a new turn to all parts that have changed. Returns whether there is anything to tell the others. */
export function trackChanges(quest: Quest): boolean {
  const { together } = quest;
  if (!together) return false;
  const hasKilled = trackKills(quest, together);
  let turn: number | null = null;
  for (const [name, value] of partsOf(quest, 0)) {
    const state = JSON.stringify(value);
    if (together.parts[name]?.state === state) continue;
    turn ??= ++together.turn;
    together.parts[name] = { turn, by: together.self, state };
  }
  return turn !== null || hasKilled;
}

/** The death of a foe that was sent to the player changes no part. */
function trackKills(quest: Quest, together: Together): boolean {
  const { self, kills } = together;
  const changed = Object.entries(allKills(quest, together)).filter(
    ([symbol, by]) => by[self] !== (kills[symbol]?.[self] ?? 0),
  );
  for (const [symbol, by] of changed) kills[symbol] = by;
  return changed.length > 0;
}

const killsOfOthers = ({ self, kills }: Together, symbol: string): number =>
  Object.entries(kills[symbol] ?? {}).reduce((sum, [player, n]) => sum + (player === self ? 0 : n), 0);

function allKills(quest: Quest, together: Together): QuestNews['kills'] {
  const foes = [...quest.resources.values()].filter((one) => one.kind === 'Foe');
  return Object.fromEntries(
    foes
      .filter(({ killCount }) => killCount > 0)
      .map(({ symbol, killCount }) => [
        symbol,
        { ...together.kills[symbol], [together.self]: killCount - killsOfOthers(together, symbol) },
      ]),
  );
}

/** What the other players' games need to know. */
export function newsOf(quest: Quest): QuestNews | null {
  const { together } = quest;
  if (!together) return null;
  const { id, parts, told, picks } = together;
  return {
    id,
    parts: [...partsOf(quest, quest.commons.time)].map(([name, state]): QuestNews['parts'][number] => {
      const { turn = 0, by = together.self } = parts[name] ?? {};
      return [name, turn, by, state];
    }),
    told: { ...told },
    picks,
    kills: allKills(quest, together),
    known: [...quest.known],
    linked: [...quest.linked],
    rumours: [...quest.rumours],
  };
}

type Told = Pick<Part, 'turn' | 'by'>;

const isNewer = ({ turn, by }: Told, than: Told | undefined): boolean =>
  !than || turn > than.turn || (turn === than.turn && by > than.by);

/** Whether this game knows something that the sender does not. */
export function knowsMore(quest: Quest, { parts, told, kills }: QuestNews): boolean {
  const { together } = quest;
  if (!together) return false;
  const heard = new Map(parts.map(([name, turn, by]) => [name, { turn, by }]));
  return (
    Object.entries(together.parts).some(([name, part]) => isNewer(part, heard.get(name))) ||
    Object.entries(together.told).some(([message, n]) => n > (told[message] ?? 0)) ||
    Object.entries(allKills(quest, together)).some(([symbol, by]) =>
      Object.entries(by).some(([player, n]) => n > (kills[symbol]?.[player] ?? 0)),
    )
  );
}

/** Asks this player what a friend was asked who has left without an answer. Returns whether there is anything. */
export function takeOverQuestions(quest: Quest, friend: string): boolean {
  const { asked } = quest.together ?? {};
  if (asked?.by !== friend || asked.messages.length === 0) return false;
  delete quest.together!.asked;
  quest.isFriendAsked = false;
  for (const { work } of [...quest.tasks.values()])
    for (const line of work)
      if (line.typeName.startsWith('Prompt') && asked.messages.includes(Number(line.fields['message'])))
        line.type.body.run?.(line.fields, quest, line);
  return true;
}

// --- Taking over what others have done

interface Taken {
  /** Lines that also run for friends. */
  readonly lines: QuestAction[];
  readonly events: QuestEvent[];
}

/**
 * Takes over all parts that are newer in another game. Returns what the quest then has to handle. `isFirst`: the player
 * has just joined, and does not read what was told before. They do get what was paid in advance.
 */
export function takeNews(quest: Quest, news: QuestNews, isFirst = false): readonly QuestEvent[] {
  const { together } = quest;
  if (!together) return [];
  const taken: Taken = { lines: [], events: [] };
  const names = new Set([...partsOf(quest, 0)].map(([name]) => name));
  for (const [name, turn, by, state] of news.parts) {
    // Only what the script has: a changed game could send anything.
    if (!names.has(name)) continue;
    together.turn = Math.max(together.turn, turn);
    if (!isNewer({ turn, by }, together.parts[name])) continue;
    takePart(quest, name, state, taken);
    if (name === 'asked') {
      together.asked = { by, messages: Array.isArray(state) ? state.map(Number) : [] };
      quest.isFriendAsked = together.asked.messages.length > 0;
      quest.commandFoes();
    }
    together.parts[name] = { turn, by, state: '' };
  }
  for (const symbol of news.known) if (quest.declarations.has(symbol)) quest.known.add(symbol);
  for (const symbol of news.linked) if (quest.declarations.has(symbol)) quest.linked.add(symbol);
  for (const message of news.rumours) if (quest.hasText(message)) quest.rumours.add(message);
  together.picks = Math.max(together.picks, news.picks);
  takeKills(quest, together, news.kills, taken.events);
  if (!isFirst) runLines(quest, taken.lines);
  takeMessages(quest, together, news.told, isFirst);
  // Only later changes are the player's own.
  for (const [name, state] of partsOf(quest, 0)) {
    const part = together.parts[name];
    if (part?.state === '') together.parts[name] = { ...part, state: JSON.stringify(state) };
  }
  quest.commons.journalChanged(quest.uid);
  quest.host.mountCurrentSite();
  return taken.events;
}

/** Their messages were taken over already. */
function runLines(quest: Quest, lines: readonly QuestAction[]): void {
  const { raised } = quest;
  const { length } = raised;
  for (const line of lines) line.type.body.run?.(line.fields, quest, line);
  raised.length = length;
}

function takeMessages(quest: Quest, together: Together, told: QuestNews['told'], isFirst: boolean): void {
  for (const [message, n] of Object.entries(told)) {
    if (n <= (together.told[message] ?? 0) || !quest.hasText(Number(message))) continue;
    if (isFirst) together.told[message] = n;
    else {
      // It is counted once more when the player reads it.
      together.told[message] = n - 1;
      quest.say(Number(message));
    }
  }
}

function takeKills(quest: Quest, together: Together, kills: QuestNews['kills'], events: QuestEvent[]): void {
  const own = allKills(quest, together);
  for (const [symbol, players] of Object.entries(kills)) {
    const foe = quest.getFoe(symbol);
    if (!foe) continue;
    const all: Record<string, number> = { ...own[symbol] };
    for (const [player, n] of Object.entries(players)) all[player] = Math.max(n, all[player] ?? 0);
    together.kills[symbol] = all;
    const sum = Object.values(all).reduce((total, n) => total + n, 0);
    const more = sum - foe.killCount;
    if (more <= 0) continue;
    foe.killCount = sum;
    // Of a placed group, each game has the same foes. Those that were sent to this player fight on.
    if (foe.at !== null) quest.host.killFoes(quest.ref(symbol), more);
    events.push({ kind: 'killed', uid: quest.uid, symbol, counted: true });
  }
}

function takePart(quest: Quest, name: string, state: Json, taken: Taken): void {
  const [kind = '', symbol = ''] = name.split(/ (.*)/);
  const row = Array.isArray(state) ? (state as readonly Json[]) : [];
  if (kind === 'task') {
    const task = quest.getTask(symbol);
    if (task && !isOwn(task)) takeTask(quest, task, row, taken);
  } else if (kind === 'thing') takeThing(quest, quest.resources.get(symbol), state, row);
  else if (kind === 'log') takeLog(quest, row);
  else if (kind === 'end') {
    const [won, movedTheStory, ending, endedBy] = row;
    quest.won ||= won === true;
    quest.movedTheStory ||= movedTheStory === true;
    quest.ending ||= ending === true;
    if (ending === true) quest.endedBy = String(endedBy ?? '');
  } else if (kind === 'asked' && quest.questions.length > 0) {
    // Another player has answered.
    quest.questions = quest.questions.filter(({ message }) => row.includes(message));
  }
}

function takeTask(quest: Quest, task: QuestTask, row: readonly Json[], { lines }: Taken): void {
  const [isSet, wasSet, heldOff, done] = row;
  const isBoth = task.triggered && isSet === true;
  for (const [at, line] of task.work.entries()) {
    const isDone = String(done)[at] === '1' || (isBoth && line.isComplete);
    if (isDone && !line.isComplete && line.type.body.forEach) lines.push(line);
    if (!isDone && line.isComplete) line.refresh();
    line.isComplete = isDone;
  }
  task.unfinished = task.work.filter(({ isComplete }) => !isComplete).length;
  // The task also stays set while this player is at its place.
  const isKept = [...quest.tasks.values()].some(
    (other) =>
      quest.taskIsSet(other) &&
      other.work.some(({ memory, fields }) => memory['inside'] === 1 && fields['task'] === task.symbol),
  );
  if (task.triggered && isSet !== true && !isKept) quest.lowerTask(task);
  else if (isSet === true) task.triggered = true;
  task.wasSet = wasSet === true;
  task.heldOff = heldOff === true;
}

const placeOf = (value: Json | undefined): string | null => (typeof value === 'string' ? value : null);
const numberOf = (value: Json | undefined): number => (typeof value === 'number' ? value : -1);

function takeThing(quest: Quest, thing: QuestResource | undefined, state: Json, row: readonly Json[]): void {
  if (thing?.kind === 'Clock') thing.endsAt = typeof state === 'number' ? quest.commons.time + state : null;
  else if (thing?.kind === 'Person') takePerson(thing, row);
  else if (thing?.kind === 'Item') takeItem(quest, thing, row);
  else if (thing?.kind === 'Foe') takeFoe(quest, thing, row);
}

function takePerson(person: PersonResource, row: readonly Json[]): void {
  person.at = placeOf(row[0]);
  person.marker = numberOf(row[1]);
  [person.hidden, person.destroyed, person.muted, person.companion, person.isQuestor] = row
    .slice(2, 7)
    .map((value) => value === true) as [boolean, boolean, boolean, boolean, boolean];
}

/** Each friend has their own copy of an item, and their own pay. */
function takeItem(quest: Quest, item: ItemResource, row: readonly Json[]): void {
  const at = placeOf(row[0]);
  item.marker = numberOf(row[1]);
  item.permanent = row[2] === true;
  // What one player drops, the others still carry.
  if (at === 'ground' && item.at === 'pack') return;
  quest.moveItem(item, at === 'spent' ? 'pack' : at);
}

function takeFoe(quest: Quest, foe: FoeResource, row: readonly Json[]): void {
  const [at, marker, waiting, restrained, team, infighting, companion, spells, spellsOfPlace] = row;
  const wasPlaced = foe.at !== null;
  foe.at = placeOf(at);
  foe.marker = numberOf(marker);
  foe.waiting = typeof waiting === 'number' ? waiting : null;
  foe.restrained = restrained === true;
  foe.team = Math.max(0, numberOf(team));
  foe.infighting = infighting === true;
  foe.companion = companion === true;
  foe.spells.splice(0, foe.spells.length, ...(Array.isArray(spells) ? spells.map(Number) : []));
  foe.spellsOfPlace = Math.max(0, numberOf(spellsOfPlace));
  if (wasPlaced && foe.at === null) quest.host.removeFoes(quest.ref(foe.symbol));
  else quest.host.commandFoes(quest.orders(foe));
}

/** Each player reads the entries with their own name in them. */
function takeLog(quest: Quest, rows: readonly Json[]): void {
  const before = new Map(quest.log);
  quest.log.clear();
  // Entries of older saves do not say which message they are. They stay.
  for (const [step, text] of before) if (!text.of) quest.log.set(step, text);
  for (const entry of rows) {
    const [step, message] = Array.isArray(entry) ? (entry as readonly Json[]) : [];
    if (typeof step !== 'number' || typeof message !== 'number') continue;
    const known = before.get(step);
    const text = known?.of?.message === message ? known : quest.wording(message, { reveals: false });
    if (text) quest.log.set(step, text);
  }
}
