/*
 * Plays short quest scripts in a test game and checks what the player would notice: letters,
 * journal entries, rumours, greetings, hints and outcomes. Most tests hand lines of script to
 * start, then drive the game by clicking people, killing a foe or letting hours pass, and compare
 * message numbers, which stand in for the texts. The later tests work on the engine itself: they
 * load extra scripts, tear quests down and ask whether an ended quest may begin again. State lives
 * in the game that start returns, so the order of deeds within a test matters, while separate
 * calls of start give separate games.
 */
import { expect, it } from 'vitest';
import { nextStep } from '../journal/nextStep';
import { beginsAgain, restartQuest } from '../journal/restart';
import type { Outcome } from '../questHost';
import { questorGreeting, questRumour, questTopics } from '../talk/topics';
import { questSection } from './questSaves';
import { insideOf } from './testGame';
import { PEOPLE, start } from './testQuest';
import { isFromHome } from './whereabouts';

it('neither writes into the journal nor ends before its letter is delivered', () => {
  const play = start(`Clock _late_ 1.00:00

start timer _late_

_late_ task:
log 1012 step 0
give pc _thing_ notify 1011
end quest
`);
  // The host's answer reads this variable at every call, so changing it later in the test is
  // enough to let the letter through.
  let isUnderSky = false;
  Object.assign(play.engine.host, { canBeReached: () => isUnderSky });
  // The clock of one day has run out well within these 48 hours. The log line and the end of the
  // quest stand on either side of the letter in the same task, and both have to wait with it.
  play.wait(48);
  expect([play.heard(), play.quest.log.size, play.game.outcomes]).toEqual(['', 0, []]);
  isUnderSky = true;
  play.wait(1);
  expect([play.heard(), play.game.outcomes.length]).toEqual(['1011', 1]);
});

// The clock of a week is started in two ways: by a task that waits for the player to have the
// item, or by the line just before the letter. Both must count from the delivery.
it.each([
  'have _thing_ set _has_\ngive pc _thing_ notify 1011\n\n_has_ task:\nstart timer _week_',
  'start timer _week_\ngive pc _thing_ notify 1011',
])('a letter that is due on a journey comes at its end, and leaves all its time: %j', (lines) => {
  const play = start(`Clock _due_ 10.00:00
Clock _week_ 7.00:00

start timer _due_

_due_ task:
${lines}

_week_ task:
end quest
`);
  // One wait covers the whole journey of 30 days, and the letter falls due on day 10. If the week
  // counted from then, it would be over on day 17 and the quest would have ended before this
  // check; counted from the arrival, it ends on day 37.
  play.wait(30 * 24);
  expect([play.heard(), play.game.outcomes]).toEqual(['1011', []]);
  play.wait(7 * 24);
  expect(play.game.outcomes.length).toBe(1);
});

it('a reminder that is on its way never comes once the player has done what it asks', () => {
  const play = start(`Clock _late_ 1.00:00

start timer _late_

_late_ task:
change repute with _friend_ by -15
give pc _thing_ notify 1011

_met_ task:
clicked npc _friend_
stop timer _late_
say 1012
`);
  let isUnderSky = false;
  Object.assign(play.engine.host, { canBeReached: () => isUnderSky });
  play.wait(48);
  // The clock has already run out here, so stopping it must also call off the task that is waiting
  // to deliver its letter.
  play.click('_friend');
  isUnderSky = true;
  play.wait(1);
  // No change of repute is recorded either: the line before the letter in the waiting task must
  // not have taken effect on its own.
  expect([play.heard(), play.game.pack, play.game.reputations.size]).toEqual(['1012', [], 0]);
});

it('the journal does not go back to the beginning when a letter is read only after the meeting', () => {
  const entries = (...deeds: ('read' | 'meet')[]) => {
    const { click, quest, use } = start(`get item _thing_
_thing_ used do _read_

_met_ task:
clicked npc _friend_
log 1012 step 1

_read_ task:
log 1011 step 0
`);
    for (const deed of deeds) deed === 'read' ? use('_thing') : click('_friend');
    return [...quest.log.values()].map(({ of }) => of?.message);
  };
  // Reading first gives step 0 and then step 1, so both entries stay. After the meeting has
  // written step 1, reading the letter must not add the earlier step 0.
  expect([entries('read', 'meet'), entries('meet', 'read')]).toEqual([[1011, 1012], [1012]]);
});

it('a saved quest can be won after an update has removed one of its tasks', () => {
  const [click, end] = ['_click_ task:\nclicked npc _giver_\n', 'give pc nothing\nend quest\n'];
  const before = start(`${click}\n_known_ task:\nwhen _click_\n\n_end_ task:\nwhen _known_\n${end}`);
  const after = start(`${click}\n_end_ task:\nwhen _click_\n${end}`);
  // The older script wins by way of _known_, which the newer one lacks. Its save is loaded into
  // the game with the newer script before the click, so that the click has to work on the loaded
  // state.
  questSection(after.engine).load(questSection(before.engine).write());
  after.click('_giver');
  expect(after.game.outcomes).toEqual(['won']);
});

it('a foe who is a person or another foe of the quest has their name in texts, too', () => {
  const people = `${PEOPLE}Foe _rival_ is Knight as _friend_\nFoe _fled_ is Giant as _beast_\n`;
  const { heard, quest } = start('say 1099\n', { people, says: '=rival_ =fled_' });
  expect(heard()).toBe(`${quest.getPerson('_friend')!.name} ${quest.getFoe('_beast')!.name}`);
});

it('people tell how a quest ended, also in the regions where its people live', () => {
  const { engine } = start('start task _end_\n\n_end_ task:\nrumor mill 1011\nend quest\n', {
    people: 'Person _queen_ named Mynisera atHome\n',
  });
  // The defaults turn a quest that has not ended into empty lists, so the expectations below fail
  // with a readable difference instead of an exception.
  const [{ rumours = [], regions = [] } = {}] = engine.ended;
  expect(rumours.map(({ lines }) => lines[0]?.text)).toContain('1011');
  expect(regions).toContain(engine.host.findIndividual(366)?.site?.regionName);
});

it.each([
  ['only has to report it', 'hide npc _friend_', '1007'],
  ['has to bring somebody home', 'add _friend_ face', '1005'],
])('rumours after the deed, when the player %s', (_, line, rumour) => {
  const { engine, click } = start(`
	create npc _friend_

_deed_ task:
	clicked npc _friend_
	${line}

_click_ task:
	clicked npc _giver_

_paid_ task:
	when _click_ and _deed_
	give pc _gold_
	end quest
`);
  // The giver has not been clicked yet, so _paid_ cannot run and the quest is still going on when
  // the rumour is asked for.
  click('_friend');
  expect(questRumour(engine, 'Vidadadi')?.lines[0]?.text).toBe(rumour);
});

it('an old letter leaves the journal with the last entry of its quest', () => {
  const { quest, click } = start(
    `log 1010 step 0
log 1011 step 1
give pc _note_ notify 1012

_first_ task:
clicked npc _friend_
remove log step 0

_second_ task:
clicked npc _giver_
remove log step 1
`,
    { people: `${PEOPLE}Item _note_ letter used 1020\n` },
  );
  const entries = () => [...quest.log.values()].map(({ of }) => of?.message);
  click('_friend');
  // Step 0 is gone, but the text of the letter stays as long as step 1 does. Removing step 1 must
  // then take the letter along.
  expect(entries()).toEqual([1011, 1020]);
  click('_giver');
  expect(entries()).toEqual([]);
});

it('people speak only of the end of a quest that has paid, even if it still runs', () => {
  const { engine, kill } = start(
    'place foe _beast_ at _house_\n\n_dead_ task:\nkilled 1 _beast_\ngive pc nothing\n',
    { people: `${PEOPLE}Person _hunter_ group Resident1 anyInfo 1020 rumors 1021\n` },
  );
  const topics = () => questTopics(engine).map(({ symbol }) => symbol);
  // One call gives a single rumour, so twenty are gathered in a set, which must hold exactly the
  // expected ones.
  const rumours = () =>
    new Set(Array.from({ length: 20 }, () => questRumour(engine, 'Vidadadi')?.lines[0]?.text));
  expect([topics(), rumours()]).toEqual([['_hunter'], new Set(['1005', '1021'])]);
  kill();
  // The script has no line that ends the quest, so only the payment can have silenced the hunter
  // and changed the rumour.
  expect([topics(), rumours()]).toEqual([[], new Set(['1007'])]);
});

// The columns are the deeds (k kills the foe, w clicks the friend), the rumour while the quest
// runs, the rumour after it, and the giver's greeting.
it.each([
  ['lives on in rumours if the player did not kill it', '', '1005', '1006', '1009'],
  ['is dead in rumours, whether or not the player comes back in time', 'k', '1007', '1007', '1008'],
  ['that is dead is no success if the player has woken the sleeper', 'kw', '1005', '1006', '1009'],
])('a foe %s', (_, deeds, before, after, greeting) => {
  const logic = `
	start timer _limit_

_limit_ task:
	end quest

_dead_ task:
	killed 1 _beast_

_click_ task:
	clicked npc _giver_

_woken_ task:
	clicked npc _friend_

_paid_ task:
	when _click_ and _dead_ and not _woken_
	give pc _gold_
	end quest
`;
  const play = start(logic, { people: `${PEOPLE}Clock _limit_ 1.00:00\n` });
  if (deeds.includes('k')) play.kill();
  if (deeds.includes('w')) play.click('_friend');
  expect(questRumour(play.engine, 'Vidadadi')?.lines[0]?.text).toBe(before);
  // The limit of one day passes without a click on the giver, so the outcome is lost in all three
  // cases. With the foe dead and the friend left alone, the texts are still those of a success,
  // 1007 and 1008; waking the friend rules out _paid_ and brings back 1006 and 1009.
  play.wait(25);
  const [ended] = play.engine.ended;
  const said = [...(ended?.rumours ?? []), ended?.greeting].map((text) => text?.lines[0]?.text);
  expect([ended?.outcome, ...said]).toEqual(['lost', after, greeting]);
});

it.each([
  ['during', ''],
  ['after', 'end quest\n'],
])('a giver does not greet the player with an entry of the journal %s the quest', (_, end) => {
  const { click, engine } = start(
    `log 1008 step 0\n\n_paid_ task:\nclicked npc _giver_\ngive pc _gold_\n${end}`,
  );
  click('_giver');
  expect(questorGreeting(engine, 'smith')).toBeNull();
});

it('a person hidden by one quest stays at home while another quest waits for them', () => {
  const people = 'Person _queen_ named Mynisera atHome\n';
  const hides = start('hide npc _queen_\n', { people }).quest;
  const waits = start('_word_ task:\nclicked npc _queen_\nsay 1011\n', { people });
  const { npc } = hides.getPerson('_queen')!;
  // Whether the person is away depends on all the quests passed in: the hiding one alone takes
  // them from home, but one that still waits for a click on them outweighs it. Once that click has
  // happened, the hiding counts again.
  expect([isFromHome(npc, [hides]), isFromHome(npc, [hides, waits.quest])]).toEqual([true, false]);
  waits.click('_queen');
  expect(isFromHome(npc, [hides, waits.quest])).toBe(true);
});

it.each([
  ['leads to a court', '', 'speak'],
  ['does not lead to somebody who is hidden', 'hide npc _queen_\n', undefined],
])('the quest hint %s', (_, logic, deed) => {
  const people = 'Person _queen_ named Mynisera atHome\n';
  const { quest } = start(`${logic}\n_paid_ task:\nwhen Mynisera is available\ngive pc nothing\n`, {
    people,
  });
  expect(nextStep(quest)?.deed).toBe(deed);
});

it('a person whom two quests have put into two houses gets only what belongs to the house', () => {
  const errand =
    'get item _thing_\nplace npc _lady_ at _house_\n\n_met_ task:\ntoting _thing_ and _lady_ clicked\n';
  const people = 'Item _thing_ trinket\nPerson _lady_ named Mynisera\nPlace _house_ remote house1\n';
  const { engine, game, quest, click } = start(errand, { people });
  // A second run of the same script has its own _house_ but the same person, so a click must count
  // only for the run whose house the player is in.
  const other = engine.startQuest('T')!;
  const isMet = () => [quest, other].map((one) => one.isSet('_met'));
  game.place = insideOf(other.getPlace('_house')!.siteDetails);
  click('_lady');
  expect(isMet()).toEqual([false, true]);
  game.place = insideOf(quest.getPlace('_house')!.siteDetails);
  click('_lady');
  expect(isMet()).toEqual([true, true]);
});

it('a person without a home does not speak for a quest that has not placed them yet', () => {
  const people = 'Person _rebel_ named Baltham_Greyman\nPlace _house_ remote house1\nClock _later_ 1.00:00\n';
  const logic = `start timer _later_

_later_ task:
place npc _rebel_ at _house_

_met_ task:
clicked npc _rebel_
say 1011
`;
  const { click, go, heard, wait } = start(logic, { people });
  // This click comes before the quest has placed the person. It must neither be answered now nor
  // be remembered for later.
  click('_rebel');
  expect(heard()).toBe('');
  wait(25);
  go('_house');
  click('_rebel');
  expect(heard()).toBe('1011');
});

it.each([
  ['a lost quest', 'S0000003', ['lost'], [true]],
  ['only its last run', 'S0000003', ['lost', 'lost'], [false, true]],
  ['not after it was won', 'S0000003', ['lost', 'won'], [false, false]],
  ['not an ordinary quest', 'M0B00Y00', ['lost'], [false]],
] as const)('can be restarted: %s', (_, key, outcomes, expected) => {
  const told = { title: '', questor: '', regionName: '', greeting: null, rumours: [], endedAt: 0 };
  // The index serves as uid, so the runs are listed from oldest to newest. With two losses only
  // the second may begin again, and a win rules out the loss before it.
  const ended = outcomes.map((outcome: Outcome, uid) => ({ ...told, uid, key, outcome }));
  expect(ended.map((one) => beginsAgain(one, ended))).toEqual(expected);
});

it.each([
  ['a flag of another quest', 'end quest'],
  ['a clock that such a flag has started', 'start timer _late_\n\n_late_ task:\nend quest'],
])('a quest that the story has left behind is over, and cannot be restarted: %s', (_, logic) => {
  const { engine, wait } = start(
    `FinishedMantellanCrux _past_\n${logic}\n\n_paid_ task:\nclicked npc _giver_\ngive pc _gold_\nend quest\n`,
    { people: 'Item _gold_ gold\nPerson _giver_ group Questor\nClock _late_ 1.00:00\n' },
  );
  engine.raiseFlag(36);
  wait(25);
  // The key is replaced by one of the same form as the restartable quests above, since an ordinary
  // key would be refused anyway and would prove nothing about the verdict.
  const ended = { ...engine.ended[0]!, key: 'S0000009' };
  expect([ended.verdict, beginsAgain(ended, [ended])]).toEqual(['over', false]);
});

it('after a refusal at court, the court offers the quest again', () => {
  const { engine } = start('');
  const offer =
    'QRC:\n\nMessage:  1011\nWell?\n\nQBN:\n\tprompt 1011 yes _yes_ no _no_\n\n_yes_ task:\n\tgive pc nothing\n\n_no_ task:\n\tend quest\n';
  const courts = `QRC:

QBN:

_call_ task:
	when Medora is available

LiftedCurse _late_

_asks_ task:
	when _call_ and not _late_
	start quest 3 3
	unset _call_
`;
  engine.library.loadQuestPack({ scripts: { 'S0000003.txt': offer, 'S0000999.txt': courts } });
  engine.startQuest('S0000999');
  // Talking sets _call_, which lets _asks_ start the quest if the court is willing. The result is
  // the running offer, or undefined if none was made.
  const call = () => {
    engine.beginTalk(363);
    return engine.running('S0000003');
  };
  engine.tearDown(call()!);
  expect(call()).toBeUndefined();
  // The story itself cannot: no court offers the same quest twice.
  expect(restartQuest(engine, engine.running('S0000999')!.uid).ok).toBe(false);
  expect(restartQuest(engine, engine.ended[0]!.uid).ok).toBe(true);
  // With the court's script running, a restart does not start the quest itself. It only lets the
  // court offer it again at the next talk, and the same ended run cannot be restarted twice.
  expect(engine.running('S0000003')).toBeUndefined();
  expect(beginsAgain(engine.ended[0]!, engine.ended)).toBe(false);
  engine.tearDown(call()!);
  engine.running('S0000999')!.setTask('_late');
  // Once _late_ is set, _asks_ can no longer come true, so no court would make the offer and the
  // restart is refused.
  expect(restartQuest(engine, engine.ended[1]!.uid).ok).toBe(false);
});

it('pays for a lost main quest once, and never restarts one that was won', () => {
  const { game, engine } = start('');
  const link = `QRC:

QBN:
Item _purse_ gold range 100 to 100
Item _token_ trinket
Clock _late_ 1.00:00

	start timer _late_
	get item _purse_
	give pc _token_ silently
	make _token_ permanent

_late_ task:
	end quest
`;
  engine.library.loadQuestPack({ scripts: { 'S0000003.txt': link } });
  const owned = () => [game.purse, game.pack.length];
  const lose = () => {
    // Two days are more than the quest's clock of one day, so passing the time ends the run as
    // lost.
    game.minutes += 2 * 1440;
    engine.passTime();
  };
  engine.startQuest('S0000003');
  lose();
  const once = owned();
  expect(once).toEqual([1100, 1]);
  expect(restartQuest(engine, engine.ended.at(-1)!.uid).ok).toBe(true);
  lose();
  // The first run added 100 gold and left the permanent token in the pack. A second payment would
  // show as 1200 gold or two items.
  expect([owned(), engine.ended.length]).toEqual([once, 2]);
  restartQuest(engine, engine.ended.at(-1)!.uid);
  const last = engine.running('S0000003')!;
  // The run is marked as won before it is torn down, so that it ends as a win and the quest can no
  // longer be started.
  last.won = true;
  engine.tearDown(last);
  expect(engine.startQuest('S0000003')).toBeNull();
});
