/** All running quests: tells them what happens, lets their clocks run, and shows what they say. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { NpcFacts, QuestHost, QuestRef, Whereabouts } from '../questHost';
import { isStory } from '../script/definition';
import type { QuestLibrary } from '../script/library';
import { type EndedQuest, endQuest } from './ending';
import type { QuestEvent } from './events';
import type { Quest, QuestCommons, RaisedMessage } from './quest';
import type { ShelvedQuest } from './savedQuests';
import { setUpQuest } from './setUp';
import { runTasks } from './update';

/** Clocks without length may start one another; more in a row than this wait for the next minute. */
const MOST_RUN_OUTS = 50;

export class QuestEngine implements QuestCommons {
  /** Running quests in the order they were set up. */
  readonly quests = new Map<number, Quest>();
  readonly ended: EndedQuest[] = [];
  /** Quests whose script is gone, by uid. */
  readonly shelved = new Map<number, ShelvedQuest>();
  readonly flags = new Set<number>();
  nextUid = 1;
  time = 0;
  jumping = false;
  here: Whereabouts;

  /** How much the quests have said and asked so far. */
  told = 0;

  private depth = 0;
  private readonly later: (() => void)[] = [];

  constructor(
    readonly host: QuestHost,
    readonly library: QuestLibrary,
  ) {
    this.time = this.host.now();
    this.here = this.host.whereabouts();
  }

  /** As before the first quest. */
  reset(): void {
    this.quests.clear();
    this.shelved.clear();
    this.flags.clear();
    this.ended.length = 0;
    this.later.length = 0;
    this.nextUid = 1;
    this.time = this.host.now();
  }

  getQuest(uid: number): Quest | undefined {
    return this.quests.get(uid);
  }

  getAllActiveQuestIds(): readonly number[] {
    return [...this.quests.keys()];
  }

  afterwards(work: () => void): void {
    this.later.push(work);
  }

  happen(event: QuestEvent): void {
    this.later.push(() => this.handle(event));
  }

  journalChanged(uid: number): void {
    this.host.questChanged(uid);
  }

  /** Looks at the world once, and does what was put off when all has been said. */
  private look(work: () => void): void {
    // A jump through time has its own moments.
    if (this.depth === 0 && !this.jumping) {
      this.here = this.host.whereabouts();
      this.time = Math.max(this.time, this.host.now());
    }
    this.depth++;
    try {
      work();
    } finally {
      this.depth--;
    }
    if (this.depth > 0) return;
    for (let next = this.later.shift(); next; next = this.later.shift()) next();
  }

  // Beginning

  /** A quest with all that it needs, not yet begun; null when its script is missing or the land has no place for it. */
  setUp(key: string, questor: NpcFacts | null = null): Quest | null {
    const definition = this.library.definition(key);
    if (!definition) {
      console.warn(`[quest] there is no quest ${key}`);
      return null;
    }
    this.here = this.host.whereabouts();
    try {
      const quest = setUpQuest({
        uid: this.nextUid,
        definition,
        commons: this,
        tables: this.library.tablesOf(key),
        questor,
        isTaken: (mapId, buildingKey) => this.usesSite(mapId, buildingKey),
      });
      this.nextUid++;
      // A link of the great story may have been lost before, and have paid something all the same.
      quest.gainedBefore = new Set(
        this.ended.flatMap((ended) => (ended.key === key ? (ended.gains ?? []) : [])),
      );
      return quest;
    } catch (error) {
      console.warn(`[quest] ${key} cannot begin here: ${error instanceof Error ? error.message : error}`);
      return null;
    }
  }

  /** Whether a running quest has a place there, or one of its people lives there. */
  usesSite(mapId: number, buildingKey: number): boolean {
    for (const { resources } of this.quests.values()) {
      for (const resource of resources.values()) {
        const site =
          resource.kind === 'Place'
            ? resource.siteDetails
            : resource.kind === 'Person' && resource.at !== null
              ? resource.home
              : null;
        if (site?.mapId === mapId && site.buildingKey === buildingKey) return true;
      }
    }
    return false;
  }

  /** Begins a quest that was set up. An accepted offer is answered with the first messages. */
  startQuestImmediate(quest: Quest, accepted = false): Quest {
    if (this.quests.has(quest.uid)) throw new Error('An item with the same key has already been added.');
    this.look(() => {
      quest.start();
      this.quests.set(quest.uid, quest);
      if (accepted) quest.say(1002);
      this.host.onQuestStarted(quest.uid);
      this.update(quest, []);
    });
    return quest;
  }

  /** Without an offer, by key. */
  startQuest(key: string): Quest | null {
    // The great story has one end: no link of it runs twice at a time, nor after it was won.
    const isDone = this.ended.some((ended) => ended.key === key && ended.outcome === 'won');
    if (isStory(key) && (isDone || this.running(key))) return null;
    const quest = this.setUp(key);
    return quest && this.startQuestImmediate(quest);
  }

  running(key: string): Quest | undefined {
    for (const quest of this.quests.values()) if (quest.definition.key === key) return quest;
    return undefined;
  }

  // Happenings

  /** Tells all quests what happened in one moment. */
  handle(...events: QuestEvent[]): void {
    this.look(() => {
      for (const quest of [...this.quests.values()]) this.update(quest, events);
    });
  }

  /** Something that all quests may have waited for is true from now on. */
  raiseFlag(flag: number): void {
    this.flags.add(flag);
    this.handle();
  }

  /** Whether a quest had something to say; if not, the person talks as ever, or keeps silent: see `isMuted`. */
  clickPerson(npc: string): boolean {
    // What has come due anyway is said first: it is nobody's answer.
    this.handle();
    const click: QuestEvent = { kind: 'clickedPerson', npc, taken: false, answered: false };
    this.handle(click);
    if (!click.answered && !click.taken) this.answerUnheard(npc, click);
    return click.answered || click.taken;
  }

  /** Whether a quest has them keep silent. They still hear of whatever other quests bring to them. */
  isMuted(npc: string): boolean {
    for (const { resources } of this.quests.values()) {
      for (const person of resources.values()) {
        if (person.kind === 'Person' && person.npc === npc && person.muted) return true;
      }
    }
    return false;
  }

  /** Somebody begins to talk to the player; answers whether a quest has taken the word. */
  beginTalk(faction: number): boolean {
    return this.answers({ kind: 'talk', faction });
  }

  /** The player speaks to a foe that holds still; answers whether its quest has something to say. */
  clickFoe({ uid, symbol }: QuestRef): boolean {
    return this.answers({ kind: 'clickedFoe', uid, symbol });
  }

  private answers(event: QuestEvent): boolean {
    this.handle();
    const { told } = this;
    this.handle(event);
    return this.told > told;
  }

  /** A click that brought nothing: the start-up block may have an answer to every click, and a questor asks for patience. */
  private answerUnheard(npc: string, click: Extract<QuestEvent, { kind: 'clickedPerson' }>): void {
    for (const quest of this.quests.values()) {
      const isThem = (symbol: unknown) => {
        const person = quest.getPerson(String(symbol));
        return person?.npc === npc && !person.muted;
      };
      const standing = quest
        .getTask('0')
        ?.conditions.find(({ typeName, fields }) => typeName === 'ClickedNpc' && isThem(fields['person']));
      const patience = quest.questor === npc && quest.wasAccepted && !quest.mentions(1003) ? 1003 : 0;
      const message = Number(standing?.fields['message'] ?? 0) || patience;
      if (!quest.hasText(message)) continue;
      quest.say(message);
      click.answered = true;
      this.deliver(quest);
    }
  }

  /** The player takes a quest's thing from where it lies, or from a body. */
  pickUp({ uid, symbol }: QuestRef): void {
    const quest = this.quests.get(uid);
    const item = quest?.getItem(symbol);
    if (item) quest?.moveItem(item, 'pack');
    this.handle({ kind: 'clickedItem', uid, symbol });
  }

  /** The player uses it; answers whether the quest has a text for that. */
  use({ uid, symbol }: QuestRef): boolean {
    const declared = this.quests.get(uid)?.declarations.get(symbol);
    this.handle({ kind: 'usedItem', uid, symbol });
    return declared?.kind === 'Item' && declared.used !== 0;
  }

  /** The player puts it down where they are. */
  putDown({ uid, symbol }: QuestRef): void {
    const quest = this.quests.get(uid);
    const item = quest?.getItem(symbol);
    if (item) quest?.moveItem(item, 'ground');
    this.handle({ kind: 'droppedItem', uid, symbol });
  }

  /** Game time passed, be it a minute or the days of a journey. */
  passTime(now = this.host.now()): void {
    const since = this.time;
    if (now <= since) return;
    this.here = this.host.whereabouts();
    this.jumping = true;
    for (let next = this.nextMoment(since, now); next !== null; next = this.nextMoment(this.time, now)) {
      this.time = next;
      this.look(() => {
        for (const quest of [...this.quests.values()]) this.update(quest, []);
      });
    }
    this.jumping = false;
    this.time = now;
    this.handle();
  }

  /** The next clock that runs out or daily window that opens or closes, up to and including `now`. */
  private nextMoment(since: number, now: number): number | null {
    let next = Number.POSITIVE_INFINITY;
    for (const quest of this.quests.values()) {
      if (quest.questions.length > 0) continue;
      for (const resource of quest.resources.values()) {
        const end = resource.kind === 'Clock' ? resource.endsAt : null;
        if (end !== null && end > since) next = Math.min(next, end);
      }
      // A minute of its own needs no stop at the edges of windows.
      if (now - since <= 1) continue;
      for (const edge of quest.dailyEdges) {
        const day = Math.floor(since / MINUTES_PER_DAY) * MINUTES_PER_DAY;
        const at = day + edge > since ? day + edge : day + edge + MINUTES_PER_DAY;
        next = Math.min(next, at);
      }
    }
    return next <= now ? next : null;
  }

  // Updating

  private update(quest: Quest, events: readonly QuestEvent[]): void {
    if (quest.questComplete) return;
    if (quest.questions.length > 0) {
      quest.waitingEvents.push(...events);
      return;
    }
    countDeaths(quest, events);
    rouse(quest, events);
    this.sound(quest, events);
    for (let runs = 0; runs < MOST_RUN_OUTS; runs++) {
      const clock = dueClock(quest, this.time);
      if (clock) {
        clock.endsAt = null;
        quest.setTask(clock.symbol);
      }
      runTasks(quest, runs === 0 ? events : []);
      if (quest.raised.length > 0) {
        for (const event of events) if (event.kind === 'clickedPerson') event.answered = true;
      }
      this.deliver(quest);
      if (quest.questions.length > 0) return;
      if (quest.ending) {
        this.tearDown(quest);
        return;
      }
      if (!dueClock(quest, this.time)) return;
    }
  }

  /** A thing's own text, each time the player uses it. */
  private sound(quest: Quest, events: readonly QuestEvent[]): void {
    for (const event of events) {
      if (event.kind !== 'usedItem' || event.uid !== quest.uid) continue;
      const declared = quest.declarations.get(event.symbol);
      if (declared?.kind === 'Item') quest.say(declared.used);
    }
  }

  private deliver(quest: Quest): void {
    for (const raised of quest.raised.splice(0)) {
      if (raised.film !== undefined) this.host.playVideo(raised.film);
      const text = quest.wording(raised.message);
      if (!text) continue;
      this.told++;
      const of = { quest: quest.definition.key, message: raised.message };
      if (!raised.choices) this.host.tell({ ...text, of });
      else {
        const question = { ...raised, text };
        quest.questions.push(question);
        this.putQuestion(quest, question);
      }
    }
  }

  putQuestion(quest: Quest, question: RaisedMessage): void {
    const { choices = [], text } = question;
    this.host.ask({
      lines: text?.lines ?? [],
      of: { quest: quest.definition.key, message: question.message },
      choices: choices.map(({ label }) => label),
      answer: (choice) => this.answer(quest, question, choices[choice]?.task ?? ''),
    });
  }

  private answer(quest: Quest, question: RaisedMessage, task: string): void {
    const at = quest.questions.indexOf(question);
    // An answer to a question of an older state of the game counts for nothing.
    if (at < 0 || this.quests.get(quest.uid) !== quest) return;
    quest.questions.splice(at, 1);
    this.look(() => {
      quest.setTask(task);
      this.update(quest, quest.questions.length > 0 ? [] : quest.waitingEvents.splice(0));
    });
  }

  /** Ends a quest; `outcome` false: it left without one. */
  tearDown(quest: Quest, outcome = true): void {
    const ended = endQuest(quest, outcome, this.library.rowOf(quest.definition.key));
    this.quests.delete(quest.uid);
    this.host.mountCurrentSite();
    if (ended) {
      // Whoever gave it speaks of the last quest only.
      for (const earlier of this.ended) if (earlier.questor === ended.questor) earlier.greeting = null;
      this.ended.push(ended);
    }
  }
}

function dueClock(quest: Quest, now: number) {
  let first: { symbol: string; endsAt: number | null } | null = null;
  for (const resource of quest.resources.values()) {
    if (resource.kind !== 'Clock' || resource.endsAt === null || resource.endsAt > now) continue;
    if (!first || resource.endsAt < (first.endsAt ?? 0)) first = resource;
  }
  return first;
}

/** Whoever was told to wait waits no longer once the player has hurt one of them, not even after they have been away. */
function rouse(quest: Quest, events: readonly QuestEvent[]): void {
  for (const event of events) {
    const foe = event.kind === 'injured' && event.uid === quest.uid ? quest.getFoe(event.symbol) : undefined;
    if (foe) foe.injuredTrigger = true;
    if (!foe?.restrained) continue;
    foe.restrained = false;
    quest.host.commandFoes(quest.orders(foe));
  }
}

function countDeaths(quest: Quest, events: readonly QuestEvent[]): void {
  for (const event of events) {
    if (event.kind !== 'killed' || event.uid !== quest.uid || event.counted) continue;
    const foe = quest.getFoe(event.symbol);
    if (!foe) continue;
    foe.killCount++;
    if (foe.spawned > 0) foe.spawned--;
    else if (foe.waiting) foe.waiting--;
  }
}
