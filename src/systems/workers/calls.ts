/** Typed calls from the page to its workers. Large arrays are transferred instead of copied. */

/** The functions of a worker: one argument, one result. */
// biome-ignore lint/suspicious/noExplicitAny: only the callers' own types are looked at
export type Calls = Record<string, (request: any) => unknown>;

interface Question {
  readonly id: number;
  readonly name: string;
  readonly request: unknown;
}

type Answer =
  { readonly id: number; readonly value: unknown } | { readonly id: number; readonly fault: string };

/**
 * Runs in the worker: handles each call with the function of its name. One after the other, as a new worker gets its
 * data and the first task at once.
 */
export function serveCalls(calls: Calls): void {
  const handle = async ({ id, name, request }: Question) => {
    let answer: Answer;
    try {
      const call = calls[name];
      if (!call) throw new Error(`[workers] nobody answers "${name}"`);
      answer = { id, value: await call(request) };
    } catch (error) {
      answer = { id, fault: error instanceof Error ? error.message : String(error) };
    }
    postMessage(answer, { transfer: buffersOf(answer) });
  };
  let last: Promise<void> = Promise.resolve();
  addEventListener('message', ({ data }: MessageEvent<Question>) => {
    last = last
      .then(() => handle(data))
      .catch((error: unknown) => console.error('[workers] an answer could not be sent:', error));
  });
}

/** Buffers in a value that can be transferred instead of copied. */
export function buffersOf(value: unknown, found = new Set<ArrayBuffer>()): ArrayBuffer[] {
  if (value instanceof ArrayBuffer) found.add(value);
  else if (ArrayBuffer.isView(value)) {
    if (value.buffer instanceof ArrayBuffer) found.add(value.buffer);
  } else if (typeof value === 'object' && value !== null) {
    for (const part of Object.values(value)) buffersOf(part, found);
  }
  return [...found];
}

interface Waiting {
  readonly resolve: (value: never) => void;
  readonly reject: (fault: Error) => void;
}

interface Member {
  /** Null after it has failed or ended; the next call starts another. */
  worker: Worker | null;
  readonly waiting: Map<number, Waiting>;
  idleTimer?: ReturnType<typeof setTimeout>;
}

/**
 * Idle timeout in milliseconds for workers that build land. Each has up to 40 MB of data and garbage after a place has
 * loaded. Walking needs one only now and then, and starting it takes less than half a second.
 */
export const LAND_IDLE_MS = 1000;

/** Runs in the page: a pool of equal workers, started on demand. Each call goes to the least busy one. */
export class WorkerPool<C extends Calls> {
  readonly #members: readonly Member[];
  /** Requests that were sent to every worker. A worker started later gets them, too. */
  readonly #common: { readonly name: string; readonly request: unknown }[] = [];
  #asked = 0;

  constructor(
    size: number,
    private readonly start: () => Worker,
    /** Idle timeout after which a worker is terminated, to free its memory. Without it, workers stay. */
    private readonly idleMs?: number,
  ) {
    this.#members = Array.from({ length: size }, () => ({ worker: null, waiting: new Map() }));
  }

  #workerOf(member: Member): Worker {
    if (member.worker) return member.worker;
    const worker = this.start();
    member.worker = worker;
    worker.addEventListener('message', ({ data }: MessageEvent<Answer>) => {
      const asked = member.waiting.get(data.id);
      member.waiting.delete(data.id);
      if ('fault' in data) asked?.reject(new Error(data.fault));
      else asked?.resolve(data.value as never);
      if (member.waiting.size === 0) this.#endWhenIdle(member);
    });
    worker.addEventListener('error', (event) => {
      if (member.worker !== worker) return;
      worker.terminate();
      member.worker = null;
      for (const { reject } of member.waiting.values()) reject(new Error(`[workers] ${event.message}`));
      member.waiting.clear();
    });
    for (const { name, request } of this.#common)
      worker.postMessage({ id: this.#asked++, name, request } satisfies Question);
    return worker;
  }

  #endWhenIdle(member: Member): void {
    if (this.idleMs === undefined) return;
    clearTimeout(member.idleTimer);
    member.idleTimer = setTimeout(() => {
      if (member.waiting.size > 0) return;
      member.worker?.terminate();
      member.worker = null;
    }, this.idleMs);
  }

  /** `transfer` lists parts of the request that the page gives away; the others are copied. */
  ask<N extends keyof C & string>(
    name: N,
    request: Parameters<C[N]>[0],
    transfer: readonly Transferable[] = [],
  ): Promise<Awaited<ReturnType<C[N]>>> {
    const idlest = this.#members.reduce((a, b) => (b.waiting.size < a.waiting.size ? b : a));
    return this.#send(idlest, name, request, transfer);
  }

  /** Sends a request to every worker, for data that all of them need. */
  async askAll<N extends keyof C & string>(name: N, request: Parameters<C[N]>[0]): Promise<void> {
    const told = this.#members.map((member) => this.#send(member, name, request));
    this.#common.push({ name, request });
    await Promise.all(told);
  }

  #send<N extends keyof C & string>(
    member: Member,
    name: N,
    request: unknown,
    transfer: readonly Transferable[] = [],
  ): Promise<Awaited<ReturnType<C[N]>>> {
    const worker = this.#workerOf(member);
    const id = this.#asked++;
    return new Promise((resolve, reject) => {
      member.waiting.set(id, { resolve, reject });
      worker.postMessage({ id, name, request } satisfies Question, { transfer: [...transfer] });
    });
  }

  stop(): void {
    for (const { worker, waiting, idleTimer } of this.#members) {
      clearTimeout(idleTimer);
      worker?.terminate();
      for (const { reject } of waiting.values()) reject(new Error('[workers] stopped'));
    }
  }
}
