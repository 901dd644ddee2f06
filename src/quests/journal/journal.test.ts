/*
 * Tests the journal and the talk about quests against a real engine, with a simulated game as its
 * host. Scripts are loaded as text, then clicks, kills, waiting and saving drive the quest, and
 * the tests read the outcome from journal models, deadlines, topics, rumours and offers. Tests of
 * whole quests build on `begin` and `running`; those about a single piece of logic pass a fragment
 * to `start`. Hunts are the exception to fresh state, as their owner is registered for the whole
 * module and has to be disconnected again.
 */
import { describe, expect, it, vi } from 'vitest';
import gentleman from '../../../data/quests/classic/A0C01Y06.txt?raw';
import pearl from '../../../data/quests/classic/O0B2XY09.txt?raw';
import boast from '../../../data/quests/classic/O0B10Y07.txt?raw';
import { QuestEngine } from '../machine/engine';
import { syncQuestItems } from '../machine/questPack';
import { questSection } from '../machine/questSaves';
import { completeHost, TestGame } from '../machine/testGame';
import { PEOPLE, start } from '../machine/testQuest';
import { QuestLibrary } from '../script/library';
import { openOffers } from '../talk/offers';
import {
  answerTopic,
  mentionedSites,
  questorGreeting,
  questRumour,
  questTopics,
  siteLeftOut,
  wayQuestion,
} from '../talk/topics';
import { abandonHunt, huntEntries, registerHuntJournal } from './hunts';
import { journalActions } from './journalActions';
import { type FinishedEntry, journalModel } from './journalModel';
import { notebookPlaceLine } from './notebook';
import { clockIsDeadline, taskFailsQuest, taskIsUsed, timeLeftOf } from './taskAnalysis';

/**
 * Clicking `_friend_` while carrying the box wins. `_limit_` ends the quest after 2 days, or 2880
 * minutes, while `_other_` runs out after 1 day and merely costs reputation through `_shame_`. The
 * dialog link hides the box as a topic until message 1011 has named it.
 */
const SCRIPT = `DisplayName: The Locked Box

QRC:

Message:  1006
It is still locked.

Message:  1007
It is open.

Message:  1008
You again, with the box!

Message:  1010
Deliver it.

Message:  1011
_friend_ has a _box_.

Message:  1012
The _box_ is empty.

QBN:
Item _box_ trinket anyInfo 1012
Person _giver_ group Questor
Person _friend_ group Resident1 local anyInfo 1011
Clock _limit_ 2.00:00
Clock _other_ 1.00:00

	dialog link for item _box_
	get item _box_
	log 1010 step 0
	start timer _limit_
	start timer _other_

_limit_ task:
	end quest

_done_ task:
	toting _box_ and _friend_ clicked
	give pc nothing
	end quest

variable _other_

_shame_ task:
	when _other_
	change repute with _giver_ by -5
`;

const GIVER = { npc: 'smith', name: 'Orla Fenn', sex: 'female', faction: 41, site: null } as const;

/**
 * The rows differ in one condition or another, so that the offers below can tell them apart. M
 * means member for the guild but male for commoners, and N is for people outside the guild. A
 * small minimum is compared with rank or level, the 40 of V with reputation. The row with a
 * leading minus is off, and GONE has no script.
 */
const LIST = `schema: *name, group, membership, minReq, flag, notes
T, FightersGuild, M, 2, 1, once
U, FightersGuild, N, 0, 0,
V, FightersGuild, M, 40, 0,
W, Commoner, F, 3, 0,
X, Commoners, M, 0, X,
-Y, FightersGuild, N, 0, 0, off
GONE, FightersGuild, M, 0, 0, not written
`;

/**
 * Gives the same script to all keys. With an empty list the library still has its table but no
 * quest can be found, which is how a removed script is simulated.
 */
function begin(scripts: readonly string[] = ['T', 'U', 'V', 'W', 'X', 'Y']) {
  const game = new TestGame();
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: Object.fromEntries(scripts.map((key) => [key, SCRIPT])), list: LIST });
  return { game, library, engine: new QuestEngine(completeHost(game), library) };
}

function running() {
  const { game, engine, library } = begin();
  const quest = engine.setUp('T', GIVER);
  if (!quest) throw new Error('the quest was refused');
  engine.startQuestImmediate(quest);
  return { game, engine, library, quest };
}

describe('a quest whose script is gone', () => {
  it('is kept unchanged, and continues later with its items and remaining time', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { game, engine, quest } = running();
    const saved = questSection(engine).write();
    // The engines share one game, so pack, clock and outcomes carry over from one to the next as
    // they would for a player who loads a save.
    const without = new QuestEngine(completeHost(game), begin([]).library);
    questSection(without).load(saved);
    expect(without.getAllActiveQuestIds()).toEqual([]);
    expect(game.pack.length).toBe(0);
    // 5000 minutes exceed the 2880 of `_limit_`. The quest would be lost on its return if its
    // clock had gone on while the script was absent.
    game.minutes += 5000;
    without.passTime();

    const back = new QuestEngine(completeHost(game), begin().library);
    questSection(back).load(questSection(without).write());
    const store = { pinned: null, unhideQuest: vi.fn() };
    const { ok, text } = journalActions(back, store).reclaim(String(quest.uid));
    expect([ok, text]).toEqual([true, 'Reclaimed: The Locked Box. Its item is back in your pack.']);
    expect(store.unhideQuest).toHaveBeenCalledWith(quest.uid);
    expect(game.pack.length).toBe(1);
    // 2000 minutes let `_other_` run out but stay below the 2880 of `_limit_`, so the quest has to
    // be still open here. The click then wins only because the box is back in the pack.
    game.minutes += 2000;
    back.passTime();
    expect(game.outcomes).toEqual([]);
    back.clickPerson(quest.getPerson('_friend')?.npc ?? '');
    expect(game.outcomes).toEqual(['won']);
  });
});

describe('the journal', () => {
  it('restarts a quest, which stays pinned', () => {
    const { game, engine, quest } = running();
    const store = { pinned: String(quest.uid), unhideQuest: () => {} };
    const { uid } = journalActions(engine, store).restart(quest.uid);
    expect(engine.getAllActiveQuestIds()).toEqual([uid]);
    // A restart gives the quest a new uid, so the pin has to be moved to it. The store keeps it as
    // a string, the engine as a number.
    expect(store.pinned).toBe(String(uid));
    expect(game.pack.length).toBe(1);
    expect(engine.ended).toEqual([]);
  });

  it('gives an advance and reputation only once, however often the quest is restarted', () => {
    const { game, engine, quest } = start(`get item _gold_

_word_ task:
clicked npc _friend_
get item _thing_
make _thing_ permanent
change repute with _friend_ by +10
`);
    // Looks the friend up by uid, because a restarted quest is a new object and may have cast
    // somebody else.
    const talk = (uid: number) => {
      engine.clickPerson(engine.getQuest(uid)?.getPerson('_friend')?.npc ?? '');
      return [game.purse, [...game.reputations.values()], game.pack.length];
    };
    let { uid } = quest;
    const once = talk(uid);
    expect(once).toEqual([expect.toSatisfy((purse) => purse > 1000), [10], 1]);
    const store = { pinned: null, unhideQuest: () => {} };
    for (let time = 0; time < 3; time++) {
      const again = journalActions(engine, store).restart(uid);
      uid = again.uid!;
      expect(again.text).toContain('is not paid again');
      // Saving and loading in each round proves that the record of what was already paid is part
      // of the save, not just of the running engine.
      questSection(engine).load(questSection(engine).write());
      expect(talk(uid)).toEqual(once);
    }
  });

  it('restores a lost item', () => {
    const { game, engine } = running();
    // The item vanishes without the quest being told, so `repair` has to notice the gap and report
    // 1 restored item.
    game.hero.items = [];
    syncQuestItems(engine, game.hero);
    expect(journalActions(engine, { pinned: null, unhideQuest: () => {} }).repair()).toBe(1);
    expect(game.pack.length).toBe(1);
  });

  it.each([true, false])(
    'leaves an item to the player who finds it after the end (listed: %s)',
    (isListed) => {
      const { game, engine, quest } = running();
      // The copy is taken before the quest ends, while the item still carries its quest marks. It
      // stands for an item that was lying somewhere else at that time.
      const found = structuredClone(game.hero.items);
      engine.tearDown(quest, isListed);
      game.hero.items = found;
      syncQuestItems(engine, game.hero);
      // `undefined` needs both marks to be gone, and the single entry shows that the item itself
      // was kept. `found` is the hero's own array, so the changes made by the sync are visible
      // here.
      expect(found.map(({ questItem, quest: ref }) => questItem ?? ref)).toEqual([undefined]);
    },
  );

  it('throws for a second quest with the same uid', () => {
    const { engine, quest } = running();
    expect(() => engine.startQuestImmediate(quest)).toThrow(
      'An item with the same key has already been added.',
    );
  });

  // With `not _done_` in the condition, reaching the goal makes the loss impossible. The clock may
  // go on running, but it is no deadline any more.
  const LATE = 'when _limit_ and not _done_';
  const LOSS = 'change repute with _giver_ by -5\nend quest';

  it.each([
    ['another task', `${LATE}\n${LOSS}`],
    ['a task that only leads to the end', `when _missed_\n${LOSS}\n\n_missed_ task:\n${LATE}`],
  ])('finds a deadline in a condition of %s, until the goal is reached', (_, lines) => {
    // `variable _limit_` gives the clock a symbol without actions, so the deadline cannot be read
    // from the clock's own task. In the second case it has to be followed from `_limit_` through
    // `_missed_` to `_late_`.
    const logic = `Clock _limit_ 1.00:00

start timer _limit_

variable _limit_

_late_ task:
${lines}

_done_ task:
clicked npc _friend_
`;
    const { quest, click } = start(logic);
    expect(timeLeftOf(quest)).toBe(1440);
    click('_friend');
    expect(timeLeftOf(quest)).toBeNull();
  });

  it('finds the deadline for the way back, although the one for the way there does not count any more', () => {
    // The two `when` lines are alternatives. After the click `_given_` is set, which rules out the
    // line with `_there_`, so the 2 days of `_back_` remain: 2880 minutes.
    const { quest, click } = start(`Clock _there_ 1.00:00
Clock _back_ 2.00:00

start timer _there_

variable _there_
variable _back_

_late_ task:
when _back_
when _there_ and not _given_
end quest

_given_ task:
clicked npc _friend_
start timer _back_
`);
    click('_friend');
    expect(timeLeftOf(quest)).toBe(2880);
  });

  it('counts the days until a meeting that the journal names, but not until a surprise', () => {
    // `_secret_` would be due first, after 3 days, but only `=later_` appears in a logged message,
    // so 6 days are shown. When they are over, `_later_` starts `_stay_`, whose end closes the
    // quest 2 days later. `wait` takes hours.
    const { quest, wait } = start(
      `start timer _later_
start timer _secret_
log 1099 step 0

_later_ task:
place npc _friend_ at _house_
start timer _stay_

_secret_ task:
create foe _beast_ every 1 minutes 1 times with 100% success

_stay_ task:
end quest
`,
      {
        people: `Clock _later_ 6.00:00\nClock _secret_ 3.00:00\nClock _stay_ 2.00:00\n${PEOPLE}`,
        says: 'My friend comes to _house_ in =later_ days.',
      },
    );
    expect(timeLeftOf(quest)).toBe(6 * 1440);
    wait(6 * 24);
    expect(timeLeftOf(quest)).toBe(2 * 1440);
  });

  it('forgets the deadline of a reward that the giver has refused', () => {
    const { quest, click, hurt } = start(`Clock _reward_ 1.00:00
Clock _end_ 5.00:00

start timer _reward_
start timer _end_

variable _reward_

_end_ task:
end quest

_caught_ task:
injured _beast_

_back_ task:
clicked npc _giver_

_paid_ task:
when not _caught_ and _back_ and not _reward_
give pc _gold_
end quest
`);
    hurt();
    // The injury alone already rules out `_paid_`, yet the day for the reward still counts. It is
    // dropped once the giver has been clicked, and then the 5 days of `_end_` are left.
    expect(timeLeftOf(quest)).toBe(1440);
    click('_giver');
    expect(timeLeftOf(quest)).toBe(5 * 1440);
  });

  it('lists active, ended and hidden quests, with deadlines', () => {
    const { engine, quest } = running();
    // Asks for `values()` on each call, because an iterator can be read only once.
    const shown = (hidden: readonly string[]) =>
      journalModel(
        { active: engine.quests.values(), finished: engine.ended, hidden },
        { timeLeft: timeLeftOf },
      );
    expect(shown([]).active).toMatchObject([{ name: 'The Locked Box', timeLeft: 2880 }]);
    expect(shown([String(quest.uid)])).toMatchObject({ active: [], hidden: [{ id: quest.uid }] });
    // A quest that is won but not over stays in the active list, though nothing can be missed in
    // it any more.
    quest.won = true;
    expect(shown([]).active).toMatchObject([{ timeLeft: null }]);
    expect(clockIsDeadline(quest, '_limit')).toBe(true);
    expect(clockIsDeadline(quest, '_other')).toBe(false);
    expect(taskFailsQuest(quest, '_limit')).toBe(true);
    expect(taskFailsQuest(quest, '_done')).toBe(false);
    // `_other_` does not fail the quest, but it counts as used because `_shame_` waits for it.
    expect(taskIsUsed(quest, { symbol: '_other' })).toBe(true);
  });

  it('stores the messages and a verdict: choice, failure, or neither if the giver is pleased', () => {
    // Plays the script to its end with one line swapped in and returns the verdict with the
    // messages, newest first. `_sold_` adds a reward that no run reaches, since `_never_` stays
    // unset. For `wait`, the swapped line is just a filler.
    const ending = (task: string) => {
      const { engine, click, wait } = start(`Clock _limit_ 2.00:00

log 1003 step 0
start timer _limit_
create npc _friend_

_limit_ task:
end quest

_done_ task:
clicked npc _friend_
say 1011
${task === 'wait' ? 'say 1012' : task}
end quest

_sold_ task:
when _never_
give pc nothing

variable _never_
`);
      questSection(engine).load(questSection(engine).write());
      // 50 hours are more than the 2 days of `_limit_`, so the quest ends without the click and
      // 1011 is never said.
      if (task === 'wait') wait(50);
      else click('_friend');
      const [{ verdict, pages }] = journalModel({
        active: [],
        finished: engine.ended,
        hidden: [],
      }).finished as [FinishedEntry];
      return [verdict, pages.flat().join()];
    };
    expect(ending('get item _gold_')).toEqual(['otherwise', '1011,1003']);
    expect(ending('change repute with _giver_ by +2')).toEqual(['over', '1011,1003']);
    // Here the giver loses reputation while the friend, added as a second questor, gains some.
    // That counts as a choice, unlike the case above in which the giver is pleased.
    const betrayal = 'add _friend_ as questor\nchange repute with _friend_ by +2\n';
    expect(ending(`${betrayal}change repute with _giver_ by -2`)).toEqual(['otherwise', '1011,1003']);
    expect(ending('give pc _gold_')).toEqual(['won', '1004,1011,1003']);
    expect(ending('wait')).toEqual(['lost', '1003']);
  });

  it("an ending is the player's choice, even if the last task only combines several endings", () => {
    // `_end_` itself mentions only `_either_`. The verdict has to be traced back over `_either_`
    // to `_sold_`, where the click is.
    const { engine, click } = start(`create npc _friend_

_sold_ task:
clicked npc _friend_
change repute with _friend_ by +2

_either_ task:
when _sold_

_end_ task:
when _either_
end quest

_paid_ task:
when _never_
give pc nothing

variable _never_
`);
    click('_friend');
    expect(engine.ended.map(({ verdict }) => verdict)).toEqual(['otherwise']);
  });

  it('passes hunts to their owner', () => {
    const abandon = vi.fn(() => true);
    const hunts = () => [{ id: '42', name: 'Bounty', text: '' }];
    registerHuntJournal({ hunts, abandon });
    expect(huntEntries().map(({ id }) => id)).toEqual(['hunt:42']);
    expect([abandonHunt('hunt:42'), abandonHunt('42'), abandonHunt(42)]).toEqual([true, false, false]);
    // The owner sees its own id without the prefix, and just once: the bare '42' and the number 42
    // are turned away before they reach it.
    expect(abandon.mock.calls).toEqual([['42']]);
    // The owner lives in a module variable, so disconnecting it also keeps it out of later tests.
    registerHuntJournal(null);
    expect(abandonHunt('hunt:42')).toBe(false);
  });
});

describe('what people say', () => {
  it('a hidden topic appears after an answer has named it', () => {
    const { engine, quest } = running();
    const topics = () => questTopics(engine).map(({ symbol }) => symbol);
    expect(topics()).toEqual(['_friend']);
    answerTopic(engine, { uid: quest.uid, symbol: '_friend' });
    // The answer was message 1011, which names `_box_` and thereby lifts the dialog link.
    expect(topics()).toEqual(['_box', '_friend']);
  });

  it.each([
    ['alone', null],
    ['with friends', { id: 'ours', self: 'ann', turn: 0, parts: {}, told: {}, picks: 0, kills: {} }],
  ])('a player who asks %s soon hears a hint, and nothing twice', (_, together) => {
    const idle = Array.from({ length: 9 }, (__, at) => `Idle talk ${at}.`);
    const { engine, quest } = start('dialog link for location _cave_\n', {
      people: 'Person _ann_ group Resident1 local anyInfo 1099\nPlace _cave_ remote dungeon\n',
      says: [...idle, 'Look in ___cave_.'].join('\n<--->\n'),
    });
    quest.together = together;
    const ask = () => answerTopic(engine, { uid: quest.uid, symbol: '_ann' })?.lines[0]?.text;
    const first = [ask(), ask()];
    expect(quest.known).toContain('_cave');
    // Nine idle texts and one hint make ten variants. Ten questions must give ten different
    // answers, and the check before this one demands the hint among the first two.
    expect(new Set([...first, ...Array.from({ length: 8 }, ask)]).size).toBe(10);
  });

  it('the dead are no topic, and rumours tell of their end while the quest goes on', () => {
    // Only the part after `QBN:` is taken from the real script. `start` supplies the messages,
    // whose text is simply their number, so the expected rumours are numbers too. The same is done
    // with the other two classic quests.
    const { engine, click, kill } = start(gentleman.slice(gentleman.indexOf('QBN:') + 4), { people: '' });
    const topics = () => questTopics(engine).map(({ symbol }) => symbol);
    const rumours = () =>
      new Set(Array.from({ length: 20 }, () => questRumour(engine, 'Vidadadi')?.lines[0]?.text));
    expect([topics(), rumours()]).toEqual([['_master'], new Set(['1005', '1021'])]);
    click('_master');
    kill('_mmaster');
    expect([topics(), rumours()]).toEqual([[], new Set(['1007'])]);
  });

  it('people who accompany the player are neither a topic nor a rumour', () => {
    const logic = 'create npc _ann_\n\n_met_ task:\nclicked npc _ann_\nadd _ann_ face\n';
    const people = 'Person _ann_ group Resident1 local anyInfo 1020 rumors 1021\n';
    const { engine, click } = start(logic, { people });
    const rumours = () =>
      new Set(Array.from({ length: 20 }, () => questRumour(engine, 'Vidadadi')?.lines[0]?.text));
    expect([questTopics(engine).length, rumours()]).toEqual([1, new Set(['1005', '1021'])]);
    // The click runs `add _ann_ face`, which makes her a companion. Her own rumour 1021 disappears
    // and the general 1005 stays.
    click('_ann');
    expect([questTopics(engine).length, rumours()]).toEqual([0, new Set(['1005'])]);
  });

  it('people know of a theft before the thief reports it, and also if that is too late', () => {
    const { engine, quest, wait } = start(pearl.slice(pearl.indexOf('QBN:') + 4), { people: '' });
    const rumours = () =>
      new Set(Array.from({ length: 20 }, () => questRumour(engine, 'Vidadadi')?.lines[0]?.text));
    expect(rumours()).toEqual(new Set(['1005']));
    engine.pickUp(quest.ref('_coastal'));
    expect(rumours()).toEqual(new Set(['1007']));
    // Clock lengths are in minutes and `wait` takes hours, so this waits exactly until the time is
    // up.
    wait(quest.getClock('_traveltime')!.length / 60);
    expect(engine.ended.map(({ outcome }) => outcome)).toEqual(['lost']);
    expect(rumours()).toEqual(new Set(['1007']));
  });

  it.each([
    [true, '1007'],
    [false, '1006'],
  ])('after the ball, people know whether the piece was stolen (%s)', (isStolen, rumour) => {
    const { engine, quest, wait } = start(boast.slice(boast.indexOf('QBN:') + 4), { people: '' });
    if (isStolen) engine.pickUp(quest.ref('_jewelry'));
    wait(quest.getClock('_2palace')!.length / 60);
    expect(questRumour(engine, 'Vidadadi')?.lines[0]?.text).toBe(rumour);
  });

  it('nobody tells the way to a person in a hiding place that the player has to find', () => {
    const { engine, quest } = start('dialog link for location _house_\nplace npc _friend_ at _house_\n');
    quest.known.add('_friend');
    // Knowing of the friend is not enough. The house is behind a dialog link, and its site stays
    // secret until the house is known as well.
    expect(mentionedSites(engine)).toEqual([]);
    quest.known.add('_house');
    expect(mentionedSites(engine).map(({ name }) => name)).toContain(quest.getPerson('_friend')?.name);
    quest.won = true;
    expect(mentionedSites(engine), 'after the reward, with nothing left to do').toEqual([]);
  });

  it('asks once for a place of two quests, and names the towns of two places with one name', () => {
    const { engine, quest } = start('', {
      people: 'Place _one_ remote bank\nPlace _same_ remote bank\nPlace _other_ remote bank\n',
    });
    const { siteDetails: one } = quest.getPlace('_one')!;
    const { siteDetails: other } = quest.getPlace('_other')!;
    const buildingName = 'The Old Vault';
    // `_one` and `_same` share one site and have to merge into a single question. `_other` has the
    // same building name elsewhere, which is why the whole list goes to `wayQuestion`: it adds the
    // town where names collide.
    const sites = { _one: one, _same: one, _other: other };
    for (const [symbol, site] of Object.entries(sites)) {
      quest.resources.set(symbol, { kind: 'Place', symbol, siteDetails: { ...site, buildingName } });
      quest.known.add(symbol);
    }
    const ways = mentionedSites(engine);
    expect(ways.map(({ name, site }) => wayQuestion(name, site, ways))).toEqual([
      `Where do I find the Old Vault, ${one.locationName}?`,
      `Where do I find the Old Vault, ${other.locationName}?`,
    ]);
  });

  it('an answer about somebody in another town is followed by the way there, unless it names the town', () => {
    const logic = 'dialog link for location _house_\nplace npc _friend_ at _house_\n';
    const people = 'Person _friend_ group Resident1 remote anyInfo 1020\nPlace _house_ remote house2\n';
    const { engine, quest, go } = start(logic, { people });
    const { siteDetails } = quest.getPlace('_house')!;
    const topic = { uid: quest.uid, symbol: '_friend' };
    // Returns the site that an answer should have mentioned, or null if there is nothing to add.
    // The cases below change one condition at a time: house unknown, house known, town named in
    // the answer, player already there.
    const site = (answer: string) => siteLeftOut(engine, topic, answer);
    expect(site('North of here.'), 'a hiding place').toBeNull();
    quest.known.add('_house');
    expect(site('North of here.')).toBe(siteDetails);
    expect(site(`North of here, in ${siteDetails.locationName}.`)).toBeNull();
    go('_house');
    expect(site('North of here.'), 'in the same town').toBeNull();
  });

  it('players ask for a palace by its town, as palaces have no name', () => {
    const { quest } = start('place npc _friend_ at _court_\n', {
      people: `${PEOPLE}Place _court_ remote palace\n`,
    });
    const site = {
      ...quest.getPlace('_court')!.siteDetails,
      buildingName: 'Palace',
      locationName: 'Ashford',
    };
    // The name asked for is the building itself in the first question and a person in the second.
    // Only the first needs the town to be understood.
    const questions = [wayQuestion('Palace', site), wayQuestion('Orla Fenn', site)];
    expect(questions).toEqual(['Where do I find the palace of Ashford?', 'Where do I find Orla Fenn?']);
  });

  it("rumours last a week, the questor's greeting a month", () => {
    const { game, engine, quest } = running();
    engine.clickPerson(quest.getPerson('_friend')?.npc ?? '');
    expect(questRumour(engine, 'Vidadadi')?.lines[0]?.text).toBe('It is open.');
    expect(questorGreeting(engine, 'smith')?.lines[0]?.text).toBe('You again, with the box!');
    // 8 days are past the week for rumours but within the month for the greeting. The 23 days
    // added below make 31 and end that too.
    game.minutes += 8 * 1440;
    engine.passTime();
    expect(questRumour(engine, 'Vidadadi')).toBeNull();
    expect(questorGreeting(engine, 'smith')).not.toBeNull();
    game.minutes += 23 * 1440;
    engine.passTime();
    expect(questorGreeting(engine, 'smith')).toBeNull();
  });

  it('rumours speak of the town where the quest was given, even if it ended in a dungeon', () => {
    const { game, engine, quest, kill } = start(
      'rumor mill 1099\n\n_done_ task:\n\tkilled _beast_\n\tgive pc nothing\n\tend quest\n',
      { says: 'Early to bed in %cn, %reg.', without: 1007 },
    );
    // Both the giver's home and the player's position are moved away from Ashford, so neither can
    // supply the right names when the rumour is told.
    quest.getPerson('_giver')!.home = quest.getPlace('_house')!.siteDetails;
    game.place = { ...game.place, insideDungeon: true, townName: 'The Pit', regionName: 'Far Away' };
    kill();
    expect(questRumour(engine, 'Vidadadi')?.lines[0]?.text).toBe('Early to bed in Ashford, Vidadadi.');
  });
});

describe('offers', () => {
  const woman = { level: 5, sex: 'female', rank: null, reputation: 0 } as const;
  // The last column lists the expected quests. A member of rank 0 gets nothing, since U is for
  // outsiders and T needs rank 2. The girl of level 2 misses the 3 that W asks for.
  it.each([
    ['a stranger', 'FightersGuild', woman, 'U'],
    ['a newcomer', 'FightersGuild', { ...woman, rank: 0 }, ''],
    ['a member of rank', 'FightersGuild', { ...woman, rank: 2 }, 'T'],
    ['a member of renown', 'FightersGuild', { ...woman, rank: 2, reputation: 40 }, 'T V'],
    ['a woman', 'Commoners', woman, 'W'],
    ['a man', 'Commoners', { ...woman, sex: 'male' }, 'X'],
    ['a player who wants no adult content', 'Commoners', { ...woman, sex: 'male', wantsAdult: false }, ''],
    ['a girl', 'Commoners', { ...woman, level: 2 }, ''],
  ] as const)('for %s of the %s', (_, group, player, keys) => {
    const { engine } = begin();
    const rows = openOffers(engine, { ...GIVER, group }, player);
    expect(rows.map(({ name }) => name).join(' ')).toBe(keys);
  });

  it('quests that are offered once are not offered again', () => {
    const { engine, quest } = running();
    const member = { ...woman, rank: 2 };
    // At rank 2 without reputation T would be the only offer, as V needs 40, so a count of 0 means
    // that T is withheld, first while it runs and then after it is won.
    const offers = () => openOffers(engine, { ...GIVER, group: 'FightersGuild' }, member).length;
    expect(offers()).toBe(0);
    engine.clickPerson(quest.getPerson('_friend')?.npc ?? '');
    expect(offers()).toBe(0);
  });
});

describe('the notebook', () => {
  const texts = {
    somewhere: (region: string) => `somewhere in ${region}`,
    located: (location: string, region: string) => `${location} in ${region}`,
    here: (where: string) => `${where} (here)`,
    offMap: 'off the map',
  };

  // The columns are the place, its line, the note and the town. A building name alone gives no
  // town, and the note for places off the map needs a location name: with just a region it is left
  // out.
  it.each([
    [{ buildingName: 'The Lantern' }, 'The Lantern', null, null],
    [{ buildingName: 'The Lantern', here: true }, 'The Lantern (here)', null, null],
    [{ regionName: 'Betony' }, 'somewhere in Betony', null, 'somewhere in Betony'],
    [
      { locationName: 'Ash', regionName: 'Betony', onMap: false },
      'Ash in Betony',
      'off the map',
      'Ash in Betony',
    ],
    [{ regionName: 'Betony', onMap: false }, 'somewhere in Betony', null, 'somewhere in Betony'],
  ])('says where %o is', (place, where, note, town) => {
    expect(notebookPlaceLine(place, texts)).toEqual({ where, note, find: null, town });
  });

  it('has no line for a place without a name', () => {
    expect([notebookPlaceLine({ here: true }, texts), notebookPlaceLine(null, texts)]).toEqual([null, null]);
  });
});
