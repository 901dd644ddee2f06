/** Statements that set another task when something happens. */

import type { Quest } from '../machine/quest';
import { reputeWith } from '../machine/standing';
import { isAtKind, isAtSite } from '../machine/whereabouts';
import { type QuestAction, type StatementType, statement } from './statement';

/** Sets the task when the player arrives, and unsets it when they leave. */
function watchArrival(quest: Quest, action: QuestAction, task: string, isHere: boolean, message = 0): true {
  const { memory } = action;
  // Happens once until `Line.refresh` empties the memory; a line that starts over refreshes its
  // target again.
  if (!memory['begun']) {
    memory['begun'] = 1;
    quest.getTask(task)?.refresh();
  }
  // Acts on the change, not on the presence: for here, here, away, here the task is set at the
  // first and last step only.
  if (isHere && !memory['inside']) {
    memory['inside'] = 1;
    quest.setTask(task);
    // `said` survives leaving, so a second arrival sets the task without repeating the message.
    if (!memory['said']) quest.say(message);
    memory['said'] = 1;
  } else if (!isHere) leave(quest, action, task);
  // True keeps the line unfinished, so that it can notice the next arrival or departure.
  return true;
}

function leave(quest: Quest, action: QuestAction, symbol: string): void {
  if (!action.memory['inside']) return;
  // Has to come before the search below, or this line could find itself as a reason to keep the
  // task.
  action.memory['inside'] = 0;
  const task = quest.getTask(symbol);
  if (!task || !quest.taskIsSet(task)) return;
  for (const other of quest.tasks.values()) {
    const keeps = ({ memory, fields }: QuestAction) => memory['inside'] === 1 && fields['task'] === symbol;
    // Another line of a set task still has the player inside for the same target. With two
    // overlapping places that set one task, leaving the first keeps it set until the second is
    // left too.
    if (quest.taskIsSet(other) && other.work.some(keeps)) return;
  }
  quest.lowerTask(task);
}

export const WATCHES: readonly StatementType[] = [
  statement('PcAtAny', ['pc at any {placeType} (set|do) {task}'], {
    role: 'watch',
    run({ placeType, task }, quest, action) {
      const numbers = quest.tables.row('places', placeType) ?? [];
      return watchArrival(quest, action, task, isAtKind(quest.commons.here, numbers));
    },
    // Once its own task is unset, the line no longer watches, so this counts as leaving.
    rest: ({ task }, quest, action) => leave(quest, action, task),
  }),
  statement('PcAt', ['pc at {place} (set|do) {task}[ saying {message}]'], {
    role: 'watch',
    run({ place, task, message }, quest, action) {
      const site = quest.getPlace(place)?.siteDetails;
      if (!site) return false;
      return watchArrival(quest, action, task, isAtSite(quest.commons.here, site), message);
    },
    rest: ({ task }, quest, action) => leave(quest, action, task),
  }),
  statement('HaveItem', ['have {item} set {task}'], {
    role: 'watch',
    run({ item, task }, quest) {
      const thing = quest.getItem(item);
      // Waits while the item is elsewhere. In the pack it sets the task and finishes; an unknown
      // item finishes without setting anything.
      if (thing && thing.at !== 'pack') return true;
      if (thing) quest.setTask(task);
      return false;
    },
  }),
  statement('ItemUsed', ['{item} used do {task}'], {
    role: 'watch',
    run({ item, task }, quest) {
      // Symbols belong to a quest, so the `uid` has to match as well.
      const used = quest.events.some(
        (event) => event.kind === 'usedItem' && event.uid === quest.uid && event.symbol === item,
      );
      if (used) quest.setTask(task);
      return true;
    },
  }),
  statement('ReputeExceeds', ['repute with {person} exceeds {amount} do {task}'], {
    role: 'watch',
    run({ person, amount, task }, quest, action) {
      // Strictly more: for an amount of 20, a repute of 20 is not enough, but 21 is.
      if (reputeWith(quest, person) > amount) quest.setTask(task);
      // In a task it is checked once; in the start-up block it waits until it is true.
      else return quest.getTask('0')?.work.includes(action);
      return false;
    },
  }),
  statement('CastSpellDo', ['cast {spell} spell do {task}'], {
    role: 'watch',
    run({ spell, task }, quest) {
      const id = quest.tables.id('spells', spell);
      // No `uid` is compared here, so one cast can count for several quests. The line stays
      // unfinished and reacts to later casts too.
      if (quest.events.some((event) => event.kind === 'cast' && event.spell === id)) quest.setTask(task);
      return true;
    },
  }),
];
