/*
 * Tests the quest scripts and the engine that plays them, from single faults in a text up to whole
 * plays of all quests. The packs are loaded once and shared, while the story tests build their own
 * game and engine, so that no play can change another. These tests go one way: start or set up a
 * quest, change the time, place or purse of the game, call the engine so that it can react, and
 * then read the journal, the hint or the state of a person or thing. The game must be changed
 * before the engine is called, since the engine works from what the game says at that moment.
 */
import { describe, expect, it, vi } from 'vitest';
import { MINUTES_PER_DAY } from '../../src/core/clock';
import { seededRandom } from '../../src/core/random';
import { npcOfIndividual } from '../../src/quests/individuals';
import { nextStep } from '../../src/quests/journal/nextStep';
import { restartQuest } from '../../src/quests/journal/restart';
import { timeLeftOf } from '../../src/quests/journal/taskAnalysis';
import { QuestEngine } from '../../src/quests/machine/engine';
import type { Quest } from '../../src/quests/machine/quest';
import { makeQuestItem } from '../../src/quests/machine/questItems';
import { questSection, questsOfHeir } from '../../src/quests/machine/questSaves';
import { completeHost, insideOf, TestGame, townOf } from '../../src/quests/machine/testGame';
import { standsAt } from '../../src/quests/machine/whereabouts';
import type { QuestRef, SiteQuery } from '../../src/quests/questHost';
import { storyKey } from '../../src/quests/script/definition';
import { QuestLibrary } from '../../src/quests/script/library';
import { QuestTables } from '../../src/quests/script/tables';
import { answerTopic, questRumour, questTopics } from '../../src/quests/talk/topics';
import { drawName } from '../../src/rules/character/names';
import { findCarelessFaults } from './careless';
import { checkPacks } from './checkPacks';
import { checkScript } from './checkScript';
import { judgeQuest } from './judgeQuest';
import { loadPacks } from './packs';
import { playQuest, QUESTOR } from './playQuest';
import { playStory } from './playStory';
import { findSharingFaults } from './playTogether';

/**
 * Loaded while the tests are being collected, not in a hook, because the last test takes its cases
 * from `library.keys` and `it.each` needs them before any test runs.
 */
const { library, files } = loadPacks();

/**
 * The text that the table below damages, one row at a time. The pieces named there must stay in it
 * word for word, and if a piece occurs more than once, the first place is the one that changes.
 */
const VALID_SCRIPT = `Quest: T

QRC:

Message:  1011
<ce>%pcf, _friend_ waits in __house_ for =time_ days.

QBN:
Person _friend_ group Resident1 local
Place _house_ local house2
Place _yard_ remote graveyard
Clock _time_ 1.00:00
Foe _rat_ is Giant_rat

--	Quest start-up:
	start timer _time_
	place foe _rat_ at _house_
	pc at _yard_ set _click_

_time_ task:
	end quest

_click_ task:
	clicked npc _friend_ say 1011
`;

/**
 * A row holds a part of the expected report, a piece of the valid script and what replaces it. In
 * the row for `%G`, the narration names `_friend` and the speech then begins with the code: no
 * name has been said inside the speech, so the last name of both differs from the last name there,
 * and the report says whom the code means.
 */
const faults: readonly (readonly [fault: string, valid: string, damaged: string])[] = [
  ['no statement is written "plcae foe', 'place foe', 'plcae foe'],
  ['there is no message 1012', 'say 1011', 'say 1012'],
  ['there is a message 1011 already', 'QBN:', 'Message:  1011\nAgain\n\nQBN:'],
  ['looks like the head of a message', 'QBN:', 'Message 1020\nText\n\nQBN:'],
  ['QuestFail is message 1003', 'QBN:', 'QuestFail:  [1004]\nText\n\nQBN:'],
  ['is read as a comment', '\nQBN:', '-- Yours, Mara\n\nQBN:'],
  ['is no code', '%pcf', '%xyz'],
  ['write "the %t"', '%pcf, ', '%t says that '],
  ['%di cannot begin a sentence', 'days.', 'days. %di of here.'],
  ['%g comes before any name', '%pcf', '%g'],
  ['%G means _friend', '_friend_ waits', 'says _friend_. "%G waits'],
  ['"she" may mean _friend, a man or a woman', '_friend_ waits', '_friend_ says that she waits'],
  ['may have a plural name', '\nQBN:', 'The _gear_ is gone.\n\nQBN:\nItem _gear_ armor'],
  ['names nothing', '__house_', '__hosue_'],
  ['asks a clock', '=time_', '_time_'],
  ['there is no task _clik', 'set _click_', 'set _clik_'],
  ['_frend is not declared', 'clicked npc _friend_', 'clicked npc _frend_'],
  ['_friend is a person, not a foe', 'place foe _rat_', 'place foe _friend_'],
  ['no table has "Giant_cat"', 'Giant_rat', 'Giant_cat'],
  ['is outdoors', 'at _house_', 'at _yard_'],
  ['is outdoors', 'local house2', 'permanent Castle_Necromoghan'],
  ['differ in letter case', 'Foe _rat_', 'Foe _House_'],
  ['is declared twice', 'Foe _rat_', 'Foe _house_'],
  ['nothing sets the task _lost', '_click_ task', '_lost_ task:\n\tsay 1011\n\n_click_ task'],
  ['do not mix', 'clicked npc _friend_', 'when _time_ and _click_ or _time_\n\tclicked npc _friend_'],
  ['nothing is called "S0000042"', 'end quest', 'start quest S0000042\n\tend quest'],
  ['the quest never ends', 'end quest', 'say 1011'],
  [
    '_friend is not there yet',
    'end quest',
    'create npc _friend_\n\n_early_ task:\n\twhen _click_ and not _time_\n\tsay 1011\n\tend quest',
  ],
  ['a courier brings _note', 'end quest', 'end quest\n\tget item _note_\n\nItem _note_ letter used 1011'],
  ['"in" is no option here', 'local house2', 'local house2 in town'],
  ['it lacks the line "QRC:"', 'QRC:', 'QCR:'],
];

describe('checkScript', () => {
  // `hasScript` denies everything, so a script that starts another quest is told that nothing is
  // called so. That is what the row with `S0000042` relies on.
  const check = (text: string) =>
    checkScript('T', text, { tables: new QuestTables(), hasScript: () => false }).map((fault) => fault.text);

  it('finds no faults in a valid script', () => expect(check(VALID_SCRIPT)).toEqual([]));

  it.each(faults)('finds: %s', (fault, valid, damaged) => {
    // Guards the table itself: if the piece were gone, `replace` would change nothing, and the
    // next line would fail without showing that the row is out of date.
    expect(VALID_SCRIPT).toContain(valid);
    // Looks for the fault within all reports joined, since one damage may cause several: a renamed
    // symbol can be missed in more than one line.
    expect(check(VALID_SCRIPT.replace(valid, damaged)).join('\n')).toContain(fault);
  });
});

describe('judgeQuest', () => {
  // A quest that can be won as it stands: the player kills the rat in the cave and gets the gold
  // before the 12 days are over. Nothing raises `_blessed_`, so a script that waits for it instead
  // of the kill has no way to be won.
  const ERRAND = `QRC:

QuestorOffer:  [1000]
Will you?

QBN:
Item _gold_ gold
Clock _time_ 12.00:00
Place _cave_ remote dungeon
Foe _rat_ is Giant_rat

	start timer _time_
	place foe _rat_ at _cave_

_time_ task:
	end quest

variable _blessed_

_done_ task:
	killed 1 _rat_
	give pc _gold_
	end quest
`;

  it.each([
    ['a valid script', '', '', []],
    [
      'a script that waits for a flag that nothing raises',
      'killed 1 _rat_',
      'when _blessed_',
      ['no play has won it'],
    ],
    [
      'a script with too short a deadline',
      '12.00:00',
      '4.00:00',
      ['its deadline ends before the player can arrive'],
    ],
    [
      'a script with an unknown code in a text',
      'Will you?',
      'Will you, %xyz?',
      ['a code is not replaced:   ? Will you, %xyz?'],
    ],
  ])('reports the faults of %s', (_, valid, damaged, faults) => {
    const list = 'schema: *name, group, membership, minReq, flag, notes\n';
    const errand = new QuestLibrary();
    // The damaged script goes into a library of its own, not the shared one, so it cannot turn up
    // in the tests that run through all quests. The list has a heading but no row for the quest;
    // the key is handed to `judgeQuest` directly.
    errand.loadQuestPack({ scripts: { 'T.txt': ERRAND.replace(valid, damaged) }, list });
    // Compares the whole list, unlike the table for `checkScript`: a second fault caused by the
    // same damage would fail the row.
    expect(judgeQuest(errand, 'T').faults).toEqual(faults);
  });
});

it('the main story leads to all courts once the player has heard of them', () => {
  const game = new TestGame();
  const { level } = game;
  // Below the level at which the courts write, so the first hint has to be to rise to level 3. The
  // usual level comes back further down, before `handle` lets the story go on.
  game.level = 1;
  const engine = new QuestEngine(completeHost(game), library);
  const story = engine.startQuest('S0000999')!;
  // There is no hint until the flag for having met the agent is raised; without this line, a story
  // that gives its hint too early would pass.
  expect(nextStep(story)).toBeNull();
  engine.raiseFlag(story.tables.id('globalVars', 'MetLadyBrisienna')!);
  expect(nextStep(story)).toMatchObject({ deed: 'rise', thing: '3' });
  game.level = level;
  engine.handle();
  const courts = new Set<string>();
  // Does what a player would who trusts the hints: speak to the court that is named, then ask for
  // the next. The loop ends when no hint is left. Seven courts are expected, so the limit of nine
  // leaves room for a wrong extra one to show up in the comparison.
  for (let step = nextStep(story); step && courts.size < 9; step = nextStep(story)) {
    courts.add(step.symbol);
    // The third cell of a row in the table of factions is the faction's number, which `beginTalk`
    // takes. `sexOf` in the pronoun check reads the same cell.
    engine.beginTalk(story.tables.row('factions', step.symbol)![2]!);
  }
  // She writes to the player at that level.
  expect([...courts][0]).toBe('Princess_Morgiah');
  // Sorted, because beyond the first court the order in which the hints name them does not matter
  // here.
  expect([...courts].sort()).toEqual([
    'Cyndassa',
    'Medora',
    'Prince_Helseth',
    'Prince_Lhotun',
    'Princess_Elysana',
    'Princess_Morgiah',
    'Queen_Aubk-i',
  ]);
});

it('the main story drops the agent from its journal as soon as she gives the player up', () => {
  const game = new TestGame();
  game.level = 1;
  const engine = new QuestEngine(completeHost(game), library);
  const errand = engine.startQuest('_BRISIEN')!;
  // Beginners are invited early.
  errand.getClock('_invitepc')!.endsAt = game.minutes + MINUTES_PER_DAY;
  // Reads the main story's journal, not that of the errand which was started. A Map keeps the
  // order in which its keys were first set, so the last value belongs to the entry added last;
  // many tests below find the current journal text in this way.
  const newest = () => [...engine.running('S0000999')!.log.values()].at(-1)?.of?.message;
  // The waits add up, so the journal is read on days 1, 31 and 45. The same entry must still stand
  // on day 31 and be replaced by day 45.
  const entries = [1, 30, 14].map((days) => {
    game.minutes += days * MINUTES_PER_DAY;
    engine.passTime();
    return newest();
  });
  expect(entries).toEqual([1010, 1010, 1014]);
});

it('the main story cannot be restarted once a court has given work, as no court would do so again', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const story = engine.startQuest('S0000999')!;
  engine.beginTalk(story.tables.row('factions', 'Princess_Morgiah')![2]!);
  // Makes sure that the talk has really started the court's quest, as the refusal below is meant
  // to come from that.
  expect(engine.running('S0000004')).toBeDefined();
  expect(restartQuest(engine, story.uid).ok).toBe(false);
});

it('the princess is still in her palace after her father has read of the murder, as she has errands left', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const murder = engine.startQuest('S0000015')!;
  murder.moveItem(murder.getItem('_diary')!, 'pack');
  engine.clickPerson(murder.getPerson('_eadwyre')!.npc);
  // Shows that he has read the diary. Without this, the princess could be at home simply because
  // nothing had happened yet.
  expect(murder.isSet('_S.07')).toBe(true);
  expect(engine.isAway(npcOfIndividual(392))).toBe(false);
});

it('after the death of Lord Castellian, rumours know of it, and nobody brings him the letter of another quest', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const [letter, robe] = ['S0000002', 'S0000006'].map((key) => engine.startQuest(key)!) as [Quest, Quest];
  // Answer 0 is a yes and answer 1 a no, here and in the tests below. `splice(0)` empties the
  // queue before the answers are given, so a question that an answer brings up stays in the queue
  // and is not answered by this loop.
  for (const question of game.questions.splice(0)) question.answer(0);
  const isThere = () => standsAt(letter, letter.getPerson('Castellian')!) !== null;
  game.minutes += MINUTES_PER_DAY;
  engine.passTime();
  engine.clickPerson(letter.getPerson('_helseth')!.npc);
  // The state before the death: he is there, and the hint of the letter quest leads to him. The
  // checks after the death mean something only because both were true here.
  expect([isThere(), nextStep(letter)?.symbol]).toEqual([true, 'Castellian']);
  game.place = insideOf(robe.getPlace('_house')!.siteDetails);
  engine.clickPerson(robe.getPerson('Castellian')!.npc);
  // Asks twenty times, because a rumour is drawn from several. Those that name him are gathered in
  // a set, which must hold one text alone: a rumour that still speaks of him as living would be a
  // second one.
  const rumours = Array.from({ length: 20 }, () => questRumour(engine, 'Vidadadi')?.lines[0]?.text);
  const about = new Set(rumours.filter((text) => text?.includes('Castellian')));
  expect([...about]).toEqual([expect.stringContaining('Lord Castellian is dead')]);
  expect(nextStep(letter)).toBeNull();
  expect(isThere()).toBe(false);
  engine.clickPerson(robe.getPerson('_elysana')!.npc);
  engine.handle();
  // The quest in which he died is over by now and no longer running, yet he must stay away for the
  // other quest too.
  expect([engine.running('S0000006'), isThere()]).toEqual([undefined, false]);
  expect([...letter.log.values()].at(-1)?.of?.message).toBe(1042);
});

it('the prince sends no letter to Lord Castellian once he knows of his death', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const [letter, robe] = ['S0000002', 'S0000006'].map((key) => engine.startQuest(key)!) as [Quest, Quest];
  for (const question of game.questions.splice(0)) question.answer(0);
  game.place = insideOf(robe.getPlace('_house')!.siteDetails);
  engine.clickPerson(robe.getPerson('Castellian')!.npc);
  // Two days pass between the death and the talk with the prince, and the player waits in a town,
  // so a letter would have had time to be handed out.
  game.minutes += 2 * MINUTES_PER_DAY;
  game.place = townOf(1);
  engine.passTime();
  engine.clickPerson(robe.getPerson('_elysana')!.npc);
  engine.clickPerson(letter.getPerson('_helseth')!.npc);
  // Compares the whole pack, so a letter to the dead man would show up beside the reward.
  expect(game.pack).toEqual(['_reward']);
  // The order counts as well: the quest of the robe ends first and is won, then that of the letter
  // ends as `over`, neither won nor lost.
  expect(engine.ended.map(({ key, verdict }) => [key, verdict])).toEqual([
    ['S0000006', 'won'],
    ['S0000002', 'over'],
  ]);
});

it.each([0, 8])('the quest does not ask again for a page that the prince has, after %i days', (days) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const search = engine.startQuest('S0000001')!;
  game.questions.shift()!.answer(0);
  const wait = (some: number) => {
    game.minutes += some * MINUTES_PER_DAY;
    engine.passTime();
  };
  // With 0 days the page is found at once, with 8 only after the quest has had time to move on.
  // Both ways must lead to the same journal entry.
  wait(days);
  engine.pickUp(search.ref('_cert'));
  engine.clickPerson(search.getPerson('_lhotun')!.npc);
  // Leaves the quest another eight days in which it could ask for the page again.
  wait(8);
  expect([...search.log.values()].at(-1)?.of?.message).toBe(1019);
  expect(nextStep(search)).toBeNull();
});

it.each([
  ['S0000001', '_cert', '_akorithi'],
  ['S0000008', '_totem', '_akorithi'],
  ['S0000011', '_chapter', '_gortwog'],
  ['S0000015', '_diary', '_kow'],
])(
  'in %s, a player keeps %s when speaking to %s, unless they agree to show it, and can talk on after a no',
  (key, item, person) => {
    const game = new TestGame();
    const engine = new QuestEngine(completeHost(game), library);
    const quest = engine.startQuest(key)!;
    for (const question of game.questions.splice(0)) question.answer(0);
    engine.pickUp(quest.ref(item));
    // Kept from before the talk and compared after the no: a refusal must change neither the pack
    // nor the hint.
    const before = nextStep(quest);
    engine.clickPerson(quest.getPerson(person)!.npc);
    game.questions.shift()!.answer(1);
    expect(game.pack).toEqual([item]);
    expect(nextStep(quest)).toEqual(before);
    // `shift` has taken the only question out of the queue, so anything found there after this
    // second click would be the same request made again.
    engine.clickPerson(quest.getPerson(person)!.npc);
    expect(game.questions).toEqual([]);
  },
);

// A row gives the meetings, each with the days to wait before it, and the journal entry that must
// stand at the end. The days add up: in `M0B21Y19` the second meeting is six days after the first.
it.each([
  ['S0000500', [[94, '_contact1']], 1011],
  ['S0000502', [[94, '_messenger']], 1011],
  [
    'M0B21Y19',
    [
      [0, '_darkb'],
      [6, '_daughter'],
    ],
    1023,
  ],
  ['_CUREVAM', [[0, '_vamp1']], 1053],
] as const)('a letter that is read late does not turn the journal of %s back', (key, meetings, message) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.startQuest(key)!;
  for (const [days, symbol] of meetings) {
    game.minutes += days * MINUTES_PER_DAY;
    engine.passTime();
    // The person may have no place, or the symbol may not be a person's; then the player stays
    // where they are.
    const site = quest.getPlace(quest.getPerson(symbol)?.at ?? '')?.siteDetails;
    if (site) game.place = insideOf(site);
    engine.clickPerson(quest.getPerson(symbol)?.npc ?? '');
    // One loop serves four scripts, so a meeting is tried in several ways: a click, a blow to the
    // one who is met, and the death of `_F.01`. A question is answered with yes if one comes up.
    engine.handle({ kind: 'injured', ...quest.ref(symbol) }, { kind: 'killed', ...quest.ref('_F.01') });
    game.questions.shift()?.answer(0);
  }
  game.place = townOf(1);
  engine.handle();
  // The letter is used last, when the meetings it speaks of are over. The entry that they wrote
  // must still be the newest.
  engine.use(quest.ref('_letter'));
  expect([...quest.log.values()].at(-1)?.of?.message).toBe(message);
});

describe('the lost piece', () => {
  // Plays up to the scholar's question and answers it. `prepare` acts after the start but before
  // the meeting, which is where the two tests differ: one picks up the piece, the other reads a
  // page.
  const meetScholar = (prepare: (engine: QuestEngine, quest: Quest) => void, answer: number) => {
    const game = new TestGame();
    const engine = new QuestEngine(completeHost(game), library);
    // `setUp` prepares the quest with its giver and `startQuestImmediate` sets it going. Tests
    // that only look at names or clocks stop after the first step.
    const search = engine.startQuestImmediate(engine.setUp('N0B00Y17', QUESTOR)!);
    prepare(engine, search);
    game.place = insideOf(search.getPlace('_scholardung')!.siteDetails);
    engine.clickPerson(search.getPerson('_scholar')!.npc);
    game.questions.shift()!.answer(answer);
    return { engine, search };
  };

  it('with the piece in the pack, the quest hint still leads through the favour that the player has promised', () => {
    const { engine, search } = meetScholar((engine, quest) => engine.pickUp(quest.ref('_item')), 0);
    // The piece is in the pack already, yet the hint may not go straight to the scholar: the
    // contact comes first, and the next click moves the hint on.
    expect(nextStep(search)).toMatchObject({ deed: 'bring', symbol: '_contact' });
    engine.clickPerson(search.getPerson('_contact')!.npc);
    expect(nextStep(search)).toMatchObject({ deed: 'bring', symbol: '_scholar' });
  });

  it('after a no, the journal does not ask for a page that the player has read', () => {
    const { search } = meetScholar((engine, quest) => engine.use(quest.ref('_map2')), 1);
    expect([...search.log.values()].at(-1)?.of?.message).toBe(1023);
  });
});

it.each([
  ['A0C00Y08', '_questgiver', '_darkb'],
  ['C0C00Y12', '_qgiver', ''],
  ['L0B50Y11', '_questgiver', '_marknpc'],
  ['N0C00Y10', '_informant', '_thief'],
])(
  '%s: the hint says whom to ask about, and names a hiding place only after people have',
  (key, adviser, topic) => {
    const game = new TestGame(1, 20);
    const engine = new QuestEngine(completeHost(game), library);
    const search = engine.startQuestImmediate(engine.setUp(key, QUESTOR)!, true);
    const { at, npc } = search.getPerson(adviser)!;
    const room = search.getPlace(at ?? '');
    if (room) game.place = insideOf(room.siteDetails);
    engine.clickPerson(npc);
    expect(nextStep(search)).toMatchObject({ deed: 'ask', name: search.getPerson(topic)?.name ?? '' });
    // Asks about everything again and again, so that an answer which is not given at once still
    // comes up. The topics are fetched anew in each round, as an answer may change what can be
    // asked.
    for (let asked = 0; asked < 40; asked++)
      for (const topic of questTopics(engine)) answerTopic(engine, topic);
    // Before the questions the hint was to ask somebody and now it names a building, so the place
    // must have come from the answers.
    expect(nextStep(search)?.site?.siteType).toBe('Building');
  },
);

it.each([
  ['leaves the child with the knight', 'K0C00Y05', ['_knight']],
  ['gives the poisonous plant to the victim', 'A0C01Y09', ['_merchant', '_sister']],
])('the journal calls it a choice if the player %s', (_, key, people) => {
  const game = new TestGame(1);
  game.standing = 40;
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.startQuestImmediate(engine.setUp(key, QUESTOR)!);
  for (const symbol of people) {
    game.place = insideOf(standsAt(quest, quest.getPerson(symbol)!)!);
    engine.clickPerson(quest.getPerson(symbol)!.npc);
    game.questions.shift()?.answer(0);
  }
  // Long enough for the quest to end by itself. The list must hold exactly one verdict, and it is
  // neither `won` nor `over`.
  game.minutes += 100 * MINUTES_PER_DAY;
  engine.passTime();
  expect(engine.ended.map(({ verdict }) => verdict)).toEqual(['otherwise']);
});

it('the hint leads to the mistress in the hour that she has sold', () => {
  const game = new TestGame(1, 12);
  const engine = new QuestEngine(completeHost(game), library);
  const hunt = engine.startQuestImmediate(engine.setUp('L0B50Y11', QUESTOR)!);
  const { siteDetails: home } = hunt.getPlace('_mistresshome')!;
  game.place = insideOf(home);
  engine.clickPerson(hunt.getPerson('_mistress')!.npc);
  game.questions.shift()?.answer(0);
  // The player leaves the house but stays in its town. After six and a half hours, 390 minutes,
  // the hint must lead back to the very site they came from.
  game.place = townOf(home.mapId);
  game.minutes += 6.5 * 60;
  engine.passTime();
  expect(nextStep(hunt)).toMatchObject({ deed: 'go', site: home });
});

it('the giver answers a player who brings the true letter before the forged one is in its place', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const swap = engine.startQuestImmediate(engine.setUp('A0C00Y00', QUESTOR)!);
  const letters = ['_letter3a', '_letter4a', '_letter5', '_letter6'];
  // Four letters may be the true one. The one in play is found by its having a place; for the
  // others `at` is empty.
  engine.pickUp(swap.ref(letters.find((letter) => swap.getItem(letter)?.at)!));
  expect(engine.clickPerson(QUESTOR.npc)).toBe(true);
});

it('the hint leads to the stolen book, not to an informant, if the player has met the thief by chance', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const theft = engine.startQuestImmediate(engine.setUp('N0C00Y10', QUESTOR)!);
  // The death is reported right after the start, before anybody has been asked, as if the player
  // had come across the thief by chance.
  engine.handle({ kind: 'killed', ...theft.ref('_thiefFoe') });
  expect(nextStep(theft)).toMatchObject({ deed: 'fetch', symbol: '_book' });
});

it.each([
  ['_priest', '_mondung'],
  ['_contact', '_tavern'],
])('%s does not send the player back to somebody who has just denied everything', (adviser, place) => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const heresy = engine.startQuest('C0B00Y01')!;
  engine.clickPerson(heresy.getPerson('_lover')!.npc);
  // This test keeps no variable for its game, so the player is moved through the engine's host
  // instead of `game.place`. The lover was clicked before that and has already denied everything.
  engine.host.whereabouts = () => insideOf(heresy.getPlace(place)!.siteDetails);
  engine.clickPerson(heresy.getPerson(adviser)!.npc);
  expect([...heresy.log.values()].at(-1)?.of?.message).toBe(1040);
});

it('the journal knows that the holy thing has been stolen, also if the player cannot pay for the next clue', () => {
  const game = new TestGame();
  game.purse = 0;
  const engine = new QuestEngine(completeHost(game), library);
  const sham = engine.startQuestImmediate(engine.setUp('C0B00Y02', QUESTOR)!);
  // Chooses the branch with the sham, whatever the start of the quest has chosen: one task is set,
  // and the other must be dropped or both would stand.
  sham.setTask('_sham');
  sham.drop(sham.getTask('_real')!);
  // The child is visited twice, before and after the priest. With an empty purse the second visit
  // cannot buy the clue, so there is no hint left, but the journal must still tell of the theft.
  for (const symbol of ['_child', '_priest', '_child']) {
    game.place = insideOf(sham.getPlace(sham.getPerson(symbol)!.at!)!.siteDetails);
    engine.clickPerson(sham.getPerson(symbol)!.npc);
  }
  expect(nextStep(sham)).toBeNull();
  expect([...sham.log.values()].at(-1)?.of?.message).toBe(1027);
});

it('the journal no longer asks for a guard once the player has woken the sleeper', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const watch = engine.startQuestImmediate(engine.setUp('N0B20Y02', QUESTOR)!);
  engine.host.whereabouts = () => insideOf(watch.getPlace('_magesguild')!.siteDetails);
  engine.clickPerson(watch.getPerson('_sleepingmage')!.npc);
  expect(nextStep(watch)).toBeNull();
  expect([...watch.log.values()].at(-1)?.of?.message).toBe(1016);
});

it.each([
  ['a murder', '_S.04', '_letter8'],
  ["a priest's fate", '_S.14', '_letter'],
])('no letter comes about %s that the player has just seen', (_, clock, letter) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const heresy = engine.startQuest('C0B00Y01')!;
  // Jumps to the exact minute at which the clock ends, so that the event has only just happened
  // when the player comes in.
  game.minutes = heresy.getClock(clock)!.endsAt!;
  engine.passTime();
  game.place = insideOf(heresy.getPlace('_tavern')!.siteDetails);
  engine.clickPerson(heresy.getPerson('_replace')!.npc);
  engine.pickUp(heresy.ref('_finger'));
  game.minutes += MINUTES_PER_DAY;
  engine.passTime();
  // The letter exists but is nowhere. If the script had no item of this name, `?.` would give
  // undefined and the check would fail, so a renamed letter cannot slip through.
  expect(heresy.getItem(letter)?.at).toBeNull();
});

it('once the werewolf is dead, the hint leads back to the maid, not to the woman who could have saved him', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const hunt = engine.startQuest('S0000007')!;
  game.questions.shift()!.answer(0);
  engine.use(hunt.ref('_diary1'));
  // Shows that the hint did lead to the other woman before the death, so the change below is due
  // to the death alone.
  expect(nextStep(hunt)?.symbol).toBe('_barmaid');
  engine.handle({ kind: 'killed', uid: hunt.uid, symbol: '_werewolf' });
  expect(nextStep(hunt)?.symbol).toBe('_cyndassa');
});

it('the journal no longer asks for the key that the player has, and still counts the days to the meeting', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const theft = engine.startQuest('S0000503')!;
  // Enters the story in the middle by setting the task by hand. `handle` must follow, so that the
  // lines of that task have run before the key is picked up.
  theft.setTask('_S.13');
  engine.handle();
  engine.pickUp(theft.ref('_key'));
  expect([...theft.log.values()].at(-1)?.of?.message).toBe(1025);
  // No time has passed since the clock was started, so the time left is its full length.
  expect(timeLeftOf(theft)).toBe(theft.getClock('_keytime')!.length);
});

it('the hint leads to the captive for whom the offer promises gold, unless the player fetches the Oracle', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const prophecy = engine.startQuestImmediate(engine.setUp('N0B21Y14', QUESTOR)!);
  for (const letter of ['_oracleNote', '_oracleMsg']) engine.use(prophecy.ref(letter));
  const speakTo = (symbol: string) => {
    const person = prophecy.getPerson(symbol)!;
    game.place = insideOf(prophecy.getPlace(person.at!)!.siteDetails);
    engine.clickPerson(person.npc);
  };
  speakTo('_acolyte');
  speakTo('_noble');
  // First the captive, then, once the player has turned to the Oracle, the noble: the same two
  // talks come before both hints, and the third alone makes the difference.
  expect(nextStep(prophecy)).toMatchObject({ deed: 'speak', symbol: '_love' });
  speakTo('_oracle');
  expect(nextStep(prophecy)).toMatchObject({ deed: 'speak', symbol: '_noble' });
});

it.each([
  ['A0C10Y02', ['_child'], 1021],
  ['N0B21Y14', ['_oracle'], 1025],
  ['N0B21Y14', ['_noble', '_love'], 1026],
])('%s: companions who leave at the deadline say goodbye: %s', (key, people, goodbye) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const errand = engine.startQuestImmediate(engine.setUp(key, QUESTOR)!);
  for (const symbol of people) {
    const person = errand.getPerson(symbol)!;
    game.place = insideOf(errand.getPlace(person.at!)!.siteDetails);
    engine.clickPerson(person.npc);
  }
  game.minutes += 100 * MINUTES_PER_DAY;
  engine.passTime();
  // Looks at the pages that the player has been shown, not at the journal. The goodbye must be the
  // last of them, so nothing may follow it at the deadline.
  expect([...errand.pages.keys()].at(-1)).toBe(goodbye);
});

it('an heir knows from the first day how the main story goes on', () => {
  const game = new TestGame();
  game.level = 1;
  const engine = new QuestEngine(completeHost(game), library);
  // Loads what an heir gets from somebody who leaves no quests behind. The main story must be
  // running after that, though no test code has started it.
  questSection(engine).load(questsOfHeir({}));
  engine.handle();
  expect(nextStep(engine.running('S0000999')!)).toMatchObject({ deed: 'rise', thing: '3' });
});

it.each([1, 2, 3])("the vampires' keeper waits until the bracelet can reach him: %i", (seed) => {
  const engine = new QuestEngine(completeHost(new TestGame(seed)), library);
  const cure = engine.startQuest('_CUREVAM')!;
  // The way to both vampires, one after the other. With homes 3 and 4 days away, the keeper's
  // clock must run for more than 7 days; exactly 7 would fail. Several seeds are tried, as the
  // homes may differ between them.
  const days = ['_vamp1', '_vamp2'].reduce((sum, one) => sum + cure.getPerson(one)!.home!.daysAway, 0);
  expect(cure.getClock('_S.10')!.length).toBeGreaterThan(days * MINUTES_PER_DAY);
});

it('a fighter from the far end of the land can take the letter to the queen by the safe way', () => {
  const game = new TestGame();
  // Must be set before `setUp`, because the clocks already have their lengths when it returns.
  // Each of the two must be longer than this journey of 50 days.
  game.journey = 50;
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.setUp('M0B11Y18', QUESTOR)!;
  for (const clock of ['_patsy', '_gettraitor'])
    expect(quest.getClock(clock)!.length).toBeGreaterThan(50 * MINUTES_PER_DAY);
});

it.each([
  // Only the keeper knows in which of two lairs the right vampire lies.
  ['_CUREVAM', '_vamp1', { deed: 'bring', symbol: '_vamp2' }],
  // The way to the coven, without the heir.
  ['_CUREWER', '_priest', { deed: 'fetch', symbol: 'map2' }],
])('after a no, the hint of %s leads where the journal does', (key, adviser, hint) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const cure = engine.startQuest(key)!;
  engine.clickPerson(cure.getPerson(adviser)!.npc);
  game.questions.shift()!.answer(1);
  expect(nextStep(cure)).toMatchObject(hint);
});

it('the alchemist who takes gold for the blood is not there before the priest has named him', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const cure = engine.startQuest('_CUREWER')!;
  const alchemist = cure.getPerson('_alchemist')!;
  expect(standsAt(cure, alchemist)).toBeNull();
  engine.clickPerson(cure.getPerson('_priest')!.npc);
  game.questions.shift()!.answer(0);
  // After the yes he stands at his home, the same site object and not just an equal one.
  expect(standsAt(cure, alchemist)).toBe(alchemist.home);
});

it.each([
  ['attack a player who still has the disease', false, true],
  ['leave a player alone whom the heir has cured', true, false],
])('after the grace time, hunters %s', (_, isCured, come) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const cure = engine.startQuest('_CUREWER')!;
  if (isCured) {
    engine.clickPerson(cure.getPerson('_alchemist')!.npc);
    game.place = insideOf(cure.getPlace('_childhouse')!.siteDetails);
    engine.clickPerson(cure.getPerson('_child')!.npc);
    game.questions.shift()!.answer(0);
  }
  game.place = townOf(1);
  // Lets 63 days go by in 1512 steps of an hour rather than in one leap, so that the engine has a
  // turn in each hour in which hunters could come.
  for (let hours = 0; hours < 63 * 24; hours++) {
    game.minutes += 60;
    engine.passTime();
  }
  expect(game.spawns.length > 0).toBe(come);
});

it.each([
  ['a player who has not asked in time', false, 1053],
  ['a player who still has the bracelet', true, 1054],
])("the vampires' advisers leave, and the journal says so to %s", (_, hasAsked, message) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const cure = engine.startQuest('_CUREVAM')!;
  engine.use({ uid: cure.uid, symbol: '_letter' });
  if (hasAsked) {
    engine.clickPerson(cure.getPerson('_vamp1')!.npc);
    game.questions.shift()!.answer(1);
  }
  // Jumps to the minute at which the hunt begins. The two rows differ by one talk that ends with a
  // no: without it the journal must show 1053, with it 1054.
  game.minutes = cure.getClock('_huntstart')!.endsAt!;
  engine.passTime();
  expect([...cure.log.values()].at(-1)?.of?.message).toBe(message);
});

it.each<[what: string, key: string, person: string, item: string, message: number]>([
  ['the delivery of loot that the player has sent home', 'R0C20Y22', '_vidadadi', '', 1024],
  ['the delivery of a talisman that the player has used', 'A0C00Y11', '_healer', 'talisman', 1018],
  ['a banishment whose scroll has burned', 'N0B40Y07', '_qgiver', '_spellScroll', 1061],
])('the journal no longer asks for %s', (_, key, person, item, message) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const errand = engine.startQuest(key)!;
  engine.clickPerson(errand.getPerson(person)!.npc);
  game.questions.shift()?.answer(0);
  // A row without an item stops after the talk, because the talk alone settles that errand.
  if (item) engine.use(errand.ref(item));
  expect([...errand.log.values()].at(-1)?.of?.message).toBe(message);
});

it('a murderer who was killed in the street does not wait at home as well', () => {
  const engine = new QuestEngine(completeHost(new TestGame()), library);
  const hunt = engine.startQuest('R0C11Y28')!;
  hunt.setTask('_S.15');
  engine.handle();
  const murderer = hunt.getFoe('_murder')!;
  expect(murderer.waiting).toBe(1);
  // Counts him as having appeared once elsewhere while he is also waiting at home. His death there
  // must then clear the one who waits.
  murderer.spawned = 1;
  engine.handle({ kind: 'killed', uid: hunt.uid, symbol: '_murder' });
  expect(murderer.waiting).toBeNull();
});

it.each(['R0C11Y26', 'R0C11Y28'])('%s: nobody else is murdered once the murderer is dead', (key) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const hunt = engine.startQuest(key)!;
  const isScholarDead = () => hunt.getPerson('_contact')!.hidden;
  engine.handle({ kind: 'killed', uid: hunt.uid, symbol: '_murder' });
  game.minutes += 1.5 * MINUTES_PER_DAY;
  engine.passTime();
  // The quest must still be running. If it had ended, the scholar's being alive would prove
  // nothing about the murder having been called off.
  expect([engine.quests.size, isScholarDead()]).toEqual([1, false]);
});

it.each([
  ['R0C11Y26', '_contact', '_bookstore'],
  ['R0C11Y26', '_hooker', '_hookerhouse'],
  ['R0C11Y28', '_contact', '_bookstore'],
])('%s: %s is murdered only once the player has left', (key, victim, house) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const hunt = engine.startQuest(key)!;
  const isDead = () => hunt.getPerson(victim)!.hidden;
  game.place = insideOf(hunt.getPlace(house)!.siteDetails);
  engine.handle();
  // The time for the murder comes while the player is in the house, so it is held back. Afterwards
  // no more time passes: leaving the house is enough to let it happen.
  game.minutes += 1.6 * MINUTES_PER_DAY;
  engine.passTime();
  expect(isDead()).toBe(false);
  game.place = townOf(1);
  engine.handle();
  expect(isDead()).toBe(true);
});

it.each([
  ['R0C20Y22', '_S.05'],
  ['R0C4XY23', '_thankyou'],
  ['R0C60Y24', '_thankyou'],
])('%s: the pursuers leave after they got the load', (key, bargain) => {
  const gone = new Set<string>();
  // Takes the place of the game's own way of removing foes and only notes whom the engine sends
  // away.
  const removeFoes = ({ symbol }: QuestRef) => void gone.add(symbol);
  const engine = new QuestEngine(completeHost(Object.assign(new TestGame(), { removeFoes })), library);
  const errand = engine.startQuest(key)!;
  // An empty list vanishes in `flatMap`, so this keeps the symbols of the foes and drops all other
  // resources. The sets must be equal, so no pursuer may be left behind.
  const pursuers = [...errand.resources.values()].flatMap(({ kind, symbol }) =>
    kind === 'Foe' ? symbol : [],
  );
  errand.setTask(bargain);
  engine.handle();
  expect(gone).toEqual(new Set(pursuers));
});

it("a court's letter comes days after the level that it waits for, when a beginner has read the first", () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const story = engine.startQuest('S0000999')!;
  // The waits add up to days 0, 1 and 5. The level is high enough from the start, yet the letter
  // may not be in the pack before the last of them.
  const arrived = [0, 1, 4].map((days) => {
    game.minutes += days * MINUTES_PER_DAY;
    engine.passTime();
    return story.getItem('_I.01')?.at === 'pack';
  });
  expect(arrived).toEqual([false, false, true]);
});

it('a player who follows the rumours to the agent meets her before her letter, which then never comes', () => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const invitation = engine.startQuest('_BRISIEN')!;
  game.place = insideOf(invitation.getPlace('_dirtypit')!.siteDetails);
  engine.clickPerson(invitation.getPerson('ladyBrisienna')!.npc);
  expect(engine.running('S0000999')!.isSet('_S.44')).toBe(true);
  game.minutes += 60 * MINUTES_PER_DAY;
  engine.passTime();
  // The letter has no place even after 60 days, and the invitation is complete rather than still
  // waiting to send it.
  expect([invitation.getItem('_letter1')!.at, invitation.questComplete]).toEqual([null, true]);
});

it.each([2, 3, 4])('the journal gives the agent up only after her last letter: %i', (seed) => {
  const game = new TestGame(seed);
  const engine = new QuestEngine(completeHost(game), library);
  const invitation = engine.startQuest('_BRISIEN')!;
  const story = engine.running('S0000999')!;
  // Goes on in leaps of six days, for 120 days at most, and stops as soon as the story gives the
  // agent up. The invitation must have failed by that very moment, which is why both are read
  // together.
  for (let journeys = 0; journeys < 20 && !story.isSet('_S.49'); journeys++) {
    game.minutes += 6 * MINUTES_PER_DAY;
    engine.passTime();
  }
  expect([story.isSet('_S.49'), invitation.isSet('_pcfailed')]).toEqual([true, true]);
});

it.each([
  ['LEFTSACK', '_owner', '_house'],
  ['ELEVENEG', '_debtor', '_house'],
  ['C0B00Y02', '_child', '_house'],
  ['K0C00Y03', '_contact', '_conhouse'],
  ['K0C00Y04', '_lover', '_loverhome'],
  ['K0C00Y06', '_noble', '_noblehome'],
  ['K0C30Y03', '_hooker', '_house1'],
  ['L0B50Y11', '_mistress', '_mistresshome'],
  ['N0B21Y14', '_noble', '_noblehouse'],
  ['R0C11Y26', '_hooker', '_hookerhouse'],
  ['R0C11Y26', '_rippername', '_ripperhouse'],
  ['R0C11Y28', '_contact', '_bookstore'],
  ['R0C60Y24', '_vampire', '_vamphouse'],
])('%s: %s has the name of the house where the player finds them', (key, person, house) => {
  const game = new TestGame();
  // Taken out before it is replaced, so that the new function can call the old one and not itself.
  // It is called without the game, so it may not rely on `this`.
  const { findSite } = game;
  game.findSite = (query) => {
    const site = findSite(query);
    // Gives each building key a family of its own: key 7 becomes `Family7`, and the person's name
    // must then end in a space and `Family7`. A name drawn without regard to the house cannot
    // match.
    return { ...site, family: `Family${site.buildingKey}` };
  };
  const quest = new QuestEngine(completeHost(game), library).setUp(key, QUESTOR);
  const { family } = quest!.getPlace(house)!.siteDetails;
  expect(quest?.getPerson(person)?.name).toMatch(new RegExp(` ${family}$`));
});

it.each([
  ['A0C10Y02', '_child', '_qgiver'],
  ['M0B21Y19', '_daughter', '_victim'],
])('%s: %s has the surname of %s', (key, child, parent) => {
  const quest = new QuestEngine(completeHost(new TestGame()), library).setUp(key, QUESTOR)!;
  // The second word of a name is the surname: "Ash" in "Ann Ash".
  const [own, other] = [child, parent].map((one) => quest.getPerson(one)?.name.split(' ')[1]);
  expect(own).toBe(other);
});

it("the merchant who sells the plant is the store's own shopkeeper", () => {
  const looks = { look: 'shopkeeperWoman', coat: 0 } as const;
  const keeper = { npc: '1:2:3', name: 'Ann Ash', sex: 'female', looks, isKeeper: true } as const;
  // The only resident on offer is the keeper, with an identity of his own. The merchant must have
  // the same one, so the quest has taken somebody who is there already instead of making a new
  // person.
  const game = Object.assign(new TestGame(), { residentsOf: () => [keeper] });
  const quest = new QuestEngine(completeHost(game), library).setUp('A0C01Y09', QUESTOR)!;
  expect(quest.getPerson('_merchant')?.npc).toBe(keeper.npc);
});

it("the names of a quest's people begin differently", () => {
  const game = new TestGame();
  // Draws real names for one people, with the game's own random numbers, so that the same names
  // come up in each run.
  game.drawName = (sex) => drawName('alikri', sex, game.random);
  const quest = new QuestEngine(completeHost(game), library).setUp('R0C11Y28', QUESTOR)!;
  const people = [...quest.resources.values()].flatMap((one) => (one.kind === 'Person' ? one.name : []));
  // Compares the first two letters: "Ann" and "Andrew" would count as the same beginning, and the
  // set would be smaller than the list.
  expect(new Set(people.map((name) => name.slice(0, 2))).size).toBe(people.length);
});

it.each(['R0C10Y20', 'MiningQuest'])('%s: no two things are the same', (key) => {
  // Tries eight seeds, since two things that are drawn by chance may differ in one play and be the
  // same in another.
  for (let seed = 1; seed <= 8; seed++) {
    const quest = new QuestEngine(completeHost(new TestGame(seed)), library).setUp(key, QUESTOR)!;
    const things = [...quest.resources.values()].flatMap((one) =>
      one.kind === 'Item' ? one.record.name : [],
    );
    expect(new Set(things).size).toBe(things.length);
  }
});

it.each([
  ['K0C0XY01', '_contact'],
  ['P0B10L07', '_vamp'],
  ['P0B10L10', '_vamp'],
  ['P0B20L09', '_vamp'],
])('%s: %s is where the letter says, even if it was only read in the journal', (key, person) => {
  const game = new TestGame();
  const engine = new QuestEngine(completeHost(game), library);
  const quest = engine.startQuest(key)!;
  // The slowest letter takes 33 hours.
  game.minutes += 1.5 * MINUTES_PER_DAY;
  engine.passTime();
  // The letter has not been used at any point here. The person must be there all the same, because
  // the player can learn the place from the journal.
  expect(standsAt(quest, quest.getPerson(person)!)).not.toBeNull();
});

it('the main story can be finished by following the quest hints, and all its quests start', () => {
  const stories = [1, 2, 4].map((seed) => playStory(library, seed));
  expect(stories.map(({ isFinished }) => isFinished)).toEqual([true, true, true]);
  // The quests of all three plays together, as a single play need not start every one of them.
  const keys = new Set(stories.flatMap((story) => [...story.quests]));
  // The numbers run from 1 to 22, without 14 and 19.
  const wanted = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15, 16, 17, 18, 20, 21, 22];
  expect(wanted.filter((number) => !keys.has(storyKey(number)))).toEqual([]);
}, 60_000);

it('quests that others start can begin anywhere, as a friend who took part may be elsewhere', () => {
  const lines = library.keys.flatMap((key) => library.definition(key)!.tasks.flatMap((task) => task.lines));
  // Collects what the scripts start, which may be written as a number or as a key. A number is
  // turned into the key of a story quest, a key is kept as it is, and other lines give nothing.
  const started = lines.flatMap(({ text }) => {
    const [, next = ''] = /^start quest (\w+)/.exec(text) ?? [];
    return next === '' ? [] : [/^\d/.test(next) ? storyKey(next) : next];
  });
  const game = new TestGame();
  // In the wild there are no houses.
  const findSite = (query: SiteQuery) =>
    query.scope === 'local' && query.kind === 'building' ? null : game.findSite(query);
  const engine = new QuestEngine({ ...completeHost(game), findSite }, library);
  // Names without a script in the library are left out, and the next line makes sure that the rest
  // is not an empty list, which would pass without testing anything.
  const known = [...new Set(started)].filter((key) => library.definition(key));
  expect(known).toContain('RRMSTARM1');
  expect(known.filter((key) => engine.setUp(key) === null)).toEqual([]);
});

describe('all scripts', () => {
  it('have no errors', () => {
    const said = vi.spyOn(console, 'log').mockImplementation(() => {});
    const hasNoErrors = checkPacks(library, files, []);
    // The faults go to the console, which is silenced here. They are read before the restore, as
    // that may clear the record, and then serve as the message of the check, so a failure shows
    // what is wrong.
    const lines = said.mock.calls.join('\n');
    said.mockRestore();
    expect(hasNoErrors, lines).toBe(true);
  });

  it('can be won in time if they have a goal', () => {
    expect(
      library.keys.flatMap((key) => judgeQuest(library, key).faults.map((fault) => `${key}: ${fault}`)),
    ).toEqual([]);
  }, 300_000);

  it('let the player keep only what can be read or sold', () => {
    const useless = library.keys.flatMap((key) => {
      const { resources, tasks } = library.definition(key)!;
      const lines = tasks.flatMap((task) => task.lines.map(({ text }) => text));
      return resources.filter((one) => {
        // Keeps the items that have no use but stay with the player for good. Symbols are stored
        // without their closing underscore, so `_gold` is looked for as `make _gold_ permanent`.
        if (one.kind !== 'Item' || one.used > 0 || !lines.includes(`make ${one.symbol}_ permanent`))
          return false;
        // What cannot be used must at least be worth something. The item is made as the quest
        // would make it, with a fixed seed, so that the result is the same in each run.
        return makeQuestItem(one.item, library.tablesOf(key), 1, seededRandom(1)).record.value === 0;
      });
    });
    expect(useless).toEqual([]);
  });

  it('pay once, answer nobody from afar and give useful hints if the player talks to everybody too early', () => {
    const stories = library.keys.filter((key) => !key.startsWith('__DEMO'));
    const faults = stories.flatMap((key) =>
      findCarelessFaults(library, key, 6).map((fault) => `${key}: ${fault}`),
    );
    expect(faults).toEqual([]);
  }, 300_000);

  it('end alike for two friends who do them together, and pay both', () => {
    const faults = library.keys.flatMap((key) =>
      findSharingFaults(library, key, 6).map((fault) => `${key}: ${fault}`),
    );
    expect(faults).toEqual([]);
  }, 300_000);

  it.each(library.keys)('%s continues after every save and load as if nothing had happened', (key) => {
    const played = playQuest(library, key, { maxSteps: 60 });
    // Must come before the comparison: two plays that both failed to start would give null twice
    // and count as equal.
    expect(played).not.toBeNull();
    // The same play with saving switched on. The whole record is compared, so any state that is
    // lost on the way through a save shows up as a difference.
    expect(playQuest(library, key, { maxSteps: 60, saving: true })).toEqual(played);
    if (!key.startsWith('__DEMO')) expect(played?.unfilled).toEqual([]);
  });
});
