/** A secure socket to a relay, as the session and its halo use it: it may fail at any moment, and says so once. */

import { isRecord, type UnknownRecord } from '../../core/loose';
import { LINE_SILENT_MS, RELAY_BEAT_MS } from '../../rules/online/frames';

export interface RelaySocket {
  /** Throws when the socket takes nothing. */
  send(text: string): void;
  close(): void;
}

/** What a socket tells; never before it has been handed out. */
export interface SocketHandlers {
  opened(): void;
  heard(text: string): void;
  failed(): void;
  closed(): void;
}

export type OpenSocket = (url: string, ears: SocketHandlers) => RelaySocket;

export const openWebSocket: OpenSocket = (url, ears) => {
  if (typeof WebSocket === 'undefined') throw new ReferenceError('no WebSocket');
  const socket = new WebSocket(url);
  socket.onopen = () => ears.opened();
  socket.onmessage = ({ data }) => ears.heard(String(data));
  socket.onerror = () => ears.failed();
  socket.onclose = () => ears.closed();
  return {
    // A socket that is not open swallows what it is given.
    send(text) {
      if (socket.readyState !== WebSocket.OPEN) throw new Error('the socket is not open');
      socket.send(text);
    },
    close: () => socket.close(),
  };
};

export type LineFault = 'badUrl' | 'noSocket';

export interface LineHandlers {
  opened(line: RelayLine): void;
  heard(line: RelayLine, text: string): void;
  failed(line: RelayLine): void;
  /** The other side has ended it, or it broke; not told of a line that one drops oneself. */
  closed(line: RelayLine): void;
}

/**
 * One socket's life: nothing is heard of it once it was dropped. A line that is dead without having closed, as after a
 * change of networks, ends when nothing has come over it for `LINE_SILENT_MS`, or no answer to a join.
 */
export class RelayLine {
  /** The relay has said that one stands in the room. */
  welcomed = false;
  #socket: RelaySocket | null = null;
  #heardAt = performance.now();
  /** When a join was sent that has no answer yet. */
  #askedAt: number | null = performance.now();
  readonly #watch: ReturnType<typeof setInterval>;

  /** Throws the `LineFault` that keeps it from being tried at all. */
  constructor(
    readonly url: string,
    open: OpenSocket,
    ears: LineHandlers,
  ) {
    if (!/^wss:\/\//i.test(url)) throw new LineError('badUrl');
    const live = () => this.#socket !== null;
    const close = () => {
      if (!live()) return;
      this.drop();
      ears.closed(this);
    };
    try {
      this.#socket = open(url, {
        opened: () => live() && ears.opened(this),
        heard: (text) => {
          this.#heardAt = performance.now();
          if (live()) ears.heard(this, text);
        },
        failed: () => live() && ears.failed(this),
        closed: close,
      });
    } catch (error) {
      throw new LineError(error instanceof ReferenceError ? 'noSocket' : 'badUrl');
    }
    this.#watch = setInterval(() => {
      const since = Math.min(this.#heardAt, this.#askedAt ?? Number.POSITIVE_INFINITY);
      if (performance.now() - since > LINE_SILENT_MS) close();
    }, RELAY_BEAT_MS);
  }

  /** Asks to be let into a room. */
  join(frame: object): void {
    this.welcomed = false;
    this.#askedAt = performance.now();
    this.send(frame);
  }

  welcome(): void {
    this.welcomed = true;
    this.#askedAt = null;
  }

  /** The relay did not let one in, and the line stands all the same. */
  stay(): void {
    this.#askedAt = null;
  }

  /** False when the socket did not take it. */
  post(text: string): boolean {
    try {
      if (!this.#socket) return false;
      this.#socket.send(text);
      return true;
    } catch {
      return false;
    }
  }

  send(frame: object): boolean {
    const text = frameText(frame);
    return text !== null && this.post(text);
  }

  drop(): void {
    const socket = this.#socket;
    this.#socket = null;
    this.welcomed = false;
    clearInterval(this.#watch);
    socket?.close();
  }
}

export class LineError extends Error {
  constructor(readonly fault: LineFault) {
    super(fault);
  }
}

/** Null for what no text can hold. */
export function frameText(frame: object): string | null {
  try {
    return JSON.stringify(frame);
  } catch {
    return null;
  }
}

/** A frame and its kind; null for what is none. */
export function readFrame(text: string): { readonly kind: string; readonly body: UnknownRecord } | null {
  try {
    const body: unknown = JSON.parse(text);
    return isRecord(body) && typeof body['t'] === 'string' ? { kind: body['t'].slice(0, 24), body } : null;
  } catch {
    return null;
  }
}
