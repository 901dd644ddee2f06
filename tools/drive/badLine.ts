/** A bad connection: it delays what is sent, loses answers, breaks, or falls silent without closing. */

import { pick, type RandomSource } from '../../src/core/random';
import type { OpenSocket, RelaySocket, SocketHandlers } from '../../src/net/relay/socket';

/** Most milliseconds by which a message is late, and until a silent socket delivers once the connection is well again. */
const [MAX_DELAY_MS, MAX_STALL_MS] = [1500, 4000];

export class BadLine {
  #isBad = false;
  readonly #silent = new Set<Socket>();

  constructor(private readonly random: RandomSource) {}

  get isBad(): boolean {
    return this.#isBad;
  }

  set isBad(isBad: boolean) {
    this.#isBad = isBad;
    if (isBad) return;
    for (const socket of this.#silent) setTimeout(() => socket.deliver(), this.random() * MAX_STALL_MS);
    this.#silent.clear();
  }

  /** Delivers what the socket has sent once the connection is well again, as operating systems do. */
  holdBack(socket: Socket): void {
    this.#silent.add(socket);
  }

  /** Opens sockets over this connection. */
  over =
    (open: OpenSocket): OpenSocket =>
    (url, ears) => {
      const line = new Socket(this, this.random, ears);
      line.socket = open(url, {
        opened: () => line.pass('in', () => ears.opened()),
        received: (text) => line.pass('in', () => ears.received(text)),
        failed: () => ears.failed(),
        closed: () => line.pass('in', () => ears.closed()),
      });
      return line;
    };
}

class Socket implements RelaySocket {
  socket: RelaySocket | null = null;
  #state: 'well' | 'silent' | 'broken' = 'well';
  /** What was sent while the connection was silent. */
  readonly #held: (() => void)[] = [];
  /** When the last message of each direction arrives. */
  readonly #arrival = { in: 0, out: 0 };
  /** Delayed messages of each direction, oldest first. */
  readonly #late: Readonly<Record<'in' | 'out', (() => void)[]>> = { in: [], out: [] };

  constructor(
    private readonly line: BadLine,
    private readonly random: RandomSource,
    private readonly ears: SocketHandlers,
  ) {}

  pass(way: 'in' | 'out', arrive: () => void): void {
    const { line, random } = this;
    if (this.#state === 'well' && line.isBad && random() < 0.05) {
      const trouble = pick(random, ['silent', 'broken', 'lost'] as const);
      if (trouble === 'lost') return;
      this.#state = trouble;
      if (trouble === 'silent') line.holdBack(this);
      else {
        this.socket?.close();
        setTimeout(() => this.ears.closed());
      }
    }
    if (this.#state === 'silent' && way === 'out') this.#held.push(arrive);
    if (this.#state !== 'well') return;
    const delay = line.isBad ? random() * MAX_DELAY_MS : 0;
    const now = performance.now();
    this.#arrival[way] = Math.max(this.#arrival[way], now + delay);
    const late = this.#late[way];
    if (late.length === 0 && this.#arrival[way] <= now) {
      arrive();
      return;
    }
    late.push(arrive);
    // On a busy machine timers fire late. Each delivers the oldest message, so that none overtakes another.
    setTimeout(() => {
      const next = late.shift();
      if (this.#state === 'well') next?.();
    }, this.#arrival[way] - now);
  }

  deliver(): void {
    for (const arrive of this.#held.splice(0)) arrive();
  }

  send(text: string): void {
    this.pass('out', () => {
      try {
        this.socket?.send(text);
      } catch {
        // It has closed meanwhile.
      }
    });
  }

  close(): void {
    this.pass('out', () => this.socket?.close());
  }
}
