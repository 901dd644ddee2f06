/** A year in the life of a service: it cleans up after itself, and no player misses anything. */

import { randomBytes } from 'node:crypto';
import { type AddressInfo, connect, createServer } from 'node:net';
import { pipeline, Transform } from 'node:stream';
import { afterAll, expect, test } from 'vitest';
import { PROTOCOL } from '../src/rules/online/frames';
import { socketOver } from '../tools/drive/onlineLine';
import { LOOK } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { runJobs } from './accounts/requestHandler';
import { database, join, place, register, running, start, until } from './testing/realm';

const DAY_MS = 24 * 3_600_000;
const MINUTES = Number(process.env['CORVEL_MINUTES'] ?? 0);
/** Restarts in the year, and guests who come between two of them. */
const RESTARTS = Math.max(13, Math.min(365, Math.round(MINUTES * 6)));
const VISITORS = MINUTES > 0 ? Math.ceil(1000 / RESTARTS) : 4;
const STEP_MS = Math.floor((365 * DAY_MS) / RESTARTS);
/** Dungeons that the player visits between two restarts. */
const DUNGEONS = 3;
/** Bytes per second of a connection with 1 Mbit/s, and of the save that must get through it. */
const [SLOW_LINE, LARGE_SAVE] = [125_000, MINUTES > 0 ? 6 * 2 ** 20 : 500_000];

test(
  'guests come and go for a year, the service restarts, and its tables stay small',
  async () => {
    let ahead = 0;
    const now = () => Date.now() + ahead;
    const sql = await database();
    const count = async () => {
      const [row] = await sql<
        Record<'guests' | 'devices' | 'places' | 'rooms' | 'answers' | 'bytes', number>[]
      >`
      select (select count(*)::int from accounts) as guests, (select count(*)::int from devices) as devices,
        (select count(*)::int from kept_places) as places, (select count(*)::int from rooms) as rooms,
        (select count(*)::int from answers) as answers, pg_database_size(current_database()) as bytes`;
      return row!;
    };
    let { service, place: home } = await start({ now });
    const { port } = service;
    const ann = await join('Ann', home);
    const enters = async (room: string) => {
      ann.client.enter(room, LOOK);
      await until(() => ann.client.room === room && ann.client.status === 'open');
    };
    const before = await count();
    for (let step = 0; step < RESTARTS; step++) {
      const left = new Map(
        Array.from({ length: DUNGEONS }, (_, number) => {
          const state = { foes: [{ name: 'rat', health: step }], moved: [], chests: [] };
          return [`dungeon.${100 + step * DUNGEONS + number}`, state] as const;
        }),
      );
      const leaves = async (room: string, state: Parameters<typeof ann.client.storePlace>[0]) => {
        await enters(room);
        await until(() => ann.client.storePlace(state));
      };
      for (const [room, state] of left) await leaves(room, state);
      // The game sends a state every few seconds, so a broken connection loses only one of them.
      const stored = await sql<{ room: string }[]>`
        select room from kept_places where room = any(${[...left.keys()]})`;
      for (const [room, state] of left)
        if (!stored.some((one) => one.room === room)) await leaves(room, state);
      const visitors = await Promise.all(
        Array.from({ length: VISITORS }, (_, visitor) => join(`Visitor ${step}.${visitor}`, home)),
      );
      for (const [at, { client }] of visitors.entries()) client.enter(`land.${100 + at}`, LOOK);
      await until(() => visitors.every(({ client }) => client.status === 'open'));
      for (const { client } of visitors) client.leave();

      // Ann is still in the last dungeon when the service restarts.
      running.splice(running.indexOf(service), 1);
      await service.stop();
      ann.client.leave();
      ({ service, place: home } = await start({ now, port }));
      for (const [room, state] of left) {
        await enters(room);
        expect(ann.client.kept).toEqual(state);
      }

      ahead += STEP_MS;
      expect(await ann.service.ask('characters')).toMatchObject({ ok: true });
      await runJobs(sql, now());
    }
    const { bytes, ...rows } = await count();
    console.log({
      restarts: RESTARTS,
      guests: RESTARTS * VISITORS,
      megabytes: [before.bytes, bytes].map(inMb),
      rows,
    });
    // Ann, and the visitors of the last 30 days.
    const recent = VISITORS * (Math.ceil((30 * DAY_MS) / STEP_MS) + 1);
    expect(rows.guests).toBeLessThanOrEqual(1 + recent);
    expect(rows.devices).toBe(rows.guests);
    expect([rows.places <= 2 * DUNGEONS, rows.rooms <= 2, rows.answers]).toEqual([true, true, 0]);
    expect(inMb(bytes) - inMb(before.bytes)).toBeLessThan(50);
    expect(await ann.service.ask('play', { id: ann.character })).toMatchObject({ ok: true });
  },
  120_000 + MINUTES * 120_000,
);

const inMb = (bytes: number): number => Math.round(bytes / 2 ** 20);

/** A connection to the service that is as slow as `SLOW_LINE` says. */
async function slowLine({ address, cert }: Place): Promise<Place> {
  const server = createServer((near) => {
    const far = connect(Number(new URL(address).port), '127.0.0.1');
    const slow = new Transform({
      highWaterMark: 16_384,
      transform: (part: Buffer, _encoding, done) =>
        void setTimeout(() => done(null, part), (part.length / SLOW_LINE) * 1000),
    });
    pipeline(near, slow, far, () => {});
    pipeline(far, near, () => {});
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  afterAll(() => server.close());
  return { address: `https://127.0.0.1:${(server.address() as AddressInfo).port}`, cert };
}

test('a full save arrives at 1 Mbit/s', async () => {
  const player = await join('Ann', await slowLine(place));
  // A new guest has little room.
  await register(player);
  const { service, character: id } = player;
  // Hardly compressible, as explored maps are.
  const notes = randomBytes((LARGE_SAVE * 3) / 4).toString('base64');
  const answer = await service.ask('save', { id, seq: 0, save: { info: {}, sections: { notes } } });
  expect(answer).toMatchObject({ ok: true });
}, 120_000);

test('a stranger takes no rooms, and a connection that enters none is ended', async () => {
  const url = `${place.address.replace('https', 'wss')}/relay`;
  const heard: string[] = [];
  let closed = 0;
  const open = (rooms: readonly string[]) => {
    const socket = socketOver(place.cert)(url, {
      opened: () => {
        for (const room of rooms) {
          const data = { token: 'made up', character: 'ann', room, halo: false, look: LOOK };
          socket.send(JSON.stringify({ t: 'join', protocol: PROTOCOL, data }));
        }
      },
      received: (text) => heard.push(text),
      failed: () => {},
      closed: () => closed++,
    });
  };
  for (let line = 0; line < 5; line++) open([`land.${900 + line}`]);
  open([]);
  await until(() => closed === 5);
  expect(new Set(heard)).toEqual(new Set([JSON.stringify({ t: 'error', code: 'auth' })]));
  const sql = await database();
  expect([...(await sql`select name from rooms where name like 'land.90%'`)]).toEqual([]);
  await until(() => closed === 6);
});
