/**
 * Finds the next step of a quest. Scripts do not state it, so this searches backwards from the task with the reward for
 * conditions that are not met yet.
 */

import { hourText, MINUTES_PER_DAY } from '../../core/clock';
import { foeRow } from '../../rules/foes/foeTable';
import { spellOf } from '../../rules/magic/spells';
import { nameOf, thingName } from '../../rules/tableNames';
import { beginningOf } from '../machine/journey';
import { isLetter } from '../machine/letters';
import { isRewarding, type Quest, type QuestTask } from '../machine/quest';
import type { FoeResource } from '../machine/resources';
import { isAtSite, isLost, siteOf } from '../machine/whereabouts';
import type { QuestSite } from '../questHost';
import { isStory } from '../script/definition';
import { FOE_ARRIVALS, friendsPlace, haveMadePeace, isResting } from '../statements/foes';
import type { Evaluation } from '../statements/operands';
import type { QuestAction } from '../statements/statement';
import {
  both,
  type Deed,
  easier,
  isAgainstFoe,
  LINK,
  longestFirst,
  type Need,
  NOTHING,
  type Step,
  step,
  WAITING,
  withNew,
} from './steps';
import { deadlineOf, taskFailsQuest } from './taskAnalysis';

/** Steps that have no effect if done too early. Others may be shown before their time. */
const NOT_TOO_EARLY: readonly Deed[] = ['leave', 'read', 'use', 'open', 'cast', 'bring', 'speak', 'return'];
/** Cost of a missing level, in steps. */
const LEVEL_COST = 10;
/** Days before an appointment, in addition to the journey, from which the player is reminded of it. */
const REMINDER_DAYS = 3;
/** Other steps are preferred to asking people at random if they cost less than this. */
const ASKING_COST = 4;
/** If only these steps are left, talking to another person of the quest is suggested instead. */
const IDLE: readonly Deed[] = ['await', 'ask'];
/** Minutes within which more foes are expected if the player stays, and minutes for which waiting is suggested. */
const [SOON_MINUTES, MAX_WAIT_MINUTES] = [60, 720];
/** Steps that no script contains, by the flag that the game sets for them (`world/quests/storyDeeds`). */
const IN_THE_WORLD = [
  { flag: 'LysandusSatisfied', deed: 'open', place: '_tomb', item: '_dust' },
  { flag: 'FinishedMantellanCrux', deed: 'cross', place: '_crux', item: '' },
] as const;
/** Message with rumours about a running quest. */
const RUMOURS = 1005;
/** Additional cost of an ending without the giver, as it is rarely the intended one. */
const WITHOUT_GIVER = 20;

/** Additional cost of waiting for a foe that will probably not come. */
const UNLIKELY_COST = 15;

/** Whether a spawner most likely brings nobody. */
const isUnlikely = ({ fields }: QuestAction): boolean =>
  Number(fields['times']) > 0 && (1 - Number(fields['percent']) / 100) ** Number(fields['times']) > 0.5;

const asksForLevel = ({ deed }: Step): boolean => deed === 'rise';

const startsAnother = ({ work }: QuestTask): boolean =>
  work.some(({ typeName }) => typeName === 'StartQuest');
const addsEntry = ({ work }: QuestTask, { hasSkippedFirstStep }: Quest): boolean =>
  work.some(
    ({ typeName, fields }) => typeName === 'LogMessage' && !(hasSkippedFirstStep && fields['step'] === 0),
  );

/** In the player's language. English names have lower case. */
function kindName({ type, typeName }: FoeResource): string {
  const english = foeRow(type).name;
  const name = nameOf('foe', english);
  return name === english ? typeName : name;
}

/** The same steps without killing, for tasks that only need the foe wounded: it may have to live. */
const woundedOnly = (need: Need | null): Need | null =>
  need && {
    ...need,
    steps: need.steps.map((one) => {
      if (one.deed === 'fight') return { ...one, deed: 'wound' };
      return one.deed === 'slay' ? { ...one, deed: 'go', name: '' } : one;
    }),
  };

class Search {
  readonly #found = new Map<QuestTask, Need | null>();
  /** Tasks that are being searched, to stop at cycles. */
  readonly #open = new Set<QuestTask>();
  /** All texts in which people may mention the quest's people and places. */
  #talk: string | null = null;

  constructor(private readonly quest: Quest) {}

  best(): Need | null {
    // Without a reward at the end, the end itself is the goal.
    const endsWithoutReward =
      beginningOf(this.quest).some(isRewarding) ||
      !(this.quest.canBeWon || isStory(this.quest.definition.key));
    const isGoal = (task: QuestTask) =>
      this.quest.raisesFlag(task) || isRewarding(task) || (endsWithoutReward && this.#isGoodEnd(task));
    const goal = this.#nearest(isGoal);
    const kept = goal ? null : this.#nearest((task) => this.#isKeeping(task));
    const onward =
      goal ??
      kept ??
      this.#nearest((task) => this.#isParting(task)) ??
      (this.#leadsOn ? this.#first(startsAnother) : null);
    const isElsewhere = this.quest.won || isStory(this.quest.definition.key);
    // Something that the player may keep after the deadline gives them nothing to do before it.
    const isOpen = onward === null || (onward === kept && kept.steps.every(({ deed }) => deed === 'wait'));
    return (isOpen && !isElsewhere ? this.#nextEntry() : null) ?? onward;
  }

  /** The player keeps something that was part of the quest, and that they have not handed over. */
  #isKeeping({ work }: QuestTask): boolean {
    return work.some(
      ({ typeName, fields }) =>
        typeName === 'MakePermanent' &&
        !this.quest.getItem(String(fields['item']))?.at?.startsWith('person '),
    );
  }

  /** Here a companion leaves the player. After the reward, they may still be on the way home. */
  #isParting({ work }: QuestTask): boolean {
    return work.some(
      ({ typeName, fields }) =>
        typeName === 'DropFace' && this.quest.getPerson(String(fields['person']))?.companion,
    );
  }

  /** An end that does not come with the time. */
  #isGoodEnd({ symbol, work }: QuestTask): boolean {
    return !this.quest.getClock(symbol) && work.some(({ typeName }) => typeName === 'EndQuest');
  }

  /** If no reward can be reached any more, a task that adds a journal entry may still help. */
  #nextEntry(): Need | null {
    for (const task of this.quest.tasks.values()) {
      const isOpen = addsEntry(task, this.quest) && !this.quest.taskIsSet(task);
      const need = isOpen && !taskFailsQuest(this.quest, task.symbol) ? this.#task(task) : null;
      const [first] = need?.steps ?? [];
      if (first && !IDLE.includes(first.deed)) return need;
    }
    return null;
  }

  /** A person who can be talked to and has not been yet. They may know more than people at random. */
  personToAsk(): Step | null {
    const { quest } = this;
    for (const task of quest.tasks.values()) {
      if (quest.taskIsSet(task) || task.work.length === 0 || taskFailsQuest(quest, task.symbol)) continue;
      if (this.#asksTooMuch(task)) continue;
      for (const { typeName, fields } of task.conditions) {
        const need = typeName === 'ClickedNpc' ? this.#person(String(fields['person'])) : null;
        if (need?.steps[0]?.deed === 'speak' && need.steps[0].site) return need.steps[0];
      }
    }
    return null;
  }

  /** Whether the person asks for more gold than the player has. To agree would then count as a refusal. */
  #asksTooMuch({ work }: QuestTask): boolean {
    return work
      .flatMap(({ fields }) => this.quest.getTask(String(fields['yes']))?.work ?? [])
      .some((line) => this.#isTooDear(line));
  }

  #isTooDear({ fields }: QuestAction): boolean {
    const [gold, money] = [Number(fields['gold'] || 0), Number(fields['money'] || 0)];
    return Math.max(gold, money) > this.quest.host.gold(money > 0);
  }

  /**
   * Whom the newest journal entry leads to, if its line says so and they have not been met since. Undefined if it leads
   * to nobody. Null after a foe was wounded: there is nothing more to do while it lives.
   */
  towards(): Step | null | undefined {
    const { quest } = this;
    const newest = [...quest.log.values()].at(-1)?.of?.message;
    const lines = [...quest.tasks.values()].flatMap(({ work }) => work);
    const line = lines.find(
      ({ typeName, fields }) => typeName === 'LogMessage' && fields['message'] === newest && fields['target'],
    );
    if (!line) return undefined;
    const target = String(line.fields['target']);
    const about = [...quest.tasks.values()].filter(({ conditions }) =>
      conditions.some(({ fields }) => fields['person'] === target || fields['foe'] === target),
    );
    const mayLive = about.some(({ conditions }) =>
      conditions.some(({ typeName }) => typeName === 'InjuredFoe'),
    );
    const attack = mayLive ? woundedOnly(this.#foe(target)) : this.#foe(target);
    const [first] = (quest.getPerson(target) ? this.#visit(target) : attack)?.steps ?? [];
    const isMet = about.some((task) => quest.taskIsSet(task)) && !about.some((task) => this.#isReady(task));
    if (!isMet) return first;
    return first?.deed === 'wound' ? null : undefined;
  }

  /** Whether the task only waits for an item that the player has in the pack. */
  #isReady(task: QuestTask): boolean {
    const isCarried = ({ typeName, fields }: QuestAction) =>
      typeName === 'TotingItemAndClickedNpc' && this.quest.getItem(String(fields['item']))?.at === 'pack';
    return !this.quest.taskIsSet(task) && task.conditions.some(isCarried);
  }

  /** The way to a person, with the item that they wait for. */
  #visit(person: string): Need | null {
    const deliveries = [...this.quest.tasks.values()]
      .filter((task) => !this.quest.taskIsSet(task))
      .flatMap(({ conditions }) => conditions)
      .filter(
        ({ typeName, fields }) => typeName === 'TotingItemAndClickedNpc' && fields['person'] === person,
      );
    return deliveries.map((one) => this.#condition(one)).reduce(easier, null) ?? this.#person(person);
  }

  /** Main quests without a reward lead to others, once the journal has two entries. */
  get #leadsOn(): boolean {
    return isStory(this.quest.definition.key) && this.quest.log.size > 1;
  }

  /** The first goal in file order. Goals that need a higher level come last. */
  #first(isGoal: (task: QuestTask) => boolean): Need | null {
    let later: Need | null = null;
    for (const task of this.quest.tasks.values()) {
      const need = isGoal(task) && !this.quest.taskIsSet(task) ? this.#task(task) : null;
      if (need && !need.steps.some(asksForLevel)) return need;
      later = easier(later, need);
    }
    return later;
  }

  #nearest(isGoal: (task: QuestTask) => boolean): Need | null {
    let best: Need | null = null;
    for (const task of this.quest.tasks.values()) {
      const need = isGoal(task) && !this.quest.taskIsSet(task) ? this.#task(task) : null;
      const isAsked = this.quest.questor === '' || need?.steps.some(({ deed }) => deed === 'return');
      best = easier(best, need && { ...need, cost: need.cost + (isAsked ? 0 : WITHOUT_GIVER) });
    }
    return best;
  }

  #task(task: QuestTask | undefined): Need | null {
    if (!task) return null;
    if (this.quest.taskIsSet(task)) return NOTHING;
    const known = this.#found.get(task);
    if (known !== undefined) return known;
    this.#found.set(task, null);
    this.#open.add(task);
    let best: Need | null = null;
    for (const condition of task.conditions) best = easier(best, this.#condition(condition));
    best = this.#neededBefore(task.symbol).reduce((need, first) => both(first, need), best);
    for (const other of this.quest.tasks.values()) {
      for (const line of other.work) best = easier(best, this.#line(other, line, task.symbol));
    }
    best ??= this.#worldly(task);
    this.#open.delete(task);
    this.#found.set(task, best);
    return best;
  }

  #worldly({ flag }: QuestTask): Need | null {
    const isIt = (own: (typeof IN_THE_WORLD)[number]) =>
      flag >= 0 && this.quest.tables.id('globalVars', own.flag) === flag;
    const own = IN_THE_WORLD.find(isIt);
    if (!own) return null;
    return both(own.item ? this.#item(own.item) : NOTHING, this.#place(own.place, own.deed, own.item));
  }

  /**
   * A conversation that comes too early is forgotten: `when _click_ and not _done_`, `clear _click_`. So one of the
   * tasks that it lacks must come first.
   */
  #neededBefore(symbol: string): readonly (Need | null)[] {
    return [...this.quest.tasks.values()].flatMap(({ work, conditions, wasSet }) => {
      const clears = work.some(
        ({ typeName, fields }) => typeName === 'ClearTask' && (fields['tasks'] as string[]).includes(symbol),
      );
      const [first, ...others] = clears
        ? conditions.flatMap(({ fields }) => (fields['expression'] ?? []) as readonly Evaluation[])
        : [];
      const isTooEarly = first?.op === 'when' && first.task === symbol;
      // If several tasks are possible, the first conversation explains them.
      if (!isTooEarly || !others.every(({ op }) => op === 'and not') || (others[1] && !wasSet)) return [];
      if (others.some(({ task }) => this.quest.isSet(task))) return [];
      // Tasks that follow from the conversation itself cannot come before it.
      const deeds = others
        .flatMap(({ task }) => this.quest.getTask(task) ?? [])
        .filter((deed) => !this.#open.has(deed));
      return deeds.length === 0 ? [] : (this.#easiest(deeds) ?? []);
    });
  }

  #easiest(tasks: readonly QuestTask[]): Need | null {
    return this.#insideCycle(() => tasks.map((task) => this.#task(task)).reduce(easier));
  }

  /** A task that depends on the one being searched only seems impossible from here, so this does not cache that. */
  #insideCycle(search: () => Need | null): Need | null {
    const before = new Set(this.#found.keys());
    const need = search();
    for (const [task, found] of this.#found) if (!found && !before.has(task)) this.#found.delete(task);
    return need;
  }

  #condition({ typeName, fields }: QuestAction): Need | null {
    const symbol = (operand: string) => String(fields[operand] ?? '');
    switch (typeName) {
      case 'When':
        return this.#terms(fields['expression'] as readonly Evaluation[]);
      case 'ClickedNpc':
      case 'ClickedWithGold':
        return this.#person(symbol('person'));
      case 'TotingItemAndClickedNpc':
        return this.#delivery(symbol('item'), symbol('person'));
      case 'KilledFoe':
        return this.#kills(symbol('foe'), Number(fields['count']));
      case 'InjuredFoe':
        return this.#wound(symbol('foe'));
      case 'ClickedItem':
        return this.#item(symbol('item'));
      case 'DroppedItemAtPlace':
        return both(this.#item(symbol('item')), this.#place(symbol('place'), 'leave', symbol('item')));
      case 'DailyFrom':
        return this.#untilHour(Number(fields['from']));
      case 'LevelCompleted':
        return this.#level(Number(fields['level']));
      case 'WhenAvailable':
        return this.#audience(symbol('faction'));
      default:
        return null;
    }
  }

  #kills(foe: string, count: number): Need | null {
    const left = count - (this.quest.getFoe(foe)?.killCount ?? 0);
    const need = both(this.#foe(foe), { steps: [], cost: count - 1 });
    if (!need || left < 2) return need;
    const isKill = ({ deed, symbol }: Step) => symbol === foe && (deed === 'slay' || deed === 'fight');
    return { ...need, steps: need.steps.map((one) => (isKill(one) ? { ...one, left } : one)) };
  }

  /** If the foe then gets an item, the player must kill it, to take that from the body. */
  #wound(foe: string): Need | null {
    const gives = ({ typeName, fields, isComplete }: QuestAction) =>
      typeName === 'GiveItem' && fields['target'] === foe && !isComplete;
    const willCarry = [...this.quest.tasks.values()].some(({ work }) => work.some(gives));
    return willCarry ? this.#foe(foe) : woundedOnly(this.#foe(foe));
  }

  #level(wanted: number): Need {
    const missing = wanted - this.quest.host.player().level;
    return missing > 0 ? { ...step('rise', '', null, '', String(wanted)), cost: missing * LEVEL_COST } : LINK;
  }

  #terms(terms: readonly Evaluation[]): Need | null {
    const wanted: (Need | null)[] = [];
    let any: Need | null = null;
    for (const { op, task } of terms) {
      const isOr = op.startsWith('or');
      if (op.endsWith('not')) {
        if (this.quest.isSet(task) && !isOr) wanted.push(this.#ending(task));
        continue;
      }
      const need = this.#task(this.quest.getTask(task));
      if (isOr) any = easier(any, need);
      else wanted.push(need);
    }
    const { mapId } = this.quest.commons.here;
    const isHere = (need: Need | null) => {
      const [first] = need?.steps ?? [];
      return Number(first?.site?.mapId === mapId && !NOT_TOO_EARLY.includes(first.deed));
    };
    // The longest part comes first: talking to a person may have no effect before the rest is done. Of equal ones, the
    // player does what is in this town before leaving it.
    wanted.sort((a, b) => longestFirst(a, b) || isHere(b) - isHere(a));
    return easier(wanted.reduce(withNew, NOTHING), any);
  }

  /** Null if the deadline comes first. */
  #untilHour(minute: number): Need | null {
    const { host } = this.quest;
    const left = (MINUTES_PER_DAY + minute - (host.now() % MINUTES_PER_DAY)) % MINUTES_PER_DAY;
    // In a shared world, the hour is not that of the player's own clock, which the deadline follows.
    if (host.sharedMinutes() === null && left > (deadlineOf(this.quest) ?? Infinity)) return null;
    return step('wait', '', null, '', hourText(minute));
  }

  /** How a condition ends: at an hour, or when the player leaves a place. */
  #ending(wanted: string): Need | null {
    const hours = this.quest.getTask(wanted)?.conditions.find(({ typeName }) => typeName === 'DailyFrom');
    if (hours) return step('wait', '', null, '', hourText(Number(hours.fields['to'])));
    for (const { work } of this.quest.tasks.values()) {
      for (const { typeName, fields, memory } of work) {
        if (typeName !== 'PcAt' || fields['task'] !== wanted || !memory['inside']) continue;
        return this.#place(String(fields['place']), 'depart');
      }
    }
    return null;
  }

  /** The steps until a line of one task sets another. */
  #line(task: QuestTask, line: QuestAction, wanted: string): Need | null {
    const { typeName, fields, isComplete } = line;
    const { task: target, yes, clock, order, choices, tasks, item, place } = fields;
    const isChoice = (choice: unknown) => (choice as { task?: string }).task === wanted;
    if (typeName === 'StartStopTimer') {
      if (clock !== wanted || order !== 'start') return null;
      const timer = this.quest.getClock(wanted);
      const runs = timer?.endsAt != null;
      const left = runs ? timer.endsAt! - this.quest.commons.time : (timer?.length ?? 0);
      // In a shared world the hours pass at another pace.
      const hasHour = runs && left < MAX_WAIT_MINUTES && this.quest.host.sharedMinutes() === null;
      const until = hasHour ? step('wait', '', null, '', hourText(timer.endsAt!)) : WAITING;
      const wait = { ...until, cost: 1 + left / MINUTES_PER_DAY };
      return runs ? wait : both(isComplete ? null : this.#task(task), wait);
    }
    if (typeName === 'PickOneOf' ? !(tasks as readonly string[]).includes(wanted) : target !== wanted) {
      if (yes !== wanted && !(Array.isArray(choices) && choices.some(isChoice))) return null;
    }
    // Not possible without enough gold.
    if (this.#isTooDear(line)) return null;
    // The line has run, and the task that it set was cleared since.
    if (isComplete && this.quest.taskIsSet(task)) return null;
    const first = this.#task(task);
    if (typeName === 'PcAt') return both(first, this.#place(String(place), 'go'));
    if (typeName === 'HaveItem') return both(first, this.#item(String(item)));
    if (typeName === 'ItemUsed') {
      const deed = isLetter(this.quest.getItem(String(item))) ? 'read' : 'use';
      return both(
        both(first, this.#item(String(item))),
        step(deed, String(item), null, '', this.#nameOf(String(item))),
      );
    }
    if (typeName === 'CastSpellDo') return this.#casting(first, String(fields['spell']));
    return typeName === 'ReputeExceeds' ? null : both(first, LINK);
  }

  /** Casting comes after its target is there, and learning the spell before that. */
  #casting(first: Need | null, key: string): Need | null {
    const spell = spellOf(this.quest.tables.id('spells', key) ?? -1);
    if (!spell) return null;
    const name = nameOf('spell', spell.name);
    if (!this.quest.host.knowsSpell(spell.id)) return both(step('learn', key, null, '', name), first);
    return first?.steps.length ? first : both(first, step('cast', key, null, '', name));
  }

  /** The steps until a line adds a resource to the world. */
  #brought(operand: string, symbol: string, types: readonly string[]): Need | null {
    let best: Need | null = null;
    for (const task of this.quest.tasks.values()) {
      for (const line of task.work) {
        const { typeName, fields, isComplete } = line;
        if (fields[operand] !== symbol || !types.includes(typeName)) continue;
        const isSet = this.quest.taskIsSet(task);
        let need: Need | null = null;
        // Foes that appear only at a place or hour: the player must be there again.
        if (isSet && isResting(this.quest, line)) {
          need = task.conditions.map((condition) => this.#condition(condition)).reduce(easier);
        } else if (!isSet) {
          // Nobody is told to wait for what comes as a surprise.
          const place = this.quest.isHidden(symbol) ? '' : fields['place'];
          need = this.#meeting(both(LINK, this.#task(task)), place);
        } else if (!isComplete) {
          const place = friendsPlace(this.quest, line);
          need = place === null ? this.#coming(symbol, fields) : this.#place(place, 'go');
        }
        best = easier(best, need && isUnlikely(line) ? { ...need, cost: need.cost + UNLIKELY_COST } : need);
      }
    }
    return best;
  }

  /** Foes that are coming. Those that the player does not know yet are only announced. */
  #coming(symbol: string, { minutes }: QuestAction['fields']): Need {
    const foe = this.quest.getFoe(symbol);
    if (!foe || Number(minutes) > SOON_MINUTES) return WAITING;
    const isMet = foe.killCount > 0 || this.quest.known.has(symbol);
    return isMet
      ? this.#against(foe, step('fight', symbol, null))
      : step('guard', symbol, null, kindName(foe));
  }

  /**
   * If a person arrives at a time, suggests waiting at the place, provided that the player knows it and would have to
   * leave now.
   */
  #meeting(need: Need | null, place: unknown): Need | null {
    const isTimed = need !== null && need.steps.length > 0 && need.steps.every(({ deed }) => deed === 'wait');
    if (!isTimed || !this.quest.known.has(String(place))) return need;
    const site = this.quest.getPlace(String(place))?.siteDetails;
    const way = site ? this.quest.host.daysTo(site) : 0;
    if (need.cost > way + REMINDER_DAYS) return need;
    return both(need, this.#place(String(place), 'await'));
  }

  /** Another place that the player knows, where the foe will be at a later hour. */
  #appointment(foe: string): Need | null {
    const visits = [...this.quest.tasks.values()].flatMap((task) =>
      this.quest.taskIsSet(task)
        ? []
        : task.work
            .filter(({ typeName, fields }) => typeName === 'PlaceFoe' && fields['foe'] === foe)
            .map(({ fields }) => this.#meeting(this.#task(task), fields['place'])),
    );
    return visits.find((need) => need?.steps.some(({ deed }) => deed === 'await')) ?? null;
  }

  #nameOf(item: string): string {
    return thingName(this.quest.getItem(item)?.record.name ?? '');
  }

  /**
   * How the player learns of a hidden resource: from a step that reveals it, or by asking people, if a topic leads
   * there. Revealing steps are preferred if they are easy.
   */
  #discovery(operand: 'place' | 'person', symbol: string): Need | null {
    this.#talk ??= this.#whatPeopleSay();
    const ask = both(this.#toTownOf(symbol), {
      ...step('ask', symbol, null, this.#topicAbout(symbol)),
      cost: ASKING_COST,
    });
    // People can only be asked about it once it is marked on the map.
    if (!this.quest.linked.has(symbol)) return this.#brought(operand, symbol, ['RevealLocation']);
    const told = this.#insideCycle(() =>
      easier(this.#brought(operand, symbol, ['AddDialog']), this.#mention(symbol)),
    );
    const isSpokenOf = this.#talk.includes(`${symbol}_`);
    if (told && (told.cost < ASKING_COST || !isSpokenOf)) return told;
    return isSpokenOf ? ask : null;
  }

  /** The person or thing, known to the player, about which people say where the hidden resource is. Empty for rumours. */
  #topicAbout(hidden: string): string {
    const { definition, known } = this.quest;
    const topic = definition.resources.find(
      ({ symbol, anyInfo }) => known.has(symbol) && this.#textOf(anyInfo).includes(`${hidden}_`),
    );
    return topic ? (this.quest.getPerson(topic.symbol)?.name ?? this.#nameOf(topic.symbol)) : '';
  }

  /** The journey to the town of a hidden house, if the player has read its name and is elsewhere. */
  #toTownOf(place: string): Need {
    const house = this.quest.getPlace(place)?.siteDetails;
    if (house?.siteType !== 'Building') return NOTHING;
    const town: QuestSite = { ...house, siteType: 'Town', buildingKey: 0, buildingName: '' };
    const isTold = [...this.quest.pages.keys()].some((id) => this.#textOf(id).includes(`_${place}_`));
    return isTold && !isAtSite(this.quest.commons.here, town) ? step('go', place, town) : NOTHING;
  }

  /** The steps until a message of the quest names a hidden resource. */
  #mention(symbol: string): Need | null {
    const names = ({ typeName, fields }: QuestAction) =>
      typeName !== 'LogMessage' && this.#textOf(Number(fields['message'] ?? 0)).includes(`${symbol}_`);
    const said = [...this.quest.tasks.values()]
      .filter((task) => !this.quest.taskIsSet(task) && task.actions.some(names))
      .map((task) => this.#task(task));
    const written = this.quest.definition.resources.map((item) =>
      item.kind === 'Item' &&
      !this.quest.pages.has(item.used) &&
      this.#textOf(item.used).includes(`${symbol}_`)
        ? both(this.#item(item.symbol), step('read', item.symbol, null, '', this.#nameOf(item.symbol)))
        : null,
    );
    return [...said, ...written].reduce(easier, null);
  }

  #textOf(message: number): string {
    const lines = this.quest.definition.messages.get(message)?.flat() ?? [];
    return lines.map(({ text }) => text).join(' ');
  }

  #whatPeopleSay(): string {
    const { definition, rumours } = this.quest;
    const open = definition.resources.filter(({ symbol }) => !this.quest.isHidden(symbol));
    return [RUMOURS, ...rumours, ...open.flatMap(({ anyInfo, rumors }) => [anyInfo, rumors])]
      .map((message) => this.#textOf(message))
      .join(' ');
  }

  #place(symbol: string, deed: Deed, item = '', name = '', about = item || symbol): Need | null {
    const site = this.quest.getPlace(symbol)?.siteDetails;
    if (!site) return null;
    return this.quest.isHidden(symbol)
      ? this.#discovery('place', symbol)
      : step(deed, about, site, name, this.#nameOf(item));
  }

  #person(symbol: string, item = ''): Need | null {
    const person = this.quest.getPerson(symbol);
    if (!person || isLost(this.quest, person)) return null;
    const site = siteOf(this.quest, person);
    const isGiver = person.npc !== '' && person.npc === this.quest.questor;
    if (person.hidden || !(site || isGiver)) {
      const coming = this.#brought('person', symbol, ['PlaceNpc', 'CreateNpc', 'RestoreNpc']);
      return both(coming, step('speak', symbol, null, person.name));
    }
    if (person.muted) return both(this.#untilUnmuted(symbol), step('speak', symbol, null, person.name));
    if (this.quest.isHidden(symbol)) return this.#discovery('person', symbol);
    if (person.at && this.quest.isHidden(person.at)) return this.#discovery('place', person.at);
    // "Go back" only to a person whose quest was accepted.
    const isBack = isGiver && this.quest.wasAccepted;
    const deed = isBack ? 'return' : item ? 'bring' : 'speak';
    return step(deed, symbol, site, person.name, this.#nameOf(item), person.npc);
  }

  /** The steps until a muted person talks again. */
  #untilUnmuted(symbol: string): Need | null {
    const keepsSilent = ({ typeName, fields }: QuestAction) =>
      typeName === 'MuteNpc' && fields['person'] === symbol;
    const block = [...this.quest.tasks.values()].find(
      ({ head, work }) => head === 'until' && work.some(keepsSilent),
    );
    return block ? this.#task(this.quest.getTask(block.targetSymbol ?? '')) : null;
  }

  /** A named person, such as a ruler. Null while another quest keeps them away. */
  #audience(name: string): Need | null {
    const [, , faction = 0] = this.quest.tables.row('factions', name) ?? [];
    const known = this.quest.host.findIndividual(faction);
    if (!known?.site || this.quest.commons.isAway(known.npc)) return null;
    return step('speak', name, known.site, known.name, '', known.npc);
  }

  /** The person is suggested only once there is something to bring. */
  #delivery(item: string, person: string): Need | null {
    const [thing, taker] = [this.#item(item), this.#person(person, item)];
    if (!thing || !taker || thing.steps.length === 0) return both(thing, taker);
    return both(thing, { ...taker, steps: taker.steps.filter(({ deed }) => deed === 'return') });
  }

  #item(symbol: string): Need | null {
    const item = this.quest.getItem(symbol);
    if (!item) return null;
    const [where, at = ''] = item.at?.split(' ') ?? [];
    if (where === 'pack') return NOTHING;
    if (where === 'place') return this.#place(at, this.#isSurprise(symbol, at) ? 'go' : 'fetch', symbol);
    // Its carrier may never appear, because somebody else brings it.
    const carried = where === 'foe' ? (this.#remains(symbol, at) ?? this.#foe(at)) : null;
    return carried ?? this.#brought('item', symbol, ['GetItem', 'PlaceItem', 'GiveItem', 'GivePcQuietly']);
  }

  /** An item that nobody has mentioned is not named before the player is where it lies. */
  #isSurprise(item: string, place: string): boolean {
    const site = this.quest.getPlace(place)?.siteDetails;
    return site !== undefined && !isAtSite(this.quest.commons.here, site) && this.quest.isHidden(item);
  }

  /** The item is still on the body of a killed foe. */
  #remains(item: string, carrier: string): Need | null {
    const foe = this.quest.getFoe(carrier);
    if (!foe || foe.killCount === 0 || (foe.waiting ?? 0) + foe.spawned + (foe.leftBehind ?? 0) > 0)
      return null;
    const site = this.quest.getPlace(foe.at ?? '')?.siteDetails ?? null;
    if (site) return step('fetch', item, site, kindName(foe), this.#nameOf(item));
    return this.#against(foe, step('search', item, null, '', this.#nameOf(item)));
  }

  #foe(symbol: string): Need | null {
    const foe = this.quest.getFoe(symbol);
    if (!foe) return null;
    if (foe.waiting && foe.at) {
      const site = this.quest.getPlace(foe.at)?.siteDetails;
      if (site && isAtSite(this.quest.commons.here, site))
        return this.#against(foe, step('fight', symbol, site));
      const later = this.quest.isHidden(foe.at) ? this.#appointment(symbol) : null;
      if (later) return later;
      // Ambushes are not revealed.
      const isExpected = this.quest.known.has(symbol);
      const there = this.#place(foe.at, isExpected ? 'slay' : 'go', '', '', symbol);
      return isExpected && there ? this.#against(foe, there) : there;
    }
    if (foe.spawned > 0 || haveMadePeace(foe)) return this.#against(foe, step('fight', symbol, null));
    const coming = this.#brought('foe', symbol, FOE_ARRIVALS);
    return coming ?? (foe.leftBehind ? this.#against(foe, step('fight', symbol, null)) : null);
  }

  /** Adds the foe's name to the steps about it. */
  #against(foe: FoeResource, need: Need): Need {
    const own = this.quest.heardNameOf(foe);
    const call = own === null ? { name: kindName(foe) } : { name: own, isOwnName: true as const };
    return { ...need, steps: need.steps.map((one) => (isAgainstFoe(one.deed) ? { ...one, ...call } : one)) };
  }
}

/** The next step of a quest. Null if it is unknown, or if the player can only wait for an unknown time. */
export function nextStep(quest: Quest): Step | null {
  const search = new Search(quest);
  const told = search.towards();
  if (told !== undefined) return told;
  const { steps } = search.best() ?? NOTHING;
  const green = steps.find(asksForLevel);
  if (green) return green;
  const next = steps.find(({ deed }) => deed !== 'wait');
  // Already there, but too early.
  const leadsHere = next?.deed === 'go' || next?.deed === 'await';
  const isThere = leadsHere && next.site && isAtSite(quest.commons.here, next.site);
  if (isThere && steps[0]?.thing) return steps[0];
  // Going back is suggested only after the work is done. While waiting for it, an item may have to be fetched.
  const isEarly = next && steps[0] !== next && NOT_TOO_EARLY.includes(next.deed);
  const can = (isEarly ? steps.find(({ deed }) => deed === 'fetch') : next) ?? null;
  if (can && !IDLE.includes(can.deed)) return can;
  // Do not suggest waiting for something that the player was not asked to do, or for an unexpected letter.
  const isAwaited =
    steps[0]?.thing && next?.deed !== 'read' && (quest.questor !== '' || isStory(quest.definition.key));
  return (quest.log.size > 0 ? search.personToAsk() : null) ?? can ?? (isAwaited ? steps[0]! : null);
}
