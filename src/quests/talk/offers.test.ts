/*
 * Runs the offer rules against a real quest engine whose host is a simulated game. The scripts are
 * variants of two base quests, made by text replacement, and the list rows given to begin decide
 * which of them givers can offer. Tests either draw an offer through those rules or set up a quest
 * directly by its key, which needs no row. Time passes only where a test changes the minutes of
 * the game, which the engine reads through its host. Each call of begin makes a fresh game and
 * engine, while calls within one test share running, ended and standing quests.
 */
import { expect, it } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { SPELLS } from '../../rules/magic/spells';
import { restartQuest } from '../journal/restart';
import { QuestEngine } from '../machine/engine';
import { putAside, questSection, reclaimQuest } from '../machine/questSaves';
import { completeHost, TestGame } from '../machine/testGame';
import { QuestLibrary } from '../script/library';
import {
  drawOffer,
  firstToDo,
  givesWork,
  HouseOffers,
  jobsOf,
  offerOf,
  offerQuest,
  openOffers,
  type QuestGiver,
} from './offers';

/**
 * The base of most scripts below. Their replacements change the first match only and rely on the
 * exact tabs and line breaks here; a search text that no longer matches leaves the script as it
 * was, without an error. Message 1000 is the one that offerQuest shows.
 */
const ERRAND = `DisplayName: Errand

QRC:

QuestorOffer:  [1000]
Well?

QBN:
Item _gold_ gold range 50 to 50
Person _giver_ group Questor
Place _far_ remote house2
Place _prize_ remote dungeon
Foe _orc_ is Orc

	place foe _orc_ at _far_

_done_ task:
	killed 1 _orc_
	give pc _gold_
	reveal _prize_
	end quest
`;
/**
 * A weaker foe, which makes the quest harmless enough for a beginner, whereas the orc makes it
 * deadly.
 */
const VERMIN = ERRAND.replace('is Orc', 'is Giant_rat');
/**
 * The added line is what isCastable looks for when it compares the spell with the player's
 * magicka.
 */
const NAP = VERMIN.replace('\tplace foe', '\tcast Sleep spell do _done_\n\tplace foe');
/** Promises gold that is never paid, and has a foe that never comes. */
const PARCEL = `DisplayName: Parcel

QRC:

QuestorOffer:  [1000]
_gold_ gold pieces!

QBN:
Item _gold_ gold range 30 to 30
Item _parcel_ book
Person _giver_ group Questor
Person _friend_ group Innkeeper remote
Foe _rival_ is Orc

	get item _parcel_

_done_ task:
	toting _parcel_ and _friend_ clicked
	give pc nothing
	end quest
`;
/** Promises an item that does not exist. */
const LURE = PARCEL.replace('_gold_ gold pieces!', 'The _sword_!').replace(
  '\nItem',
  '\nItem _sword_ book\nItem',
);
/** The orc waits to be killed. */
const DUEL = ERRAND.replace('\tplace foe', '\trestrain foe _orc_\n\tplace foe');
/** The orc may live. */
const VISIT = DUEL.replace('\n_done_', '\n_murder_ task:\n\tkilled 1 _orc_\n\tend quest\n\n_done_').replace(
  'killed 1 _orc_\n\tgive',
  'clicked npc _giver_\n\tgive',
);
/** The giver names the place of the errand and that of the reward, and a rival, but not the priest who may be needed. */
const HAUNT = ERRAND.replace('Well?', 'In ___far_, for ___prize_. Do not tell _rival_!')
  .replace('\nPlace _far_', '\nPerson _priest_ group Cleric remote\nPlace _far_')
  .replace('\nPlace _prize_', '\nPerson _rival_ group Innkeeper remote\nPlace _prize_')
  .replace('\n_done_', '\n_blessed_ task:\n\tclicked npc _priest_\n\tclicked npc _rival_\n\n_done_');
/** A theft in this town. The far house is only for players who are caught. */
const THEFT = ERRAND.replace('Well?', 'In _near_.')
  .replace('\nPlace _far_', '\nItem _loot_ book\nPlace _near_ local house1\nPlace _far_')
  .replace('\n\tplace foe', '\n\tplace item _loot_ at _near_\n\tplace foe');
/** The giver pays for a delivery, and nothing at the end. */
const PARTS = ERRAND.replace('killed 1 _orc_\n\tgive pc _gold_', 'clicked npc _giver_\n\tget item _gold_');
/** The giver pays only a player who has not found the book. Others may keep it. */
const FIND = PARTS.replace('\nPerson', '\nItem _book_ book\nPerson').replace(
  '\n_done_',
  '\n_found_ task:\n\ttoting _book_ and _giver_ clicked\n\tgive pc _book_\n\tend quest\n\n_done_',
);
/** Goes on after the reward, until its clock has run out. */
const SLOW = ERRAND.replace('killed 1 _orc_', 'clicked npc _giver_')
  .replace('\tend quest\n', '\n_late_ task:\n\tend quest\n')
  .replace('\nPlace _far_', '\nClock _late_ 1.00:00\nPlace _far_')
  .replace('\n\tplace foe', '\n\tstart timer _late_\n\tplace foe');
/** The orc has to live. */
const CATCH = ERRAND.replace(
  '_done_ task:\n\tkilled 1 _orc_',
  '_dead_ task:\n\tkilled 1 _orc_\n\n_met_ task:\n\tclicked npc _giver_\n\n_done_ task:\n\twhen _met_ and not _dead_',
);
/**
 * Both replacements belong together: the first renames the declared place and makes it local, the
 * second lets the foe wait at the new name.
 */
const NEAR = ERRAND.replace('_far_ remote', '_near_ local').replace('at _far_', 'at _near_');
const COURT = ERRAND.replace('remote house2', 'remote palace');
/**
 * Two local people of the same group, so that both look for a home among the same houses.
 */
const PAIR = ERRAND.replace(
  '\nPlace _far_',
  '\nPerson _ann_ group Resident1 local\nPerson _ben_ group Resident1 local\nPlace _far_',
);
/**
 * A query for the simulated game, used to get a site whose map matches those that the engine will
 * find. The palace test overrides its type.
 */
const LOCAL_HOUSE = {
  scope: 'local',
  kind: 'building',
  type: -1,
  detail: 1,
  farAfield: false,
  random: () => 0,
  isTaken: () => false,
} as const;
/**
 * Names the columns for the rows that begin appends. Rows may stop early, as some below do after
 * the flag, but a blank column in the middle must keep its comma.
 */
const SCHEMA = 'schema: *name, group, membership, minReq, flag, notes, level, until\n';
/**
 * EASY is for levels up to 3 and, by its flag, is offered only once. HARD has 0 as its last level,
 * which means no upper limit, so it does not count as a quest for beginners.
 */
const LIST = `EASY, Merchants, N, 0, 1, , 0, 3
HARD, Merchants, N, 0, 0, , 0, 0
`;
/**
 * Merchants are a social group, so they are subject to the days without work. Without a site this
 * giver belongs to no house.
 */
const HOST = {
  npc: 'host',
  name: 'Orla Fenn',
  sex: 'female',
  faction: 0,
  site: null,
  group: 'Merchants',
} as const;
/**
 * Rank null makes the player a stranger to guilds. Tests with members override it.
 */
const player = (level: number) => ({ level, sex: 'male', rank: null, reputation: 0 }) as const;

/**
 * All scripts are loaded each time, but only those with a row can be drawn. The others are within
 * reach of setUp and offerOf by key.
 */
function begin(rows = LIST) {
  const game = new TestGame();
  const library = new QuestLibrary();
  library.loadQuestPack({
    scripts: {
      EASY: ERRAND,
      HARD: ERRAND,
      TAME: VERMIN,
      TAME2: VERMIN,
      NAP,
      PARTS,
      FIND,
      PARCEL,
      LURE,
      DUEL,
      VISIT,
      HAUNT,
      THEFT,
      SLOW,
      CATCH,
      NEAR,
      NEAR2: NEAR,
      PAIR,
      COURT,
      COURT2: COURT,
    },
    list: SCHEMA + rows,
  });
  // The engine works on this same game object, so a change to its minutes moves the engine's
  // clock.
  return { game, engine: new QuestEngine(completeHost(game), library) };
}

it('a beginner gets a quest on any day, and those for beginners first', () => {
  const { game, engine } = begin();
  const days = Array.from({ length: 12 }, (_, day) => day);
  // Level 1 has EASY, which opens each day. At level 9 only the mix of name and day counts: the
  // letter codes of "host" add up to 446, and 31 leaves 1 when divided by 3, so work falls on days
  // 1, 4, 7 and 10, four of twelve.
  const openDays = (level: number) =>
    days.filter((day) => {
      game.minutes = day * 1440;
      return givesWork(engine, HOST, player(level));
    }).length;
  expect([openDays(1) === days.length, openDays(9) < days.length]).toEqual([true, true]);
  // HARD is open to this player too, but drawOffer ignores it as long as there are quests for
  // beginners.
  expect(days.map(() => drawOffer(engine, HOST, player(1))?.definition.key)).toEqual(days.map(() => 'EASY'));
});

it('witches have work on any day', () => {
  // The row has no upper level, so quests for beginners cannot be what opens the other days.
  const { game, engine } = begin('TAME, Witches, N, 0, 0, , 0, 0\n');
  for (let day = 0; day < 12; day++) {
    game.minutes = day * 1440;
    expect(givesWork(engine, { ...HOST, group: 'Witches' }, player(9))).toBe(true);
  }
});

it('the first quest of a beginner comes from hosts, other people have some from the second one on', () => {
  const { engine } = begin(`${LIST}TAME, Commoners, N, 0, 0, , 0, 0\n`);
  // The names of guests 0 to 9 end in consecutive letter codes, which gives consecutive mixed
  // values. One in three of these is divisible by 3, so some guest has work whatever the day.
  const guests = Array.from({ length: 12 }, (_, n) => ({ ...HOST, npc: `guest ${n}`, group: 'Commoners' }));
  const haveWork = (level: number) => guests.some((guest) => givesWork(engine, guest, player(level)));
  // At level 1 the EASY row, up to level 3, marks the player as a beginner without a quest. At
  // level 5 no row does, and commoners are free to offer.
  expect([haveWork(1), haveWork(5)]).toEqual([false, true]);
  // A running quest from the list is enough to count as the first one; it need not be finished.
  engine.startQuestImmediate(drawOffer(engine, HOST, player(1))!);
  expect(haveWork(1)).toBe(true);
});

it('in one house, only the first who offered work has some, until it is accepted or they leave', () => {
  const { engine } = begin();
  const site = {
    siteType: 'Building',
    mapId: 7,
    buildingKey: 3,
    buildingName: 'The Silver Jug',
    locationName: '',
    regionName: '',
    daysAway: 0,
  } as const;
  // Houses are told apart by map, building and group, here 7:3:Merchants. The stranger's is
  // 7:4:Merchants.
  const first: QuestGiver = { ...HOST, site };
  const second = { ...first, npc: 'second' };
  const stranger = { ...second, site: { ...site, buildingKey: 4 } };
  const offers = new HouseOffers();
  const sentTo = (giver: QuestGiver, isHere = true) =>
    offers.colleagueOf(engine, giver, player(1), () => isHere)?.npc;
  expect(sentTo(second)).toBeUndefined();
  const quest = drawOffer(engine, first, player(1))!;
  // Drawing an offer does not register the giver. Until this call, nobody in the house is sent to
  // them.
  offers.add(first);
  // The first giver is not sent to themselves, the second is sent to the first, and the stranger
  // in the other building is sent to nobody.
  expect([first, second, stranger].map((giver) => sentTo(giver))).toEqual([undefined, 'host', undefined]);
  expect(sentTo(second, false)).toBeUndefined();
  // Once accepted, the quest has the first giver as its questor. They have no more work to give,
  // so the second is no longer sent to them.
  engine.startQuestImmediate(quest);
  expect(sentTo(second)).toBeUndefined();
});

it('names the unfinished quest if a guild has no other', () => {
  // EASY is open up to level 3, HARD from level 3 on. At level 1 a running EASY therefore leaves
  // the guild nothing else to offer, while at level 5 HARD is still open.
  const { engine } = begin('EASY, FightersGuild, N, 0, 0, , 0, 3\nHARD, FightersGuild, N, 0, 0, , 3, 0\n');
  const [host, other] = ['host', 'other'].map((npc) => ({ ...HOST, npc, group: 'FightersGuild' }));
  const first = (giver: typeof host, level: number) =>
    giver && firstToDo(engine, giver, player(level))?.definition.key;
  expect(first(host, 1)).toBeUndefined();
  const quest = drawOffer(engine, host!, player(1));
  engine.startQuestImmediate(quest!);
  // The giver of the quest names it at both levels. A colleague names it only at level 1, because
  // at level 5 they have HARD to offer instead.
  expect([first(host, 1), first(other, 1), first(host, 5), first(other, 5)]).toEqual([
    'EASY',
    'EASY',
    'EASY',
    undefined,
  ]);
});

it('forgets a quest that is paid and has nothing left to do', () => {
  const { engine } = begin('SLOW, Commoners, N, 0, 0, , 0, 0\n');
  const giver = { ...HOST, group: 'Commoners' };
  const quest = engine.setUp('SLOW', giver)!;
  engine.startQuestImmediate(quest);
  expect(firstToDo(engine, giver, player(5))).toBe(quest);
  // The click pays the reward, but the quest keeps running until its clock ends. For a social
  // giver, a quest that is won counts as unfinished only if it has a next step.
  engine.clickPerson(HOST.npc);
  expect([quest.won, engine.running('SLOW')]).toEqual([true, quest]);
  expect(firstToDo(engine, giver, player(5))).toBeNull();
});

it('a guild does not send the player back to a quest that cannot be won any more', () => {
  const { engine } = begin('CATCH, FightersGuild, N, 0, 0, , 0, 0\n');
  const giver = { ...HOST, group: 'FightersGuild' };
  const quest = engine.setUp('CATCH', giver)!;
  engine.startQuestImmediate(quest);
  expect(firstToDo(engine, giver, player(5))).toBe(quest);
  // The script's _orc_ is known to the engine as _orc, without the last underscore. Its death
  // fulfils _dead_, so the condition of _done_ can no longer hold although the quest goes on.
  engine.handle({ kind: 'killed', uid: quest.uid, symbol: '_orc' });
  expect([engine.running('CATCH'), firstToDo(engine, giver, player(5))]).toEqual([quest, null]);
});

/** A village that has only these houses. */
function settle({ game, engine }: ReturnType<typeof begin>, houses: readonly number[]): void {
  // Replaces the search for places that are not remote: the first listed house that the query does
  // not call taken, or null if there is none. Remote searches still go to the simulated game.
  engine.host.findSite = (query) => {
    // Asked even for local places, as the map number is needed to tell whether a house is taken.
    const site = game.findSite(query);
    if (query.scope === 'remote') return site;
    const buildingKey = houses.find((key) => !query.isTaken(site.mapId, key));
    return buildingKey === undefined ? null : { ...site, buildingKey };
  };
}

it('sends the player to another house than those where givers wait, if there is one', () => {
  const play = begin();
  // Built from the game's own site, so the giver's house lies on the same map as the houses that
  // settle hands out.
  const at = (buildingKey: number) => ({ ...play.game.findSite(LOCAL_HOUSE), buildingKey });
  const houseOf = (houses: readonly number[]) => {
    settle(play, houses);
    // The quest is set up but not started, so it does not occupy a house for the next call.
    const quest = play.engine.setUp('NEAR', { ...HOST, site: at(3) });
    return quest?.getPlace('_near')?.siteDetails.buildingKey;
  };
  // House 3 is the giver's own. It is passed over while 4 is free, and used when it is the only
  // one.
  expect([houseOf([3, 4]), houseOf([3])]).toEqual([4, 3]);
  // The weaver's running quest makes house 4 one where a giver waits. With 3, 4 and 5 the choice
  // is now 5; with only 3 and 4 the quest still gets a house instead of failing.
  play.engine.startQuestImmediate(play.engine.setUp('HARD', { ...HOST, npc: 'weaver', site: at(4) })!);
  expect([houseOf([3, 4, 5]), houseOf([3, 4])]).toEqual([5, 3]);
});

it('gives each person of a quest a house of their own, if there are enough', () => {
  const play = begin();
  const homes = (houses: readonly number[]) => {
    settle(play, houses);
    const quest = play.engine.setUp('PAIR', HOST);
    return ['_ann', '_ben'].map((symbol) => quest?.getPerson(symbol)?.home?.buildingKey);
  };
  // With two houses each person gets one, in the order of the script. With one house they share
  // it, and the quest is still set up.
  expect([homes([3, 4]), homes([3])]).toEqual([
    [3, 4],
    [3, 3],
  ]);
});

it('offers another job at the place of one that the player has declined', () => {
  const play = begin();
  settle(play, [3]);
  // Unlike setUp, offerOf keeps each quest as a standing offer. The first one holds the only
  // house, yet must not block a second offer by the same giver.
  const jobs = ['NEAR', 'NEAR2'].map((key) => offerOf(play.engine, HOST, key)?.definition.key);
  expect(jobs).toEqual(['NEAR', 'NEAR2']);
  // For another giver the standing offers do hold the house, so the quest finds no place and the
  // result is null.
  expect(offerOf(play.engine, { ...HOST, npc: 'rival' }, 'NEAR')).toBeNull();
});

it('uses a palace for a second quest if the region has no free one', () => {
  const { game, engine } = begin();
  const palace = game.findSite({ ...LOCAL_HOUSE, type: BUILDING.Palace });
  // The region has a single palace, and it is refused as soon as the query calls it taken.
  engine.host.findSite = (query) => {
    if (query.type !== BUILDING.Palace) return game.findSite(query);
    return query.isTaken(palace.mapId, palace.buildingKey) ? null : palace;
  };
  const palaces = ['COURT', 'COURT2'].map((key) => {
    const quest = engine.setUp(key, HOST);
    // Starting the first quest is what occupies the palace. The second must then get it all the
    // same.
    if (quest) engine.startQuestImmediate(quest);
    return quest?.getPlace('_far')?.siteDetails;
  });
  expect(palaces).toEqual([palace, palace]);
});

it('offers no deadly quest if there is another', () => {
  const { engine } = begin('HARD, Merchants, N, 0, 0, , 0, 3\nTAME, Merchants, N, 0, 0, , 0, 3\n');
  const drawn = Array.from({ length: 8 }, () => drawOffer(engine, HOST, player(1))?.definition.key);
  // Both quests are for beginners and castable, so only the danger at level 1 can rule HARD out.
  expect(new Set(drawn)).toEqual(new Set(['TAME']));
  // With nothing else to offer, the deadly quest that drawOffer has set aside is returned after
  // all.
  expect(drawOffer(begin('HARD, Merchants, N, 0, 0, , 0, 3\n').engine, HOST, player(1))).not.toBeNull();
});

it('offers no quest for whose spell the player lacks the magicka', () => {
  // Only members get this quest, so the player needs a rank; 0 is the lowest. Guilds have work
  // each day, which leaves the magicka as the only obstacle.
  const { engine } = begin('NAP, MagesGuild, M, 0, 0\n');
  const giver = { ...HOST, group: 'MagesGuild' };
  const novice = { ...player(1), rank: 0 };
  const draw = () => drawOffer(engine, giver, novice)?.definition.key;
  const listed = () => jobsOf(engine, giver, novice).map(({ name }) => name);
  engine.host.canAfford = () => false;
  expect(draw()).toBeUndefined();
  expect(listed()).toEqual([]);
  // Grants only the spell with the number of Sleep, so the test also shows that the right number
  // reaches the host. The failed draw before it kept no offer and does not stand in the way.
  engine.host.canAfford = (spell) => spell === SPELLS.find(({ name }) => name === 'Sleep')?.id;
  expect(draw()).toBe('NAP');
  expect(listed()).toEqual(['NAP']);
});

it('offers new quests before those already done, and none again within a week', () => {
  const { game, engine } = begin(
    'TAME, FightersGuild, N, 0, 0, , 0, 0\nTAME2, FightersGuild, N, 0, 0, , 0, 0\n',
  );
  const giver = { ...HOST, group: 'FightersGuild' };
  // Four days are within the week and eight are not. In each round the quest just ended is
  // therefore closed and the one before it open again, so the two alternate.
  const done = Array.from({ length: 6 }, () => {
    const quest = drawOffer(engine, giver, player(3))!;
    engine.startQuestImmediate(quest);
    engine.tearDown(quest);
    game.minutes += 4 * 1440;
    return quest.definition.key;
  });
  // The last key is compared with undefined, which always differs.
  expect(done.every((key, at) => key !== done[at + 1])).toBe(true);
  // Back to the moment when the sixth quest ended. The fifth ended four days earlier, so both
  // quests are within their week and nothing is left.
  game.minutes -= 4 * 1440;
  expect(drawOffer(engine, giver, player(3))).toBeNull();
});

it('repeats the same offer with the same names until the next day, also after loading', () => {
  const { game, engine } = begin(
    'TAME, FightersGuild, N, 0, 0, , 0, 0\nTAME2, FightersGuild, N, 0, 0, , 0, 0\n',
  );
  const giver = { ...HOST, group: 'FightersGuild' };
  // The foe's name is chosen when a quest is set up. The same name shows that the same quest came
  // back, not a new one with the same key.
  const offered = () => drawOffer(engine, giver, player(3))?.getFoe('_orc')?.name;
  const first = offered();
  // Writes the state of the engine and reads it back, so the standing offer has to survive in the
  // saved data.
  questSection(engine).load(questSection(engine).write());
  expect([offered(), offered()]).toEqual([first, first]);
  // A full day always passes midnight, where the standing offer expires, so a new quest is set up.
  game.minutes += 1440;
  expect(offered()).not.toBe(first);
});

it('gives some errands for strangers to members of a low rank, too', () => {
  const { engine } = begin('TAME, FightersGuild, N, 0, 0, , 0, 0\nTAME2, FightersGuild, L, 0, 0, , 0, 0\n');
  const giver = { ...HOST, group: 'FightersGuild' };
  const open = (rank: number | null) =>
    openOffers(engine, giver, { ...player(3), rank }).map(({ name }) => name);
  // Strangers may take both rows. N is closed to members, while L stays open up to rank 1, which
  // admits rank 0 but not 5.
  expect([null, 0, 5].map(open)).toEqual([['TAME', 'TAME2'], ['TAME2'], []]);
});

it('shows reward, destination and danger before the player accepts', () => {
  // A fresh game for each call, so the first question is the one just asked. The terms are the
  // last line of it, after the quest's own text and an empty line.
  const offer = (level: number, name = 'HARD') => {
    const { game, engine } = begin();
    const quest = engine.setUp(name, HOST);
    if (quest) offerQuest(engine, quest, player(level));
    return game.questions[0]?.lines.at(-1)?.text ?? '';
  };
  // Nobody has told the player yet where it leads to.
  expect(offer(1)).toMatch(/^50 gold · [^·]+ on the road · Danger: more than/);
  // The same orc is described more mildly at level 6 than at level 1.
  expect(offer(6)).toMatch(/Danger: there may be a fight$/);
  // Gold that is handed over with "get item" counts as a reward like gold from "give pc".
  expect(offer(6, 'PARTS')).toMatch(/^50 gold · /);
  expect(offer(6, 'FIND')).toMatch(/^A thing in place of gold · /);
  // The destination is a place where something waits, not one that is named as a reward.
  expect(offer(6, 'HAUNT')).toMatch(/on the road, to Place 2 of kind/);
  // The place of the stolen item decides the destination, although the foe waits at the far house.
  expect(offer(6, 'THEFT')).toMatch(/ · Here in town · /);
  // Gold that the giver's text names is shown as promised, even though the script pays nothing.
  expect(offer(1, 'PARCEL')).toMatch(/^30 gold · [^·]+ on the road · No danger/);
  expect(offer(1, 'LURE')).toMatch(/^A thing in place of gold · /);
  expect(offer(1, 'DUEL')).toMatch(/ · Danger: more than/);
  // Killing the orc ends this quest without the reward, so the fight is not part of what the
  // player has to do.
  expect(offer(1, 'VISIT')).toMatch(/ · No danger/);
});

it('does not offer a quest again that was given up after a payment, or that is offered only once', () => {
  // Only HAUNT has the flag 1 for a single offer. The rows have no level limits.
  const { engine } = begin(
    ['PARTS, FightersGuild, N, 0, 0', 'TAME, FightersGuild, N, 0, 0', 'HAUNT, FightersGuild, N, 0, 1'].join(
      '\n',
    ),
  );
  const giver = { ...HOST, group: 'FightersGuild' };
  const open = () => openOffers(engine, giver, player(3)).map(({ name }) => name);
  // With isPaid the click on the giver hands out the gold before the quest is put aside, and the
  // shelved entry then counts as paid.
  const giveUp = (key: string, isPaid: boolean) => {
    const quest = engine.startQuestImmediate(engine.setUp(key, giver)!);
    if (isPaid) engine.clickPerson(giver.npc);
    putAside(engine, quest);
    return quest.uid;
  };
  expect(open()).toEqual(['PARTS', 'TAME', 'HAUNT']);
  giveUp('TAME', false);
  giveUp('HAUNT', false);
  // TAME was neither paid nor limited to one offer, so giving it up leaves it open, while HAUNT is
  // closed for good.
  expect(open()).toEqual(['PARTS', 'TAME']);
  const uid = giveUp('PARTS', true);
  expect(open()).toEqual(['TAME']);
  // The paid quest is closed for new offers, but the player can still continue it from the
  // journal.
  expect(reclaimQuest(engine, uid).ok).toBe(true);
});

it('restarts a quest in a village that has only one house for it', () => {
  const play = begin();
  settle(play, [3]);
  // The running quest occupies the only house. The restart has to get a place there in spite of
  // it.
  const quest = play.engine.startQuestImmediate(play.engine.setUp('NEAR', HOST)!);
  expect(restartQuest(play.engine, quest.uid).ok).toBe(true);
});
