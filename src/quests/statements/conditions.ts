/** Conditions of tasks. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import type { QuestEvent } from '../machine/events';
import type { Quest } from '../machine/quest';
import { reputeWith } from '../machine/standing';
import { isAtSite } from '../machine/whereabouts';
import type { Evaluation } from './operands';
import { type StatementType, statement } from './statement';

const CLIMATES: Readonly<Record<string, number>> = {
  desert: CLIMATE.Desert,
  desert2: CLIMATE.Badlands,
  mountain: CLIMATE.Mountains,
  mountainwoods: CLIMATE.Highlands,
};

/** Evaluates from left to right, without precedence. */
function evaluate(terms: readonly Evaluation[], quest: Quest): boolean {
  // The first term is expected to be `when` or `when not`, which overwrites this start value; an
  // empty list stays false. With a and c set and b unset, `when a or b and not c` goes true, true,
  // false, whereas the usual precedence of `and` would give true.
  let value = false;
  for (const { op, task } of terms) {
    const isSet = quest.isSet(task);
    if (op === 'when') value = isSet;
    else if (op === 'when not') value = !isSet;
    else if (op === 'and') value &&= isSet;
    else if (op === 'and not') value &&= !isSet;
    else value ||= op === 'or' ? isSet : !isSet;
  }
  return value;
}

/**
 * Only the events that carry a symbol, so `happened` cannot be called with a kind that has none,
 * such as `clickedPerson`.
 */
type SymbolEvent = Extract<QuestEvent, { symbol: string }>;

/** Whether an item or foe of this quest had such an event. */
function happened(quest: Quest, kind: SymbolEvent['kind'], symbol: string): boolean {
  // The uid must match as well, because symbols are names within one script and two quests may use
  // the same one.
  return quest.events.some(
    (event) => event.kind === kind && event.uid === quest.uid && event.symbol === symbol,
  );
}

/**
 * The click on one of the quest's people, unless another quest has taken it. Two quests may have put the same person into
 * two houses: then only the quest of this house gets the click. A person without a home whom this quest has not placed
 * yet is here for another quest.
 */
export function clickOn(quest: Quest, symbol: string) {
  const person = quest.getPerson(symbol);
  if (!person || person.muted) return undefined;
  if (person.isIndividualNPC && person.at === null && person.home === null) return undefined;
  // Without a known site for the person, the check of the player's whereabouts is skipped and the
  // click alone decides.
  const site = quest.getPlace(person.at ?? '')?.siteDetails;
  if (site && !isAtSite(quest.commons.here, site)) return undefined;
  // Returns the event object itself, not a copy, so that a caller can set `taken` on it. From then
  // on this search passes over it.
  return quest.events.find(
    (event) => event.kind === 'clickedPerson' && !event.taken && event.npc === person.npc,
  );
}

function entered(quest: Quest, kind: 'enters' | 'exits', placeType: string): boolean {
  // An unknown name gives an empty row, so `domain` is undefined and the result is false. A row
  // starting 2, -1 accepts any location; one starting 2, 5 accepts only events whose
  // `locationType` is 5.
  const [domain, type] = quest.tables.row('places', placeType) ?? [];
  return (
    domain === 2 &&
    quest.events.some((event) => event.kind === kind && (type === -1 || event.locationType === type))
  );
}

/**
 * Pairs the wording of each condition with a `holds` test that receives the fields in braces. Some
 * tests read the events, others the present state of the quest or host. Not all are pure:
 * `ClickedWithGold` calls for payment and `TotingItemAndClickedNpc` moves an item, so an extra
 * call or a different order can change the outcome.
 */
export const CONDITIONS: readonly StatementType[] = [
  statement('When', ['when {expression}'], {
    role: 'when',
    holds: ({ expression }, quest) => evaluate(expression, quest),
  }),
  statement('WhenAttribute', ['when attribute {attribute} is at least {level}'], {
    role: 'state',
    holds: ({ attribute, level }, quest) => quest.host.attribute(attribute.toLowerCase()) >= level,
  }),
  statement('WhenSkill', ['when skill {skill} is at least {level}'], {
    role: 'state',
    holds: ({ skill, level }, quest) => quest.host.skill(skill) >= level,
  }),
  statement('WhenRepute', ['when repute with {faction} is at least {amount}'], {
    role: 'state',
    holds: ({ faction, amount }, quest) => reputeWith(quest, faction) >= amount,
  }),
  statement('WithFriends', ['when with friends'], {
    role: 'state',
    holds: (_, quest) => quest.together !== null,
  }),
  statement('WhenAvailable', ['when {faction} is available'], {
    role: 'state',
    // Compares the third number of the faction's row. The test for above 0 keeps a row with 0
    // there from matching while `talkingTo` is 0.
    holds: ({ faction }, quest) =>
      quest.talkingTo > 0 && quest.tables.row('factions', faction)?.[2] === quest.talkingTo,
  }),
  statement('WhenPcEnters', ['when pc enters {placeType}'], {
    role: 'event',
    holds: ({ placeType }, quest) => entered(quest, 'enters', placeType),
  }),
  statement('WhenPcExits', ['when pc exits {placeType}'], {
    role: 'event',
    holds: ({ placeType }, quest) => entered(quest, 'exits', placeType),
  }),
  statement('ClickedNpc', ['clicked npc {person}[ say {message}]'], {
    role: 'event',
    // Leaves the click untaken, so other conditions can still match the same one.
    holds: ({ person }, quest) => clickOn(quest, person) !== undefined,
  }),
  statement('ClickedItem', ['clicked item {item}[ say {message}]'], {
    role: 'event',
    holds: ({ item }, quest) => happened(quest, 'clickedItem', item),
  }),
  statement('ClickedFoe', ['clicked foe {foe}'], {
    role: 'event',
    holds: ({ foe }, quest) => happened(quest, 'clickedFoe', foe),
  }),
  statement('ClickedWithGold', ['clicked {person} and at least {gold} gold otherwise do {otherwise}'], {
    role: 'event',
    // The click is checked first, so nobody is asked to pay without one. The `otherwise` task is
    // set only after a click whose payment failed, and the condition itself stays false then.
    holds({ person, gold, otherwise }, quest) {
      if (!clickOn(quest, person)) return false;
      if (quest.host.pay(gold, false)) return true;
      quest.setTask(otherwise);
      return false;
    },
  }),
  statement('TotingItemAndClickedNpc', ['toting {item} and {person} clicked[ saying {message}]'], {
    role: 'event',
    holds({ item, person }, quest) {
      const click = clickOn(quest, person);
      const thing = quest.getItem(item);
      // Both requirements are checked before anything changes, so a failed test leaves item and
      // click as they were. Comparing the kind also covers a missing click and narrows the type
      // for `taken` below.
      if (click?.kind !== 'clickedPerson' || thing?.at !== 'pack') return false;
      quest.moveItem(thing, `person ${person}`);
      click.taken = true;
      return true;
    },
  }),
  statement('KilledFoe', ['killed {count} {foe}[ saying {message}]', 'killed {foe}[ saying {message}]'], {
    role: 'event',
    // Needs a death among the present events besides the total, so an old total alone does not
    // satisfy it. The total may jump past the count, since `KillFoe` adds a whole group under one
    // event; hence at least, not equal.
    holds: ({ count, foe }, quest) =>
      (quest.getFoe(foe)?.killCount ?? 0) >= count && happened(quest, 'killed', foe),
  }),
  statement('InjuredFoe', ['injured {foe}[ saying {message}]'], {
    role: 'event',
    holds: ({ foe }, quest) => happened(quest, 'injured', foe),
  }),
  statement('DroppedItemAtPlace', ['dropped {item} at {place}[ saying {message}]'], {
    role: 'event',
    holds({ item, place }, quest) {
      // The drop event is matched by item only; the place comes from where the player is now.
      const site = quest.getPlace(place)?.siteDetails;
      return site !== undefined && isAtSite(quest.commons.here, site) && happened(quest, 'droppedItem', item);
    },
  }),
  statement('DailyFrom', ['daily from {from} to {to}'], {
    role: 'state',
    holds({ from, to }, { commons: { time }, host }) {
      // Shared minutes take precedence, even when they are 0. The remainder turns running time
      // into the minute of the day.
      const minute = Math.floor(host.sharedMinutes() ?? time) % MINUTES_PER_DAY;
      // Both ends are included. A span from 1320 to 360 crosses midnight: minute 1380 passes as it
      // is past the start, 300 as it is before the end, and 600 fails both.
      return from <= to ? minute >= from && minute <= to : minute >= from || minute <= to;
    },
  }),
  statement('LevelCompleted', ['level {level} completed'], {
    role: 'state',
    holds: ({ level }, quest) => quest.host.player().level >= level,
  }),
  statement('Climate', ['climate {climate}'], {
    role: 'state',
    holds: ({ climate }, quest) => CLIMATES[climate] === quest.commons.here.climate,
  }),
  statement('PlayerPossesses', ['player possesses {count} items class {group} subclass {subgroup}'], {
    role: 'state',
    holds: ({ count, group, subgroup }, quest) => quest.host.countItems(group, subgroup) >= count,
  }),
];
