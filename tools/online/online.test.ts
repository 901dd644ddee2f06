/** Players of the shared world against its own service, over real sockets. */

import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { AccountService, SERVICE_KEY } from '../../src/net/accountService';
import { RareziSessionClient } from '../../src/net/rareziSessionClient';
import type { HeardLine, HeardRoll, Pose } from '../../src/rules/online/frames';
import type { PeerLook } from '../../src/rules/online/looks';
import type { Loose } from '../../src/rules/online/read';
import { memoryStorage } from '../../src/systems/pageStorage';
import { fetchOver, socketOver } from './connect';
import { OnlineServer } from './server';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
const LOOK: PeerLook = { figure: 'fighterMan', level: 3, race: 'Breton', career: 'Warrior' };
const at = (x: number, z = 0): Pose => ({ x, z, y: 0, a: 0, mv: 1 });

let server: OnlineServer;
let address: string;
const clients: RareziSessionClient[] = [];
beforeAll(async () => {
  server = new OnlineServer({ keys: folder, file: path.join(folder, 'state.json') });
  address = await server.listen();
});
afterEach(() => {
  for (const client of clients.splice(0)) client.leave();
  server.relay.trouble = {};
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true, force: true });
});

const until = (look: () => boolean | undefined) => vi.waitFor(() => expect(look()).toBe(true), 5000);

interface Player {
  readonly service: AccountService;
  readonly character: string;
  readonly client: RareziSessionClient;
}

async function player(name: string): Promise<Player> {
  const service = new AccountService(memoryStorage([[SERVICE_KEY, address]]), fetchOver(server.cert));
  expect((await service.ask('guest')).ok).toBe(true);
  const made = await service.ask('create', { name });
  const character = String(((made as Loose)['character'] as Loose)['id']);
  expect((await service.ask('play', { id: character })).ok).toBe(true);
  const client = new RareziSessionClient({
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

async function meet(room = 'land.1'): Promise<[Player, Player]> {
  const [ann, ben] = [await player('Ann'), await player('Ben')];
  ann.client.enter(room, LOOK);
  await until(() => ann.client.status === 'open');
  ben.client.enter(room, LOOK);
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
  expect(ann.client.sendChat(' Hail,\n <b>friend</b> ')).toBe(true);
  await until(() => lines.length === 1);
  expect(lines[0]).toMatchObject({ from: ann.character, name: 'Ann', text: 'Hail, <b>friend</b>' });

  const rolls: HeardRoll[] = [];
  for (const { client } of [ann, ben]) client.rolled.on((roll) => rolls.push(roll));
  expect(ben.client.sendRoll({ n: 3, m: 6, k: 1 })).toBe(true);
  await until(() => rolls.length === 2);
  expect(rolls[0]).toEqual(rolls[1]);
  expect(rolls[0]?.dice).toHaveLength(3);
});

test('only the host tells the state of a room, and the next one follows when it leaves', async () => {
  const [ann, ben] = await meet('dungeon.7');
  expect([ann.client.isHost(), ben.client.isHost()]).toEqual([true, false]);
  expect(ben.client.sendWorld({ doors: 1 })).toBe(false);
  const told: Loose[] = [];
  ben.client.worldTold.on((_from, data) => told.push(data));
  expect(ann.client.sendWorld({ doors: 1 })).toBe(true);
  expect(ann.client.sendWorld({ doors: 'x'.repeat(131_072) })).toBe(false);
  await until(() => told.length === 1);
  ann.client.leave();
  await until(() => ben.client.isHost() && ben.client.peers.size === 0);
});

test('a player at the border is seen in the next region, and meets it when they cross', async () => {
  const [ann, ben] = [await player('Ann'), await player('Ben')];
  ben.client.enter('land.2', LOOK);
  ann.client.enter('land.1', LOOK, ['land.2']);
  ann.client.move(at(5));
  await until(() => ben.client.peers.has(ann.character));
  await until(() => {
    ann.client.move(at(6));
    return ben.client.peers.get(ann.character)?.pose?.x === 6;
  });
  ann.client.enter('land.2', LOOK, ['land.1']);
  await until(() => ann.client.reachesPeer(ben.character));
  expect(ben.client.reachesPeer(ann.character)).toBe(true);
});

test('the session comes back after a restart of the relay, and not when the seat is taken', async () => {
  const [ann, ben] = await meet();
  const notices: string[] = [];
  ann.client.notice.on((kind) => notices.push(kind));
  server.relay.restart();
  await until(() => notices.includes('relayRestart') && ann.client.status !== 'open');
  await until(() => ann.client.reachesPeer(ben.character));

  const { session } = ann.service;
  const second = new RareziSessionClient({
    seat: () => session && { relay: session.relay, token: session.token, character: ann.character },
    openSocket: socketOver(server.cert),
  });
  clients.push(second);
  second.enter('land.1', LOOK);
  await until(() => ann.client.trouble === 'seat' && ann.client.status === 'closed');
  await until(() => second.status === 'open');
});

test('a relay that is busy, wrong about the year or not encrypted is told from one that works', async () => {
  const { client } = await player('Ann');
  server.relay.trouble = { busy: true };
  client.enter('land.1', LOOK);
  await until(() => client.trouble === 'busy');
  server.relay.trouble = { skew: 400 * 24 * 3_600_000 };
  await until(() => client.status === 'open' && client.trouble === 'clock');
  const open = new RareziSessionClient({
    seat: () => ({ relay: 'ws://127.0.0.1/', token: 'x', character: 'y' }),
  });
  open.enter('land.1', LOOK);
  expect([open.status, open.trouble]).toEqual(['closed', 'badUrl']);
});

test('a frame that cannot be taken is dropped, and the session stands', async () => {
  const [ann, ben] = await meet();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const stop = ben.client.acted.on(() => {
    throw new TypeError('no such door');
  });
  ann.client.sendAct({ k: 'door' });
  ann.client.sendAct({ k: 'door' });
  await until(() => ben.client.stats.threw === 2);
  expect(errors).toHaveBeenCalledTimes(1);
  expect(ben.client.threw).toMatchObject({ kind: 'act', text: 'TypeError: no such door' });
  errors.mockRestore();
  stop();
  expect(ben.client.status).toBe('open');
});

test('a request whose answer is lost counts once', async () => {
  const { service } = await player('Ann');
  server.losesAnswers = 1;
  expect((await service.ask('create', { name: 'Cid' })).ok).toBe(true);
  const list = (await service.ask('characters')) as Loose;
  expect(list['characters']).toHaveLength(2);
});

test('a save is kept only by the device that plays, on top of the one before it', async () => {
  const { service, character: id } = await player('Ann');
  const save = { info: { level: 4, place: 'Aldwick' }, sections: {} };
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: true, seq: 1 });
  expect(await service.ask('save', { id, save, seq: 0 })).toMatchObject({ ok: false, code: 'seq' });
  const other = await player('Ben');
  expect(await other.service.ask('save', { id, save, seq: 1 })).toMatchObject({ code: 'noRealmCharacter' });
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
  expect(await service.ask('register', { name: 'gerwin', password: 'longenough', ...agreed })).toMatchObject({
    code: 'handleTaken',
  });
  const recovery = { name, code, password: 'another-one' };
  expect(await service.ask('recover', recovery)).toMatchObject({ ok: true, left: 7 });
  expect(await service.ask('record')).toMatchObject({ code: 'auth' });
  expect(service.session).toBeNull();
  expect(await service.ask('recover', recovery)).toMatchObject({ code: 'badCode' });
  expect(await service.ask('signIn', { name, password: 'longenough' })).toMatchObject({ code: 'badLogin' });
  expect(await service.ask('signIn', { name, password: 'another-one' })).toMatchObject({ ok: true });
  expect(JSON.stringify(server.state)).not.toContain('another-one');
});
