/** Runs all quests: passes events to them, advances their clocks, and shows their messages. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { isHumanFoe } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import type { NpcFacts, QuestHost, QuestRef, QuestSite, Whereabouts } from '../questHost';
import { isStory } from '../script/definition';
import type { QuestLibrary } from '../script/library';
import { isHuntedHere } from '../statements/foes';
import { type EndedQuest, endQuest, type House, isSameHouse, RUMOUR_MINUTES, type Settler } from './ending';
import type { QuestEvent } from './events';
import { NOT_YET, type Quest, type QuestCommons, type RaisedMessage } from './quest';
import type { FoeResource } from './resources';
import type { ShelvedQuest } from './savedQuests';
import { setUpQuest } from './setUp';
import { newsOf, type QuestNews, trackChanges } from './together';
import { runTasks } from './update';
import { isFromHome, learnPlaces, updateDrops, waitAt } from './whereabouts';

/** Clocks without length may start each other. After this many in a row, the rest wait for the next minute. */
const MAX_RUN_OUTS = 50;
/** Ended quests whose last state is kept for friends who are away. */
const MAX_ENDED_TOGETHER = 50;
/** Reading a letter is no decision to do what it asks, and neither is entering a town. */
const NO_DEEDS: readonly QuestEvent['kind'][] = ['usedItem', 'enters', 'exits'];

const isDeed = (event: QuestEvent): boolean =>
  !NO_DEEDS.includes(event.kind) && !('counted' in event && event.counted);

const isFor = ({ uid }: Quest, event: QuestEvent): boolean => !('uid' in event) || event.uid === uid;

/** A quest that somebody offers, ready to start: they repeat it, with the same names, for the rest of the day. */
export interface StandingOffer {
  /** The giver's id. */
  readonly giver: string;
  /** Game minute. */
  readonly until: number;
  readonly quest: Quest;
}

export class QuestEngine implements QuestCommons {
  /** Running quests in the order in which they were set up. */
  readonly quests = new Map<number, Quest>();
  readonly ended: EndedQuest[] = [];
  /** Quests that cannot run or were given up, by uid. */
  readonly shelved = new Map<number, ShelvedQuest>();
  readonly flags = new Set<number>();
  offers: readonly StandingOffer[] = [];
  /** The last state of ended quests that friends did together, for those who were away. */
  readonly endedTogether = new Map<string, QuestNews>();
  /** A quest that friends do together has changed. */
  readonly changedTogether = new Emitter<[id: string]>();
  nextUid = 1;
  time = 0;
  jumping = false;
  /** The current change follows from what the player does or says yes to, not from a letter or the time. */
  isByPlayer = false;
  here: Whereabouts;

  /** Number of messages and questions so far. */
  messageCount = 0;

  private depth = 0;
  private readonly later: (() => void)[] = [];

  constructor(
    readonly host: QuestHost,
    readonly library: QuestLibrary,
  ) {
    this.time = this.host.now();
    this.here = this.host.whereabouts();
  }

  /** Back to the state before the first quest. */
  reset(): void {
    this.quests.clear();
    this.shelved.clear();
    this.flags.clear();
    this.ended.length = 0;
    this.endedTogether.clear();
    this.offers = [];
    this.later.length = 0;
    this.nextUid = 1;
    this.time = this.host.now();
  }

  getQuest(uid: number): Quest | undefined {
    return this.quests.get(uid);
  }

  /** Whether a quest has ended. Those that were restarted or never in the journal are not among `ended`. */
  isOver(uid: number): boolean {
    return uid < this.nextUid && !this.quests.has(uid) && !this.shelved.has(uid);
  }

  getAllActiveQuestIds(): readonly number[] {
    return [...this.quests.keys()];
  }

  defer(work: () => void): void {
    this.later.push(work);
  }

  raiseEvent(event: QuestEvent): void {
    this.later.push(() => this.handle(event));
  }

  journalChanged(uid: number): void {
    this.host.questChanged(uid);
  }

  /** Runs `work` as something that the player does. */
  byPlayer(work: () => void): void {
    const before = this.isByPlayer;
    this.isByPlayer = true;
    try {
      work();
    } finally {
      this.isByPlayer = before;
    }
  }

  /** Runs `work` with the current time and place. After the outermost call, runs the deferred work. */
  runUpdate(work: () => void): void {
    // During a time jump, `passMoments` sets the time.
    if (this.depth === 0 && !this.jumping) {
      this.here = this.host.whereabouts();
      // After a journey, the arrival is reported before the next `passTime`.
      this.passMoments(this.host.now());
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

  // Starting quests

  /**
   * Creates a quest without starting it. Null if its script is missing or no suitable place exists. It may use the places
   * of the running quest that it replaces.
   */
  setUp(key: string, questor: NpcFacts | null = null, replaced?: Quest): Quest | null {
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
        giversAt: [questor?.site, ...[...this.quests.values()].map(({ giver }) => giver?.home)].flatMap(
          (site) => site ?? [],
        ),
        othersAt: [...this.quests.values(), ...this.offers.map(({ quest }) => quest)].flatMap((other) => [
          ...other.sites(),
        ]),
        // Nobody gives two quests at once, so their own offers may use the same places.
        isTaken: (mapId, buildingKey) =>
          this.usesSite(mapId, buildingKey, replaced) ||
          this.offers.some(
            ({ giver, quest }) => giver !== questor?.npc && quest.usesSite(mapId, buildingKey),
          ),
      });
      this.nextUid++;
      // A main quest may have been lost before, and already given something.
      quest.gainedBefore = new Set(
        this.ended.flatMap((ended) => (ended.key === key ? (ended.gains ?? []) : [])),
      );
      return quest;
    } catch (error) {
      console.warn(`[quest] ${key} cannot begin here: ${error instanceof Error ? error.message : error}`);
      return null;
    }
  }

  /** Whether a running quest uses a building, or one of its people lives there. */
  usesSite(mapId: number, buildingKey: number, except?: Quest): boolean {
    for (const quest of this.quests.values())
      if (quest !== except && quest.usesSite(mapId, buildingKey)) return true;
    return false;
  }

  isAway(npc: string): boolean {
    return isFromHome(npc, this.quests.values());
  }

  isLost(npc: string): boolean {
    for (const { resources } of this.quests.values())
      for (const one of resources.values())
        if (one.kind === 'Person' && one.npc === npc && one.destroyed) return true;
    return false;
  }

  isNamed(name: string): boolean {
    for (const { resources } of this.quests.values())
      for (const one of resources.values()) if (one.kind === 'Person' && one.name === name) return true;
    return false;
  }

  /** People of the last ended quest that left any in a building, which has no room for those of all. */
  settlersAt(house: House): readonly Settler[] {
    const livesHere = (settler: Settler) => isSameHouse(house)(settler.house);
    const last = this.ended.findLast(({ settlers }) => settlers?.some(livesHere));
    return last?.settlers?.filter(livesHere) ?? [];
  }

  /**
   * Whether only the people of a running quest may be in a building: if its script says so, in homes with foes, and in
   * shops and inns with beasts. Not while a quest giver waits there.
   */
  empties(mapId: number, buildingKey: number): boolean {
    const waitsHere = ({ giver }: Quest) =>
      giver?.home?.siteType === 'Building' &&
      giver.home.mapId === mapId &&
      giver.home.buildingKey === buildingKey;
    if ([...this.quests.values()].some(waitsHere)) return false;
    const isHere = (site: QuestSite) => site.mapId === mapId && site.buildingKey === buildingKey;
    // Guests of an inn stay for a duel, and palaces have guards.
    const isFledFrom = ({ type }: FoeResource, { buildingType = BUILDING.Palace }: QuestSite) =>
      buildingType >= BUILDING.House1 || (buildingType !== BUILDING.Palace && !isHumanFoe(type));
    for (const quest of this.quests.values()) {
      for (const one of quest.resources.values()) {
        const declared = quest.declarations.get(one.symbol);
        const isEmpty = declared?.kind === 'Place' && declared.empty;
        if (one.kind === 'Place' && isEmpty && isHere(one.siteDetails)) return true;
        if (one.kind !== 'Foe' || one.restrained) continue;
        const lair = waitAt(quest, one);
        if (lair && isHere(lair) && isFledFrom(one, lair)) return true;
      }
    }
    return false;
  }

  /** Adds a running quest. Quests run in the order of their uids. */
  add(quest: Quest): void {
    this.offers = this.offers.filter((offer) => offer.quest !== quest);
    this.quests.set(quest.uid, quest);
    for (const [uid, other] of [...this.quests]) {
      if (uid <= quest.uid) continue;
      this.quests.delete(uid);
      this.quests.set(uid, other);
    }
  }

  /** Starts a quest that was set up. For an accepted offer it shows the first messages. */
  startQuestImmediate(quest: Quest, accepted = false): Quest {
    if (this.quests.has(quest.uid)) throw new Error('An item with the same key has already been added.');
    const start = () =>
      this.runUpdate(() => {
        quest.start();
        this.add(quest);
        if (accepted) quest.say(1002);
        this.host.onQuestStarted(quest.uid);
        this.update(quest, []);
      });
    if (accepted) this.byPlayer(start);
    else start();
    return quest;
  }

  /** Starts a quest by key, without an offer. `isAlone`: not while it runs already. */
  startQuest(key: string, isAlone = isStory(key)): Quest | null {
    // A main quest is not begun again after it was won.
    const isDone = isStory(key) && this.ended.some((ended) => ended.key === key && ended.outcome === 'won');
    if (isDone || (isAlone && this.running(key))) return null;
    const quest = this.setUp(key);
    return quest && this.startQuestImmediate(quest);
  }

  running(key: string): Quest | undefined {
    for (const quest of this.quests.values()) if (quest.definition.key === key) return quest;
    return undefined;
  }

  // Events

  /** The player leaves the scene. Spawned foes stay there, and others may spawn. */
  leaveFoes(): void {
    for (const { resources } of this.quests.values()) {
      for (const foe of resources.values()) {
        if (foe.kind !== 'Foe' || foe.spawned === 0) continue;
        foe.leftBehind = (foe.leftBehind ?? 0) + foe.spawned;
        foe.spawned = 0;
      }
    }
  }

  /** Passes events of the same moment to all quests. */
  handle(...events: QuestEvent[]): void {
    const pass = () =>
      this.runUpdate(() => {
        const { isByPlayer } = this;
        for (const quest of [...this.quests.values()]) {
          // What is done for one quest is no decision for another that goes on at the same moment.
          const isMeant = events.length === 0 || events.some((event) => isDeed(event) && isFor(quest, event));
          this.isByPlayer = isByPlayer && isMeant;
          this.update(quest, events);
        }
        this.isByPlayer = isByPlayer;
      });
    if (events.some(isDeed)) this.byPlayer(pass);
    else pass();
  }

  /** Counts the death of a foe without a quest for all quests that hunt its kind here. */
  strangerKilled(type: number): void {
    for (const quest of [...this.quests.values()]) {
      for (const foe of quest.resources.values()) {
        if (foe.kind !== 'Foe' || foe.type !== type || !isHuntedHere(quest, foe)) continue;
        foe.killCount++;
        this.handle({ kind: 'killed', uid: quest.uid, symbol: foe.symbol, counted: true });
      }
    }
  }

  /** Sets a flag that all quests share. */
  raiseFlag(flag: number): void {
    this.flags.add(flag);
    this.handle();
  }

  /**
   * Returns whether a quest showed something. If not, the person talks normally, or not at all: see `isMuted`. Some
   * only take an item, or hand it back, without a word.
   */
  clickPerson(npc: string): boolean {
    // Show messages that are already due first, as they are no reaction to the click.
    this.handle();
    const { messageCount: told } = this;
    const click: QuestEvent = { kind: 'clickedPerson', npc, taken: false, answered: false };
    this.handle(click);
    // The first words may come from a quest that the click has started.
    click.answered ||= this.messageCount > told;
    if (!click.answered && !click.taken) this.sayDefaultText(npc, click);
    return click.answered;
  }

  /** Whether a quest has muted this person. Other quests still receive clicks on them. */
  isMuted(npc: string): boolean {
    for (const { resources } of this.quests.values()) {
      for (const person of resources.values()) {
        if (person.kind === 'Person' && person.npc === npc && person.muted) return true;
      }
    }
    return false;
  }

  /** The player starts a conversation. Returns whether a quest showed a message instead. */
  beginTalk(faction: number): boolean {
    return this.showsMessage({ kind: 'talk', faction });
  }

  /** The player talks to a pacified foe. Returns whether its quest showed a message. */
  clickFoe({ uid, symbol }: QuestRef): boolean {
    return this.showsMessage({ kind: 'clickedFoe', uid, symbol });
  }

  private showsMessage(event: QuestEvent): boolean {
    this.handle();
    const { messageCount: told } = this;
    this.handle(event);
    return this.messageCount > told;
  }

  /**
   * Nothing reacted to a click. The start-up block may have a message for every click, and a questor has one about the
   * running quest.
   */
  private sayDefaultText(npc: string, click: Extract<QuestEvent, { kind: 'clickedPerson' }>): void {
    for (const quest of this.quests.values()) {
      const isThem = (symbol: unknown) => {
        const person = quest.getPerson(String(symbol));
        return person?.npc === npc && !person.muted;
      };
      const standing = quest
        .getTask('0')
        ?.conditions.find(({ typeName, fields }) => typeName === 'ClickedNpc' && isThem(fields['person']));
      const isWaiting = quest.questor === npc && quest.wasAccepted && !quest.won;
      const patience = isWaiting && !quest.mentions(1003) ? 1003 : 0;
      const message = Number(standing?.fields['message'] ?? 0) || patience;
      if (!quest.hasText(message)) continue;
      quest.say(message, true);
      click.answered = true;
      this.deliver(quest);
    }
  }

  /** The player takes a quest's item from the ground or a body. */
  pickUp({ uid, symbol }: QuestRef): void {
    const quest = this.quests.get(uid);
    const item = quest?.getItem(symbol);
    if (item) quest?.moveItem(item, 'pack');
    this.handle({ kind: 'clickedItem', uid, symbol });
  }

  /** The player uses it. Returns whether the quest has shown a text for that. */
  use({ uid, symbol }: QuestRef): boolean {
    return this.showsMessage({ kind: 'usedItem', uid, symbol });
  }

  /** The player drops it at their position. */
  putDown({ uid, symbol }: QuestRef): void {
    const quest = this.quests.get(uid);
    const item = quest?.getItem(symbol);
    if (item) quest?.moveItem(item, 'ground');
    this.handle({ kind: 'droppedItem', uid, symbol });
  }

  /** Advances the quests to `now`, which may be a minute or the days of a journey later. */
  passTime(now = this.host.now()): void {
    if (now <= this.time) return;
    this.here = this.host.whereabouts();
    this.passMoments(now);
    this.handle();
  }

  /** Runs the updates that were due since the last one, each at its own time. None of them is a deed of the player. */
  private passMoments(now: number): void {
    if (now <= this.time) return;
    const { isByPlayer } = this;
    this.isByPlayer = false;
    this.jumping = true;
    for (let next = this.nextMoment(this.time, now); next !== null; next = this.nextMoment(this.time, now)) {
      this.time = next;
      this.runUpdate(() => {
        for (const quest of [...this.quests.values()]) this.update(quest, []);
      });
    }
    this.jumping = false;
    this.isByPlayer = isByPlayer;
    this.time = now;
  }

  /** The next time at which a clock runs out or a daily window opens or closes, up to and including `now`. */
  private nextMoment(since: number, now: number): number | null {
    let next = Number.POSITIVE_INFINITY;
    for (const quest of this.quests.values()) {
      if (quest.questions.length > 0) continue;
      for (const resource of quest.resources.values()) {
        const end = resource.kind === 'Clock' ? resource.endsAt : null;
        if (end !== null && end > since) next = Math.min(next, end);
      }
      // For a single minute, the normal update checks the windows. In a shared world it is as late as before the jump.
      if (now - since <= 1 || this.host.sharedMinutes() !== null) continue;
      for (const edge of quest.dailyEdges) {
        const day = Math.floor(since / MINUTES_PER_DAY) * MINUTES_PER_DAY;
        const at = day + edge > since ? day + edge : day + edge + MINUTES_PER_DAY;
        next = Math.min(next, at);
      }
    }
    return next <= now ? next : null;
  }

  // Updating

  update(quest: Quest, events: readonly QuestEvent[]): void {
    if (quest.questComplete) return;
    this.advance(quest, events);
    learnPlaces(quest);
    updateDrops(quest);
    const isOver = quest.ending && quest.questions.length === 0;
    if (trackChanges(quest)) {
      const news = isOver ? newsOf(quest) : null;
      if (news) this.endedTogether.set(news.id, news);
      // A friend who never comes back can still end the quest alone.
      const [oldest = ''] = this.endedTogether.keys();
      if (this.endedTogether.size > MAX_ENDED_TOGETHER) this.endedTogether.delete(oldest);
      this.changedTogether.emit(quest.together?.id ?? '');
    }
    if (isOver) this.tearDown(quest);
  }

  private advance(quest: Quest, events: readonly QuestEvent[]): void {
    if (quest.questions.length > 0) {
      quest.waitingEvents.push(...events);
      return;
    }
    countDeaths(quest, events);
    releaseFoes(quest, events);
    this.sayItemTexts(quest, events);
    for (let runs = 0; runs < MAX_RUN_OUTS; runs++) {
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
      if (quest.questions.length > 0 || quest.ending || !dueClock(quest, this.time)) return;
    }
  }

  /** Shows an item's own text each time the player uses it. */
  private sayItemTexts(quest: Quest, events: readonly QuestEvent[]): void {
    for (const event of events) {
      if (event.kind !== 'usedItem' || event.uid !== quest.uid) continue;
      const declared = quest.declarations.get(event.symbol);
      if (declared?.kind === 'Item') quest.say(declared.used, true);
    }
  }

  private deliver(quest: Quest): void {
    for (const raised of quest.raised.splice(0)) {
      if (raised.film !== undefined) this.host.playVideo(raised.film);
      const text = quest.wording(raised.message);
      if (!text) continue;
      this.messageCount++;
      const { together } = quest;
      if (together && !raised.isPrivate)
        together.told[raised.message] = (together.told[raised.message] ?? 0) + 1;
      let isSeen: unknown;
      if (!raised.choices) isSeen = this.host.tell(raised.isAside ? { ...text, isAside: true } : text);
      else {
        const question = { ...raised, text };
        quest.questions.push(question);
        isSeen = this.putQuestion(quest, question);
      }
      // The giver's impatience is not worth reading again.
      const isImpatience = raised.message === NOT_YET && raised.isPrivate;
      if (isSeen !== false && !isImpatience) quest.keepPage(text);
    }
  }

  /** Returns false if the player does not see it. */
  putQuestion(quest: Quest, question: RaisedMessage): unknown {
    const { choices = [], text } = question;
    quest.commandFoes();
    return this.host.ask({
      lines: text?.lines ?? [],
      of: { quest: quest.definition.key, message: question.message },
      choices: choices.map(({ label }) => label),
      mustChoose: true,
      answer: (choice) => this.answer(quest, question, choices[choice]?.task ?? ''),
    });
  }

  private answer(quest: Quest, question: RaisedMessage, task: string): void {
    const at = quest.questions.indexOf(question);
    // Ignore an answer to a question of a game that was loaded away.
    if (at < 0 || this.quests.get(quest.uid) !== quest) return;
    quest.questions.splice(at, 1);
    // A friend may have been asked the same at the same time. The first answer counts for all.
    delete quest.together?.asked;
    quest.isFriendAsked = false;
    quest.commandFoes();
    this.byPlayer(() =>
      this.runUpdate(() => {
        quest.setTask(task);
        this.update(quest, quest.questions.length > 0 ? [] : quest.waitingEvents.splice(0));
      }),
    );
  }

  /** Ends a quest. Without an `outcome` it is not listed among the ended ones. */
  tearDown(quest: Quest, outcome = true): void {
    const ended = endQuest(quest, outcome, this.library.rowOf(quest.definition.key));
    this.quests.delete(quest.uid);
    this.host.mountCurrentSite();
    if (ended) {
      for (const earlier of this.ended) {
        // A giver mentions only their last quest.
        if (earlier.questor === ended.questor) earlier.greeting = null;
        if (this.time - earlier.endedAt > RUMOUR_MINUTES) earlier.rumours = [];
      }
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

/** Wounding one foe of a restrained group releases all of them, even if the player was away since. */
function releaseFoes(quest: Quest, events: readonly QuestEvent[]): void {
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
    else if (foe.leftBehind) foe.leftBehind--;
  }
}
