/** Hostile values in each part of each frame are refused, and other players do not notice. */

import { rmSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { seededRandom } from '../src/core/random';
import { readStrict } from '../src/core/schema';
import { PROTOCOL } from '../src/rules/online/frames';
import { FRAMES, type FrameKind, isMessageKind, messageOf } from '../src/rules/online/messages';
import { LOOK, newPlayer, temporaryFolder } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { documentsFrom } from './documents';
import { type Keys, ownKeys } from './keys';
import { Service } from './service';
import { HOSTILE, Samples, spoilt } from './testing/samples';

/**
 * The service runs inside the test's process, and Dan's session opens raw sockets to its relay,
 * past the checks of the real client. Each kind of frame gets one valid body; copies of it carry
 * the marker "@" in one place, which is swapped for a hostile value in the finished JSON text. The
 * refusals are counted for each connection, and after each hostile value Ann, who plays through
 * the real client, must still be able to roll.
 */
const folder = temporaryFolder();
let own: OwnPostgres | null = null;
let keys: Keys;
let service: Service;
let place: Place;
beforeAll(async () => {
  keys = await ownKeys(folder);
  // Stays null when a database is named, and `afterAll` then has none to stop.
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

test('a hostile value in any field of any frame is refused, and other players do not notice', async () => {
  // The service shares this process's console, so an error that it logs is seen here. The check is
  // the test's last step.
  const errors = vi.spyOn(console, 'error');
  const [ann, ben, dan] = await Promise.all(['Ann', 'Ben', 'Dan'].map((name) => newPlayer(place, name)));
  // Also tells the compiler that all three exist, as elements taken from an array may be
  // undefined.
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
    // Waits for the answer to the join before counting begins, so that frames are sent from inside
    // the room.
    await new Promise((resolve) => socket.once('message', resolve));
    socket.on('message', (text) => {
      if (String(text) === '{"t":"error","code":"refused"}') refused++;
    });
    for (const frame of frames) socket.send(frame);
    // The pong comes after all frames before it were handled.
    socket.ping();
    // A closed connection ends the wait too. The count then stays below the number of frames sent,
    // and the caller's comparison fails instead of hanging.
    await new Promise((resolve) => socket.once('pong', resolve).once('close', resolve));
    socket.terminate();
    return refused;
  };
  // A join alone carries the protocol number. `to` is Ann unless the caller spoils the address
  // itself.
  const frameOf = (kind: FrameKind, body: unknown, to: unknown = ann.character) =>
    JSON.stringify({ t: kind, to, ...(kind === 'join' ? { protocol: PROTOCOL } : {}), data: body });

  // The fixed seed gives the same samples in each run.
  const samples = new Samples(seededRandom(7), [ann.character], true);
  const kinds = Object.keys(FRAMES) as FrameKind[];
  const valid = new Map(kinds.map((kind) => [kind, samples.valid(FRAMES[kind].body)]));
  const messages = kinds.filter((kind) => isMessageKind(kind) && messageOf(kind).by !== 'mate');
  // The unspoilt messages must pass first. Otherwise a later refusal could be due to the sample
  // and not to the hostile value.
  expect(await refusals(messages.map((kind) => frameOf(kind, valid.get(kind))))).toBe(0);

  ann.client.enter('land.1', LOOK);
  let rolls = 0;
  ann.client.rolled.on(() => rolls++);
  for (const [what, hostile] of Object.entries(HOSTILE)) {
    // For these two the strict reader is not asked: each spoilt body is sent and must be refused.
    const isAlwaysRefused = what === 'nested' || what === 'null';
    // Some readers repair a wrong part or leave it out. Such frames are not refused.
    const isRefused = (kind: FrameKind, body: unknown) =>
      isAlwaysRefused ||
      readStrict(FRAMES[kind].body, JSON.parse(JSON.stringify(body).replace('"@"', hostile))) === undefined;
    // Besides spoilt bodies, a message meant for one player is sent once with a valid body and a
    // hostile address.
    const frames = kinds.flatMap((kind) => [
      ...[...spoilt(valid.get(kind))]
        .filter((body) => isRefused(kind, body))
        .map((body) => frameOf(kind, body)),
      ...(isMessageKind(kind) && messageOf(kind).to === 'one' ? [frameOf(kind, valid.get(kind), '@')] : []),
    ]);
    // A connection is closed after too many refusals, or too many frames of one kind at once.
    const lines = Array.from({ length: Math.ceil(frames.length / 20) }, (_, line) =>
      frames.filter((_frame, at) => at % Math.ceil(frames.length / 20) === line),
    );
    // Each line goes over a new connection. 45 frames make three lines of 15, dealt out in turn,
    // so that neighbours of the same kind are spread over different connections.
    for (const line of lines) {
      // The quotes are replaced along with the marker, so the value stands in the text as raw JSON
      // and need not be a string.
      const spoiltLine = line.map((frame) => frame.replace('"@"', hostile));
      // Each frame of the line must be refused, not just some. The message names the value and the
      // frames, as the numbers alone would not tell which failed.
      expect(await refusals(spoiltLine), `${what} ${line.join(' ')}`).toBe(line.length);
    }
    const before = rolls;
    // Tried again until the client accepts the roll. The count was taken just before, so rolls of
    // earlier rounds cannot satisfy the next wait.
    await vi.waitFor(() => expect(ann.client.sendRoll({ n: 1, m: 6, k: 0 })).toBe(true), 5000);
    await vi.waitFor(() => expect(rolls, what).toBeGreaterThan(before), 5000);
  }
  // The dungeon is not blocked for players who come later.
  ben.client.enter('dungeon.7', LOOK);
  await vi.waitFor(() => expect(ben.client.status).toBe('open'), 5000);
  for (const { client } of [ann, ben]) client.leave();
  expect(errors).not.toHaveBeenCalled();
}, 120_000);
