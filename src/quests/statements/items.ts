/** Statements for items and payment. */

import { type StatementType, statement } from './statement';

/**
 * Moves quest items between places, people, foes and the player's pack, and marks the quest as
 * won. Bodies look the item up by its symbol and hand `quest.moveItem` a destination: `pack`, a
 * prefix with a symbol, or null. Order matters in this list: `nothing` also fits the `{item}`
 * pattern, so `give pc nothing` has to stand before `give pc {item}`, because the first match
 * wins.
 */
export const ITEMS: readonly StatementType[] = [
  statement(
    'PlaceItem',
    [
      'place item {item} at {place}[ (marker|questmarker) {marker}]',
      'place item {item} at {place} anymarker',
    ],
    {
      role: 'action',
      run({ item, place, marker }, quest) {
        const thing = quest.getItem(item);
        if (!thing || !quest.getPlace(place)) return;
        // Without a marker number, and for `anymarker`, this is -1, which means the first free
        // marker.
        thing.marker = marker;
        quest.moveItem(thing, `place ${place}`);
      },
    },
  ),
  statement('GetItem', ['get item {item}[ saying {message}]'], {
    role: 'action',
    run({ item, message }, quest) {
      const thing = quest.getItem(item);
      if (!thing) return;
      quest.moveItem(thing, 'pack');
      quest.say(message);
    },
  }),
  statement('GivePcNothing', ['give pc nothing'], {
    role: 'action',
    run(_, quest) {
      quest.won = true;
      quest.say(1004);
    },
  }),
  statement('GivePcQuietly', ['give pc {item} notify {message}', 'give pc {item} silently'], {
    role: 'action',
    run({ item, message }, quest) {
      const thing = quest.getItem(item);
      if (thing) quest.moveItem(thing, 'pack');
      // `silently` leaves `message` at 0, so only the `notify` form can write down a letter.
      if (message > 0) quest.writeDownLetter(item);
      quest.say(message);
    },
  }),
  statement('GivePc', ['give pc {item}'], {
    role: 'action',
    run({ item }, quest) {
      const thing = quest.getItem(item);
      if (thing) {
        thing.permanent = true;
        quest.moveItem(thing, 'pack');
      }
      quest.won = true;
      quest.say(1004);
    },
  }),
  statement('GiveItem', ['give item {item} to {target}'], {
    role: 'action',
    run({ item, target }, quest) {
      const thing = quest.getItem(item);
      if (!thing) return;
      // A target that is neither a foe nor a person leaves the item where it is.
      if (quest.getFoe(target)) quest.moveItem(thing, `foe ${target}`);
      else if (quest.getPerson(target)) quest.moveItem(thing, `person ${target}`);
    },
  }),
  statement('TakeItem', ['take {item} from pc[ saying {message}]'], {
    role: 'action',
    run({ item, message }, quest) {
      const thing = quest.getItem(item);
      // An item outside the pack also skips the message.
      if (thing?.at !== 'pack') return;
      quest.moveItem(thing, null);
      quest.say(message);
    },
  }),
  statement('MakePermanent', ['make {item} permanent'], {
    role: 'action',
    run({ item }, quest) {
      const thing = quest.getItem(item);
      if (thing) thing.permanent = true;
    },
  }),
  statement('UpdateQuestItem', ['update-quest-item {item} Leveled'], {
    role: 'action',
    forEach: true,
    run: ({ item }, quest) => quest.redrawItem(item),
  }),
  statement('PlayerHandsOver', ['player handsover {count} items class {group} subclass {subgroup}'], {
    role: 'action',
    run({ count, group, subgroup }, { host }) {
      // All or nothing: for a count of 3, a player with 2 gives none, and one with 5 gives 3. The
      // line is finished either way.
      if (host.countItems(group, subgroup) >= count) host.takeItems(group, subgroup, count);
    },
  }),
];
