/** A bad connection: it delays what is sent, loses answers, dies without closing, or refuses to connect. */

import { pick, type RandomSource } from '../../src/core/random';
import type { OpenSocket, RelaySocket, SocketHandlers } from '../../src/net/relay/socket';

/** Most milliseconds by which a message is late. */
const MAX_DELAY_MS = 1500;
/** Milliseconds after which the other side notices that a dead connection was closed. */
const DEAD_FOR_MS = 5000;

export class BadLine {
  isBad = false;

  constructor(private readonly random: RandomSource) {}

  /** Opens sockets over this connection. What was sent before it was well again still arrives, as with real ones. */
  over =
    (open: OpenSocket): OpenSocket =>
    (url, ears) => {
      const line = new Socket(this, this.random, ears);
      line.socket = open(url, {
        opened: () => line.later('in', () => ears.opened()),
        received: (text) => line.later('in', () => ears.received(text)),
        failed: () => ears.failed(),
        closed: () => line.later('in', () => ears.closed()),
      });
      return line;
    };
}

class Socket implements RelaySocket {
  socket: RelaySocket | null = null;
  /** Nothing gets through any more, and neither side is notified. */
  #isDead = false;
  /** When the last message of each direction arrives: they never overtake each other. */
  readonly #arrival = { in: 0, out: 0 };

  constructor(
    private readonly line: BadLine,
    private readonly random: RandomSource,
    private readonly ears: SocketHandlers,
  ) {}

  later(way: 'in' | 'out', arrive: () => void): void {
    const { line, random } = this;
    if (line.isBad && random() < 0.05) {
      const trouble = pick(random, ['dies', 'breaks', 'loses'] as const);
      if (trouble === 'dies') this.#isDead = true;
      if (trouble === 'breaks') {
        this.#isDead = true;
        this.socket?.close();
        setTimeout(() => this.ears.closed());
      }
      return;
    }
    if (this.#isDead) return;
    const delay = line.isBad ? random() * MAX_DELAY_MS : 0;
    const now = performance.now();
    this.#arrival[way] = Math.max(this.#arrival[way], now + delay);
    if (this.#arrival[way] <= now) arrive();
    else setTimeout(() => this.#isDead || arrive(), this.#arrival[way] - now);
  }

  send(text: string): void {
    this.later('out', () => {
      try {
        this.socket?.send(text);
      } catch {
        // It has closed meanwhile.
      }
    });
  }

  close(): void {
    if (this.#isDead) setTimeout(() => this.socket?.close(), DEAD_FOR_MS);
    else this.later('out', () => this.socket?.close());
  }
}
