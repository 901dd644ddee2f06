/** The client for a browser's debugging pipe: JSON messages, each followed by a zero byte. */

import type { Readable, Writable } from 'node:stream';
import type { Commands, Events } from './protocol';

type Listener = (params: never) => void;

interface Waiting {
  /**
   * Kept only so that a rejection can name the command that failed.
   */
  readonly method: string;
  resolve(result: never): void;
  reject(error: Error): void;
}

interface Message {
  readonly id?: number;
  readonly method?: string;
  readonly sessionId?: string;
  readonly params?: never;
  readonly result?: never;
  readonly error?: { readonly message: string };
}

export class Devtools {
  /**
   * Commands without an answer yet, by id. An entry leaves when its answer arrives or the pipe
   * closes, so each promise is settled once.
   */
  private readonly waiting = new Map<number, Waiting>();
  private readonly listeners = new Map<string, Listener[]>();
  private readonly input: Writable;
  /**
   * The start of a message whose zero byte has not arrived yet.
   */
  private chunks: Buffer[] = [];
  private lastId = 0;
  private closed = false;

  constructor(input: Writable, output: Readable) {
    this.input = input;
    output.on('data', (chunk: Buffer) => this.receive(chunk));
    output.on('close', () => this.close());
    // If the browser is killed during a write, the pipe reports an error. The `close` handler does the rest.
    output.on('error', () => this.close());
    input.on('error', () => this.close());
  }

  /** The session of a page, or of the browser itself. */
  session(sessionId?: string): Session {
    return new Session(this, sessionId);
  }

  send<M extends keyof Commands>(
    method: M,
    params: Commands[M][0],
    sessionId: string | undefined,
  ): Promise<Commands[M][1]> {
    // After `close` has emptied the map, nothing would settle a new entry, and its caller would
    // wait forever.
    if (this.closed) return Promise.reject(new Error(`[browser] ${method}: the browser is gone`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { method, resolve, reject });
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  on(method: string, sessionId: string | undefined, listener: Listener): void {
    // `dispatch` must build the same key. Without a session it begins with the space, so the
    // browser's own events never reach a page's listeners.
    const key = `${sessionId ?? ''} ${method}`;
    // A new array replaces the old one, so a listener added while an event is being dispatched
    // does not join that round.
    this.listeners.set(key, [...(this.listeners.get(key) ?? []), listener]);
  }

  private receive(chunk: Buffer): void {
    let rest = chunk;
    // A chunk may end anywhere. If `{"id":1}`, a zero byte and `{"id"` arrive together, the first
    // message is dispatched and `{"id"` stays in `chunks` until a later chunk brings its end.
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      this.chunks.push(rest.subarray(0, end));
      // Decoded only when complete, because a character of several bytes may be split between two
      // chunks.
      const text = Buffer.concat(this.chunks).toString('utf8');
      this.chunks = [];
      rest = rest.subarray(end + 1);
      this.dispatch(JSON.parse(text) as Message);
    }
    if (rest.length > 0) this.chunks.push(rest);
  }

  private dispatch(message: Message): void {
    // Answers repeat the id of their command; a message without one is an event.
    if (message.id === undefined) {
      for (const listener of this.listeners.get(`${message.sessionId ?? ''} ${message.method}`) ?? []) {
        // An error thrown here would end the process.
        try {
          listener(message.params as never);
        } catch (error) {
          console.error(`[browser] ${message.method} could not be handled:`, error);
        }
      }
      return;
    }
    const waiting = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    // An answer with an unknown id is ignored: if `waiting` is undefined, the arguments are not
    // evaluated either.
    if (message.error) waiting?.reject(new Error(`[browser] ${waiting.method}: ${message.error.message}`));
    else waiting?.resolve(message.result as never);
  }

  /**
   * May run more than once, for an error and then for the `close` event. The later runs find the
   * map empty.
   */
  private close(): void {
    this.closed = true;
    for (const { method, reject } of this.waiting.values()) {
      reject(new Error(`[browser] ${method}: the browser is gone`));
    }
    this.waiting.clear();
  }
}

export class Session {
  readonly id: string | undefined;
  private readonly devtools: Devtools;

  constructor(devtools: Devtools, id: string | undefined) {
    this.devtools = devtools;
    this.id = id;
  }

  send<M extends keyof Commands>(method: M, params: Commands[M][0]): Promise<Commands[M][1]> {
    return this.devtools.send(method, params, this.id);
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E]) => void): void {
    this.devtools.on(event, this.id, listener as Listener);
  }
}
