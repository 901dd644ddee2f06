/*
 * Drives `RareziSessionClient` through fake sockets and a fake clock, so that each test decides
 * when a socket opens, what the relay answers and how much time passes. Frames that the client
 * sends are parsed, and only the rooms of its joins are kept. Frames from the relay go in as JSON
 * through the handlers that the client gave to the socket. A client becomes `open` only after its
 * socket has opened and a matching welcome has come, so the tests call `enter`, `opened` and
 * `welcomes` in that order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordOf } from '../../core/loose';
import { SILENT_CONNECTION_MS } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import { worldMinutesAt } from '../../rules/online/worldTime';
import { RareziSessionClient } from './sessionClient';
import type { SocketHandlers } from './socket';
import { statusLine } from './statusLine';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const LOOK: PeerLook = {
  figure: 'fighterMan',
  beast: null,
  isPale: false,
  level: 3,
  race: 'Breton',
  career: 'Warrior',
  gender: 'male',
  face: 0,
  worn: [],
  doll: [],
  onMap: false,
};

/** A client with a fake relay: sockets that answer only when the test calls `says`. */
function connect() {
  // One entry for each socket opened, so the length counts the connections made so far.
  const sockets: { readonly ears: SocketHandlers; readonly joins: string[] }[] = [];
  const client = new RareziSessionClient({
    seat: () => ({ relay: 'wss://relay', token: 'secret', character: 'ann' }),
    openSocket: (_url, ears) => {
      const joins: string[] = [];
      sockets.push({ ears, joins });
      const send = (text: string) => {
        const { t, data } = recordOf(JSON.parse(text));
        if (t === 'join') joins.push(String(recordOf(data)['room']));
      };
      return { send, close: () => {} };
    },
  });
  const says = (frame: object) => sockets.at(-1)!.ears.received(JSON.stringify(frame));
  // Without `ask`, a welcome is taken as the answer to the last join, and only its room is
  // compared.
  const welcomes = (room: string, now = Date.now(), begun = 0) =>
    says({ t: 'welcome', id: 'ann', room, host: 'ann', rights: {}, peers: [], now, begun, build: '1' });
  return { client, sockets, says, welcomes };
}

test('a player who leaves a house before the relay has answered ends up in the room outside', () => {
  const { client, sockets, says, welcomes } = connect();
  client.enter('land.1', LOOK);
  sockets[0]!.ears.opened();
  welcomes('land.1');
  // Sends joins 2 and 3 over the open socket without waiting for an answer; join 1 went out when
  // the socket opened.
  for (const room of ['house.1.2', 'land.1']) client.enter(room, LOOK);
  welcomes('house.1.2');
  expect(client.status).toBe('connecting');
  welcomes('land.1');
  expect([client.status, sockets[0]!.joins]).toEqual(['open', ['land.1', 'house.1.2', 'land.1']]);
  // The first answer for the street does not count after the player was in the house again.
  for (const room of ['house.1.2', 'land.1']) client.enter(room, LOOK);
  // The second round trip sent joins 4 and 5, so answer 3 names the right room but is stale.
  says({ t: 'welcome', ask: 3, id: 'ann', room: 'land.1', host: 'ann', now: Date.now() });
  expect(client.status).toBe('connecting');
  says({ t: 'welcome', ask: 5, id: 'ann', room: 'land.1', host: 'ann', now: Date.now() });
  expect(client.status).toBe('open');
  // Refused at a friend's private dungeon, the player goes to the public one.
  client.enter('own.ben.7', LOOK);
  // The refusal leaves the socket in place, so the next `enter` joins over it.
  says({ t: 'error', code: 'closed', room: 'own.ben.7' });
  client.enter('dungeon.7', LOOK);
  welcomes('dungeon.7');
  expect(client.status).toBe('open');
  client.leave();
});

test('a silent connection is replaced by a new one, before and after the welcome', () => {
  const { client, sockets, says, welcomes } = connect();
  client.enter('land.1', LOOK);
  sockets[0]!.ears.opened();
  // The silent line is dropped and retried with a wait of 0, so the second socket opens within
  // this same span.
  vi.advanceTimersByTime(2 * SILENT_CONNECTION_MS);
  expect(sockets).toHaveLength(2);
  sockets[1]!.ears.opened();
  welcomes('land.1');
  // Ten beats, each after half the limit, cover five times the limit without a new socket.
  for (let beat = 0; beat < 10; beat++) {
    vi.advanceTimersByTime(SILENT_CONNECTION_MS / 2);
    says({ t: 'beat' });
  }
  expect([client.status, sockets.length]).toEqual(['open', 2]);
  vi.advanceTimersByTime(2 * SILENT_CONNECTION_MS);
  expect(sockets).toHaveLength(3);
  client.leave();
});

test("players see the service's time of day, however wrong their own clock is or becomes", () => {
  const { client, sockets, says, welcomes } = connect();
  const serviceNow = Date.now() + 6 * 3_600_000;
  client.enter('land.1', LOOK);
  sockets[0]!.ears.opened();
  welcomes('land.1', serviceNow);
  expect(client.worldMinutes()).toBeCloseTo(worldMinutesAt(serviceNow));
  // The player corrects it while playing.
  vi.setSystemTime(serviceNow);
  // The stored lead is still six hours, but the beat now measures 0. Without the correction the
  // game would run six hours ahead.
  says({ t: 'beat', now: serviceNow });
  expect(client.worldMinutes()).toBeCloseTo(worldMinutesAt(serviceNow));
  client.leave();
});

test('after a break the player reads why, and that the server was restarted if it was', () => {
  const { client, sockets, welcomes } = connect();
  const notices: string[] = [];
  client.notice.on((kind) => notices.push(kind));
  const returns = (begun: number) => {
    // `failed` comes first because it sets the reason that the status line shows; `closed` then
    // schedules the retry.
    sockets.at(-1)!.ears.failed();
    sockets.at(-1)!.ears.closed();
    expect(statusLine(client)).toBe('Shared world: reconnecting: the connection broke');
    // The first retry waits 500 to 1000 ms, and each welcome resets the count of tries, so this is
    // enough both times.
    vi.advanceTimersByTime(1000);
    sockets.at(-1)!.ears.opened();
    welcomes('land.1', Date.now(), begun);
    expect(statusLine(client)).toBe('');
  };
  client.enter('land.1', LOOK);
  sockets[0]!.ears.opened();
  welcomes('land.1');
  returns(0);
  expect(notices).toEqual([]);
  // This start time is 100 ms after the last welcome, which is how the client recognises a
  // restart.
  returns(Date.now() + 100);
  expect(notices).toEqual(['relayRestart']);
  client.leave();
});
