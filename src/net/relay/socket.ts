/** A secure socket to a relay. It may fail at any time, and reports this once. */

import { isRecord, type UnknownRecord } from '../../core/loose';
import { SILENT_CONNECTION_MS } from '../../rules/online/frames';

export interface RelaySocket {
  /** Throws if the socket is not open. */
  send(text: string): void;
  close(): void;
}

/** Callbacks of a socket. Never called before `open` has returned it. */
export interface SocketHandlers {
  opened(): void;
  received(text: string): void;
  failed(): void;
  closed(): void;
}

export type OpenSocket = (url: string, ears: SocketHandlers) => RelaySocket;

export const openWebSocket: OpenSocket = (url, ears) => {
  if (typeof WebSocket === 'undefined') throw new ReferenceError('no WebSocket');
  const socket = new WebSocket(url);
  socket.onopen = () => ears.opened();
  socket.onmessage = ({ data }) => ears.received(String(data));
  socket.onerror = () => ears.failed();
  socket.onclose = () => ears.closed();
  return {
    // A real socket silently drops what is sent before it is open.
    send(text) {
      if (socket.readyState !== WebSocket.OPEN) throw new Error('the socket is not open');
      socket.send(text);
    },
    close: () => socket.close(),
  };
};

const WATCH_INTERVAL_MS = 500;

export type ConnectionFault = 'badUrl' | 'noSocket';

export interface ConnectionHandlers {
  opened(line: RelayConnection): void;
  received(line: RelayConnection, text: string): void;
  failed(line: RelayConnection): void;
  /** Called when the other side has closed it or it broke, but not after `drop`. */
  closed(line: RelayConnection): void;
}

/**
 * One socket. After `drop` it reports nothing. A connection can be dead without closing, as after a change of
 * networks: it ends if nothing arrives for `SILENT_CONNECTION_MS`, or a join has no answer in that time.
 */
export class RelayConnection {
  /** The relay has let the player into the room. */
  welcomed = false;
  /** It was ended because nothing arrived for too long. */
  wasSilent = false;
  readonly openedAt = Date.now();
  #socket: RelaySocket | null = null;
  #receivedAt = performance.now();
  /** Time of a join that was not answered yet. */
  #askedAt: number | null = performance.now();
  readonly #watch: ReturnType<typeof setInterval>;

  /** Throws a `ConnectionError` if it cannot even try to connect. */
  constructor(
    readonly url: string,
    open: OpenSocket,
    ears: ConnectionHandlers,
  ) {
    if (!/^wss:\/\//i.test(url)) throw new ConnectionError('badUrl');
    const live = () => this.#socket !== null;
    const close = () => {
      if (!live()) return;
      this.drop();
      ears.closed(this);
    };
    try {
      this.#socket = open(url, {
        opened: () => live() && ears.opened(this),
        received: (text) => {
          this.#receivedAt = performance.now();
          if (live()) ears.received(this, text);
        },
        failed: () => live() && ears.failed(this),
        closed: close,
      });
    } catch (error) {
      throw new ConnectionError(error instanceof ReferenceError ? 'noSocket' : 'badUrl');
    }
    this.#watch = setInterval(() => {
      const since = Math.min(this.#receivedAt, this.#askedAt ?? Number.POSITIVE_INFINITY);
      this.wasSilent = performance.now() - since > SILENT_CONNECTION_MS;
      if (this.wasSilent) close();
    }, WATCH_INTERVAL_MS);
  }

  /** Asks to enter a room. */
  join(frame: object): void {
    this.welcomed = false;
    this.#askedAt = performance.now();
    this.send(frame);
  }

  welcome(): void {
    this.welcomed = true;
    this.#askedAt = null;
  }

  /** The relay has refused the room, but the connection stays open. */
  joinRefused(): void {
    this.#askedAt = null;
  }

  /** Returns false if the socket has not sent it. */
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

export class ConnectionError extends Error {
  constructor(readonly fault: ConnectionFault) {
    super(fault);
  }
}

/** Returns null if the frame cannot be written as JSON. */
export function frameText(frame: object): string | null {
  try {
    return JSON.stringify(frame);
  } catch {
    return null;
  }
}

/** Returns null for text that is not a frame. */
export function readFrame(text: string): { readonly kind: string; readonly body: UnknownRecord } | null {
  try {
    const body: unknown = JSON.parse(text);
    return isRecord(body) && typeof body['t'] === 'string' ? { kind: body['t'].slice(0, 24), body } : null;
  } catch {
    return null;
  }
}
