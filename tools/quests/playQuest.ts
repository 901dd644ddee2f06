/** Plays a quest on the real quest engine, with a player who tries everything that the quest may wait for. */

import { individualOf } from '../../src/quests/individuals';
import { nextStep } from '../../src/quests/journal/nextStep';
import { type Step, stepText } from '../../src/quests/journal/steps';
import { QuestEngine } from '../../src/quests/machine/engine';
import type { QuestEvent } from '../../src/quests/machine/events';
import type { Quest, QuestTask } from '../../src/quests/machine/quest';
import { inWorld, syncQuestItems } from '../../src/quests/machine/questPack';
import { questSection } from '../../src/quests/machine/questSaves';
import type { ItemResource } from '../../src/quests/machine/resources';
import { completeHost, insideOf, TestGame, townOf } from '../../src/quests/machine/testGame';
import { liesAt, standsAt, waitAt } from '../../src/quests/machine/whereabouts';
import type { Outcome, QuestRef, QuestSite } from '../../src/quests/questHost';
import type { QuestLibrary } from '../../src/quests/script/library';
import type { QuestAction } from '../../src/quests/statements/statement';
import { pickUp, putAway } from '../../src/rules/items/pack';

export type PlayedTo = Outcome | 'left' | 'endless';

export interface PlayResult {
  readonly outcome: PlayedTo;
  readonly lines: readonly string[];
  readonly days: number;
  /** Whether the quest has a goal. */
  readonly canBeWon: boolean;
  /** Messages with a code that was not replaced. */
  readonly unfilled: readonly string[];
}

export interface PlayOptions {
  readonly seed?: number;
  /** `eager` tries everything, `obedient` only follows the quest hints, `idle` lets time pass until the quest ends. */
  readonly manner?: 'eager' | 'obedient' | 'idle';
  /** Saves and loads after every action. */
  readonly saving?: boolean;
  readonly maxSteps?: number;
  /** Days of cautious travel to every other place. The player travels faster, but the time passes. */
  readonly away?: number;
  /** Hours that pass before the player does anything. */
  readonly late?: number;
}

interface PlayerAction {
  readonly text: string;
  readonly times: number;
  do(): void;
}

/** The person who offers the played quests. */
export const QUESTOR = {
  npc: 'questor',
  name: 'Orla Fenn',
  sex: 'female',
  faction: 41,
  site: {
    siteType: 'Building',
    mapId: 1000,
    buildingKey: 99,
    buildingName: 'The Long Table',
    locationName: 'Ashford',
    regionName: 'Vidadadi',
    daysAway: 0,
  },
} as const;
/** Quests that nobody offers: the game, a letter or another quest starts them. */
export const NOT_OFFERED = /^(_|S\d|.{5}L\d\d$|RRMSTARM[12]$)/;
const MAX_DAYS = 1200;
/** Deadlines are made for cautious travel. A player in a hurry needs this share of the time. */
const HURRIED_SHARE = 0.5;
/** Travel time between two distant places, as a share of the time from home to either. */
const BETWEEN_PLACES_SHARE = 0.5;
const HOME = 1000;
/** Steps for which the player only has to wait. */
const WAITING_STEPS: readonly string[] = ['go', 'wait', 'await', 'fight', 'guard', 'ask'];
/** Steps that the game reports to the quest with a flag. */
const FLAG_STEPS: readonly string[] = ['open', 'cross'];
/** Steps for which the player waits hours, not minutes. */
const HOURLY_STEPS: readonly string[] = ['wait', 'await'];

export const isKill = ({ deed }: Step): boolean => deed === 'fight' || deed === 'slay';

/** A script code in a text that the player reads. */
const UNFILLED = /^ {2}.*(%[a-zA-Z]|(^|\W)[_=]+[A-Za-z0-9][\w.-]*_)/;

export class Player {
  engine: QuestEngine;
  readonly story: string[] = [];
  private recordedMessages = 0;
  private hint = '';
  readonly futile = new Set<string>();

  constructor(
    private readonly library: QuestLibrary,
    private readonly options: PlayOptions,
    readonly game = new TestGame(options.seed ?? 1),
  ) {
    this.game.journey = options.away ?? null;
    // One player in five can pay off an assassins' guild.
    this.game.purse = (options.seed ?? 1) % 5 === 0 ? 1_000_000 : 20_000;
    // Some quests need a friend of a faction, others a stranger.
    this.game.standing = (options.seed ?? 1) % 2 === 0 ? 40 : 0;
    this.engine = new QuestEngine(completeHost(this.game), library);
  }

  get running(): readonly Quest[] {
    return [...this.engine.quests.values()];
  }

  recordMessages(): void {
    for (; this.recordedMessages < this.game.said.length; this.recordedMessages++) {
      this.story.push(`  | ${(this.game.said[this.recordedMessages] ?? '').replaceAll('\n', '\n  | ')}`);
    }
  }

  answerAll(): void {
    for (let asked = 0; this.game.questions.length > 0 && asked < 20; asked++) {
      const question = this.game.questions.shift();
      if (!question) return;
      const eager = this.options.manner !== 'idle' && this.game.random() < 0.8;
      const choice = eager ? 0 : Math.floor(this.game.random() * question.choices.length);
      this.story.push(`  ? ${question.lines.map(({ text }) => text).join('\n  ? ')}`);
      this.story.push(`  > ${question.choices[choice]}`);
      question.answer(choice);
      this.recordMessages();
    }
  }

  /** Saves and loads. The quest must continue as if nothing had happened. */
  saveAndLoad(): void {
    if (!this.options.saving) return;
    const saved = JSON.parse(JSON.stringify(questSection(this.engine).write()));
    this.game.questions.length = 0;
    this.engine = new QuestEngine(completeHost(this.game), this.library);
    questSection(this.engine).load(saved);
  }

  act({ text, times, do: act }: PlayerAction): void {
    const before = this.story.length + 1;
    this.story.push(times > 1 ? `${text}, ${times} times` : text);
    for (let time = 0; time < times; time++) {
      act();
      this.recordMessages();
      this.saveAndLoad();
      this.answerAll();
    }
    this.recordHint();
    // An action without any effect is not repeated until something else happens or time passes.
    if (this.story.length > before || text.startsWith('Wait')) this.futile.clear();
    if (!text.startsWith('Kill')) this.futile.add(text);
  }

  /** Records the quest hint if it has changed. */
  recordHint(): void {
    for (const quest of this.running) {
      const step = nextStep(quest);
      const text = step ? stepText(step, this.engine.here) : '(nothing)';
      if (this.hint === text) continue;
      this.hint = text;
      this.story.push(`  -> ${text}`);
    }
  }

  private sendEvent(event: QuestEvent): () => void {
    return () => this.engine.handle(event);
  }

  go(site: QuestSite | null): void {
    const from = this.game.place.mapId;
    this.game.place = site ? insideOf(site) : townOf(HOME);
    const to = this.game.place.mapId;
    if (from !== to) this.travel([from, to].includes(HOME));
    this.engine.handle();
  }

  private travel(fromOrToHome: boolean): void {
    const { away = 0 } = this.options;
    this.game.minutes += away * HURRIED_SHARE * (fromOrToHome ? 1 : BETWEEN_PLACES_SHARE) * 1440;
    this.engine.passTime();
  }

  wait(hours: number): void {
    this.game.minutes += hours * 60;
    this.engine.passTime();
  }

  /**
   * Half of the time the player follows the quest hint, or waits until that is possible. Otherwise the action is
   * random.
   */
  choose(actions: readonly PlayerAction[]): PlayerAction | undefined {
    const { random } = this.game;
    const steps = this.running.flatMap((quest) => nextStep(quest) ?? []);
    if (steps.length > 0 && (this.options.manner === 'obedient' || random() < 0.5)) {
      const isMeant = ({ text }: PlayerAction) =>
        steps.some(({ deed, symbol }) => deed !== 'depart' && symbol !== '' && text.includes(symbol));
      // "Defeat" means to kill, although a wound may be enough.
      const hinted =
        (steps.some(isKill) && actions.find((one) => one.text.startsWith('Kill') && isMeant(one))) ||
        actions.find(isMeant);
      // Some steps happen when the player leaves.
      if (!hinted && steps.some(({ deed }) => deed === 'depart')) {
        return { text: 'Go out', times: 1, do: () => this.go(null) };
      }
      const waiting = steps.find(({ deed }) => WAITING_STEPS.includes(deed));
      return hinted ?? (waiting && this.waitForStep(waiting));
    }
    return actions[Math.floor(random() * (actions.length + 1))];
  }

  /**
   * Waits at the place of the step until its person comes. If the step is to ask for the person, the player then knows
   * where they are.
   */
  private waitForStep({ deed, symbol, site }: Step): PlayerAction {
    const wait = () => {
      if (site) this.go(site);
      if (deed === 'ask') for (const quest of this.running) quest.known.add(symbol);
      this.wait(HOURLY_STEPS.includes(deed) ? Math.min(3, ...this.hoursToEdges()) : 0.25);
    };
    return { text: `Wait for ${symbol}`, times: 1, do: wait };
  }

  /**
   * Sometimes returns the hours until a daily time window of a quest starts or ends, so that its edges are tested too.
   */
  hoursToNextEdge(): number | null {
    const edges = this.hoursToEdges();
    return edges[Math.floor(this.game.random() * edges.length * 2)] ?? null;
  }

  private hoursToEdges(): readonly number[] {
    const { minutes } = this.game;
    const hoursTo = (edge: number) => ((edge - (minutes % 1440) + 1440) % 1440 || 1440) / 60;
    return this.running.flatMap(({ dailyEdges }) => dailyEdges.map(hoursTo));
  }

  /** Takes an item that lies at a place or on a body, as in the game: it goes into the pack, and the quest notices. */
  private take(quest: Quest, { symbol, gold, record }: ItemResource): void {
    const ref = quest.ref(symbol);
    if (gold !== null) {
      this.engine.pickUp(ref);
      return;
    }
    const heap = [inWorld(record, ref)];
    pickUp(this.game.hero, heap[0]!, heap);
    syncQuestItems(this.engine, this.game.hero);
  }

  /** Puts an item down, if the game lets the player do that. */
  private putDown({ uid, symbol }: QuestRef): void {
    const { hero } = this.game;
    const item = hero.items.find(({ quest }) => quest?.uid === uid && quest.symbol === symbol);
    if (!item || !putAway(hero, item, [])) this.story.push(`  (${symbol} cannot be put down)`);
    syncQuestItems(this.engine, hero);
  }

  talkTo(quest: Quest, symbol: string): PlayerAction | null {
    const person = quest.getPerson(symbol);
    if (!person || person.hidden || person.destroyed || person.npc === '') return null;
    const site = standsAt(quest, person);
    const isAtHome = person.isIndividualNPC && individualOf(person.faction)?.home != null;
    if (!site && !isAtHome && !person.isQuestor) return null;
    return {
      text: `Speak to ${person.name} (${symbol})`,
      times: 1,
      do: () => {
        this.go(site ?? person.home);
        this.engine.handle({ kind: 'talk', faction: person.faction });
        this.engine.clickPerson(person.npc);
      },
    };
  }

  private fight(quest: Quest, symbol: string, toDeath: boolean): PlayerAction | null {
    const foe = quest.getFoe(symbol);
    const living = (foe?.waiting ?? 0) + (foe?.spawned ?? 0);
    if (!foe || living === 0) return null;
    const place = waitAt(quest, foe);
    const { uid } = quest;
    const wound: QuestEvent = { kind: 'injured', uid, symbol };
    return {
      text: `${toDeath ? 'Kill' : 'Wound'} ${foe.typeName} (${symbol})`,
      times: toDeath ? living : 1,
      do: () => {
        if (place) this.go(place);
        if (toDeath) this.engine.handle(wound, { kind: 'killed', uid, symbol });
        else this.engine.handle(wound);
      },
    };
  }

  private use(quest: Quest, symbol: string): PlayerAction | null {
    if (quest.getItem(symbol)?.at !== 'pack') return null;
    const use = this.sendEvent({ kind: 'usedItem', uid: quest.uid, symbol });
    return { text: `Use ${symbol}`, times: 1, do: use };
  }

  /** The action that completes a waiting line of the script, if the player can do it now. */
  private actionFor(quest: Quest, { typeName, fields }: QuestAction): PlayerAction | null {
    const { uid } = quest;
    const symbol = (name: string) => String(fields[name] ?? '');
    switch (typeName) {
      case 'ClickedNpc':
      case 'ClickedWithGold':
        return this.talkTo(quest, symbol('person'));
      case 'TotingItemAndClickedNpc':
        return quest.getItem(symbol('item'))?.at === 'pack' ? this.talkTo(quest, symbol('person')) : null;
      case 'WhenAvailable': {
        const [, , faction = 0] = quest.tables.row('factions', symbol('faction')) ?? [];
        const talk = () => void this.engine.beginTalk(faction);
        return { text: `Call on ${symbol('faction')}`, times: 1, do: talk };
      }
      case 'InjuredFoe':
        return this.fight(quest, symbol('foe'), false);
      case 'ClickedFoe':
        return {
          text: `Speak to ${symbol('foe')}`,
          times: 1,
          do: this.sendEvent({ kind: 'clickedFoe', uid, symbol: symbol('foe') }),
        };
      case 'ItemUsed':
        return this.use(quest, symbol('item'));
      case 'DroppedItemAtPlace': {
        const site = quest.getPlace(symbol('place'))?.siteDetails;
        if (!site || quest.getItem(symbol('item'))?.at !== 'pack') return null;
        return {
          text: `Put down ${symbol('item')} at ${symbol('place')}`,
          times: 1,
          do: () => {
            this.go(site);
            this.putDown({ uid, symbol: symbol('item') });
          },
        };
      }
      case 'PcAt': {
        const site = quest.getPlace(symbol('place'))?.siteDetails;
        if (!site) return null;
        return { text: `Go to ${symbol('place')}`, times: 1, do: () => this.go(site) };
      }
      case 'PlayerPossesses': {
        const count = Number(fields['count']);
        if (this.game.goods >= count) return null;
        return {
          text: `Gather ${count} things`,
          times: 1,
          do: () => {
            this.game.goods = count;
            this.engine.handle();
          },
        };
      }
      case 'CastSpellDo': {
        const spell = quest.tables.id('spells', symbol('spell')) ?? 0;
        return { text: `Cast ${symbol('spell')}`, times: 1, do: this.sendEvent({ kind: 'cast', spell }) };
      }
      case 'WhenPcEnters':
      case 'WhenPcExits': {
        const [, type = -1] = quest.tables.row('places', symbol('placeType')) ?? [];
        const kind = typeName === 'WhenPcEnters' ? 'enters' : 'exits';
        const locationType = Math.max(type, 0);
        return {
          text: `${kind} ${symbol('placeType')}`,
          times: 1,
          do: this.sendEvent({ kind, locationType }),
        };
      }
      default:
        return null;
    }
  }

  /** Raises a flag that this quest waits for and that only another quest or the game can raise. */
  private raiseOutsideFlag(quest: Quest, task: QuestTask): PlayerAction | null {
    const { flag, symbol } = task;
    if (flag < 0 || quest.taskIsSet(task) || quest.raisesFlag(task)) return null;
    const step = nextStep(quest);
    const about = step && FLAG_STEPS.includes(step.deed) ? ` by ${step.symbol}` : '';
    return {
      text: `Elsewhere${about}: ${quest.definition.tasks.find((known) => known.symbol === symbol)?.flag}`,
      times: 1,
      do: () => this.engine.raiseFlag(flag),
    };
  }

  /** All actions that the running quests wait for and that are possible now. */
  possibleActions(): readonly PlayerAction[] {
    const actions: PlayerAction[] = [];
    const add = (action: PlayerAction | null) => action && actions.push(action);
    for (const quest of this.running) {
      for (const task of quest.tasks.values()) {
        const waits = quest.taskIsSet(task)
          ? task.work.filter(({ isComplete, type }) => !isComplete && type.body.role === 'watch')
          : task.conditions;
        for (const line of waits) add(this.actionFor(quest, line));
        add(this.raiseOutsideFlag(quest, task));
      }
      for (const item of quest.resources.values()) {
        if (item.kind === 'Foe') add(this.fight(quest, item.symbol, true));
        if (item.kind !== 'Item' || !item.at) continue;
        const declared = quest.declarations.get(item.symbol);
        // A letter may only tell where to go next.
        const isUnread = declared?.kind === 'Item' && declared.used > 0 && !quest.pages.has(declared.used);
        if (isUnread) add(this.use(quest, item.symbol));
        const foe = item.at.startsWith('foe ') ? quest.getFoe(item.at.slice(4)) : undefined;
        const site = liesAt(quest, item);
        if (!site && !(foe && foe.killCount > 0)) continue;
        add({
          text: `Take ${item.record.name} (${item.symbol})`,
          times: 1,
          do: () => {
            if (site) this.go(site);
            this.take(quest, item);
          },
        });
      }
    }
    return actions;
  }
}

/** Returns null if the quest cannot be set up. */
export function playQuest(library: QuestLibrary, key: string, options: PlayOptions = {}): PlayResult | null {
  const { manner = 'eager', maxSteps = 250, late = 0 } = options;
  const player = new Player(library, options);
  const { game } = player;
  const isOffered = !NOT_OFFERED.test(key);
  const quest = player.engine.setUp(key, isOffered ? QUESTOR : null);
  if (!quest) return null;
  const begun = game.minutes;
  const offer = isOffered ? quest.wording(1000) : null;
  if (offer) player.story.push(`  ? ${offer.lines.map(({ text }) => text).join('\n  ? ')}`, '  > yes');
  player.engine.startQuestImmediate(quest, isOffered);
  player.recordMessages();
  player.answerAll();
  player.saveAndLoad();
  player.recordHint();
  if (late > 0) player.act({ text: `Wait ${late} hours`, times: 1, do: () => player.wait(late) });
  for (let step = 0; step < maxSteps && game.outcomes.length === 0; step++) {
    const actions =
      manner === 'idle' ? [] : player.possibleActions().filter(({ text }) => !player.futile.has(text));
    const action = player.choose(actions);
    if (action) player.act(action);
    else {
      // Without any action left, days pass quickly. Otherwise shorter waits meet the hours at which things happen.
      const spans = actions.length === 0 ? [1, 1, 1, 11, 24, 72, 240] : [1, 1, 5, 5, 11, 11, 24, 240];
      const hours =
        manner === 'idle'
          ? 24
          : (player.hoursToNextEdge() ?? spans[Math.floor(game.random() * spans.length)] ?? 1);
      player.act({ text: `Wait ${hours} hours`, times: 1, do: () => player.wait(hours) });
    }
    if (manner === 'idle' && game.minutes - begun > MAX_DAYS * 1440) break;
  }
  const [outcome = 'endless'] = game.outcomes;
  return {
    outcome: outcome ?? 'left',
    canBeWon: quest.canBeWon,
    lines: player.story,
    days: (game.minutes - begun) / 1440,
    unfilled: player.story.filter((text) => UNFILLED.test(text)),
  };
}

/** Plays with one seed after another until the quest is won. Returns the last play if it never is. */
export function playToSuccess(
  library: QuestLibrary,
  key: string,
  { tries = 120, ...options }: { readonly tries?: number } & Omit<PlayOptions, 'seed'> = {},
): (PlayResult & { seed: number }) | null {
  let last: (PlayResult & { seed: number }) | null = null;
  for (let seed = 1; seed <= tries; seed++) {
    const story = playQuest(library, key, { ...options, seed });
    if (!story) return null;
    last = { ...story, seed };
    if (story.outcome === 'won') return last;
  }
  return last;
}
