/*
 * Runs short quest scripts on a test engine and checks what the journal host makes of them: the
 * step on the tracker, the person the compass seeks, the notice of a last day, the goals on the
 * map and the ways in the notes. `start` builds the engine and a quest from a script, and the
 * callbacks given to the journal decide about map, work and duties. `tracked()` sets `goal`,
 * `sought` and `followed`, so tests call it before they read these, or assign them directly.
 */
import { expect, test } from 'vitest';
import { townOf } from '../../quests/machine/testGame';
import { start } from '../../quests/machine/testQuest';
import { QuestJournalHost } from './questJournalHost';

/**
 * Both tasks hang on the clock, so the player has nothing to do. Six hours that end at 18:00 mean
 * that the game starts at noon.
 */
const WAITS = `Clock _tide_ 06:00

log 1030 step 0
start timer _tide_

_thanks_ task:
when _tide_
give pc nothing

_tide_ task:
end quest
`;

test('while a quest can only wait, it stays on the tracker if somebody gave it, and otherwise gives way to work', () => {
  const { engine, quest } = start(WAITS);
  const work = { name: 'Earning a living', text: 'Ask for work', site: null };
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => work,
  );
  journal.noteChange(quest.uid);
  expect(journal.tracked()?.text).toBe('Wait until 18:00');
  // No giver is passed, so with its clock running this quest is no errand, and the work takes its
  // place.
  const found = engine.setUp('T')!;
  engine.startQuestImmediate(found);
  journal.noteChange(found.uid);
  expect(journal.tracked()?.text).toBe(work.text);
  // Without a clock, only the player can find out how it continues.
  for (const one of found.resources.values()) if (one.kind === 'Clock') one.endsAt = null;
  // Without a running clock it counts as an errand even with no giver. The text falls back to the
  // newest entry, with its date cut off.
  expect(journal.tracked()?.text).toBe('1030');
});

test('a main quest that changed does not replace a quest with a deadline, unless it is pinned', () => {
  const { engine } = start(`Clock _day_ 5.00:00

log 1030 step 0
start timer _day_
create npc _friend_

_day_ task:
end quest

_done_ task:
clicked npc _friend_
give pc _gold_
end quest
`);
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  const model = journal.model();
  const letter = { ...model.active[0]!, id: 99, isMainStory: true, timeLeft: null, next: 'Read it' };
  journal.model = () => ({ ...model, active: [...model.active, letter] });
  // No quest in the engine has uid 99, so the letter is not actionable. As a main quest it is also
  // passed over as the last change, and the quest with five days left wins.
  journal.noteChange(99);
  expect(journal.tracked()?.text).toMatch(/^Speak to /);
  journal.pin(99);
  expect(journal.tracked()?.text).toBe('Read it');
});

test('what the player said yes to stays on the tracker when letters come, until they do something else', () => {
  const { engine, quest, click } = start(`create npc _friend_

_done_ task:
clicked npc _friend_
log 1030 step 0
`);
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  // Passes on whether the player caused the change. The click below therefore moves `#chosen`,
  // while a plain `noteChange` moves only `#changed`.
  engine.host.questChanged = (uid) => journal.noteChange(uid, engine.isByPlayer);
  const giver = { npc: 'baker', name: 'Orla Fenn', sex: 'female', faction: 41, site: null } as const;
  const errand = engine.setUp('T', giver)!;
  engine.startQuestImmediate(errand, true);
  journal.noteChange(errand.uid, true);
  journal.noteChange(quest.uid);
  const followed = () => {
    journal.tracked();
    return journal.followed;
  };
  expect(followed()).toBe(errand.uid);
  click('_friend');
  expect(followed()).toBe(quest.uid);
});

// The last column is `sought`: quest uid and symbol for a person of the quest, another form for a
// ruler, and empty if the step names nobody to walk to.
test.each([
  ['a person to speak to', 'create npc _friend_\n', 'clicked npc _friend_', /^1:_friend$/],
  ['a ruler who holds audience', '', 'when Medora is available', /^individual:\d+$/],
  [
    'nobody whom people have to be asked about',
    'dialog link for person _friend_\ncreate npc _friend_\n',
    'clicked npc _friend_',
    /^$/,
  ],
])('the compass leads to %s', (_, beginning, condition, sought) => {
  const logic = `log 1030 step 0\nrumor mill 1099\n${beginning}\n_done_ task:\n${condition}\ngive pc nothing\n`;
  const { engine } = start(logic, { says: '_friend_ is in town.' });
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  expect(journal.tracked()?.text).toMatch(/^(Speak to|Ask people) /);
  expect(journal.sought).toMatch(sought);
});

test('a quest gives way to duties and to work once it has ended, although it was pinned', () => {
  const { engine, quest } = start(WAITS);
  const duty = { name: 'A raid', text: 'Defend the town', site: null, timeLeft: null };
  // The duty is the fifth argument. `tracked()` asks for it only if the pinned quest is not among
  // the active ones.
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
    () => null,
    () => duty,
  );
  journal.pin(quest.uid);
  expect(journal.tracked()?.text).toBe('Wait until 18:00');
  // `pinned` keeps the uid, but the quest has left the active list, so the pin no longer holds
  // back the duty.
  engine.tearDown(quest);
  expect(journal.tracked()?.text).toBe(duty.text);
});

test('a quest that has paid and only waits for its end gives way to others, unless somebody still comes along', () => {
  const { engine, quest, click } = start(`Clock _day_ 1.00:00

log 1030 step 0
start timer _day_
create npc _friend_

_done_ task:
clicked npc _friend_
give pc _gold_

_day_ task:
end quest
`);
  const work = { name: 'Earning a living', text: 'Ask for work', site: null };
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => work,
  );
  journal.noteChange(quest.uid, true);
  expect(journal.tracked()?.text).toMatch(/^Speak to /);
  // The gold marks the quest as won. With no next step and no companion it is settled, and
  // `tracked()` drops it before choosing.
  click('_friend');
  expect(journal.tracked()?.text).toBe(work.text);
  // A companion makes it unsettled again. It was given by somebody, so it holds its place against
  // the work and shows its latest entry.
  quest.getPerson('_friend')!.companion = true;
  expect(journal.tracked()?.text).toBe('1030');
});

test('tells once that the last day of a quest has begun, also if several hours pass at once', () => {
  const { engine, live } = start(`Clock _day_ 2.00:00

log 1030 step 0
start timer _day_
create npc _friend_

_day_ task:
end quest

_done_ task:
clicked npc _friend_
end quest
`);
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  // Hours add up: 48, 25, 20 and 15 remain. Only the third call sees the time fall from at least
  // 24 hours to less. The call at 0 hours is needed as well, since a quest without an earlier
  // reading counts as 0 and is not told.
  const told = [0, 23, 5, 5].map((hours) => {
    live(hours);
    return journal.onLastDay().length;
  });
  expect(told).toEqual([0, 0, 1, 0]);
});

test('the map shows where the other quests lead, once for each town, and only places that it has', () => {
  const { engine, quest } = start(`Place _far_ remote tavern

log 1030 step 0
pc at _far_ set _there_

_there_ task:
give pc _gold_
end quest
`);
  let isOnMap = true;
  const journal = new QuestJournalHost(
    engine,
    () => isOnMap,
    () => null,
  );
  const site = quest.getPlace('_far')!.siteDetails;
  journal.noteChange(quest.uid);
  // Assigned by hand, as `tracked()` is not called here. A site on the same map id as the goal is
  // left out.
  journal.goal = site;
  expect(journal.otherGoals).toEqual([]);
  journal.goal = null;
  expect(journal.otherGoals).toEqual([site]);
  isOnMap = false;
  expect(journal.otherGoals).toEqual([]);
});

test('the notes tell the way to a place from where the player is now', () => {
  const { engine, game, quest } = start('log 1030 step 0\ncreate npc _friend_\n');
  quest.known.add('_house');
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  const ways = () => journal.model().active[0]!.places.map(({ find }) => find);
  // Null because the player is on the same map id as the house. The way is worked out anew for
  // each model.
  expect(ways()).toEqual([null]);
  game.place = townOf(2000);
  engine.handle();
  expect(ways()).toEqual(['3 days to the north-west.']);
});

test.each([
  [0.1, /^Not far to the /],
  [0.9, /^A day to the /],
  [1.1, /^2 days to the /],
])('the journal gives a way of %f days in whole days, as offers and the travel map do', (days, way) => {
  const { engine, quest } = start('log 1030 step 0\nplace foe _beast_ at _cave_\n');
  quest.known.add('_cave');
  engine.host.daysTo = () => days;
  const journal = new QuestJournalHost(
    engine,
    () => true,
    () => null,
  );
  expect(journal.model().active[0]?.places[0]?.find).toMatch(way);
});
