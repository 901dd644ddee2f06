/** Statements for the player's reputation, health and position, and for the world. */

import { wasGainedBefore } from '../machine/gains';
import type { Quest } from '../machine/quest';
import { factionNamed } from '../machine/standing';
import { termsOf } from './operands';
import { type QuestAction, type StatementType, statement } from './statement';

/**
 * A result of true keeps the action running, false ends it. The first run only starts the wait:
 * with 10 minutes and 3 times, begun at minute 100, the sound comes at 110, 120 and 130 at the
 * earliest, and the third one returns false.
 */
function playSound(
  { sound, minutes, times }: { readonly sound: string; readonly minutes: number; readonly times: number },
  quest: Quest,
  { memory }: QuestAction,
): boolean {
  // A sound name missing from the table ends the action at once, without a sound.
  const id = quest.tables.id('sounds', sound);
  if (id === undefined) return false;
  const now = quest.commons.time;
  // Set on the first run only. Without the stored value, each run would begin the wait anew and
  // the sound would never fall due.
  memory['next'] ??= now + minutes;
  memory['left'] ??= times;
  // A sound that falls due during a jump stays due. It then plays once, however many intervals
  // have passed, because the next one is counted from now.
  if (now < memory['next'] || quest.commons.jumping) return true;
  quest.host.playSound(id);
  // At least one minute, or an interval of 0 would leave the sound due again within the same
  // minute.
  memory['next'] = now + Math.max(minutes, 1);
  // With 0 times the first test decides, so the repetition has no end and the counter stays as it
  // is.
  return times === 0 || --memory['left'] > 0;
}

/**
 * Whether a line that concerns one of several friends is for this player: the one whose deed has set its task, or started
 * the clock for which the task waits. That clock runs in each game, and may run out in a friend's first.
 */
function isMeant(quest: Quest, action: QuestAction): boolean {
  const { together } = quest;
  if (!together) return true;
  const task = quest.taskOf(action);
  // Undefined if the action has no task. Then no starter can match, and the last line goes by
  // whether the action is complete.
  const waitsFor = task && termsOf(task).map((term) => term.task);
  // Finds the task that starts a clock named in this task's terms. The player recorded for that
  // task is the same in each game, whichever clock runs out first.
  const starter = [...quest.tasks.values()].find(({ work }) =>
    work.some(
      ({ typeName, fields }) =>
        typeName === 'StartStopTimer' &&
        fields['order'] === 'start' &&
        waitsFor?.includes(`${fields['clock']}`),
    ),
  );
  // Lines of a friend are complete before they run here.
  return starter ? together.parts[`task ${starter.symbol}`]?.by === together.self : !action.isComplete;
}

export const WORLD: readonly StatementType[] = [
  statement(
    'RevealLocation',
    ['reveal {place}[ readmap][ saying {message}]', 'reveal {place} in province {region} at {location}'],
    {
      role: 'action',
      forEach: true,
      // The numbered location and the place are revealed independently, but the message is said
      // only if the place has a site.
      run({ place, message, location }, quest) {
        const site = quest.getPlace(place)?.siteDetails;
        if (location > 0) quest.host.discoverByNumber(location);
        if (site) {
          quest.host.discoverLocation(site);
          quest.say(message);
        }
      },
    },
  ),
  statement('ChangeRepute', ['change repute with {person} by {amount}'], {
    role: 'action',
    forEach: true,
    // The faction is checked first, so a person without one changes nothing and the gain is not
    // looked up.
    run({ person, amount }, quest, action) {
      const faction = factionNamed(quest, person);
      if (faction > 0 && !wasGainedBefore(quest, action)) quest.host.changeReputation(faction, amount);
    },
  }),
  statement('LegalRepute', ['legal repute {amount}'], {
    role: 'action',
    forEach: true,
    run({ amount }, quest, action) {
      if (!wasGainedBefore(quest, action)) quest.host.changeLegalRep(amount);
    },
  }),
  statement('MakePcIll', ['make pc ill with {disease}[ saying {message}]'], {
    role: 'action',
    // An unknown disease gives neither the illness nor the message.
    run({ disease, message }, quest) {
      const id = quest.tables.id('diseases', disease);
      if (id === undefined) return;
      quest.host.makeIll(id);
      quest.say(message);
    },
  }),
  statement('Cure', ['cure {disease}'], {
    role: 'action',
    forEach: true,
    run({ disease }, quest) {
      // The two curses go to the host by name. Other diseases are looked up for their number, and
      // unknown ones are ignored.
      const isCurse = disease === 'vampirism' || disease === 'lycanthropy';
      const illness = isCurse ? disease : quest.tables.id('diseases', disease);
      if (illness !== undefined) quest.host.cure(illness);
    },
  }),
  statement('TeleportPc', ['teleport pc to {place}', 'transfer pc inside {place} marker {marker}'], {
    role: 'action',
    forEach: true,
    run({ place, marker }, quest, action) {
      // A missing site or a line meant for a friend ends the action before the prison check, so
      // this player's captivity does not hold up a move that concerns someone else.
      const site = quest.getPlace(place)?.siteDetails;
      if (!site || !isMeant(quest, action)) return false;
      // A prisoner is not moved: the quest waits for the release.
      if (quest.host.isHeld()) return true;
      // The move is handed over as a callback and the action ends without waiting for it. Marker 0
      // counts as a marker, only negative values become null.
      quest.commons.defer(() => quest.host.moveTo(site, marker < 0 ? null : marker));
      return false;
    },
  }),
  statement('ReduceFatigue', ['reduce player fatigue by {amount}'], {
    role: 'action',
    run: ({ amount }, quest) => quest.host.reduceFatigue(amount),
  }),
  statement('RaiseTime', ['raise time by {time}'], {
    role: 'action',
    run: ({ time }, quest) => quest.commons.defer(() => quest.host.raiseTime(time)),
  }),
  statement('PlayVideo', ['play video {number}'], {
    role: 'action',
    forEach: true,
    run: ({ number }, quest) => quest.play(number),
  }),
  statement('PlaySong', ['play song {song}'], {
    role: 'action',
    forEach: true,
    run: ({ song }, quest) => quest.host.playSong(song),
  }),
  statement(
    'PlaySound',
    ['play sound {sound} every {minutes} minutes {times} times', 'play sound {sound} {minutes} {times}'],
    { role: 'action', run: playSound },
  ),
  statement(
    'WorldUpdate',
    [
      'worldupdate block {block} at {location} in region {region} variant {variant}',
      'worldupdate building {block} {record} at {location} in region {region} variant {variant}',
    ],
    {
      role: 'action',
      forEach: true,
      run({ block, record, location, region, variant }, quest) {
        // Record 0 is a building too, so only a negative record stands for the whole block.
        const building = record < 0 ? null : record;
        quest.host.updateWorld({ block, record: building, location, region, variant });
      },
    },
  ),
  statement('LeaveShip', ['Leave Ship'], {
    role: 'action',
    run: (_, quest) => quest.commons.defer(() => quest.host.leaveShip()),
  }),
  // Appears in one script and has no effect.
  statement('Location', ['location {place} {number} {again}'], { role: 'action' }),
];
