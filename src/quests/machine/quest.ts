/** A running quest: its tasks, its resources, and the functions that statements use. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { pick } from '../../core/random';
import type { FoeOrders, QuestHost, QuestRef, QuestSite, QuestText, Whereabouts } from '../questHost';
import type { Declaration, QuestDefinition, Variant } from '../script/definition';
import type { QuestTables } from '../script/tables';
import type { Line } from '../statements/line';
import type { QuestEvent } from './events';
import { fillText, foesCalledByName, questorIn, type TextPlace } from './macros';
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
import { type Together, variantOf } from './togetherState';

/** State that all quests share. */
export interface QuestCommons {
  readonly host: QuestHost;
  /** Game minute of the current update. */
  time: number;
  here: Whereabouts;
  /** During a jump through time. Spawners wait for its end. */
  jumping: boolean;
  readonly flags: Set<number>;
  /** Runs work after the current update has shown its messages. */
  defer(work: () => void): void;
  /** Passes on an event that a quest's own statement caused. */
  raiseEvent(event: QuestEvent): void;
  startQuest(key: string, isAlone: boolean): void;
  /** Whether a running quest keeps this person away from home. */
  isAway(npc: string): boolean;
  /** Whether this person has died in a running quest, or left for good. */
  isLost(npc: string): boolean;
  /** Whether somebody in a running quest has this name. */
  isNamed(name: string): boolean;
  journalChanged(uid: number): void;
}

export interface Choice {
  readonly label: string;
  readonly task: string;
}
/** A message to be shown, with choices if it is a question. */
export interface RaisedMessage {
  readonly message: number;
  readonly choices?: readonly Choice[];
  /** Text of a question that has been shown. */
  readonly text?: QuestText;
  /** A film instead of a message. */
  readonly film?: number;
  /** Shown on the HUD instead of in a window: repeated words of a foe. */
  readonly isAside?: boolean;
  /** Shown only to this player, not to friends in the same quest: letters, and replies to this player's questions. */
  readonly isPrivate?: boolean;
}

export type QuestTask = Task<Quest>;

type ResourceOf<K extends ResourceKind> = Extract<QuestResource, { kind: K }>;

/** First journal step for letters, above all steps in scripts. */
export const FIRST_LETTER = 100;
/** Statements with which a quest is won. */
const WINNING = ['GivePc', 'GivePcNothing'];
export const isRewarding = ({ work }: QuestTask): boolean =>
  work.some(({ typeName }) => WINNING.includes(typeName));
const OFFER = 1000;
/** The giver's reply to a player who comes too early. Some scripts use the number for something else. */
export const NOT_YET = 1003;
const ONCE_PER_UPDATE = new Set([1002, NOT_YET, 1004]);

export class Quest {
  readonly tasks = new Map<string, QuestTask>();
  readonly resources = new Map<string, QuestResource>();
  readonly declarations: ReadonlyMap<string, Declaration>;

  /** NPC id of the person who offered it, or empty. */
  questor = '';
  /** The region where it was given. */
  regionName = '';
  startedAt = 0;

  ending = false;
  questComplete = false;
  won = false;
  /** Later parts of the main story can continue because of it. */
  movedTheStory = false;
  /** The task that ended it. */
  endedBy = '';
  /** What earlier runs of a restarted quest gave: see `gains`. */
  gainedBefore: ReadonlySet<string> = new Set();
  /** Unanswered questions. The quest is paused until they are answered. */
  questions: RaisedMessage[] = [];
  /** A friend is being asked something. Not saved: after loading, the friend may not be there to answer. */
  isFriendAsked = false;
  /** Set if friends do this quest together. */
  together: Together | null = null;
  waitingEvents: QuestEvent[] = [];

  /** Journal entries by step, with the text of the time at which they were written. */
  readonly log = new Map<number, QuestText>();
  /**
   * All that the player has read of it, for the journal: messages and journal entries by their number, the newest last.
   * A repeated message replaces its earlier text.
   */
  readonly pages = new Map<number, QuestText>();
  /** Resources that can be asked about only after they became known. */
  readonly linked = new Set<string>();
  readonly known = new Set<string>();
  readonly rumours = new Set<number>();
  /** Answers and rumours that the player has heard. Not saved. */
  readonly #heard = new Set<Variant>();
  /** Names drawn for text codes of unnamed people. */
  readonly strangers: Record<string, string> = {};

  /** Counts updates, so that a cleared task can recognise events of the same update. */
  serial = 0;
  events: readonly QuestEvent[] = [];
  /** Faction of the person whom the player began to talk to in this update; 0 for none. */
  talkingTo = 0;
  /** Whether the current pass changed anything. */
  changed = false;
  raised: RaisedMessage[] = [];
  private readonly asked: RaisedMessage[] = [];
  private mentioned: ReadonlySet<unknown> | undefined;
  private edges: readonly number[] | undefined;
  #namedFoes: ReadonlySet<string> | undefined;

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

  /** Name in the journal. */
  get title(): string {
    return this.displayName || this.questName;
  }

  get host(): QuestHost {
    return this.commons.host;
  }

  /** Sets the start-up task. */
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

  /** Unsets a task. Its finished lines stay finished. */
  drop(task: QuestTask): void {
    if (!this.taskIsSet(task)) return;
    this.reviewConditions(task);
    task.clearedIn = this.serial;
    this.lowerTask(task);
  }

  /** Unsets a task and lets all its lines run again. */
  clear(task: QuestTask): void {
    this.drop(task);
    task.refresh();
    task.restarts = true;
  }

  /** Unsets a task, and stops what its lines were watching. */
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

  /** A cleared task can be set again only after all its conditions have ended once. */
  reviewConditions(task: QuestTask): void {
    task.heldOff = task.conditions.some((condition) => this.lasts(condition));
  }

  /** Whether a condition holds because of a state, not an event. */
  private lasts(condition: QuestTask['conditions'][number]): boolean {
    const { role, holds } = condition.type.body;
    return role !== 'event' && holds?.(condition.fields, this, condition) === true;
  }

  /** The task that contains a line. */
  taskOf(action: Line<Quest>): QuestTask | undefined {
    return [...this.tasks.values()].find(({ work }) => work.includes(action));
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
  /** Whether a task waits until the player has talked to this foe, or killed it. */
  waitsForFoe(symbol: string, until: 'ClickedFoe' | 'KilledFoe'): boolean {
    return [...this.tasks.values()].some(({ conditions }) =>
      conditions.some(({ typeName, fields }) => typeName === until && fields['foe'] === symbol),
    );
  }
  /** Whether a task is watching for the player to cast this spell. */
  waitsForSpell(spell: number): boolean {
    return this.watches(
      ({ typeName, fields }) =>
        typeName === 'CastSpellDo' && this.tables.id('spells', String(fields['spell'])) === spell,
    );
  }
  /** Whether something happens once the player uses this item. */
  waitsForUse(item: string): boolean {
    return this.watches(
      ({ typeName, fields }) =>
        typeName === 'ItemUsed' && fields['item'] === item && !this.isSet(String(fields['task'])),
    );
  }
  private watches(isFor: (line: Line<Quest>) => boolean): boolean {
    return [...this.tasks.values()].some((task) => this.taskIsSet(task) && task.work.some(isFor));
  }
  getClock(symbol: string): ClockResource | undefined {
    return this.resource('Clock', symbol);
  }

  /** Its places, and the homes of people who are there. */
  *sites(): Generator<QuestSite> {
    for (const resource of this.resources.values()) {
      if (resource.kind === 'Place') yield resource.siteDetails;
      else if (resource.kind === 'Person' && resource.at !== null && resource.home) yield resource.home;
    }
  }

  /** Whether it uses a building, or one of its people lives there. */
  usesSite(mapId: number, buildingKey: number): boolean {
    for (const site of this.sites())
      if (site.mapId === mapId && site.buildingKey === buildingKey) return true;
    return false;
  }

  /** Whether talking to this person can still have an effect. */
  waitsFor(symbol: string): boolean {
    const isAbout = ({ fields }: Line<Quest>) => fields['person'] === symbol;
    return [...this.tasks.values()].some((task) => !this.taskIsSet(task) && task.conditions.some(isAbout));
  }

  /** Whether nobody has told the player of a person or place yet: no message, and no mark on the map. */
  isHidden(symbol: string): boolean {
    if (this.known.has(symbol)) return false;
    const marks = [...this.tasks.values()].flatMap(({ work }) =>
      work.filter(({ typeName, fields }) => typeName === 'RevealLocation' && fields['place'] === symbol),
    );
    return this.linked.has(symbol) || (marks.length > 0 && marks.every(({ isComplete }) => !isComplete));
  }

  ref(symbol: string): QuestRef {
    return { uid: this.uid, symbol };
  }

  addQuestor(symbol: string): void {
    const person = this.getPerson(symbol);
    if (!person) return;
    person.isQuestor = true;
    // In a quest without an offer, the first questor counts as its giver.
    if (this.questor === '') this.questor = person.npc;
  }

  /** The person who offered it. */
  get giver(): PersonResource | undefined {
    for (const one of this.resources.values())
      if (one.kind === 'Person' && one.npc !== '' && one.npc === this.questor) return one;
    return undefined;
  }

  /** Whether the player has accepted the quest. Some scripts name the questor first and show the offer themselves. */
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

  /** Moves an item. It is always in exactly one place. */
  moveItem(item: ItemResource, at: string | null): void {
    // Gold is paid only once.
    if (item.at === 'spent' || item.at === at) return;
    const ref = this.ref(item.symbol);
    // If it passes from one foe to another, the player may find it on either.
    if (item.at?.startsWith('foe ') && !at?.startsWith('foe ')) this.host.takeFromFoes(ref);
    if (item.gold !== null && at === 'pack') {
      this.host.earn(item.gold);
      item.at = 'spent';
    } else {
      const from = item.at;
      item.at = at;
      if (from === 'pack') this.host.removeFromPack(ref);
      if (at === 'pack') this.putIntoPack(item);
      if (at === 'pack' && item.permanent && this.isOnlyPaid(item)) {
        this.host.releaseItem(ref);
        item.at = 'spent';
      }
      if (at?.startsWith('foe ')) this.host.foeCarries(this.ref(at.slice(4)), item.record, ref);
    }
    this.host.mountCurrentSite();
  }

  putIntoPack({ symbol, record }: ItemResource): void {
    this.host.addToPack(record, this.ref(symbol));
  }

  /** Whether the quest needs an item for nothing after paying it, so that the player may sell it at once. */
  private isOnlyPaid({ symbol }: ItemResource): boolean {
    const declared = this.declarations.get(symbol);
    if (declared?.kind !== 'Item' || declared.used !== 0) return false;
    return [...this.tasks.values()].every(({ actions }) =>
      actions.every(({ typeName, fields }) => fields['item'] !== symbol || typeName === 'GivePc'),
    );
  }

  /** Whether the script waits for the player to drop it at a place. */
  isToBeDropped(symbol: string): boolean {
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

  /** The name that the script gives a foe, or that of the person or foe whom it represents. */
  #givenNameOf(symbol: string): string | null {
    const declared = this.declarations.get(symbol);
    const { person = '', title = '' } = declared?.kind === 'Foe' ? declared : {};
    return (this.getPerson(person) ?? this.getFoe(person))?.name || title || null;
  }

  /** A foe's given name, or its own if the quest's texts use it; otherwise null. */
  ownNameOf({ symbol, name, count }: FoeResource): string | null {
    const given = this.#givenNameOf(symbol);
    if (given) return given;
    this.#namedFoes ??= foesCalledByName(this.definition);
    return count === 1 && this.#namedFoes.has(symbol) ? name : null;
  }

  /** As `ownNameOf`, but a random name only after a text has mentioned it. */
  heardNameOf(foe: FoeResource): string | null {
    return this.#givenNameOf(foe.symbol) ?? (this.known.has(foe.symbol) ? this.ownNameOf(foe) : null);
  }

  /** Settings of a foe's creatures. While the player or a friend is asked something, they wait for the answer. */
  orders(foe: FoeResource): FoeOrders {
    const { type: kind, team, infighting, spells } = foe;
    const restrained = foe.restrained || this.questions.length > 0 || this.isFriendAsked;
    return { ref: this.ref(foe.symbol), kind, restrained, team, infighting, spells };
  }

  /** Repeats its orders to all foes, after a question was asked or answered. */
  commandFoes(): void {
    for (const foe of this.resources.values())
      if (foe.kind === 'Foe') this.host.commandFoes(this.orders(foe));
  }

  /** Replaces an item by another one of its kind that fits the player's level. */
  redrawItem(symbol: string): void {
    const item = this.getItem(symbol);
    const declared = this.declarations.get(symbol);
    if (!item || declared?.kind !== 'Item' || item.at === 'pack') return;
    const { record } = makeQuestItem(declared.item, this.tables, this.host.player().level, this.host.random);
    item.record = record;
  }

  // Messages

  /** Copies the text of a delivered letter to the journal, and makes its people and places known. */
  writeDownLetter(symbol: string): void {
    const declared = this.declarations.get(symbol);
    if (declared?.kind !== 'Item' || declared.used === 0) return;
    const text = this.wording(declared.used);
    if (!text) return;
    this.writeDown(FIRST_LETTER + [...this.declarations.keys()].indexOf(symbol), text);
  }

  /** Whether the first journal entry was of a later step. Reading the letter afterwards does not add that of step 0. */
  get hasSkippedFirstStep(): boolean {
    return !this.log.has(0) && [...this.log.keys()].some((step) => step < FIRST_LETTER);
  }

  /** The newest entry is last, even if it replaces an earlier one. */
  writeDown(step: number, text: QuestText): void {
    this.log.delete(step);
    this.log.set(step, text);
    this.keepPage(text);
    this.commons.journalChanged(this.uid);
  }

  /** Also removes the entries of letters if no others are left: they describe the beginning of the quest. */
  removeEntry(step: number): void {
    if (!this.log.delete(step)) return;
    if (Math.min(...this.log.keys()) >= FIRST_LETTER) this.log.clear();
    this.commons.journalChanged(this.uid);
  }

  keepPage(text: QuestText): void {
    const message = text.of?.message;
    if (message === undefined) return;
    this.pages.delete(message);
    this.pages.set(message, text);
  }

  getMessage(id: number): readonly Variant[] | undefined {
    return this.definition.messages.get(id);
  }

  /** Whether the quest has a goal: a reward, or a step of the main story. */
  get hasGoal(): boolean {
    const isGoal = (task: QuestTask) => this.raisesFlag(task);
    return this.canBeWon || [...this.tasks.values()].some(isGoal);
  }

  get canBeWon(): boolean {
    return [...this.tasks.values()].some(isRewarding);
  }

  /** Whether this quest can set a task's flag, instead of only reacting to it. */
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

  /** Whether the script has a text for this message. */
  hasText(id: number): boolean {
    return this.getMessage(id)?.some((variant) => variant.length > 0) ?? false;
  }

  say(id: number, isPrivate = false): void {
    if (!this.hasText(id)) return;
    if (ONCE_PER_UPDATE.has(id) && this.raised.some(({ message }) => message === id)) return;
    this.raised.push({ message: id, isPrivate });
  }

  /** Shows words of a foe: in a window the first time, on the HUD when repeated. */
  cry(id: number): void {
    if (this.hasText(id)) this.raised.push({ message: id, isAside: this.pages.has(id) });
  }

  /** Shows a film, in order with the messages around it. */
  play(film: number): void {
    this.raised.push({ message: 0, film });
  }

  /** Adds a question, which is shown after the task's other messages. */
  ask(message: number, choices: readonly Choice[]): void {
    this.asked.push({ message, choices });
  }

  /** Called after each task: shows its questions after its messages. */
  raiseQuestions(): void {
    if (this.asked.length > 0) this.raised.push(...this.asked.splice(0));
  }

  #variants(id: number): readonly Variant[] {
    return this.getMessage(id)?.filter((variant) => variant.length > 0) ?? [];
  }

  #filled(id: number, variant: Variant, about: string, reveals = true): QuestText {
    const { text, named } = fillText(variant, this, about);
    if (reveals) for (const symbol of named) this.known.add(symbol);
    return { ...text, of: { quest: this.definition.key, message: id } };
  }

  /** A random variant of a message with its codes filled in; null if it has no text. */
  wording(id: number, { reveals = true } = {}): QuestText | null {
    const variants = this.#variants(id);
    const variant = variants[Math.floor(variantOf(this.together, this.host.random, id)() * variants.length)];
    return variant ? this.#filled(id, variant, '', reveals) : null;
  }

  /**
   * A random rumour, or answer about a topic; null if the message has no text. An answer is repeated only after all
   * others. Every second one has a hint while there are any left, as a message may have twenty answers. Not shared with
   * friends. `isThere`: the player is at the place in question, so answers without a direction are preferred.
   */
  hearsay(id: number, { about = '', isThere = false } = {}): QuestText | null {
    const all = this.#variants(id);
    const undirected = isThere
      ? all.filter((variant) => !variant.some(({ text }) => text.includes('%di')))
      : [];
    const answers = undirected.length > 0 ? undirected : all;
    if (answers.length === 0) return null;
    if (answers.every((answer) => this.#heard.has(answer)))
      for (const answer of answers) this.#heard.delete(answer);
    const fresh = answers.filter((answer) => !this.#heard.has(answer));
    const hidden = [...this.linked].filter((symbol) => !this.known.has(symbol));
    const hints = fresh.filter((answer) =>
      hidden.some((symbol) => answer.some(({ text }) => text.includes(`${symbol}_`))),
    );
    const wantsHint = hints.length > 0 && (answers.length - fresh.length) % 2 === 1;
    const answer = pick(this.host.random, wantsHint ? hints : fresh);
    this.#heard.add(answer);
    return this.#filled(id, answer, about);
  }

  /** The giver's greeting after the quest. Some scripts use its number for a journal entry. */
  greeting(id: number): QuestText | null {
    const isEntry = ({ typeName, fields }: Line<Quest>) =>
      typeName === 'LogMessage' && fields['message'] === id;
    return [...this.tasks.values()].some(({ work }) => work.some(isEntry)) ? null : this.wording(id);
  }

  /** All variants of a message, for rumours after the end. */
  wordings(id: number): readonly QuestText[] {
    return this.#variants(id).map((variant) => fillText(variant, this, '', this.givenAt).text);
  }

  /** The player may be anywhere at the end, even in a dungeon, so rumours speak of the town where the quest was given. */
  private get givenAt(): TextPlace {
    const { here } = this.commons;
    const home = questorIn(this.resources)?.home;
    return home ? { ...home, townName: home.locationName } : { ...here, regionName: this.regionName };
  }
}
