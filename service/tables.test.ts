/** Card tables with players: the sum of gold stays the same when players win, leave or lose the connection. */

import { expect, test, vi } from 'vitest';
import { numberOf, recordOf, textOf, type UnknownRecord } from '../src/core/loose';
import { seededRandom } from '../src/core/random';
import { AccountClient, SERVICE_KEY, SESSION_KEY } from '../src/net/account/accountClient';
import { autoFill, OWN_ARMY } from '../src/rules/cards/gambit/army';
import { chooseNpcAction } from '../src/rules/cards/gambit/regular';
import { DECKS } from '../src/rules/cards/nimbrel/cardSet';
import { CardCollection } from '../src/rules/cards/nimbrel/collection';
import { readBattle } from '../src/rules/cards/online/gambit';
import type { Body } from '../src/rules/online/messages';
import {
  crownsOf,
  IDLE_TURNS,
  readTableState,
  type TableState,
  TURN_SECONDS,
} from '../src/rules/online/tables';
import { readDeals } from '../src/rules/online/trade';
import { memoryStorage } from '../src/systems/pageStorage';
import { fetchOver } from '../tools/drive/onlineLine';
import { ask, askAsPlayer, LOOK, type Player } from '../tools/drive/onlinePlayer';
import { rate, updateGrandmaster } from './accounts/stakes';
import { openDatabase } from './database/database';
import { databaseUrl, join, place as realm, register, start, until } from './testing/realm';

/**
 * The houses matter only as places to enter: one test moves a player to another house to leave the
 * table's surroundings while the game runs on.
 */
const TAVERN = 'house.5.7';
/**
 * The part before the first colon names the game and the rest the spot, so "gambit:3:4" and
 * "holdem:3:4" compete for the same table.
 */
const TABLE = 'gambit:3:4';
/**
 * All tests draw from this one sequence, so adding, removing or reordering draws changes the
 * armies and moves of the tests after it.
 */
const random = seededRandom(5);
const army = () => autoFill([], OWN_ARMY.points, random);
const saveWith = (gold: number) => ({
  info: { stamp: `${Math.random()}` },
  sections: { character: { gold } },
});

/**
 * The listener in sitDown replaces state and appends to refused as messages arrive. A test must
 * therefore read them through the sitting after each wait, since a copied state goes stale.
 */
interface Sitting {
  readonly player: Player;
  state: TableState | null;
  readonly refused: string[];
  send(op: Body<'table'>['op'], more?: UnknownRecord): void;
}

/**
 * Connects a player and returns once they have a seat. The listener is added before entering, so
 * the answers to the first messages are not missed.
 */
async function sitDown(player: Player, table: string): Promise<Sitting> {
  const { client } = player;
  const sitting: Sitting = {
    player,
    state: null,
    refused: [],
    // Nothing is returned or thrown for a refusal. The outcome arrives later as a new state or as
    // a code in refused, so each send needs a wait for its effect.
    send: (op, more = {}) => void client.sendTable({ op, table, ...more } as Body<'table'>),
  };
  client.tabled.on(({ op, code, state }) => {
    if (op === 'refused') sitting.refused.push(textOf(code));
    else if (op === 'state') sitting.state = readTableState(recordOf(state));
  });
  client.enter(TAVERN, LOOK);
  await until(() => client.status === 'open');
  sitting.send('look');
  sitting.send('sit');
  // Seat 0 is a real seat, so the wait compares with undefined (no state yet) and null (no seat)
  // instead of testing for truth.
  await until(() => sitting.state?.you !== undefined && sitting.state?.you !== null);
  return sitting;
}

/**
 * Sets gold aside at the service and returns the text that "ready" must carry to prove it. The
 * place given here comes back in the waiting list of "cashOut".
 */
async function stake({ player: { service, character } }: Sitting, gold: number): Promise<string> {
  return textOf((await ask(service, 'stake', { character, gold, place: 'The Otter' }))['stake']);
}

/**
 * This collects gold and is no mere look at a balance: what one call has paid out is not reported
 * by the next. In the first test Ben gets 30 back here, and a later call gives 0.
 */
const goldOf = async ({ player: { service, character } }: Sitting) =>
  numberOf((await ask(service, 'cashOut', { character }))['gold']);

/**
 * The saves come first, because the service checks stakes against the gold in them. Ann sits down
 * before Ben, so she has seat 0 and he has seat 1, which later expectations rely on.
 */
async function playersWith(
  gold: number,
  where?: Parameters<typeof join>[1],
  table = TABLE,
): Promise<[Sitting, Sitting]> {
  const [ann, ben] = [await join('Ann', where), await join('Ben', where)];
  for (const { service, character: id } of [ann, ben])
    await ask(service, 'save', { id, save: saveWith(gold), seq: 0 });
  return [await sitDown(ann, table), await sitDown(ben, table)];
}

test('the winner of a game gets the pot, and no player can stake gold that they do not have', async () => {
  const both = await playersWith(100);
  const [ann, ben] = both;
  const { service, character } = ann.player;
  // The save holds 100, so 101 is the smallest amount that must be refused.
  expect(await service.ask('stake', { character, gold: 101 })).toMatchObject({ code: 'cardsStakeFailed' });
  const paper = await stake(ann, 40);
  ann.send('ready', { setup: army(), stake: paper, crown: 2 });
  await until(() => ben.state?.seats.some((seat) => seat?.ready));
  // Ben puts down another amount, and then Ann's own stake.
  ben.send('ready', { setup: army(), stake: await stake(ben, 30) });
  await until(() => ben.refused.includes('stakeDiffers'));
  // Ben's refused stake of 30 is still his and is paid back before he stakes 40.
  expect(await goldOf(ben)).toBe(30);
  ben.send('ready', { setup: army(), stake: paper });
  await until(() => ben.refused.includes('stake'));
  ben.send('ready', { setup: army(), stake: await stake(ben, 40) });
  await until(() => ann.state?.playing && ben.state?.playing);
  // Each sees the king that they chose at their own side.
  const lands = both.map(({ state }) => state && crownsOf(state).map(({ land }) => land));
  expect(lands).toEqual([
    ['Sentinel', 'Corvelline'],
    ['Corvelline', 'Sentinel'],
  ]);
  // A pass without a due player waits 5 ms and also counts, so the loop gives up after about three
  // seconds of idling. Otherwise it stops after the first move made at acts 5 or later, which is
  // enough play before Ben leaves.
  for (let acts = 0; acts < 600 && ann.state?.playing; acts++) {
    const next = both.find(({ state }) => state?.playing && state.due.includes(state.you ?? -1));
    if (!next?.state?.view) {
      await new Promise((resolve) => setTimeout(resolve, 5));
      continue;
    }
    // Each state message puts a new object in the sitting, so comparing identity shows that an
    // answer has come, even if its contents look alike.
    const before = next.state;
    // The side is 0 for whichever player is due, which relies on each view putting its own player
    // first.
    next.send('act', { action: { ...chooseNpcAction(readBattle(next.state.view), 0, random) } });
    // The relay accepts only four a second in the long run.
    await until(() => next.state !== before || next.refused.includes('stale'));
    if (acts > 4) break;
  }
  // Ben gives up: a player who gets up loses.
  ben.send('away');
  await until(() => ann.state?.end);
  expect(ann.state).toMatchObject({
    seats: [{ gold: 40 }, { gold: 40 }],
    end: { by: 'left', winner: ann.state?.you, pot: 80 },
  });
  // The payout may reach the service after the table has announced the end, so the question is
  // repeated until the whole pot of 40 + 40 is there.
  await vi.waitFor(async () => expect(await goldOf(ann)).toBe(80));
  // A player who wants another game is back among the seats.
  ann.send('unready');
  await until(() => ann.state?.end === null && ann.state.seats.filter(Boolean).length === 1);
  expect(await goldOf(ben)).toBe(0);
  const board = await ask(service, 'board', { character, game: 'gambit' });
  expect(board['data']).toMatchObject({ season: 1, rows: [] });
});

// Both bring 40. Ben may lose only what he has already put into the pot, less than 10 here, and
// whatever he loses goes to Ann: if he takes home 35, she must get 45.
test("a player who leaves a hand of Hold'em keeps the gold that is not in the pot", async () => {
  const both = await playersWith(100, undefined, 'holdem:1:1');
  const [ann, ben] = both;
  for (const one of both) one.send('ready', { setup: [], stake: await stake(one, 40) });
  await until(() => ann.state?.playing && ben.state?.playing);
  ben.send('away');
  await until(() => ann.state?.end);
  const home = [await goldOf(ann), await goldOf(ben)];
  expect(home[1]).toBeGreaterThan(30);
  expect(home[0]! + home[1]!).toBe(80);
});

// Cid sits without being ready and so holds up the other two. The test has its own service, whose
// clock runs ahead by whatever the test adds.
test('players who are ready begin once the last one they wait for has gone', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const [ann, ben] = await playersWith(0, place, 'holdem:2:1');
  const cid = await sitDown(await join('Cid', place), 'holdem:2:1');
  for (const one of [ann, ben]) one.send('ready', { setup: [] });
  await until(() => ann.state?.seats.filter((seat) => seat?.ready).length === 2);
  cid.player.client.leave();
  await until(() => ann.player.client.peers.size === 1);
  // The relay first notices that the seat is empty, and later frees it.
  await until(() => {
    ahead += 10_000;
    return ann.state?.playing && ben.state?.playing;
  });
  // Two seats show that Cid's was freed, not just skipped.
  expect(ann.state?.seats.length).toBe(2);
});

test('a game waits for a player who has lost the connection before it began', async () => {
  const [ann, ben] = await playersWith(0);
  ann.send('ready', { setup: army() });
  await until(() => ben.state?.seats.some((seat) => seat?.ready));
  ann.player.client.leave();
  await until(() => ben.player.client.peers.size === 0);
  ben.send('ready', { setup: army() });
  await until(() => ben.state?.seats.every((seat) => seat?.ready));
  // Every seat is ready, yet the game holds off because Ann is not connected. Her return alone
  // starts it, with no second "ready".
  expect(ben.state?.playing).toBe(false);
  ann.player.client.enter(TAVERN, LOOK);
  await until(() => ben.state?.playing);
});

// The players never act; the test moves the clock instead. Neither may win by the other's
// idleness, so the pot of 80 is split back into 40 and 40.
test('if both players let the time run out, nobody wins and both get their stake back, wherever they are', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const both = await playersWith(100, place, 'nimbrel:1:1');
  const { deck } = new CardCollection();
  for (const one of both) one.send('ready', { setup: deck, stake: await stake(one, 40) });
  await until(() => both.every(({ state }) => state?.playing));
  const away = both[1].player.client;
  let isTold = false;
  // The sitting's own listener ignores "home", so a second one notes that the player hears of the
  // result in another house.
  away.tabled.on(({ op }) => {
    isTold ||= op === 'home';
  });
  away.enter('house.5.8', LOOK);
  const isTurn = (turn: number) => recordOf(both[0].state?.view?.['game'])['turn'] === turn;
  for (let turn = 1; turn <= IDLE_TURNS; turn++) {
    // The clock may move on only once this turn has begun. Otherwise several jumps could fall into
    // a single turn and the idle turns would not add up.
    await until(() => isTurn(turn));
    ahead += TURN_SECONDS * 1000;
  }
  await until(() => both[0].state?.end);
  expect(both[0].state?.end).toMatchObject({ by: 'void', winner: null });
  await until(() => isTold);
  expect([await goldOf(both[0]), await goldOf(both[1])]).toEqual([40, 40]);
});

test('all actions of a turn share its time', async () => {
  let ahead = 0;
  const { place } = await start({ now: () => Date.now() + ahead });
  const both = await playersWith(0, place);
  for (const one of both) one.send('ready', { setup: army() });
  await until(() => both.every(({ state }) => state?.playing));
  const isDue = ({ state }: Sitting) => state!.due.includes(state!.you!);
  const first = both.find(isDue)!;
  // Leaves 20 seconds of the turn. If an action started the time anew, left would jump above 20
  // after it; only ending the turn may do that.
  ahead += (TURN_SECONDS - 20) * 1000;
  const before = first.state!;
  first.send('act', { action: { ...chooseNpcAction(readBattle(before.view!), 0, random) } });
  await until(() => first.state !== before);
  expect([isDue(first), first.state!.left <= 20]).toEqual([true, true]);
  first.send('act', { action: { type: 'end' } });
  await until(() => !isDue(first));
  expect(first.state!.left).toBeGreaterThan(20);
});

test('a lost connection costs no seat, and a relay that ends pays every stake back', async () => {
  const { service, place } = await start();
  const [ann, ben] = await playersWith(100, place);
  for (const one of [ann, ben]) one.send('ready', { setup: army(), stake: await stake(one, 50) });
  await until(() => ann.state?.playing && ben.state?.playing);
  ben.player.client.leave();
  await until(() => ann.state?.seats.some((seat) => seat?.away) || ann.player.client.peers.size === 0);
  // Clears the state from before the break, which would otherwise satisfy the wait below at once.
  // Ben then sends "look" without "sit", so having a seat proves that it was kept for him.
  ben.state = null;
  ben.player.client.enter(TAVERN, LOOK);
  await until(() => ben.player.client.status === 'open');
  ben.send('look');
  await until(() => ben.state?.playing && ben.state.you !== null);
  // While the game runs, the stake is listed as waiting and cannot be collected.
  expect(await askAsPlayer(ann.player, 'cashOut')).toMatchObject({
    gold: 0,
    waiting: [{ place: 'The Otter', gold: 50 }],
  });
  await service.stop();
  // Another process of the same service.
  const { storage, character } = ann.player;
  // The new client gets Ann's session, so the other process knows her without a new login. That
  // her 50 can be collected there shows that the payback outlived the stopped service.
  const session = storage.getItem(SESSION_KEY) ?? '';
  const elsewhere = new AccountClient(
    memoryStorage([
      [SERVICE_KEY, realm.address],
      [SESSION_KEY, session],
    ]),
    fetchOver(realm.cert),
  );
  expect(await ask(elsewhere, 'cashOut', { character })).toMatchObject({ gold: 50 });
});

test('a game of Nimbrel Hand is rated once the service has approved both decks', async () => {
  const { deck } = new CardCollection();
  const both: Sitting[] = [];
  for (const name of ['Rana', 'Rolf']) {
    const player = await join(name);
    const { service, character } = player;
    // The order of steps matters: approval is refused before registration, then for a deck with a
    // card the player does not own, and only then given for their own deck.
    expect(await askAsPlayer(player, 'vouch', { deck: [...deck] })).toMatchObject({
      code: 'rankedNeedsAccount',
    });
    await register(player);
    await ask(service, 'save', { id: character, save: saveWith(0), seq: 0 });
    const dear = [...deck.slice(1), 'kingGothryd'];
    expect(await askAsPlayer(player, 'vouch', { deck: dear })).toMatchObject({ code: 'cardsNotYours' });
    const sitting = await sitDown(player, 'nimbrel:3:4');
    sitting.send('vouch', { order: (await ask(service, 'vouch', { character, deck: [...deck] }))['order'] });
    both.push(sitting);
  }
  const [rana, rolf] = both as [Sitting, Sitting];
  for (const one of both) one.send('ready', { setup: deck });
  await until(() => rana.state?.playing);
  rolf.send('away');
  // Waits for the season's result and not just for the end, as the two need not arrive together.
  await until(() => rana.state?.end?.season);
  expect(rana.state?.end).toMatchObject({ winner: 0, season: { kept: 'counted', rating: 1516 } });
});

test('the loser of a game for a card pays one of their deck, and gives up without leaving the table', async () => {
  const [ann, ben] = await playersWith(100, undefined, 'nimbrel:5:4');
  const deck = [...new CardCollection().deck];
  const stakeDeck = async ({ player: { service, character } }: Sitting, gold = 0) =>
    textOf((await ask(service, 'stake', { character, gold, deck }))['stake']);
  // The stake is the deck with 0 gold. Ben must match it in kind: he is refused first for staking
  // no card, then for playing another deck than the one he staked.
  ann.send('ready', { setup: deck, stake: await stakeDeck(ann) });
  await until(() => ben.state?.seats.some((seat) => seat?.forCard));
  ben.send('ready', { setup: deck });
  await until(() => ben.refused.includes('cardDiffers'));
  // The deck that is played must be the one that was staked.
  ben.send('ready', { setup: [...DECKS[1]!.cards], stake: await stakeDeck(ben) });
  await until(() => ben.refused.includes('stake'));
  ben.send('ready', { setup: deck, stake: await stakeDeck(ben) });
  await until(() => ann.state?.playing);
  ben.send('giveUp');
  await until(() => ann.state?.end && ben.state?.end);
  const card = ann.state?.end?.card ?? '';
  // Giving up ends the game by "forfeit" and Ben keeps seat 1, unlike "away", which ends it by
  // "left".
  expect(ben.state).toMatchObject({ you: 1, end: { by: 'forfeit', winner: 0, card } });
  expect(deck).toContain(card);
  const dealsOf = async ({ player: { service, character: id } }: Sitting) =>
    readDeals((await ask(service, 'deals', { id }))['deals']);
  expect((await dealsOf(ann)).map(({ gets }) => gets.card)).toEqual([card]);
  expect((await dealsOf(ben)).map(({ gives }) => gives.card)).toEqual([card]);
  // Until Ben's save shows the loss, the service remembers it.
  const { service, character } = ben.player;
  expect(await service.ask('stake', { character, gold: 0, deck })).toMatchObject({ code: 'cardsNotYours' });
});

test("the leader of the army game's board is Grandmaster for the season after enough games and opponents", async () => {
  const players = await Promise.all(['Gwen', 'Hal', 'Ida', 'Jon'].map((name) => join(name)));
  for (const player of players) await register(player);
  const [gwen, ...others] = players as [Player, ...Player[]];
  const sql = await openDatabase(databaseUrl(), 2);
  // Months count from 0 in Date.UTC, so these are 5 January and 5 February, in two different
  // seasons.
  const [january, february] = [Date.UTC(2041, 0, 5), Date.UTC(2041, 1, 5)];
  const crowned = (at: number) => sql.begin((work) => updateGrandmaster(work, at));
  const titles = async () => recordOf((await ask(gwen.service, 'record'))['held'])['titles'];
  for (const { client } of [gwen, others[0]!]) client.enter(TAVERN, LOOK);
  // Gives undefined until Hal's client sees Gwen and null once it sees her without a title, so
  // waiting for null also proves that both are connected.
  const seen = () => others[0]!.client.peers.get(gwen.character)?.honours.title;
  await until(() => seen() === null);
  const win = (foe: Player, at: number) =>
    sql.begin((work) => rate(work, 'gambit', [gwen.character, foe.character], at));
  // Three foes with three games each make nine counted wins, one short of the title. The fourth
  // against Hal on that day adds nothing; the one 25 hours later falls on the next day and is the
  // tenth.
  for (const foe of others) for (let game = 0; game < 3; game++) await win(foe, january);
  expect(await crowned(january)).toBeNull();
  // The fourth game of a day against the same player does not count.
  expect((await win(others[0]!, january)).get(gwen.character)?.kept).toBe('kept');
  await win(others[0]!, january + 25 * 3_600_000);
  expect(await crowned(january)).toBe(gwen.character);
  expect(await titles()).toEqual(['grandmaster']);
  await until(() => seen() === 'grandmaster');
  // Nobody has played in February, so the new season has no leader and Gwen's title lapses.
  expect(await crowned(february)).toBeNull();
  expect(await titles()).toEqual([]);
  await until(() => seen() === null);
  await sql.end();
});

test('only one game at a time is played at a table, and a player cannot sit at two', async () => {
  const both = await playersWith(0);
  for (const sitting of both) sitting.send('ready', { setup: army() });
  const [ann, ben] = both;
  await until(() => ann.state?.playing);
  const cid = await join('Cid');
  const refused: string[] = [];
  // Cid asks for another game at the spot where Ann and Ben play, and Ben for a second table. Each
  // should get one refusal, and waiting for it before going on keeps the codes in a fixed order.
  for (const [{ client }, table] of [
    [cid, 'holdem:3:4'],
    [ben.player, 'gambit:9:9'],
  ] as const) {
    client.tabled.on(({ op, code }) => op === 'refused' && refused.push(textOf(code)));
    client.enter(TAVERN, LOOK);
    await until(() => client.status === 'open');
    for (const op of ['look', 'sit'] as const) client.sendTable({ op, table });
    const before = refused.length;
    await until(() => refused.length > before);
  }
  ben.player.client.sendTable({ op: 'ready', table: 'holdem:3:4', setup: [] });
  await until(() => refused.length > 2);
  expect(refused).toEqual(['otherGame', 'accountSeated', 'tableDiffers']);
});

// Five onlookers watch 15 tables each, 75 in all. Among them is "holdem:3:4", the same spot as
// Ann's table, so looking must not claim it for another game.
test('who only looks at tables cannot keep others from playing', async () => {
  let seen = 0;
  for (let pest = 0; pest < 5; pest++) {
    const { client } = await join('Pest');
    client.tabled.on(({ op }) => {
      if (op === 'state') seen++;
    });
    client.enter(TAVERN, LOOK);
    await until(() => client.status === 'open');
    for (let x = 0; x < 15; x++) client.sendTable({ op: 'look', table: `holdem:${x}:${pest}` });
  }
  // Ann comes only after all 75 looks have been answered, so they are in force when she sits down.
  await until(() => seen >= 5 * 15);
  expect((await sitDown(await join('Ann'), TABLE)).refused).toEqual([]);
});
