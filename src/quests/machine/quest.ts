/** A running quest: its tasks, its resources and what its statements may do with them. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { FoeOrders, QuestHost, QuestRef, QuestText, Whereabouts } from '../questHost';
import { type Declaration, isStory, type QuestDefinition, type Variant } from '../script/definition';
import type { QuestTables } from '../script/tables';
import type { Line } from '../statements/line';
import type { QuestEvent } from './events';
import { fillText } from './macros';
import { makeQuestItem } from './questItems';
import type {
  ClockResource,
  FoeResource,
  ItemResource,
  PersonResource,
  PlaceResource,
  QuestResource,
  ResourceKind,
} from './resources';
import type { Task } from './task';

/** What all quests share. */
export interface QuestCommons {
  readonly host: QuestHost;
  /** Game minutes of the moment that is being looked at. */
  time: number;
  here: Whereabouts;
  /** In the middle of a jump through time: spawners wait for its end. */
  jumping: boolean;
  readonly flags: Set<number>;
  /** Done once the present update has shown its messages. */
  afterwards(work: () => void): void;
  /** Tells the quests of something that their own statements brought about. */
  happen(event: QuestEvent): void;
  startQuest(key: string): void;
  journalChanged(uid: number): void;
}

export interface Choice {
  readonly label: string;
  readonly task: string;
}
/** A message on its way to the player, with choices when it asks something. */
export interface RaisedMessage {
  readonly message: number;
  readonly choices?: readonly Choice[];
  /** A question's words, once it has been put. */
  readonly text?: QuestText;
  /** A film in place of a message. */
  readonly film?: number;
}

export type QuestTask = Task<Quest>;

type ResourceOf<K extends ResourceKind> = Extract<QuestResource, { kind: K }>;

/** Letters stand in the journal behind all steps that a script can name. */
const FIRST_LETTER = 100;
const WINNING = new Set(['GivePc', 'GivePcNothing']);
const OFFER = 1000;
const ONCE_AN_UPDATE = new Set([1002, 1003, 1004]);

export class Quest {
  readonly tasks = new Map<string, QuestTask>();
  readonly resources = new Map<string, QuestResource>();
  readonly declarations: ReadonlyMap<string, Declaration>;

  /** Who offered it, or an empty text. */
  questor = '';
  /** The town and region that it was given in. */
  regionName = '';
  startedAt = 0;

  ending = false;
  questComplete = false;
  won = false;
  /** It has done what later parts of the story wait for. */
  movedTheStory = false;
  /** The task that ended it. */
  endedBy = '';
  /** What it gave before it was begun again: see `gains`. */
  gainedBefore: ReadonlySet<string> = new Set();
  /** Questions that wait for an answer: until then the quest stands still. */
  questions: RaisedMessage[] = [];
  waitingEvents: QuestEvent[] = [];

  /** Journal entries by step, worded when they were written. */
  readonly log = new Map<number, QuestText>();
  /** Resources that people speak of only once they are known. */
  readonly linked = new Set<string>();
  readonly known = new Set<string>();
  readonly rumours = new Set<number>();
  /** Names drawn for the text codes that name a stranger. */
  readonly strangers: Record<string, string> = {};

  /** Counts updates, so that a cleared task can tell what happened since. */
  serial = 0;
  events: readonly QuestEvent[] = [];
  /** Whom the player began to talk to in this update; 0 for nobody. */
  talkingTo = 0;
  /** Whether the present pass brought anything new. */
  changed = false;
  raised: RaisedMessage[] = [];
  private readonly asked: RaisedMessage[] = [];
  private mentioned: ReadonlySet<unknown> | undefined;
  private edges: readonly number[] | undefined;

  constructor(
    readonly uid: number,
    readonly definition: QuestDefinition,
    readonly commons: QuestCommons,
    readonly tables: QuestTables,
  ) {
    this.declarations = new Map(definition.resources.map((resource) => [resource.symbol, resource]));
  }

  get questName(): string {
    return this.definition.questName;
  }

  get displayName(): string {
    return this.definition.displayName;
  }

  /** What the journal calls it. */
  get title(): string {
    return this.displayName || this.questName;
  }

  get host(): QuestHost {
    return this.commons.host;
  }

  /** The start-up block is set from the start. */
  start(): void {
    const startup = this.tasks.get('0');
    if (startup) startup.triggered = startup.wasSet = true;
    this.startedAt = this.commons.time;
    for (const symbol of this.gainedBefore) {
      const item = this.getItem(symbol);
      if (item && item.gold !== null) item.at = 'spent';
    }
  }

  // Tasks

  getTask(symbol: string): QuestTask | undefined {
    return this.tasks.get(symbol);
  }

  isSet(symbol: string): boolean {
    const task = this.tasks.get(symbol);
    return task !== undefined && this.taskIsSet(task);
  }

  taskIsSet(task: QuestTask): boolean {
    return task.flag < 0 ? task.triggered : this.commons.flags.has(task.flag);
  }

  setTask(symbol: string): void {
    const task = this.tasks.get(symbol);
    if (!task || task.head === 'until' || task.head === 'startup' || this.taskIsSet(task)) return;
    this.raiseTask(task);
  }

  raiseTask(task: QuestTask): void {
    if (task.flag >= 0) {
      this.commons.flags.add(task.flag);
      this.movedTheStory = true;
    }
    task.triggered = task.wasSet = true;
    this.taskChanged();
  }

  /** Not set any more; finished lines stay finished. */
  drop(task: QuestTask): void {
    if (!this.taskIsSet(task)) return;
    this.reviewConditions(task);
    task.clearedIn = this.serial;
    this.lowerTask(task);
  }

  /** Not set any more, and all its lines will run again. */
  clear(task: QuestTask): void {
    this.drop(task);
    task.refresh();
    task.restarts = true;
  }

  /** What the task watched for, it watches no more. */
  lowerTask(task: QuestTask): void {
    if (task.flag >= 0) this.commons.flags.delete(task.flag);
    task.triggered = false;
    for (const action of task.work) action.type.body.rest?.(action.fields, this, action);
    this.taskChanged();
  }

  taskChanged(): void {
    this.changed = true;
    for (const task of this.tasks.values()) if (task.heldOff) this.reviewConditions(task);
  }

  /** A cleared task may be set anew as soon as none of its conditions holds any more. */
  reviewConditions(task: QuestTask): void {
    task.heldOff = task.conditions.some((condition) => this.lasts(condition));
  }

  /** Whether a condition holds by the state of things rather than by an event. */
  private lasts(condition: QuestTask['conditions'][number]): boolean {
    const { role, holds } = condition.type.body;
    return role !== 'event' && holds?.(condition.fields, this, condition) === true;
  }

  /** The task that a line belongs to. */
  taskOf(action: Line<Quest>): QuestTask | undefined {
    return [...this.tasks.values()].find(({ work }) => work.includes(action));
  }

  /** Whether somebody has to find the player for it, wherever they are: when a clock has run out, and always in the great story. */
  isByCourier(action: Line<Quest>): boolean {
    return isStory(this.definition.key) || this.getClock(this.taskOf(action)?.symbol ?? '') !== undefined;
  }

  // Resources

  private resource<K extends ResourceKind>(kind: K, symbol: string): ResourceOf<K> | undefined {
    const resource = this.resources.get(symbol);
    return resource?.kind === kind ? (resource as ResourceOf<K>) : undefined;
  }

  getPerson(symbol: string): PersonResource | undefined {
    return this.resource('Person', symbol);
  }
  getPlace(symbol: string): PlaceResource | undefined {
    return this.resource('Place', symbol);
  }
  getItem(symbol: string): ItemResource | undefined {
    return this.resource('Item', symbol);
  }
  getFoe(symbol: string): FoeResource | undefined {
    return this.resource('Foe', symbol);
  }
  getClock(symbol: string): ClockResource | undefined {
    return this.resource('Clock', symbol);
  }

  /** Whether a word with one of its people may still bring something. */
  waitsFor(symbol: string): boolean {
    const isAbout = ({ fields }: Line<Quest>) => fields['person'] === symbol;
    return [...this.tasks.values()].some((task) => !this.taskIsSet(task) && task.conditions.some(isAbout));
  }

  ref(symbol: string): QuestRef {
    return { uid: this.uid, symbol };
  }

  addQuestor(symbol: string): void {
    const person = this.getPerson(symbol);
    if (!person) return;
    person.isQuestor = true;
    // Whoever asks first speaks for a quest that nobody else has offered.
    if (this.questor === '') this.questor = person.npc;
  }

  /** Whoever has not asked for anything yet does not wait for it either: some scripts name who asks, and put the offer themselves. */
  get wasAccepted(): boolean {
    if (!this.hasLine((typeName) => typeName === 'AddAsQuestor')) return true;
    const offers = [...this.tasks.values()].flatMap(({ work }) =>
      work.filter(({ typeName, fields }) => typeName === 'Prompt' && fields['message'] === OFFER),
    );
    return offers.length > 0
      ? offers.some(({ fields }) => this.isSet(String(fields['yes'])))
      : this.log.size > 0;
  }

  dropQuestor(symbol: string): void {
    const person = this.getPerson(symbol);
    if (person) person.isQuestor = false;
  }

  /** A thing is in one place: it moves there from wherever it is. */
  moveItem(item: ItemResource, at: string | null): void {
    // Gold is paid into the purse once.
    if (item.at === 'spent' || item.at === at) return;
    const ref = this.ref(item.symbol);
    if (item.gold !== null && at === 'pack') {
      this.host.earn(item.gold);
      item.at = 'spent';
    } else {
      const from = item.at;
      item.at = at;
      if (from === 'pack') this.host.removeFromPack(ref);
      if (at === 'pack') this.putIntoPack(item);
      if (at?.startsWith('foe ')) this.host.foeCarries(this.ref(at.slice(4)), item.record, ref);
    }
    this.host.mountCurrentSite();
  }

  putIntoPack({ symbol, record }: ItemResource): void {
    const ref = this.ref(symbol);
    this.host.addToPack(record, this.isToBeDropped(symbol) ? { ...ref, drops: true } : ref);
  }

  /** Whether the script waits for the player to put it down somewhere. */
  private isToBeDropped(symbol: string): boolean {
    for (const { conditions } of this.tasks.values()) {
      if (
        conditions.some(
          ({ typeName, fields }) => typeName === 'DroppedItemAtPlace' && fields['item'] === symbol,
        )
      ) {
        return true;
      }
    }
    return false;
  }

  /** What the creatures of a foe are told. */
  orders(foe: FoeResource): FoeOrders {
    const { type: kind, restrained, team, infighting, spells } = foe;
    return { ref: this.ref(foe.symbol), kind, restrained, team, infighting, spells };
  }

  /** Another thing of the same kind, fit for the player's level. */
  drawItemAnew(symbol: string): void {
    const item = this.getItem(symbol);
    const declared = this.declarations.get(symbol);
    if (!item || declared?.kind !== 'Item' || item.at === 'pack') return;
    const { record } = makeQuestItem(declared.item, this.tables, this.host.player().level, this.host.random);
    item.record = record;
  }

  // Messages

  /** What a courier brings is read at once: its words stand in the journal, and who and what they name is known. */
  writeDownLetter(symbol: string): void {
    const declared = this.declarations.get(symbol);
    if (declared?.kind !== 'Item' || declared.used === 0) return;
    const text = this.wording(declared.used);
    if (!text) return;
    this.writeDown(FIRST_LETTER + [...this.declarations.keys()].indexOf(symbol), text);
  }

  /** What is written last stands last, also where it takes the place of an earlier entry. */
  writeDown(step: number, text: QuestText): void {
    this.log.delete(step);
    this.log.set(step, text);
    this.commons.journalChanged(this.uid);
  }

  getMessage(id: number): readonly Variant[] | undefined {
    return this.definition.messages.get(id);
  }

  /** Whether there is something to reach: thanks for the player, or a step of the great story. */
  get hasGoal(): boolean {
    const isGoal = (task: QuestTask) => this.raisesFlag(task);
    return this.canBeWon || [...this.tasks.values()].some(isGoal);
  }

  get canBeWon(): boolean {
    return this.hasLine((typeName) => WINNING.has(typeName));
  }

  /** Whether the quest itself can bring about what a task's flag stands for, and does not just hear of it. */
  raisesFlag({ flag, symbol, conditions }: QuestTask): boolean {
    if (flag < 0) return false;
    const sets = ({ typeName, fields }: Line<Quest>) => typeName === 'StartTask' && fields['task'] === symbol;
    return conditions.length > 0 || [...this.tasks.values()].some(({ work }) => work.some(sets));
  }

  private hasLine(suits: (typeName: string) => boolean): boolean {
    for (const { work } of this.tasks.values()) if (work.some(({ typeName }) => suits(typeName))) return true;
    return false;
  }

  /** Whether any line of the script shows this message. */
  mentions(id: number): boolean {
    this.mentioned ??= new Set(
      [...this.tasks.values()].flatMap(({ actions }) => actions.map(({ fields }) => fields['message'])),
    );
    return this.mentioned.has(id);
  }

  /** Minutes of the day at which a daily window opens or has just closed. */
  get dailyEdges(): readonly number[] {
    this.edges ??= [...this.tasks.values()].flatMap(({ states }) =>
      states
        .filter(({ typeName }) => typeName === 'DailyFrom')
        .flatMap(({ fields }) => [Number(fields['from']), (Number(fields['to']) + 1) % MINUTES_PER_DAY]),
    );
    return this.edges;
  }

  /** Whether the script has something to say there. */
  hasText(id: number): boolean {
    return this.getMessage(id)?.some((variant) => variant.length > 0) ?? false;
  }

  say(id: number): void {
    if (!this.hasText(id)) return;
    if (ONCE_AN_UPDATE.has(id) && this.raised.some(({ message }) => message === id)) return;
    this.raised.push({ message: id });
  }

  /** Shows a film between what is said before and after it. */
  play(film: number): void {
    this.raised.push({ message: 0, film });
  }

  /** Asks after the task's other messages. */
  ask(message: number, choices: readonly Choice[]): void {
    this.asked.push({ message, choices });
  }

  /** At the end of a task's turn its questions follow its messages. */
  raiseQuestions(): void {
    if (this.asked.length > 0) this.raised.push(...this.asked.splice(0));
  }

  /** One of a message's variants with its codes filled in; null when there is nothing to read. */
  wording(id: number, { reveals = true, about = '' } = {}): QuestText | null {
    const variants = this.getMessage(id)?.filter((variant) => variant.length > 0) ?? [];
    const variant = variants[Math.floor(this.host.random() * variants.length)];
    if (!variant) return null;
    const { text, named } = fillText(variant, this, about);
    if (reveals) for (const symbol of named) this.known.add(symbol);
    return text;
  }

  /** All variants of a message, for what is told again and again. */
  wordings(id: number): readonly QuestText[] {
    const variants = this.getMessage(id)?.filter((variant) => variant.length > 0) ?? [];
    return variants.map((variant) => fillText(variant, this).text);
  }
}
