/** Simulates hundreds of walking players in one process. They only send poses and count replies. */

import { WebSocket } from 'ws';
import { recordOf, textOf } from '../../src/core/loose';
import { PROTOCOL, readPoseRow } from '../../src/rules/online/frames';
import { newPlayer } from '../drive/onlinePlayer';
import type { CrowdOrder, CrowdReport } from './crowd';

/** Each player sends ten poses per second, and parses one in 25 of the messages that it receives. */
const [STEP_INTERVAL_MS, SAMPLE_EVERY] = [100, 25];
/**
 * Each timer tick steps one of ten groups of walkers, so the sends spread over the interval: a
 * tick comes every 100 / 10 = 10 ms, and each walker still steps every 100 ms.
 */
const SLICES = 10;

class Walker {
  #socket: WebSocket | null = null;
  #received = 0;
  #turn = Math.random() * 6;
  isIn = false;

  constructor(
    private readonly order: CrowdOrder,
    private readonly place: number,
    private readonly seen: number[],
  ) {}

  /**
   * Resolves once a relay has welcomed the player, and rejects on a socket error or an error frame
   * before that.
   */
  async begin(): Promise<void> {
    const { address, cert, rooms, first } = this.order;
    const number = first + this.place;
    // Number 300 gives 127.0.2.44. Numbers must stay below 65280, or the third part exceeds 255.
    const from = `127.0.${1 + (number >> 8)}.${number & 255}`;
    const { service, character } = await newPlayer({ address, cert }, `Walker${number}`, from);
    const { token = '', relay = '' } = service.session ?? {};
    const data = { token, character, room: `land.${number % rooms}`, look: null };
    const join = { t: 'join', protocol: PROTOCOL, data };
    await new Promise<void>((resolve, reject) => this.#open(relay, JSON.stringify(join), resolve, reject));
  }

  #open(relay: string, join: string, done: () => void, failed: (error: Error) => void): void {
    const socket = new WebSocket(relay, { ca: this.order.cert });
    this.#socket = socket;
    socket.on('open', () => socket.send(join));
    socket.on('error', failed);
    socket.on('message', (data: Buffer) => {
      // Once the player is in, messages are only counted, and parsing a sample keeps the load of
      // this process low.
      if (this.isIn) {
        if (++this.#received % SAMPLE_EVERY === 0) this.#recordDelays(String(data));
        return;
      }
      const frame = recordOf(JSON.parse(String(data)));
      if (frame['t'] === 'moved') {
        socket.close();
        // The same callbacks go along, so the promise in `begin` stays pending until the next
        // relay answers.
        this.#open(textOf(frame['relay']), join, done, failed);
      }
      this.isIn = frame['t'] === 'welcome';
      if (this.isIn) done();
      if (frame['t'] === 'error') failed(new Error(textOf(frame['code'])));
    });
  }

  #recordDelays(text: string): void {
    const now = Date.now();
    const { t, rows } = recordOf(JSON.parse(text));
    if (t !== 'poses' || !Array.isArray(rows)) return;
    for (const row of rows) {
      // An unreadable row counts as sent at time 0, so the age check below drops it.
      const sent = readPoseRow(row)?.pose.ts ?? 0;
      // Ignore old poses: they are sent again to players who come near.
      if (now - sent < 2000) this.seen.push(now - sent);
    }
  }

  step(): void {
    this.#turn += 0.05;
    const [x, z] = [Math.cos(this.#turn) * 40, Math.sin(this.#turn) * 40].map(
      (at) => Math.round(at * 100) / 100,
    );
    const data = { x, y: 0, z, a: this.#turn, mv: 1, ts: Date.now() };
    this.#socket?.send(JSON.stringify({ t: 'pose', data }));
  }

  end(): void {
    this.#socket?.terminate();
  }
}

const ordered = new Promise<CrowdOrder>((resolve) =>
  process.once('message', (order) => resolve(order as CrowdOrder)),
);
const order = await ordered;
const seen: number[] = [];
const walkers = Array.from({ length: order.players }, (_, place) => new Walker(order, place, seen));
// Players join eight at a time, and nobody walks until all are in. One failed join ends the
// process before it reports 'in'.
for (let at = 0; at < walkers.length; at += 8)
  await Promise.all(walkers.slice(at, at + 8).map((walker) => walker.begin()));
let slice = 0;
setInterval(() => {
  slice = (slice + 1) % SLICES;
  // Slice 3 steps walkers 3, 13, 23 and so on.
  for (let at = slice; at < walkers.length; at += SLICES) walkers[at]?.step();
}, STEP_INTERVAL_MS / SLICES);
process.send?.('in');
process.once('message', () => {
  // Empties the array in place, because all walkers hold this same one. Delays from before the
  // measurement are dropped.
  seen.length = 0;
  setTimeout(() => {
    // Exits only in the callback of `send`, as an earlier exit could lose the report.
    process.send?.({ seen } satisfies CrowdReport, () => process.exit());
  }, order.seconds * 1000);
});
process.once('disconnect', () => process.exit());
