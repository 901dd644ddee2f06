/**
 * Ten thousand damaged, oversized and untimely frames and requests: each is refused, and other players do not
 * notice.
 */

import { rmSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { seededRandom } from '../src/core/random';
import { makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { templateNamed } from '../src/rules/items/templates';
import { spellOf } from '../src/rules/magic/spells';
import { sheetOf } from '../src/rules/online/duel';
import { PROTOCOL } from '../src/rules/online/frames';
import { type Body, FRAMES, type FrameKind, isMessageKind, messageOf } from '../src/rules/online/messages';
import { testCharacter } from '../src/rules/testCharacter';
import { fetchOver } from '../tools/drive/onlineLine';
import { LOOK, newPlayer, temporaryFolder } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { documentsFrom } from './documents';
import { type Keys, ownKeys } from './keys';
import { Service } from './service';

const folder = temporaryFolder();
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
  const frame = { t: pick([...Object.keys(FRAMES), 'nothing', 'welcome']), ...recordOfAnything(FIELDS) };
  const text = JSON.stringify(frame);
  const chance = random();
  if (chance < 0.1) return text.slice(0, -3);
  if (chance < 0.13) return JSON.stringify({ ...frame, data: { k: 'x', long: 'x'.repeat(450_000) } });
  return chance < 0.2 ? pick(['', '[]', '7', '{{{']) : text;
}

/** Sends until the connection is closed or `frames` are sent. Returns how many went out. */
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

const THING = readItemRecord(makeItem(templateNamed('Dagger').index))!;
const SHEET = sheetOf(testCharacter());
const SPOT = { s: 'point', c: [1, 2, 3], p: 'land.1' } as const;
const SPELL = spellOf(64)!;
const [SOME, TERMS] = ['ann', { season: 3 }];
/** One valid body for each kind. */
const SOUND: { readonly [K in FrameKind]: Body<K> } = {
  world: { foes: [], moved: [{ key: 'door', state: 'end', currentLockValue: 3 }], whole: true },
  foes: { foes: [] },
  boats: {
    boats: [{ uid: 1, hull: 'sloop', x: 1, z: 2, lit: true, moved: [1] }],
    rider: { boat: 'boat:ann:ann:1', steers: true, seat: 0 },
  },
  foeHurt: { foe: 'rat', lost: 3 },
  foeActs: [{ foe: 'rat', does: 'strike', guard: 'poise', yaw: 1, seconds: 1 }],
  doorsMoved: [{ key: 'door', state: 'start' }],
  gateOpened: 'gate',
  raidCount: { key: '12.3', n: 4, age: -1 },
  chestOpened: { key: 'chest', terms: TERMS, items: [THING] },
  chestHolds: { key: 'chest', items: [THING] },
  chestBusy: { key: 'chest', by: SOME },
  chestChanged: { key: 'chest', terms: TERMS, claims: [{ id: 'a', item: THING }], puts: [] },
  chestSettled: { key: 'chest', terms: TERMS, ids: ['a'], refused: [], items: null },
  chestClosed: { key: 'chest', terms: TERMS },
  chestLeft: { key: 'chest', terms: TERMS, items: [THING] },
  chestsEmptied: ['chest'],
  spell: SPELL,
  spot: SPOT,
  profileAsked: {},
  profile: { gender: 'female', worn: [] },
  tradeAsked: { trade: SOME },
  tradeAnswered: { trade: SOME, answer: 'busy' },
  tradeStep: { trade: SOME, step: { k: 'goods', goods: { items: [THING], gold: 3, silver: 0 }, round: 1 } },
  duelAsked: { sheet: SHEET, sand: false },
  duelAccepted: SHEET,
  duelOver: 'drawn',
  duelHealth: 70,
  duelBlow: { weapon: THING, swing: 'side', draw: 1 },
  battleBlow: { blow: { weapon: null }, sheet: SHEET },
  onSand: {},
  mate: { health: 50, spot: SPOT, room: 'land.1', place: 'Ashford', inside: null },
  mateSpot: SPOT,
  mateSleeps: 8,
  questShared: { key: 'rats', name: 'Rats' },
  journeyCalled: { name: 'Ashford', pixel: { x: 3, y: 4 } },
  journeyAnswered: {},
  journeyBegins: true,
  join: { token: 'token', character: SOME, room: 'land.1', look: null, halo: false },
  pose: { x: 1, y: 2, z: 3, a: 0, mv: 1 },
  look: LOOK,
  beat: {},
  keep: { foes: [], moved: [], chests: [] },
  chat: { text: 'Hail', me: false },
  roll: { roll: { n: 1, m: 6, k: 0 } },
  channel: { id: 'trade', on: true },
  mute: { name: 'Ann', minutes: 3 },
  event: { kind: 'raid' },
  renown: {},
  table: { op: 'ready', table: 'gambit:1:2', setup: ['rat'], crown: 1 },
};
/** Their readers repair wrong parts or leave them out, so that such frames are not refused. */
const MENDED: readonly unknown[] = [LOOK, SPELL, SPOT];

/** Valid JSON that breaks code which expects text, writes it again or stores it. */
const HOSTILE = {
  number: '1e300',
  list: '[true]',
  toString: '{"toString":1}',
  nested: '['.repeat(60_000) + ']'.repeat(60_000),
  null: '"\\u0000"',
};

/**
 * The value with each of its parts in turn replaced by `@`. What is in `done` is only replaced as a whole.
 */
function* spoilt(value: unknown, done: Set<unknown>): Generator<unknown> {
  yield '@';
  if (typeof value !== 'object' || value === null || done.has(value)) return;
  done.add(value);
  for (const [name, part] of Object.entries(value))
    for (const worse of spoilt(part, done))
      yield Array.isArray(value) ? value.with(Number(name), worse) : { ...value, [name]: worse };
}

test('a hostile value in any field of any frame is refused, and other players do not notice', async () => {
  const errors = vi.spyOn(console, 'error');
  const [ann, ben, dan] = await Promise.all(['Ann', 'Ben', 'Dan'].map((name) => newPlayer(place, name)));
  if (!ann || !ben || !dan) throw new Error('nobody there');
  const { token = '' } = dan.service.session ?? {};
  const data = { token, character: dan.character, room: 'dungeon.7', look: null, halo: false };
  const join = JSON.stringify({ t: 'join', protocol: PROTOCOL, data });

  /** Counts how many of these frames the relay refuses. The sender hosts a dungeon. */
  const refusals = async (frames: readonly string[]): Promise<number> => {
    const socket = new WebSocket(`${place.address.replace('https', 'wss')}/relay`, { ca: place.cert });
    let refused = 0;
    await new Promise((resolve) => socket.once('open', resolve));
    socket.send(join);
    await new Promise((resolve) => socket.once('message', resolve));
    socket.on('message', (text) => {
      if (String(text) === '{"t":"error","code":"refused"}') refused++;
    });
    for (const frame of frames) socket.send(frame);
    // The pong comes after all frames before it were handled.
    socket.ping();
    await new Promise((resolve) => socket.once('pong', resolve).once('close', resolve));
    socket.terminate();
    return refused;
  };
  const frameOf = (kind: FrameKind, body: unknown, to: unknown = ann.character) =>
    JSON.stringify({ t: kind, to, ...(kind === 'join' ? { protocol: PROTOCOL } : {}), data: body });

  const kinds = Object.keys(SOUND) as FrameKind[];
  const sound = kinds.filter(
    (kind) => kind !== 'join' && !(isMessageKind(kind) && messageOf(kind).by === 'mate'),
  );
  expect(await refusals(sound.map((kind) => frameOf(kind, SOUND[kind])))).toBe(0);

  ann.client.enter('land.1', LOOK);
  let rolls = 0;
  ann.client.rolled.on(() => rolls++);
  for (const [what, hostile] of Object.entries(HOSTILE)) {
    const done = new Set(MENDED);
    const frames = kinds.flatMap((kind) => [
      ...[...spoilt(SOUND[kind], done)].map((body) => frameOf(kind, body)),
      ...(isMessageKind(kind) && messageOf(kind).to === 'one' ? [frameOf(kind, SOUND[kind], '@')] : []),
    ]);
    // A connection is closed after too many refusals, or too many frames of one kind at once.
    const lines = Array.from({ length: Math.ceil(frames.length / 20) }, (_, line) =>
      frames.filter((_frame, at) => at % Math.ceil(frames.length / 20) === line),
    );
    for (const line of lines) {
      const spoiltLine = line.map((frame) => frame.replace('"@"', hostile));
      expect(await refusals(spoiltLine), `${what} ${line.join(' ')}`).toBe(line.length);
    }
    const before = rolls;
    await vi.waitFor(() => expect(ann.client.sendRoll({ n: 1, m: 6, k: 0 })).toBe(true), 5000);
    await vi.waitFor(() => expect(rolls, what).toBeGreaterThan(before), 5000);
  }
  // The dungeon is not blocked for players who come later.
  ben.client.enter('dungeon.7', LOOK);
  await vi.waitFor(() => expect(ben.client.status).toBe('open'), 5000);
  for (const { client } of [ann, ben]) client.leave();
  expect(errors).not.toHaveBeenCalled();
}, 120_000);

test('a client that sends nonsense is refused, and two players beside it still see each other', async () => {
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

  const { token } = cid.service.session ?? {};
  const data = { token, character: cid.character, room: 'land.1', look: null, halo: false };
  const join = { t: 'join', protocol: PROTOCOL, data };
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
      const text = JSON.stringify({ ...body, rid: `${random()}`, protocol: PROTOCOL });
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
  // Half a second if this test runs alone; others keep the machine busy.
  expect(longest).toBeLessThan(1500);
}, 120_000);
