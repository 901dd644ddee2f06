/** Players of the shared world against its own service, over real sockets. */

import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { AccountService, SERVICE_KEY } from '../../src/net/accountService';
import { readListings } from '../../src/net/market';
import { RareziSessionClient } from '../../src/net/rareziSessionClient';
import { openCharacter, RealmKeeper } from '../../src/net/realm';
import { makeItem } from '../../src/rules/items/makeItem';
import { readItemRecord } from '../../src/rules/items/readItem';
import { templateNamed } from '../../src/rules/items/templates';
import type { HeardLine, HeardRoll, Pose } from '../../src/rules/online/frames';
import type { PeerLook } from '../../src/rules/online/looks';
import type { Loose } from '../../src/rules/online/read';
import { readDeals } from '../../src/rules/online/trade';
import { memoryStorage } from '../../src/systems/pageStorage';
import { fetchOver, socketOver } from './connect';
import { OnlineServer } from './server';

/**
 * The name gets a random ending, so two runs at once do not share keys or state. Everything the
 * server writes to disk is told to go here, and afterAll removes it as a whole.
 */
const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
const LOOK: PeerLook = { figure: 'fighterMan', level: 3, race: 'Breton', career: 'Warrior' };
/**
 * Poses differ in x and z alone, so a test can tell by x whether the newest one has arrived.
 */
const at = (x: number, z = 0): Pose => ({ x, z, y: 0, a: 0, mv: 1 });

let server: OnlineServer;
let address: string;
const clients: RareziSessionClient[] = [];
// One server serves all the tests, and what a test creates stays in its state. That is why the
// tests go by the ids the service returns: there are several characters called Ann by the end.
beforeAll(async () => {
  server = new OnlineServer({ keys: folder, file: path.join(folder, 'state.json') });
  address = await server.listen();
});
// splice(0) empties the list while handing it over, so no client is left twice. Without this, a
// player of one test would still stand in land.1 and could be host there in the next.
// server.refuses is not reset here; the test that sets it does so itself.
afterEach(() => {
  for (const client of clients.splice(0)) client.leave();
  server.relay.trouble = {};
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * The look may give undefined while a peer or its pose is not there yet. That counts as a failed
 * try, and it is asked again until 5 seconds are over.
 */
const until = (look: () => boolean | undefined) => vi.waitFor(() => expect(look()).toBe(true), 5000);

interface Player {
  readonly service: AccountService;
  readonly character: string;
  readonly client: RareziSessionClient;
}

/**
 * The order matters: the guest account must exist before a character can be created on it, and
 * 'play' gives the session whose token the relay checks. Each call uses storage of its own, so two
 * players are two devices with two accounts.
 */
async function player(name: string): Promise<Player> {
  const service = new AccountService(memoryStorage([[SERVICE_KEY, address]]), fetchOver(server.cert));
  expect((await service.ask('guest')).ok).toBe(true);
  const made = await service.ask('create', { name });
  const character = String(((made as Loose)['character'] as Loose)['id']);
  expect((await service.ask('play', { id: character })).ok).toBe(true);
  const client = new RareziSessionClient({
    // A function, so that the session is read at the moment of asking; without one, there is no
    // seat to give. The short retry below keeps reconnecting well within the 5 seconds of until().
    seat: () => {
      const { session } = service;
      return session && { relay: session.relay, token: session.token, character };
    },
    openSocket: socketOver(server.cert),
    retryMs: 20,
  });
  clients.push(client);
  return { service, character, client };
}

/**
 * Ann must be in before Ben sets out: the relay makes the first inhabitant host, and the test
 * about hosts counts on her being it.
 */
async function meet(room = 'land.1'): Promise<[Player, Player]> {
  const [ann, ben] = [await player('Ann'), await player('Ben')];
  ann.client.enter(room, LOOK);
  await until(() => ann.client.status === 'open');
  ben.client.enter(room, LOOK);
  // Both directions are awaited, because Ben learns of Ann from his welcome and Ann of Ben from a
  // separate frame on another socket.
  await until(() => ann.client.reachesPeer(ben.character) && ben.client.reachesPeer(ann.character));
  return [ann, ben];
}

test('two players in a room see each other walk, hear each other and see the same dice', async () => {
  const [ann, ben] = await meet();
  expect(ben.client.peers.get(ann.character)?.name).toBe('Ann');
  expect(ben.client.peers.get(ann.character)?.look).toEqual(LOOK);
  ann.client.move(at(12, 34));
  await until(() => ben.client.peers.get(ann.character)?.pose?.x === 12);

  const lines: HeardLine[] = [];
  ben.client.line.on((line) => lines.push(line));
  // Line break and double blanks come out as one blank and the ends are trimmed, while the angle
  // brackets pass as ordinary text.
  expect(ann.client.sendChat(' Hail,\n <b>friend</b> ')).toBe(true);
  await until(() => lines.length === 1);
  expect(lines[0]).toMatchObject({ from: ann.character, name: 'Ann', text: 'Hail, <b>friend</b>' });

  const rolls: HeardRoll[] = [];
  // Both clients write into one list, so two entries are one roll heard twice, once by the player
  // who threw it. Were the dice drawn for each listener, the entries would differ.
  for (const { client } of [ann, ben]) client.rolled.on((roll) => rolls.push(roll));
  expect(ben.client.sendRoll({ n: 3, m: 6, k: 1 })).toBe(true);
  await until(() => rolls.length === 2);
  expect(rolls[0]).toEqual(rolls[1]);
  expect(rolls[0]?.dice).toHaveLength(3);
});

test('only the host tells the state of a room, and the next one follows when it leaves', async () => {
  const [ann, ben] = await meet('dungeon.7');
  expect([ann.client.isHost(), ben.client.isHost()]).toEqual([true, false]);
  // The answer is there without waiting, so Ben's own client holds the frame back before the relay
  // has a say.
  expect(ben.client.sendWorld({ doors: 1 })).toBe(false);
  const told: Loose[] = [];
  ben.client.worldTold.on((_from, data) => told.push(data));
  expect(ann.client.sendWorld({ doors: 1 })).toBe(true);
  // The same host with the same key is turned down here for size alone: the text has 131,072
  // characters even before the JSON around it.
  expect(ann.client.sendWorld({ doors: 'x'.repeat(131_072) })).toBe(false);
  await until(() => told.length === 1);
  ann.client.leave();
  // Two frames have to arrive: one that Ann is gone, and one that names Ben as host.
  await until(() => ben.client.isHost() && ben.client.peers.size === 0);
});

test('a player at the border is seen in the next region, and meets it when they cross', async () => {
  const [ann, ben] = [await player('Ann'), await player('Ben')];
  ben.client.enter('land.2', LOOK);
  // The third argument lists rooms in which Ann is only seen. Ben stands in land.2 and she in
  // land.1, yet he gets her as a peer.
  ann.client.enter('land.1', LOOK, ['land.2']);
  ann.client.move(at(5));
  await until(() => ben.client.peers.has(ann.character));
  // The move is made again at each try, so the check does not hang on one single pose getting
  // through.
  await until(() => {
    ann.client.move(at(6));
    return ben.client.peers.get(ann.character)?.pose?.x === 6;
  });
  // The two rooms change places: land.2 becomes the one she stands in, and land.1 the one she is
  // merely seen in.
  ann.client.enter('land.2', LOOK, ['land.1']);
  await until(() => ann.client.reachesPeer(ben.character));
  expect(ben.client.reachesPeer(ann.character)).toBe(true);
});

test('the session comes back after a restart of the relay, and not when the seat is taken', async () => {
  const [ann, ben] = await meet();
  // Status changes are recorded as they happen. With a retry after 20 ms, 'reconnecting' may be
  // over before until() looks again.
  const heard: string[] = [];
  ann.client.notice.on((kind) => heard.push(kind));
  ann.client.changed.on(() => heard.push(ann.client.status));
  server.relay.restart();
  await until(() => heard.includes('relayRestart') && heard.includes('reconnecting'));
  // Nobody calls enter() again: both clients must find their way back to the room by themselves.
  await until(() => ann.client.reachesPeer(ben.character));

  const { session } = ann.service;
  // Same token and same character on a second socket, which to the relay is the same account
  // sitting down elsewhere.
  const second = new RareziSessionClient({
    seat: () => session && { relay: session.relay, token: session.token, character: ann.character },
    openSocket: socketOver(server.cert),
  });
  clients.push(second);
  second.enter('land.1', LOOK);
  // The first client has to stay closed. If it tried again as it does after a restart, the two
  // would go on taking the seat from each other.
  await until(() => ann.client.trouble === 'seat' && ann.client.status === 'closed');
  await until(() => second.status === 'open');
});

test('a relay that is busy, wrong about the year or not encrypted is told from one that works', async () => {
  const { client } = await player('Ann');
  server.relay.trouble = { busy: true };
  client.enter('land.1', LOOK);
  await until(() => client.trouble === 'busy');
  // The new object also drops busy, so the client gets in at one of its own retries. The clock is
  // 400 days ahead, which is reported beside an open session and does not prevent it.
  server.relay.trouble = { skew: 400 * 24 * 3_600_000 };
  await until(() => client.status === 'open' && client.trouble === 'clock');
  // Status and trouble are read straight after enter(), so the ws: address is turned down without
  // waiting for any connection.
  const open = new RareziSessionClient({
    seat: () => ({ relay: 'ws://127.0.0.1/', token: 'x', character: 'y' }),
  });
  open.enter('land.1', LOOK);
  expect([open.status, open.trouble]).toEqual(['closed', 'badUrl']);
});

test('a frame that cannot be taken is dropped, and the session stands', async () => {
  const [ann, ben] = await meet();
  // The error is expected, so the spy keeps it out of the output and counts how often it is
  // logged.
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const stop = ben.client.acted.on(() => {
    throw new TypeError('no such door');
  });
  ann.client.sendAct({ k: 'door' });
  ann.client.sendAct({ k: 'door' });
  // Both frames make the listener throw and both are counted, but only the first is logged: 2 in
  // stats, 1 call to console.error.
  await until(() => ben.client.stats.threw === 2);
  expect(errors).toHaveBeenCalledTimes(1);
  expect(ben.client.threw).toMatchObject({ kind: 'act', text: 'TypeError: no such door' });
  // Restored only after the calls have been counted, and before other tests need the real console.
  errors.mockRestore();
  stop();
  expect(ben.client.status).toBe('open');
});

test('a request whose answer is lost counts once', async () => {
  const { service } = await player('Ann');
  // The service does the work and its answer goes missing, so ask() sends the request a second
  // time. Two characters at the end are Ann and Cid; three would mean that Cid was created twice.
  server.losesAnswers = 1;
  expect((await service.ask('create', { name: 'Cid' })).ok).toBe(true);
  const list = (await service.ask('characters')) as Loose;
  expect(list['characters']).toHaveLength(2);
});

test('a save is kept only by the device that plays, on top of the one before it', async () => {
  const { service, character: id } = await player('Ann');
  const save = { info: { level: 4, place: 'Aldwick' }, sections: {} };
  // seq names the save that this one goes on top of. The first builds on 0 and becomes 1, so a
  // second one that still says 0 is refused.
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: true, seq: 1 });
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: false, code: 'seq' });
  const other = await player('Ben');
  // Ben's seq would fit, but the character is looked up among those of his own account, where
  // Ann's id is not found.
  expect(await other.service.ask('save', { id, save, seq: 1 })).toMatchObject({ code: 'noRealmCharacter' });
});

test('no save is lost to a broken line, and none is put over one from another device', async () => {
  // Kept in a variable because the service, openCharacter and the keepers must share it: a save
  // that could not be delivered has to be found again by the next session.
  const storage = memoryStorage([[SERVICE_KEY, address]]);
  const service = new AccountService(storage, fetchOver(server.cert));
  await service.ask('guest');
  const made = (await service.ask('create', { name: 'Ann' })) as Loose;
  const id = String((made['character'] as Loose)['id']);
  // A refusal carries ok and an opened character does not. Throwing makes the test fail with the
  // code of the refusal.
  const open = async () => {
    const opened = await openCharacter(service, id, storage);
    if ('ok' in opened) throw new Error(opened.code);
    return opened;
  };
  const lost: string[] = [];
  const keeper = async () =>
    new RealmKeeper(service, (await open()).online, ({ code }) => lost.push(code), storage);
  const summary = (level: number) => ({ name: 'Ann', level, place: 'Aldwick', gold: 0, minutes: 0 });

  const first = await keeper();
  // The service takes it, and the answer never comes back; neither does the one to the second try.
  server.losesAnswers = 2;
  first.keep(summary(2), {});
  await first.settled();
  // Level 2 went in though its answers were lost. Level 3 must build on it; sent with the older
  // seq, it would be refused.
  first.keep(summary(3), {});
  await first.settled();
  expect((await open()).save?.info.level).toBe(3);

  // The line breaks before the service hears of it: the next session begins with it all the same.
  server.refuses = 'maintenance';
  first.keep(summary(4), {});
  await first.settled();
  // The session ends with level 4 still undelivered, so only the shared storage can carry it to
  // the next open().
  first.end();
  server.refuses = null;
  expect((await open()).save?.info.level).toBe(4);

  // One leaves and comes back at once: the last save is not overtaken.
  const brief = await keeper();
  brief.keep(summary(6), {});
  brief.end();
  // There is no settled() before this, so the service may be asked while level 6 is still on its
  // way. Nothing has been reported as lost up to here.
  const back = await open();
  expect([back.save?.info.level, lost]).toEqual([6, []]);

  // Somebody has played on elsewhere: what lies here is older now.
  const character = server.state.characters.find((one) => one.id === id);
  // Changed directly in the server's live state, as if another device had saved five times since.
  if (character)
    Object.assign(character, {
      seq: character.seq + 5,
      save: { ...character.save, info: { stamp: 'x', level: 9 } },
    });
  expect((await open()).save?.info.level).toBe(9);
  // back was opened before seq moved on, so this keeper builds on a save that is no longer the
  // latest. The refusal reaches the callback and is not thrown.
  const late = new RealmKeeper(service, back.online, ({ code }) => lost.push(code), storage);
  late.keep(summary(5), {});
  await late.settled();
  expect(lost).toEqual(['seq']);
});

const thing = (name: string) => readItemRecord(makeItem(templateNamed(name).index));
/**
 * Deals come with the answer to 'play'. Asking does not use them up, so a test may look as often
 * as it likes.
 */
const dealsOf = async ({ service, character: id }: Player) =>
  readDeals(((await service.ask('play', { id })) as Loose)['deals']);

test('goods change hands in the service, and each side hears of it until its save says so', async () => {
  const [ann, ben] = await meet();
  const trade = 'trade-of-ann-and-ben';
  const sword = { items: [thing('Dagger')], gold: 0 };
  const gold = { items: [], gold: 50 };
  // gives and gets are seen from the speaker, so Ben's call has them the other way round from
  // Ann's. The trade is committed once both have spoken.
  const say = (who: Player, other: Player, gives: Loose, gets: Loose) =>
    who.service.ask('commitTrade', { trade, character: who.character, with: other.character, gives, gets });
  expect(await say(ann, ben, sword, gold)).toMatchObject({ state: 'waiting' });
  // One lost answer is made good by the second try; two make ask() give up as offline. Ben then
  // repeats the call under the same trade id and must learn the outcome without starting another
  // trade.
  server.losesAnswers = 2;
  expect(await say(ben, ann, gold, sword)).toMatchObject({ ok: false, code: 'offline' });
  expect(await say(ben, ann, gold, sword)).toMatchObject({ state: 'committed' });
  const withdrawn = { trade, character: ann.character, with: ben.character };
  // Once both have agreed, withdrawing changes nothing, and the answer says how the trade stands.
  expect(await ann.service.ask('cancelTrade', withdrawn)).toMatchObject({ state: 'committed' });
  const cid = await player('Cid');
  expect(
    await cid.service.ask('askTrade', { trade, character: cid.character, with: ann.character }),
  ).toMatchObject({ ok: false });

  expect((await dealsOf(ann)).map(({ id, gets }) => [id, gets.gold])).toEqual([[trade, 50]]);
  // Ann's save lists the trade as received, which clears it from her deals. Ben has not saved yet,
  // so his is still waiting.
  const save = { info: {}, sections: { online: { deals: [trade] } } };
  expect(await ann.service.ask('save', { id: ann.character, save, seq: 0 })).toMatchObject({ ok: true });
  expect(await dealsOf(ann)).toEqual([]);
  expect(await dealsOf(ben)).toHaveLength(1);
});

test('a piece lies with the market until it is bought once, and its gold until it is collected once', async () => {
  const [ann, ben, cid] = [await player('Ann'), await player('Ben'), await player('Cid')];
  const region = '17';
  const item = thing('Dagger');
  const sold = await ann.service.ask('sell', { character: ann.character, region, item, price: 100, map: 5 });
  expect(sold).toMatchObject({ ok: true });
  const deed = { character: ann.character, region, item: thing('House Deed'), price: 5 };
  expect(await ann.service.ask('sell', deed)).toMatchObject({ code: 'marketNotListable' });
  const page = (await ben.service.ask('market', { region, view: 'crafted', family: '' })) as Loose;
  // No other test uses this region and the deed was refused, so the first row is Ann's dagger.
  const [row] = readListings(page['rows']);
  expect(row).toMatchObject({ owner: 'Ann', price: 100, map: 5, mine: false });
  const buy = (who: Player, price: number) =>
    who.service.ask('buy', { character: who.character, region, listing: row?.id, price });
  // The refusals come first, while the piece is still there. A buyer sends the price he saw: 90
  // against 100 buys nothing, and after Ben's purchase Cid finds it gone.
  expect(await buy(ann, 100)).toMatchObject({ code: 'marketOwn' });
  expect(await buy(ben, 90)).toMatchObject({ code: 'marketPriceMoved' });
  expect(await buy(ben, 100)).toMatchObject({ ok: true });
  expect(await buy(cid, 100)).toMatchObject({ code: 'marketGone' });
  const collect = () => ann.service.ask('collectGold', { character: ann.character, region });
  // Of the price of 100 the seller gets 95, so 5 stay behind. The second call finds nothing left.
  expect(await collect()).toMatchObject({ ok: true, gold: 95 });
  expect(await collect()).toMatchObject({ code: 'marketGoldNone' });
});

test('an account is made, recovered once a code, and its password opens nothing afterwards', async () => {
  const service = new AccountService(memoryStorage([[SERVICE_KEY, address]]), fetchOver(server.cert));
  const name = 'Gerwin';
  const agreed = { terms: true, privacy: true };
  expect(await service.ask('register', { name: 'a@b.cd', password: 'longenough', ...agreed })).toMatchObject({
    code: 'handleEmail',
  });
  const made = await service.ask('register', { name, password: 'longenough', ...agreed });
  const [code] = (made as Loose)['codes'] as string[];
  expect(service.session).toMatchObject({ name, guest: false });
  // Only the capital differs from the name above, so names are compared without regard to case.
  expect(await service.ask('register', { name: 'gerwin', password: 'longenough', ...agreed })).toMatchObject({
    code: 'handleTaken',
  });
  const recovery = { name, code, password: 'another-one' };
  // 7 left after one was used, so registering gave out 8.
  expect(await service.ask('recover', recovery)).toMatchObject({ ok: true, left: 7 });
  // Recovery ends the sessions that were open before it. The service answers 'auth', and the
  // client drops its session on hearing that.
  expect(await service.ask('record')).toMatchObject({ code: 'auth' });
  expect(service.session).toBeNull();
  expect(await service.ask('recover', recovery)).toMatchObject({ code: 'badCode' });
  expect(await service.ask('signIn', { name, password: 'longenough' })).toMatchObject({ code: 'badLogin' });
  expect(await service.ask('signIn', { name, password: 'another-one' })).toMatchObject({ ok: true });
  // Searches the whole state as text, so the password would be found in whatever field it had been
  // kept.
  expect(JSON.stringify(server.state)).not.toContain('another-one');
});
