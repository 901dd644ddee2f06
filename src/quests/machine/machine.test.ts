/*
 * Runs small quest scripts through the quest engine on a simulated game and checks what the player
 * hears, owns and can do. Usually start() takes script lines, plus optional declarations and text,
 * and returns a play with the engine, the quest and the game. The test then acts as the player
 * (click, kill, hurt, wait, go, answer) and compares heard() with message numbers, which serve as
 * the message texts. Reading heard() empties it, so a later call returns only what was said since.
 * Many tests replace functions of engine.host after start(), and the engine must use the
 * replacement from its next call on.
 */
import { describe, expect, it, vi } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { setLanguage } from '../../text/textManager';
import { QuestLibrary } from '../script/library';
import { QuestEngine } from './engine';
import { completeHost, TestGame } from './testGame';
import { HUNT, PEOPLE, type Play, start } from './testQuest';

/**
 * _early_ clears _click_ as well as itself. If _click_ stayed set, the kill alone would fulfil
 * "_click_ and _dead_" and pay the reward without a return to the giver.
 */
const KILL = `place foe _beast_ at _cave_

_click_ task:
clicked npc _giver_

_dead_ task:
killed 1 _beast_ saying 1011

_early_ task:
when _click_ and not _dead_
say 1003
clear _click_ _early_

_pay_ task:
when _click_ and _dead_
give pc _gold_
end quest
`;

/**
 * The deadline is one day, so a wait of 25 hours passes it. The blank line at the end lets the
 * tests append further blocks directly.
 */
const FLIGHT = `Clock _late_ 1.00:00

start timer _late_

_late_ task:
end quest

`;
/**
 * Gives the script a reward that a test can leave unclaimed: the lines run only after a click on
 * the giver, and the tests of endings never click there.
 */
const THANKS = `_thanks_ task:
clicked npc _giver_
give pc nothing
`;
/**
 * The first line opens a block that belongs to a flag shared by all quests, so killing the beast
 * sets that flag before the quest ends. DEED is the same ending with an ordinary task in its
 * place.
 */
const STEP = 'MetLadyBrisienna _met_\nkilled _beast_\nend quest\n';
const DEED = '_done_ task:\nkilled _beast_\nend quest\n';

describe('a text', () => {
  // The expected texts fix three rules. The article follows the word that is filled in ("a"
  // becomes "an" before Emerald and Alia), the unit follows the number, and a part of a day is
  // dropped: 2.20:00 is told as 2 days, not 3.
  it.each([
    ['a _stone_ in =days_ days', 'emerald', '1.00:00', 'an Emerald in 1 day'],
    ['a _stone_ in =days_ days', 'ruby', '2.20:00', 'a Ruby in 2 days'],
    ['no _stone_ for a %pcn in =days_ days', 'ruby', '2.20:00', 'no Ruby for an Alia Merrow in 2 days'],
  ])('%s, %s, %s', (text, stone, length, told) => {
    const people = `Item _stone_ ${stone}\nClock _days_ ${length}\n`;
    // The text given as "says" is message 1099. The script shows only 1000, so wording() is asked
    // for 1099 directly.
    const { quest } = start('say 1000\n', { people, says: text });
    expect(quest.wording(1099)?.lines[0]?.text).toBe(told);
  });

  // The number of underscores before a symbol selects what is told: one gives the place itself,
  // two give its town. The article is capitalised only where a sentence begins.
  it('has an article for a palace, which has no name', () => {
    const people = 'Place _court_ local palace\n';
    const { quest } = start('say 1000\n', { people, says: 'Go to _court_ in __court_. _court_ waits.' });
    expect(quest.wording(1099)?.lines[0]?.text).toBe('Go to the palace in Ashford. The palace waits.');
  });

  it('names the region of a town only if it is called differently', () => {
    const people = 'Place _court_ local palace\n';
    const { engine, quest } = start('say 1000\n', { people, says: 'To __court_, in ____court_.' });
    // A function, not a value, because the wording must be made anew after the host has changed.
    const told = () => quest.wording(1099)?.lines[0]?.text;
    expect(told()).toBe('To Ashford, in Vidadadi.');
    // Town and region now have the same name. The text must lose the whole ", in ..." part with
    // its comma, not just the repeated word.
    engine.host.regionText = () => 'Ashford';
    expect(told()).toBe('To Ashford.');
  });

  it('gives people a name that nobody else in the running quests has', () => {
    const people =
      'Person _friend_ group Resident1 local\nPerson _giver_ group Questor\nFoe _thief_ is Thief\n';
    const { engine } = start('', { people });
    const giver = { npc: 'smith', name: 'Orla Fenn', sex: 'female', faction: 41, site: null } as const;
    // The names are a queue, and a rejected name is used up like an accepted one. The quest is
    // also started, not just set up, so that its people count as running in the next call.
    const namesIn = (...drawn: string[]) => {
      engine.host.drawName = () => drawn.shift()!;
      const quest = engine.startQuestImmediate(engine.setUp('T', giver)!);
      return [...quest.resources.values()].map((one) => 'name' in one && one.name);
    };
    // "Orla" is refused because the giver is Orla Fenn, so the friend becomes Hazia. The thief
    // then draws Hazia, which is taken by now, and gets Kasim.
    expect(namesIn('Orla', 'Hazia', 'Hazia', 'Kasim')).toEqual(['Hazia', 'Orla Fenn', 'Kasim']);
    // Hazia is refused here because the friend in the first quest, which still runs, has that
    // name.
    expect(namesIn('Hazia', 'Tarir', 'Yazad')).toEqual(['Tarir', 'Orla Fenn', 'Yazad']);
    // Several houses of a town may have the same family name.
    const { findSite } = engine.host;
    // Wraps the host's own search and changes the family name only, so the site stays valid in all
    // other respects.
    engine.host.findSite = (query) => ({ ...findSite(query)!, family: 'Ash' });
    // A resident takes the family name of the house: Mora Elm becomes Mora Ash. In the next call
    // Mora Oak would become Mora Ash too, so that draw is refused and Nell Oak becomes Nell Ash.
    expect(namesIn('Mora Elm', 'Idris')).toEqual(['Mora Ash', 'Orla Fenn', 'Idris']);
    expect(namesIn('Mora Oak', 'Nell Oak', 'Garrad')).toEqual(['Nell Ash', 'Orla Fenn', 'Garrad']);
  });

  it("has the name of the giver's coven, also if the coven shares a faction with others", () => {
    const { engine } = start('', { says: 'Home to ==giver_.' });
    const locationName = 'The Witches of Penhaven';
    // The faction alone cannot tell which coven is meant, so the name has to come from the
    // location of the giver's site. Its "The" turns to lower case within the sentence.
    const site = { ...engine.host.findPermanentSite('', [])!, siteType: 'Town', locationName } as const;
    const facts = { npc: 'witch', name: 'Morola Ashwick', sex: 'female', site } as const;
    const quest = engine.setUp('T', { ...facts, faction: FACTION.GlenmorilWitches });
    expect(quest?.wording(1099)?.lines[0]?.text).toBe('Home to the Witches of Penhaven.');
  });

  // An id that ends in the symbol belongs to a person made for the quest, while 1:2:3 is the
  // resident who already keeps the shop. The resident is taken only if nothing in the script
  // conflicts with that person's sex, presence or usual talk.
  it.each([
    ["is the town's own", '', '', '1:2:3'],
    ['is somebody else if the keeper is a woman', 'male', '', '2:_chemist'],
    ['is somebody else if the quest takes them away', '', 'hide npc _chemist_\n', '2:_chemist'],
    ['is somebody else if they always ask something', '', 'prompt 1011 yes _a_ no _b_\n', '2:_chemist'],
  ])('the shopkeeper of a quest %s', (_, sex, logic, npc) => {
    const people = `Person _chemist_ group Chemist ${sex} local\n`;
    const { engine } = start(`_met_ task:\nclicked npc _chemist_\n${logic}`, { people });
    const looks = { look: 'alchemistWoman', coat: 0 } as const;
    const keeper = { npc: '1:2:3', name: 'Ann Fenn', sex: 'female', looks, isKeeper: true } as const;
    const guest = { ...keeper, npc: '1:2:4', isKeeper: false };
    // The guest comes first in the list, so a search that took the first resident and ignored
    // isKeeper would fail.
    engine.host.residentsOf = () => [guest, keeper];
    expect(engine.setUp('T')?.getPerson('_chemist')?.npc).toBe(npc);
  });

  it.each([
    ['the same town', 0],
    ['different towns', 1],
  ])('uses no two houses of one name in %s, if there are others', (_, apart) => {
    const people = 'Place _house_ local house2\nPerson _friend_ group Resident1 local\n';
    const { engine } = start('', { people });
    const { findSite } = engine.host;
    const houses = ['Ash House', 'Ash House', 'Mill House'];
    engine.host.findSite = (query) => {
      // The house's index is its building key, and "apart" decides whether the map changes with
      // it: with 0 the houses are all on map 1, with 1 they are on maps 1, 2 and 3. The search
      // skips only houses reported as taken and knows nothing of names.
      const free = houses.findIndex((_, key) => !query.isTaken(1 + key * apart, key));
      return free < 0
        ? null
        : { ...findSite(query)!, mapId: 1 + free * apart, buildingKey: free, buildingName: houses[free]! };
    };
    const quest = engine.setUp('T')!;
    expect(quest.getPlace('_house')?.siteDetails.buildingName).toBe('Ash House');
    // House 0 is taken by the place. House 1 is free but is also called Ash House, so the engine
    // must search on until it gets house 2.
    expect(quest.getPerson('_friend')?.home?.buildingName).toBe('Mill House');
  });

  it('uses no house with the name of one to which another errand leads, if there are others', () => {
    const { engine } = start('', { people: 'Place _house_ local house2\n' });
    const { findSite } = engine.host;
    const houses = ['Ash House', 'Ash House', 'Mill House'];
    engine.host.findSite = (query) => {
      const free = houses.findIndex((_, key) => !query.isTaken(1, key));
      return free < 0
        ? null
        : { ...findSite(query)!, mapId: 1, buildingKey: free, buildingName: houses[free]! };
    };
    // The quest must be started, because the houses of running quests are the ones to avoid.
    const nextHouse = () =>
      engine.startQuestImmediate(engine.setUp('T')!).getPlace('_house')?.siteDetails.buildingName;
    // The first quest gets house 0. The second passes over house 1, which has the same name, and
    // gets house 2. For the third only house 1 is left, so a repeated name is accepted rather than
    // no house.
    expect([nextHouse(), nextHouse(), nextHouse()]).toEqual(['Ash House', 'Mill House', 'Ash House']);
  });

  it('uses another type of house in a town without the one that it wants', () => {
    const { engine } = start('', { people: 'Place _house_ local house4\n' });
    const { findSite } = engine.host;
    // Only the search for this one type fails. The engine has to ask again with a wider query,
    // which the host's own search answers.
    engine.host.findSite = (query) => (query.type === BUILDING.House4 ? null : findSite(query));
    expect(engine.setUp('T')?.getPlace('_house')?.siteDetails.siteType).toBe('Building');
  });

  it('speaks of one god: that of the giver in a temple, otherwise any', () => {
    const { engine, quest } = start('say 1000\n', { says: 'By %god, %god!' });
    // Two gods are ready, so a text that drew one for each %god would read "By Mara, Arkay!". A
    // wording draws once and keeps the god to its end.
    const gods = ['Mara', 'Arkay'];
    engine.host.word = () => gods.shift() ?? '';
    const told = () => quest.wording(1099)?.lines[0]?.text;
    expect(told()).toBe('By Mara, Mara!');
    Object.assign(quest.getPerson('_giver')!, { faction: FACTION.HouseOfDibella });
    expect(told()).toBe('By Dibella, Dibella!');
  });
});

// The result of use() tells the caller whether the quest has dealt with the use. Starting a task
// without a word does not count, so the item then does what it normally does.
it.each([
  ['a text from a task counts as the effect of using a thing', 'say 1011', true],
  ['without a text, the thing is used as any other', 'start task _other_', false],
])('%s', (_, line, isShown) => {
  const { engine, quest } = start(`_thing_ used do _used_\n\n_used_ task:\n${line}\n\nvariable _other_\n`);
  expect(engine.use({ uid: quest.uid, symbol: '_thing' })).toBe(isShown);
});

describe('an ending', () => {
  it('leaves a letter to the player, who can still read it', () => {
    const people = 'Item _letter_ letter used 1099\n';
    // The quest is over when the letter is read, so the letter must hold its finished text, with
    // %pcf already replaced by the name.
    const { game } = start('get item _letter_\nmake _letter_ permanent\nend quest\n', {
      people,
      says: 'Farewell, %pcf!',
    });
    expect(game.hero.items.map(({ letter }) => letter)).toEqual(['Farewell, Alia!']);
  });

  // Without a flight, the outcome depends on what the script offers. With no reward in it, a
  // normal end is "over"; with a reward that was not given, it is "lost", unless the quest set a
  // flag of the main story. Reaching the deadline first is "lost" in both cases shown.
  it.each([
    ['is neither won nor lost without a reward', FLIGHT + DEED, 'kill', 'over'],
    ['is a failure after the deadline', FLIGHT + DEED, 'wait', 'lost'],
    ['is a failure without the reward that it has', FLIGHT + THANKS + DEED, 'kill', 'lost'],
    ['is neither won nor lost if only the main story went on', FLIGHT + THANKS + STEP, 'kill', 'over'],
    ['is a failure if the main story did not go on', FLIGHT + STEP, 'wait', 'lost'],
  ] as const)('%s', (_, logic, deed, outcome) => {
    const play = start(logic);
    if (deed === 'kill') play.kill();
    else play.wait(25);
    expect(play.game.outcomes).toEqual([outcome]);
  });
});

// The title is looked at after the end, when the quest is in engine.ended. It stays empty if no
// "log" line has run.
it.each([
  ['a quest without a journal entry has no name in the journal', '', ''],
  ['a quest with an entry has one', 'log 1010 step 0\n', 'T'],
])('%s', (_, log, title) => {
  const { engine, wait } = start(`${log}${FLIGHT}`);
  wait(25);
  expect(engine.ended[0]?.title).toBe(title);
});

describe('a running quest', () => {
  // The priest's faction must come from the temple in which the priest lives, whichever way the
  // home is chosen. The reputation of that temple's faction changes by -10, and no other faction
  // is touched.
  it.each(['remote', 'lives _temple_'])('has priests who live in the temple they belong to: %s', (where) => {
    const { game, quest } = start(`Place _temple_ remote temple
Person _priest_ factiontype Temple ${where}

change repute with _priest_ by -10
`);
    expect(quest.getPerson('_priest')?.home?.buildingType).toBe(BUILDING.Temple);
    expect([...game.reputations]).toEqual([[FACTION.HouseOfDibella, -10]]);
  });

  it('gives the reward for the goal only, and only once', () => {
    const play = start(KILL);
    // Each click sets _click_, and _early_ answers 1003 and clears both tasks, so the second click
    // is answered like the first. After the kill, _early_ is blocked by "not _dead_" and the next
    // click leads to _pay_.
    play.click('_giver');
    play.click('_giver');
    expect(play.heard()).toBe('1003 1003');
    play.kill();
    expect(play.heard()).toBe('1011');
    const purse = play.game.purse;
    play.click('_giver');
    expect(play.heard()).toBe('1004');
    expect(play.game.purse).toBeGreaterThan(purse);
    expect(play.game.outcomes).toEqual(['won']);
    expect(play.engine.ended[0]?.outcome).toBe('won');
  });

  it.each([
    ['create npc _friend_', 'home'],
    ['place npc _friend_ at _house_', '_house'],
  ])('does not place people before a later task says "%s"', (line, place) => {
    const { quest, kill, click, go, heard } = start(`place foe _beast_ at _cave_

_met_ task:
clicked npc _friend_ say 1011

_dead_ task:
killed _beast_
${line}
`);
    // The position is null until a statement places the person. After "create npc" it is "home",
    // otherwise the symbol of the place; go() accepts both.
    const where = () => quest.getPerson('_friend')?.at;
    expect(where()).toBeNull();
    kill();
    expect(where()).toBe(place);
    go(place);
    click('_friend');
    expect(heard()).toBe('1011');
  });

  it('does not move a prisoner, and continues after the release', () => {
    const { game, click, wait } = start('_call_ task:\nclicked npc _giver_\nteleport pc to _cave_\n');
    // While the player is held, the teleport is postponed and not dropped: five hours change
    // nothing, and one hour after the release it happens without a second click.
    game.held = true;
    click('_giver');
    wait(5);
    expect(game.place.insideDungeon).toBe(false);
    game.held = false;
    wait(1);
    expect(game.place.insideDungeon).toBe(true);
  });

  // _bonus_ stands above _pay_ but needs it, so it can only run if the engine goes through the
  // tasks once more after "end quest". The reward and the ending both call for 1004, which must be
  // heard once.
  it('runs tasks that wait for its end, and shows 1004 once', () => {
    const play = start(`start task _map_

_bonus_ task:
when _map_ and _pay_
say 1080

variable _map_

_pay_ task:
toting _thing_ and _giver_ clicked
give pc nothing
end quest saying 1004
`);
    // The condition "toting" needs the item in the player's pack, and nothing in the script puts
    // it there.
    play.quest.moveItem(play.quest.getItem('_thing')!, 'pack');
    play.click('_giver');
    expect(play.heard()).toBe('1004 1080');
  });

  // A deadly blow is also a wound, so _hurt_ and _dead_ are both set by it. _plea_ must not be
  // judged between the two, or its "not _dead_" would still be true and the question would open.
  it('asks nothing about a foe that died at the first blow', () => {
    const play = start(`_dead_ task:
killed 1 _beast_ saying 1011

_hurt_ task:
injured _beast_

_plea_ task:
when _hurt_ and not _dead_
prompt 1020 yes _yes_ no _yes_

variable _yes_
`);
    play.kill();
    expect(play.heard()).toBe('1011');
    expect(play.game.questions).toHaveLength(0);
  });

  it('leaves permanent items to the player when time runs out, and takes the others', () => {
    const play = start(`Item _other_ trinket
Clock _limit_ 02:00

get item _thing_
get item _other_
start timer _limit_

_limit_ task:
make _thing_ permanent
end quest saying 1017
`);
    // Three hours pass the two-hour limit. The task runs its lines before the quest collects its
    // items, so _thing_ is already permanent by then and only _other_ is taken.
    play.wait(3);
    expect(play.heard()).toBe('1017');
    expect(play.game.pack).toEqual(['_thing']);
    expect(play.game.outcomes).toEqual(['lost']);
  });

  it('starts another quest once, and adds the player to the guild of a letter', () => {
    const game = new TestGame();
    const library = new QuestLibrary();
    const second = 'QRC:\nQBN:\n\tgive pc nothing\n\tend quest\n';
    // Quest A sets _x_ in its first line, so the goal of the "until" block is met from the start,
    // but the block still has to run once. The numbers "7 7" lead to the key S0000007, and the
    // guild comes from that quest's row in the list.
    library.loadQuestPack({
      scripts: {
        A: `QRC:\nQBN:\n\tstart task _x_\n\nuntil _x_ performed:\n\tstart quest 7 7\n\nvariable _x_\n`,
        S0000007: second,
      },
      list: 'schema: *name, group, membership, minReq, flag, notes\nS0000007, GeneralPopulace, P, 0, 0,\n',
    });
    const engine = new QuestEngine(completeHost(game), library);
    engine.startQuest('A');
    engine.handle();
    // A itself never ends, so the list of ended quests holds the second one alone, and one entry
    // proves that it was started once.
    expect(engine.ended.map(({ key }) => key)).toEqual(['S0000007']);
    expect(game.deeds).toEqual(['joined GeneralPopulace']);
  });

  it("starts a name's article in lower case within a sentence, also after a line break", () => {
    const game = new TestGame();
    const library = new QuestLibrary();
    // Covers the start of the text, the middle of a sentence, a line break within a sentence, and
    // a quotation mark after a finished sentence. Only the first and the last take a capital.
    const said = '%vam hunt. Fear %vam. Never\n%vam!\n"%vam!"';
    const script = `QRC:\nMessage:  1010\n${said}\nQBN:\n\tsay 1010\n`;
    library.loadQuestPack({ scripts: { 'A.txt': script } });
    new QuestEngine(completeHost(game), library).startQuest('A');
    expect(game.said).toEqual(['The Lyrezi hunt. Fear the Lyrezi. Never\nthe Lyrezi!\n"The Lyrezi!"']);

    const { quest } = start('', { says: 'Go to ___cave_. ___cave_!' });
    // With an empty building name, ___cave_ falls back to the name of the location, whose own
    // article follows the same rule.
    Object.assign(quest.getPlace('_cave')!.siteDetails, { buildingName: '', locationName: 'The Pit' });
    expect(quest.wording(1099)?.lines[0]?.text).toBe('Go to the Pit. The Pit!');
  });

  it('speaks the language to which the player has changed meanwhile', () => {
    const play = start(
      `say 1010\n\n_later_ task:\nwhen _go_\nsay 1011\n\n_go_ task:\nclicked npc _friend_\n`,
    );
    // The translation arrives while the quest runs and contains 1011 only. What was said before
    // stays as it was, and the title is looked up at each reading, so removing the translations
    // brings "T" back.
    play.engine.library.setTranslations([
      ['Deutsch/T.txt', 'Quest: T\nDisplayName: Das Ding\nQRC:\nMessage:  1011\nelf\n\nQBN:\n'],
    ]);
    play.click('_friend');
    expect([play.heard(), play.quest.title]).toEqual(['1010 elf', 'Das Ding']);
    play.engine.library.setTranslations([]);
    expect(play.quest.title).toBe('T');
  });

  // The language of the words follows the language of the quest's text, not the player's setting.
  // An untranslated quest keeps English names even in German, as a mixed sentence would read
  // badly.
  it('has words in its own language', () => {
    const table = new Map([
      ['thing.0.name', 'Rubin'],
      ['foe.0.name', 'Riesenratte'],
      ['quest.trade.Librarian', '{sex, select, female {Gelehrte} other {Gelehrter}}'],
    ]);
    setLanguage('de', { table });
    const people =
      'Item _stone_ ruby\nFoe _beast_ is Giant_rat\nPerson _sage_ group Librarian female local\nPlace _cave_ remote dungeon\n';
    const { engine, quest } = start('say 1000\n', { people, says: '_stone_, _beast_, =sage_ in ___cave_' });
    Object.assign(quest.getPlace('_cave')!.siteDetails, { buildingName: '', locationName: 'The Pit' });
    const read = () => quest.wording(1099)?.lines[0]?.text;
    expect(read()).toBe('Ruby, giant rat, scholar in the Pit');
    engine.library.setTranslations([
      ['T.txt', 'QRC:\nMessage:  1099\n_stone_, _beast_ und =sage_ in ___cave_\n\nQBN:\n'],
    ]);
    // Once the message is translated, the names come from the table, and the person's sex selects
    // "Gelehrte". The English rule for "the" no longer applies, so "The Pit" keeps its capital.
    expect(read()).toBe('Rubin, Riesenratte und Gelehrte in The Pit');
    // The language is shared by the whole module, so it must be set back or the following tests
    // would get German words.
    setLanguage('en');
  });

  // The site carries a name in the player's language. For an English text, a house and a hall are
  // named anew from the family or the owner, while a shop keeps its name even if a guild owns it.
  it.each([
    ['a house', 'Haus Ash', 'Ash House', { buildingType: BUILDING.House1, family: 'Ash' }],
    [
      'a hall',
      'Magiergilde',
      'The Mages Guild',
      { buildingType: BUILDING.GuildHall, owner: FACTION.MagesGuild },
    ],
    [
      'a shop',
      'The Keen Edge',
      'The Keen Edge',
      { buildingType: BUILDING.WeaponSmith, owner: FACTION.MagesGuild },
    ],
  ])('calls %s as its own language does', (_, buildingName, english, site) => {
    setLanguage('de', { table: new Map([['quest.house', 'Haus {family}']]) });
    const { engine, quest } = start('say 1000\n', {
      people: 'Place _there_ local house2\n',
      says: '_there_',
    });
    Object.assign(quest.getPlace('_there')!.siteDetails, { siteType: 'Building', buildingName, ...site });
    const read = () => quest.wording(1099)?.lines[0]?.text;
    expect(read()).toBe(english);
    engine.library.setTranslations([['T.txt', 'QRC:\nMessage:  1099\n_there_\n\nQBN:\n']]);
    expect(read()).toBe(buildingName);
    setLanguage('en');
  });

  it('lets a wounded foe wait for the answer', () => {
    const orders: boolean[] = [];
    const play = start(
      '_ask_ task:\ninjured _beast_\nprompt 1020 yes _yes_ no _no_\n_yes_ task:\n_no_ task:\n',
    );
    play.engine.host.commandFoes = ({ restrained }) => orders.push(restrained);
    play.hurt();
    // Answers are numbered in the order of the prompt: 0 is yes, 1 is no. Any answer ends the
    // wait, so the foe is let go after a refusal too.
    play.answer(1);
    expect(orders).toEqual([true, false]);
  });

  it('waits for the answer to an open question before it ends', () => {
    const play = start(`prompt 1020 yes _yes_ no _no_

_yes_ task:
say 1022
give pc _gold_

_no_ task:
say 1023

_end_ task:
when _go_
end quest

_go_ task:
clicked npc _friend_
`);
    // The click makes _end_ run while the question is still open. Ending there would lose the
    // reward that depends on the answer, so the quest goes on until _yes_ has paid.
    play.click('_friend');
    expect(play.game.questions).toHaveLength(1);
    play.answer(0);
    expect(play.heard()).toBe('1022 1004');
    expect(play.game.outcomes).toEqual(['won']);
  });

  it('lets a person talk normally who hands an item back without a word', () => {
    const play = start(`get item _thing_

_early_ task:
toting _thing_ and _giver_ clicked
get item _thing_
clear _early_
`);
    // The click matches, and "toting" takes the item, but _early_ returns it and says nothing. The
    // result false tells the caller that the person has not answered yet.
    expect([play.click('_giver'), play.game.pack]).toEqual([false, ['_thing']]);
  });

  // The quest that was clicked stays silent, and the words come from the one that it starts. They
  // must count for the same click, or the person would begin a normal talk on top of them.
  it('has answered if another quest that it starts says something', () => {
    const play = start(`_met_ task:\nclicked npc _friend_\nstart quest MORE\n`);
    const more = 'QRC:\nMessage:  1011\nCome!\n\nQBN:\n\tsay 1011\n';
    play.engine.library.loadQuestPack({ scripts: { 'MORE.txt': more } });
    expect([play.click('_friend'), play.heard()]).toEqual([true, 'Come!']);
  });

  it('returns an item after a refusal, and takes it only if the click matches', () => {
    const play = start(`get item _thing_

_offer_ task:
toting _thing_ and _friend_ clicked saying 1020
prompt 1021 yes _yes_ no _no_

variable _yes_

_no_ task:
say 1023
get item _thing_
`);
    play.click('_friend');
    expect(play.heard()).toBe('1020');
    // The item leaves the pack as soon as the click matches, before the question is answered. A
    // refusal therefore has to give it back in the script.
    expect(play.game.pack.length).toBe(0);
    play.answer(1);
    expect(play.heard()).toBe('1023');
    // _offer_ is still set, as nothing clears it, so a second click does not match. The item must
    // then stay in the pack and no question may open.
    play.click('_friend');
    expect(play.game.questions).toHaveLength(0);
    expect(play.game.pack.length).toBe(1);
  });

  it('counts a wound and a death of the same blow separately', () => {
    const play = start(`_hurt_ task:
injured _beast_ saying 1016
give item _thing_ to _beast_
clear _hurt_
`);
    // The kill counts as a wound too, so 1016 is said and the item goes to the foe. "clear" uses
    // up that wound, and the separate blow afterwards gives the second 1016.
    play.kill();
    expect(play.quest.getItem('_thing')?.at).toBe('foe _beast');
    play.hurt();
    expect(play.heard()).toBe('1016 1016');
  });

  it("shows a foe's words in a window the first time, later on the HUD", () => {
    const { engine, hurt } = start('_hurt_ task:\ninjured _beast_ saying 1016\nclear _hurt_\n');
    const told: unknown[] = [];
    // A missing isAside means a window. The task clears itself, so each of the three blows speaks,
    // and only the first may interrupt the fight.
    engine.host.tell = ({ isAside }) => told.push(isAside);
    for (let blow = 0; blow < 3; blow++) hurt();
    expect(told).toEqual([undefined, true, true]);
  });

  it('has an answer to clicks that no task handles', () => {
    // The line outside a task is a standing answer that gives way to a matching task. _once_ is
    // never cleared, so it takes the first click and the second gets 1030. The giver, whom no line
    // mentions, answers with 1003.
    const play = start(`clicked npc _friend_ say 1030

_once_ task:
clicked npc _friend_ say 1031
`);
    play.click('_friend');
    play.click('_friend');
    play.click('_giver');
    expect(play.heard()).toBe('1031 1030 1003');
    expect(play.engine.clickPerson('stranger')).toBe(false);
  });

  it('lets people talk normally although a clock has run out', () => {
    const play = start(`Clock _soon_ 01:00

start timer _soon_

_soon_ task:
say 1030
`);
    // The time moves without notice to the engine, so the click is the first occasion on which the
    // clock is found to be over. Its text is shown, but it is no answer of the person who was
    // clicked.
    play.game.minutes += 90;
    expect(play.engine.clickPerson('stranger')).toBe(false);
    expect(play.heard()).toBe('1030');
  });

  it('mutes a person for its own clicks only', () => {
    const lord = 'Person _lord_ named King_Gothryd\n';
    const heard = '_heard_ task:\nclicked npc _lord_\nsay 1030\n';
    const play = start(`mute npc _lord_\n\n${heard}`, { people: lord });
    expect([play.click('_lord'), play.engine.isMuted(play.quest.getPerson('_lord')!.npc)]).toEqual([
      false,
      true,
    ]);
    // The second quest has the same person and the same task but no "mute" line. Its own text
    // shows which of the two quests has answered.
    const other = `QRC:\nMessage:  1030\nI hear you\n\nQBN:\n${lord}\n${heard}`;
    play.engine.library.loadQuestPack({ scripts: { 'OTHER.txt': other } });
    play.engine.startQuest('OTHER');
    expect([play.click('_lord'), play.heard()]).toEqual([true, 'I hear you']);
  });

  it('releases restrained foes once they are wounded, and restrains them again only by a new statement', () => {
    const play = start(`restrain foe _beast_
place foe _beast_ at _cave_

_twice_ task:
injured _beast_
restrain foe _beast_
`);
    const isRestrained = () => play.quest.getFoe('_beast')?.restrained;
    expect(isRestrained()).toBe(true);
    // The blow releases the foe, but it also sets _twice_, whose line restrains the foe again. The
    // next blow finds _twice_ already set, so the line does not run and the foe stays free.
    play.hurt();
    expect(isRestrained()).toBe(true);
    play.hurt();
    expect(isRestrained()).toBe(false);
  });

  it('lets a fight release only the restrained foes of this place', () => {
    const play = start(`Foe _guard_ is Warrior

restrain foe _beast_
restrain foe _guard_
place foe _beast_ at _cave_
place foe _guard_ at _house_
pc at _cave_ set _fight_

_fight_ task:
enemies makehostile
`);
    // The player enters the cave, which sets _fight_. "makehostile" may reach the beast there, but
    // not the guard, who is placed in the house.
    play.go('_cave');
    const waits = ['_beast', '_guard'].map((foe) => play.quest.getFoe(foe)?.restrained);
    expect(waits).toEqual([false, true]);
  });

  it('ends the spells that protected a foe in one place when it goes to another', () => {
    const play = start(`_guarded_ task:
daily from 10:00 to 18:00
cast Shield spell on _beast_
place foe _beast_ at _cave_

_alone_ task:
daily from 18:01 to 19:00
place foe _beast_ at _house_
`);
    const shields = () => play.quest.getFoe('_beast')?.spells.length;
    const day = [shields()];
    // Counted from noon, the steps lead to 18:30, to noon of the next day and to 18:30 again, so
    // the two tasks take turns.
    for (const hours of [6.5, 17.5, 6.5]) {
      play.wait(hours);
      day.push(shields());
    }
    // _guarded_ casts the spell before it places the foe, so a spell from the same task must
    // survive the move, while one from an earlier stay ends.
    expect(day).toEqual([1, 0, 1, 0]);
  });

  it('takes a bribe once, and shows a message if there is not enough gold', () => {
    const play = start(`_bribe_ task:
clicked _friend_ and at least 1000 gold otherwise do _poor_
say 1040

_poor_ task:
say 1041
`);
    // One gold piece too few leads to _poor_. With 1500 the bribe succeeds and leaves 500. The
    // third click neither takes gold nor says 1041, although 500 would not be enough.
    play.game.purse = 999;
    play.click('_friend');
    play.game.purse = 1500;
    play.click('_friend');
    play.click('_friend');
    expect(play.heard()).toBe('1041 1040');
    expect(play.game.purse).toBe(500);
  });
});

describe('the time of a quest', () => {
  // The clock has no length of its own (00:00), so the engine has to derive one from the places to
  // which the script sends the player.
  it.each([
    ['the way back from where the quest takes the player', '', 'teleport pc to _cave_'],
    [
      'places in opposite directions',
      'Place _ruin_ remote dungeon',
      'pc at _cave_ set _x_\npc at _ruin_ set _x_',
    ],
    [
      'a person of the story who is at home',
      'Person _worms_ named King_of_Worms atHome',
      '_due_ task:\ntoting _thing_ and _worms_ clicked',
    ],
  ])('is enough for %s', (_, more, lines) => {
    const { quest } = start(`Clock _limit_ 00:00 0 flag 17 range 0 0\n${more}

start timer _limit_

_trip_ task:
clicked npc _giver_
${lines}
`);
    // A goal may be a place or a person. For a person the distance is that of the home.
    const away = (symbol: string) =>
      (quest.getPlace(symbol)?.siteDetails ?? quest.getPerson(symbol)?.home)?.daysAway ?? 0;
    const goals = ['_cave', '_ruin', '_worms'].filter((symbol) => lines.includes(symbol));
    // Each goal counts there and back, since places in opposite directions share no part of the
    // way. A goal 3 days away needs more than 6 * 1440 = 8640 minutes.
    const days = goals.reduce((sum, symbol) => sum + 2 * away(symbol), 0);
    // Without this check the next one would prove nothing if the places happened to be no distance
    // away.
    expect(days).toBeGreaterThan(0);
    expect(quest.getClock('_limit')?.length).toBeGreaterThan(days * 1440);
  });

  it('counts only the ways that the script names, if the player waits for its end', () => {
    const { quest } = start(`Clock _meeting_ 00:00 0 flag 1 range 0 0 to _cave_
Place _ruin_ remote dungeon

start timer _meeting_
place item _thing_ at _cave_
place foe _beast_ at _ruin_
`);
    const away = quest.getPlace('_cave')!.siteDetails.daysAway;
    // The clock names _cave_, so the ruin adds nothing, even though a foe is placed there. At 3
    // days' distance the length is (2 * 3 + 1) * 1440 = 10080 minutes.
    expect(quest.getClock('_meeting')?.length).toBe((2 * away + 1) * 1440);
  });

  it('ends at its deadline without a reward', () => {
    const play = start(`Clock _limit_ 10:00

get item _thing_
start timer _limit_

_limit_ task:
say 1017
end quest
`);
    play.wait(9);
    expect(play.game.outcomes).toEqual([]);
    play.wait(2);
    expect(play.heard()).toBe('1017');
    expect(play.game.outcomes).toEqual(['lost']);
    expect(play.game.pack.length).toBe(0);
  });

  it.each([
    ['a rest', (play: Play) => play.wait(24)],
    [
      'a journey, whose end is reported before its time',
      ({ game, engine }: Play) => {
        // The time jumps first and the engine hears of it through the arrival, so this one call
        // has to catch up on the whole day.
        game.minutes += 24 * 60;
        engine.handle({ kind: 'enters', locationType: 0 });
      },
    ],
  ])('runs all clocks of %s in order, each at its own time', (_, pass) => {
    // Counted from noon, _soon_ ends at 20:00 and starts _then_, the night begins at 22:00, _then_
    // ends at 02:00 and _late_ at 08:00. The replace() adds the third clock before the first
    // "Clock _late_" and leaves the rest of the script alone.
    const play = start(
      `Clock _late_ 20:00
Clock _soon_ 08:00

start timer _late_
start timer _soon_

_late_ task:
say 1012

_soon_ task:
say 1011
start timer _then_

_night_ task:
daily from 22:00 to 02:00
say 1013
`.replace('Clock _late_', 'Clock _then_ 06:00\nClock _late_'),
    );
    pass(play);
    expect(play.heard()).toBe('1011 1013 1012');
    // _then_ lasts six hours and can be over only if it began at 20:00, the time at which _soon_
    // ended. Begun at the end of the rest, it would still be running.
    expect(play.quest.isSet('_then')).toBe(true);
  });

  it('follows the sun of a shared world, which a rest does not move', () => {
    const play = start('_night_ task:\ndaily from 22:00 to 02:00\nsay 1013\n');
    let hour = 12;
    // A shared clock replaces the game's own time for daily tasks, so 24 hours of rest at a fixed
    // noon must not trigger the night.
    play.engine.host.sharedMinutes = () => hour * 60;
    play.wait(24);
    expect(play.heard()).toBe('');
    hour = 23;
    play.wait(1);
    expect(play.heard()).toBe('1013');
  });

  it('runs a nightly spawner only at night, and starts it again each night', () => {
    const play = start(`_night_ task:
daily from 18:00 to 23:59
create foe _beast_ every 10 minutes 2 times with 100% success
`);
    const night = () => {
      // Six hours pass in steps of one minute, because a single long wait would give the spawner
      // one try only.
      for (let minute = 0; minute < 360; minute++) play.wait(1 / 60);
      return play.game.spawns.splice(0).length;
    };
    // The quarters of the day run from noon, so the second and the sixth are evenings. Each
    // evening yields the two foes of "2 times", which shows that the count starts anew.
    expect([night(), night(), night(), night(), night()]).toEqual([0, 2, 0, 0, 0]);
    expect(night()).toBe(2);
  });

  it.each([
    ['sends a foe for which there was no room as soon as there is some', '1 times', 1],
    ['sends no foe at once after hours without room, if it has endless tries', 'indefinitely', 0],
  ])('%s', (_, times, sent) => {
    const play = start(`create foe _beast_ every 10 minutes ${times} with 50% success\n`);
    const { host } = play.engine;
    let hasRoom = false;
    const spawnFoes = vi.fn(() => hasRoom);
    // The chance succeeds (0.1 is below 50%), but the host has no room, so the foe is due and
    // cannot appear.
    Object.assign(host, { random: () => 0.1, spawnFoes });
    play.live(0.5);
    expect(spawnFoes).toHaveBeenCalled();
    // From here new tries fail, so a foe that still appears must be the one that was due. A
    // limited spawner keeps it; an endless one lets it go, as it will get further tries.
    Object.assign(host, { random: () => 0.9 });
    hasRoom = true;
    play.live(0.5);
    expect(play.quest.getFoe('_beast')?.spawned).toBe(sent);
  });

  it('counts residents of a dungeon if several of their kind are hunted there', () => {
    const play = start(`${HUNT}_done_ task:
killed 2 _beast_
say 1020
`);
    const { type } = play.quest.getFoe('_beast')!;
    const kill = (...types: readonly number[]) => {
      for (const one of types) play.engine.strangerKilled(one);
      return play.heard();
    };
    // Two kills of the right kind outside the cave count for nothing. In the cave, one of the
    // right kind and one of another make one, and the next kill completes the two.
    expect(kill(type, type)).toBe('');
    play.go('_cave');
    expect([kill(type, type + 1), kill(type)]).toEqual(['', '1020']);
  });

  it('a spawner tries once after a rest, however many tries were skipped', () => {
    const play = start('create foe _beast_ every 5 minutes 100 times with 100% success\n');
    // Eight hours hold 96 intervals of five minutes. Making up for them all would put a crowd
    // around the player who wakes up.
    play.wait(8);
    expect(play.game.spawns).toHaveLength(1);
  });

  it('runs clocks without length immediately, but not in an endless loop', () => {
    const play = start(`Clock _now_ 00:00

start timer _now_

_now_ task:
say 1011
start timer _now_
`);
    // The clock starts itself again at zero length. It has to run more than once, yet start() and
    // the wait must return, so the engine has to limit the runs in one go.
    expect(play.heard().startsWith('1011 1011')).toBe(true);
    play.wait(1);
    expect(play.engine.getAllActiveQuestIds()).toHaveLength(1);
  });
});

describe('places and states', () => {
  it('a house is not emptied while the giver of another quest waits in it', () => {
    const people = PEOPLE.replace('_house_ local house2', '_house_ local house2 empty');
    const { engine, quest } = start('', { people });
    const site = quest.getPlace('_house')!.siteDetails;
    const isEmpty = () => engine.empties(site.mapId, site.buildingKey);
    expect(isEmpty()).toBe(true);
    const giver = { npc: 'weaver', name: 'Ann Fenn', sex: 'female', faction: 41, site } as const;
    // The new giver is put into the very house that the first quest keeps empty, and the quest
    // must be running for this to count.
    engine.startQuestImmediate(engine.setUp('T', giver)!);
    expect(isEmpty()).toBe(false);
  });

  // Whether the residents leave depends on both the building and the foe: a thief empties a house
  // but not a tavern, a rat empties a tavern but not a palace. After the kill none of these
  // buildings counts as empty.
  it.each([
    ['house2', 'Thief', true],
    ['tavern', 'Giant_rat', true],
    ['tavern', 'Thief', false],
    ['palace', 'Giant_rat', false],
  ])('the people of a %s with a %s are away until it is dead: %s', (place, foe, areAway) => {
    const people = `Place _lair_ local ${place}\nFoe _beast_ is ${foe}\n`;
    const { engine, quest, kill } = start('place foe _beast_ at _lair_\n', { people });
    const site = quest.getPlace('_lair')!.siteDetails;
    const isEmpty = () => engine.empties(site.mapId, site.buildingKey);
    expect(isEmpty()).toBe(areAway);
    kill('_beast');
    expect(isEmpty()).toBe(false);
  });

  it('sets a task while the player is at a place, and runs its lines once', () => {
    const play = start(`pc at _house_ set _inside_ saying 1020

_inside_ task:
say 1021

_alone_ task:
when not _inside_ and _seen_
say 1022
clear _alone_

_seen_ task:
when _inside_
`);
    play.go('_house');
    play.go(null);
    play.go('_house');
    // Leaving unsets _inside_, which lets _alone_ speak. The second visit sets _inside_ again, but
    // neither 1020 nor 1021 is repeated.
    expect(play.heard()).toBe('1020 1021 1022');
    expect(play.quest.isSet('_inside')).toBe(true);
  });

  it('pauses a spawner while the player is away, and stops it with its block', () => {
    const play = start(`pc at _house_ set _inside_

_inside_ task:
create foe _beast_ every 1 minutes indefinitely with 100% success

until _left_ performed:
create foe _beast_ every 1 minutes indefinitely with 100% success

_left_ task:
clicked npc _giver_
`);
    const minutes = () => {
      for (let minute = 0; minute < 3; minute++) play.wait(1 / 60);
      return play.game.spawns.splice(0).length;
    };
    expect(minutes()).toBe(3);
    play.go('_house');
    // Both spawners work in the house, about three foes each in three minutes. The bound leaves
    // some room, but one spawner alone could not pass it.
    expect(minutes()).toBeGreaterThan(4);
    play.go(null);
    // Foes that came during the walk are dropped, so the next count covers three full minutes.
    play.game.spawns.length = 0;
    expect(minutes()).toBe(3);
    play.click('_giver');
    play.game.spawns.length = 0;
    expect(minutes()).toBe(0);
  });

  it('runs a block once even if its target was set first, and clears a task while the block lasts', () => {
    const play = start(`start task _over_

until _over_ performed:
say 1030

variable _over_

until _left_ performed:
clear _click_

_click_ task:
clicked npc _friend_ say 1031

_left_ task:
clicked npc _giver_
`);
    play.click('_friend');
    play.click('_friend');
    play.click('_giver');
    play.click('_friend');
    play.click('_friend');
    // 1030 comes although _over_ was set first. The lasting block clears _click_ after each of the
    // first two clicks, so both say 1031. The giver ends the block, so _click_ stays set after the
    // next 1031 and the last click is silent.
    expect(play.heard()).toBe('1030 1031 1031 1003 1031');
  });

  it('does not set a cleared task again under the same lasting condition', () => {
    const play = start(`setvar _a_

variable _a_

_again_ task:
when _a_
say 1011
clear _again_

_off_ task:
clicked npc _friend_
clear _a_ _off_

_on_ task:
clicked npc _giver_
setvar _a_
clear _on_
`);
    play.click('_giver');
    // _on_ sets _a_, which was already set, so nothing changes for _again_. As no task said
    // anything, the giver falls back to 1003.
    expect(play.heard()).toBe('1011 1003');
    // Briefly ending the condition is enough.
    play.click('_friend');
    // _a_ was cleared in between, so its return sets _again_ once more. Its 1011 counts as the
    // answer to this click, which is why 1003 is missing here.
    play.click('_giver');
    expect(play.heard()).toBe('1011');
  });

  it('shares its flags with all quests', () => {
    const play = start(`MetLadyBrisienna _met_
say 1050

_click_ task:
clicked npc _friend_
start task _met_
`);
    // The flag is set from outside, as another quest would do it, and the lines below its
    // declaration must run in this quest.
    play.engine.flags.add(31);
    play.engine.handle();
    expect(play.heard()).toBe('1050');
    play.engine.flags.delete(31);
    // The quest has to notice that the flag is gone before the click sets it again; the lines then
    // run a second time.
    play.engine.handle();
    play.click('_friend');
    expect(play.heard()).toBe('1050');
    expect(play.engine.flags.has(31)).toBe(true);
  });
});

it('lets the player put down an item only where the quest wants it, as it would be lost elsewhere', () => {
  const { game, go } = start('get item _thing_\n\n_left_ task:\ndropped _thing_ at _house_\nend quest\n');
  const { hero } = game;
  const canPutDown = (place: string | null) => {
    go(place);
    return hero.items.find(({ quest }) => quest?.symbol === '_thing')?.quest?.drops === true;
  };
  // The permission changes with each arrival. It must be withdrawn in the cave and return at the
  // house, so it cannot be decided once when the item is given.
  expect([null, '_house', '_cave', '_house'].map(canPutDown)).toEqual([false, true, false, true]);
});
