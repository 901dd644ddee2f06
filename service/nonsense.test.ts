/** Ten thousand damaged, oversized and untimely frames and requests: each is refused, and nobody else notices. */

import { rmSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { seededRandom } from '../src/core/random';
import { PROTOCOL } from '../src/rules/online/frames';
import { fetchOver } from '../tools/drive/onlineLine';
import { LOOK, newPlayer, passingFolder } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { documentsFrom } from './documents';
import { type Keys, ownKeys } from './keys';
import { LIMITS } from './relay/limits';
import { Service } from './service';

const folder = passingFolder();
let own: OwnPostgres | null = null;
let keys: Keys;
let service: Service;
let place: Place;
beforeAll(async () => {
  keys = await ownKeys(folder);
  if (!process.env['CORVEL_DATABASE']) own = await startOwnPostgres(path.join(folder, 'database'));
  const database = process.env['CORVEL_DATABASE'] ?? own?.url ?? '';
  service = await Service.start({ database, keys, documents: documentsFrom() });
  place = { address: `https://127.0.0.1:${service.port}`, cert: keys.cert };
});
afterAll(async () => {
  await service.stop();
  await own?.stop();
  rmSync(folder, { recursive: true, force: true });
});

const random = seededRandom(7);
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
const VALUES: readonly unknown[] = [
  ...[
    null,
    true,
    -1,
    0.5,
    1e308,
    2 ** 53,
    '',
    '\u0000',
    '\ud800',
    "'; drop table accounts; --",
    'x'.repeat(5000),
  ],
  ...[[], {}, [null], { items: [{}], gold: -5 }, { items: 'no', gold: 1 }, { __proto__: null, k: 'door' }],
];
const FIELDS = [
  'to',
  'data',
  'p',
  'text',
  'ch',
  'n',
  'm',
  'k',
  'id',
  'on',
  'name',
  'minutes',
  'room',
  'token',
  'card',
];

const recordOfAnything = (fields: readonly string[]) =>
  Object.fromEntries(fields.filter(() => random() < 0.4).map((field) => [field, pick(VALUES)]));

function damaged(): string {
  const frame = { t: pick([...Object.keys(LIMITS), 'nothing', 'welcome']), ...recordOfAnything(FIELDS) };
  const text = JSON.stringify(frame);
  const chance = random();
  if (chance < 0.1) return text.slice(0, -3);
  if (chance < 0.13) return JSON.stringify({ ...frame, data: { k: 'x', long: 'x'.repeat(450_000) } });
  return chance < 0.2 ? pick(['', '[]', '7', '{{{']) : text;
}

/** Sends until the line is closed or all is said; answers how many went out. */
async function babble(join: object | null, frames: number): Promise<number> {
  const socket = new WebSocket(`${place.address.replace('https', 'wss')}/relay`, { ca: place.cert });
  let sent = 0;
  let refused = 0;
  const closed = new Promise<void>((resolve) => socket.once('close', () => resolve()));
  socket.on('error', () => {});
  socket.on('message', (data) => {
    if (String(data).startsWith('{"t":"error"')) refused++;
  });
  await new Promise((resolve) => socket.once('open', resolve));
  if (join) {
    socket.send(JSON.stringify(join));
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  for (; sent < frames && socket.readyState === socket.OPEN; sent++) {
    socket.send(damaged(), { binary: random() < 0.02 });
    if (sent % 10 === 0) await new Promise((resolve) => setImmediate(resolve));
  }
  await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, 300))]);
  expect(refused > 0 || socket.readyState !== socket.OPEN).toBe(true);
  socket.terminate();
  return sent;
}

/** Text that JSON reads, and that breaks what takes it for text, writes it again or stores it. */
const HOSTILE: Readonly<Record<string, (longest: number) => string>> = {
  'an object with a toString of its own': () => '{"toString":1}',
  'nested lists': (longest) => '['.repeat(longest / 2) + ']'.repeat(longest / 2),
  'a null character': () => '"\\u0000"',
};

test('a hostile value in any field of any frame ends nobody’s game', async () => {
  const errors = vi.spyOn(console, 'error');
  const [ann, ben, dan] = await Promise.all(['Ann', 'Ben', 'Dan'].map((name) => newPlayer(place, name)));
  if (!ann || !ben || !dan) throw new Error('nobody there');
  const token = dan.service.session?.token;
  const join = { t: 'join', token, character: dan.character, room: 'dungeon.7', protocol: PROTOCOL };
  ann.client.enter('land.1', LOOK);
  let rolls = 0;
  ann.client.rolled.on(() => rolls++);
  for (const [what, write] of Object.entries(HOSTILE)) {
    for (const field of [...FIELDS, 'inside']) {
      const socket = new WebSocket(`${place.address.replace('https', 'wss')}/relay`, { ca: place.cert });
      socket.on('error', () => {});
      await new Promise((resolve) => socket.once('open', resolve));
      socket.send(JSON.stringify(join));
      await new Promise((resolve) => socket.once('message', resolve));
      for (const [t, { length }] of Object.entries(LIMITS)) {
        const frame = { t, to: dan.character, data: { k: 'hurt', inside: '@' }, [field]: '@' };
        const text = JSON.stringify(frame);
        const places = text.split('"@"').length - 1;
        socket.send(
          text.replaceAll('"@"', write(Math.max(0, 2 * Math.floor((length - text.length) / places / 2)))),
        );
      }
      // Answered once everything before it was taken.
      socket.ping();
      await new Promise((resolve) => socket.once('pong', resolve).once('close', resolve));
      socket.terminate();
    }
    const before = rolls;
    await vi.waitFor(() => expect(ann.client.sendRoll({ n: 1, m: 6, k: 0 })).toBe(true), 5000);
    await vi.waitFor(() => expect(rolls, what).toBeGreaterThan(before), 5000);
  }
  // Nor is the place closed to whoever comes after them.
  ben.client.enter('dungeon.7', LOOK);
  await vi.waitFor(() => expect(ben.client.status).toBe('open'), 5000);
  for (const { client } of [ann, ben]) client.leave();
  expect(errors).not.toHaveBeenCalled();
}, 120_000);

test('whoever sends nonsense is refused, and two who walk beside them go on seeing each other', async () => {
  const errors = vi.spyOn(console, 'error');
  const [ann, ben, cid] = await Promise.all(['Ann', 'Ben', 'Cid'].map((name) => newPlayer(place, name)));
  if (!ann || !ben || !cid) throw new Error('nobody there');
  for (const { client } of [ann, ben]) client.enter('land.1', LOOK);
  let x = 0;
  let seenAt = performance.now();
  let longest = 0;
  let before: unknown;
  const walk = setInterval(() => {
    ann.client.move({ x: x++, y: 0, z: 0, a: 0, mv: 1 });
    const pose = ben.client.peers.get(ann.character)?.pose;
    const now = performance.now();
    if (pose && pose !== before) {
      if (before) longest = Math.max(longest, now - seenAt);
      seenAt = now;
      before = pose;
    }
  }, 50);
  await vi.waitFor(() => expect(before).toBeDefined(), 5000);

  const join = {
    t: 'join',
    token: cid.service.session?.token,
    character: cid.character,
    room: 'land.1',
    protocol: PROTOCOL,
  };
  let frames = 0;
  while (frames < 8000) {
    const lines = Array.from({ length: 10 }, (_, at) => babble(at === 0 ? join : null, 60));
    for (const sent of await Promise.all(lines)) frames += sent;
  }

  const names = [
    'guest',
    'register',
    'signIn',
    'recover',
    'wear',
    'lamp',
    'create',
    'bring',
    'play',
    'save',
    'copy',
    'delete',
  ];
  const more = [
    'commitTrade',
    'askTrade',
    'market',
    'sell',
    'buy',
    'withdraw',
    'collectGold',
    'toString',
    'nothing',
  ];
  const parts = [
    'id',
    'save',
    'seq',
    'name',
    'password',
    'character',
    'trade',
    'with',
    'gives',
    'gets',
    'item',
    'price',
  ];
  const send = fetchOver(place.cert);
  const codes = new Set<string>();
  for (let round = 0; round < 2000; round += 20) {
    const answers = Array.from({ length: 20 }, async (_, at) => {
      const { session } = at < 3 ? cid.service : { session: { token: `${random()}` } };
      const body = { ...recordOfAnything(parts), ...(random() < 0.5 ? { id: cid.character } : {}) };
      const text = JSON.stringify({ ...body, rid: `${random()}` });
      const response = await send(`${place.address}/account/${pick([...names, ...more])}`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${session?.token}` },
        body: random() < 0.1 ? text.slice(2) : text,
      });
      const { ok, code } = (await response.json()) as { ok: boolean; code?: string };
      codes.add(ok ? 'ok' : String(code));
    });
    await Promise.all(answers);
  }
  clearInterval(walk);
  for (const { client } of [ann, ben]) client.leave();
  console.log(
    `${frames} frames; longest moment without news ${Math.round(longest)} ms; ${[...codes].sort().join(' ')}`,
  );
  expect([...codes]).not.toContain('server');
  expect(errors).not.toHaveBeenCalled();
  expect(ben.client.stats.threw).toBe(0);
  // Half a second by itself; the other cases keep the machine busy meanwhile.
  expect(longest).toBeLessThan(1500);
}, 120_000);
