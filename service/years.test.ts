/** A year in the life of a service: it cleans up after itself, and no player misses anything. */

import { expect, test } from 'vitest';
import { PROTOCOL } from '../src/rules/online/frames';
import { socketOver } from '../tools/drive/onlineLine';
import { LOOK } from '../tools/drive/onlinePlayer';
import { runJobs } from './accounts/requestHandler';
import { database, join, place, running, start, until } from './testing/realm';

const DAY_MS = 24 * 3_600_000;
const [MONTHS, MONTH_MS, VISITORS] = [13, 28 * DAY_MS, 4];

test('guests come and go for a year, the service restarts, and its tables stay small', async () => {
  let ahead = 0;
  const now = () => Date.now() + ahead;
  const sql = await database();
  const count = async () => {
    const [row] = await sql<Record<'guests' | 'devices' | 'places' | 'rooms' | 'answers', number>[]>`
      select (select count(*)::int from accounts) as guests, (select count(*)::int from devices) as devices,
        (select count(*)::int from kept_places) as places, (select count(*)::int from rooms) as rooms,
        (select count(*)::int from answers) as answers`;
    return row!;
  };
  let { service, place: home } = await start({ now });
  const { port } = service;
  const ann = await join('Ann', home);
  for (let month = 0; month < MONTHS; month++) {
    const room = `dungeon.${100 + month}`;
    const left = { foes: [{ name: 'rat', health: month }], moved: [], chests: [] };
    ann.client.enter(room, LOOK);
    await until(() => ann.client.room === room && ann.client.status === 'open');
    expect(ann.client.storePlace(left)).toBe(true);
    const visitors = await Promise.all(
      Array.from({ length: VISITORS }, (_, visitor) => join(`Visitor ${month}.${visitor}`, home)),
    );
    for (const [at, { client }] of visitors.entries()) client.enter(`land.${100 + at}`, LOOK);
    await until(() => visitors.every(({ client }) => client.status === 'open'));
    for (const { client } of visitors) client.leave();

    // Ann is still in the dungeon when the service restarts.
    running.splice(running.indexOf(service), 1);
    await service.stop();
    ann.client.leave();
    ({ service, place: home } = await start({ now, port }));
    ann.client.enter(room, LOOK);
    await until(() => ann.client.room === room && ann.client.status === 'open');
    expect(ann.client.kept).toEqual(left);

    ahead += MONTH_MS;
    expect(await ann.service.ask('characters')).toMatchObject({ ok: true });
    await runJobs(sql, now());
  }
  const { guests, devices, places, rooms, answers } = await count();
  // Ann, and the visitors of the last month or two.
  expect(guests).toBeLessThanOrEqual(1 + 2 * VISITORS);
  expect(devices).toBe(guests);
  expect([places <= 2, rooms <= 2, answers]).toEqual([true, true, 0]);
  expect(await ann.service.ask('play', { id: ann.character })).toMatchObject({ ok: true });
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
