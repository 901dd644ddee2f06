/**
 * Reads saves in threads of their own: the largest ones take a second, and nobody else should wait for them.
 * In tests, which have no built worker, this thread reads them.
 */

import { existsSync } from 'node:fs';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { runSaveTask, type SaveRequest, type SaveTask } from './saveTasks';

/** Built beside the program by scripts/run.mjs. */
const PROGRAM = path.join(path.dirname(process.argv[1] ?? ''), 'saves.worker.mjs');
const MAX_THREADS = 2;
const ENDED = 'The thread that reads saves has ended.';

class ReaderThread {
  readonly #worker = new Worker(PROGRAM);
  #last: Promise<unknown> = Promise.resolve();
  #settle: { readonly resolve: (result: unknown) => void; readonly reject: (error: Error) => void } | null =
    null;
  hasEnded = false;
  waiting = 0;

  constructor() {
    const worker = this.#worker;
    worker.on('message', ({ result, error }: { readonly result?: unknown; readonly error?: Error }) => {
      if (error) this.#settle?.reject(error);
      else this.#settle?.resolve(result);
    });
    worker.on('error', (error) => this.#settle?.reject(error));
    worker.on('exit', () => {
      this.hasEnded = true;
      this.#settle?.reject(new Error(ENDED));
    });
    // It must not keep the process running.
    worker.unref();
  }

  /** One task after the other, so that each gets its own result. */
  run(task: SaveTask): Promise<unknown> {
    this.waiting++;
    const result = this.#last.then(
      () =>
        new Promise((resolve, reject) => {
          if (this.hasEnded) throw new Error(ENDED);
          this.#settle = { resolve, reject };
          this.#worker.postMessage(task);
        }),
    );
    this.#last = result.catch(() => {});
    return result.finally(() => this.waiting--);
  }
}

let threads: ReaderThread[] = [];

async function run(task: SaveTask): Promise<unknown> {
  if (!existsSync(PROGRAM)) return runSaveTask(task);
  const idle = threads.find(({ waiting }) => waiting === 0);
  if (!idle && threads.length < MAX_THREADS) threads.push(new ReaderThread());
  const thread = idle ?? threads.toSorted((one, other) => one.waiting - other.waiting)[0]!;
  try {
    return await thread.run(task);
  } finally {
    // As when a save needs more memory than the thread has. The next one gets a new thread.
    threads = threads.filter(({ hasEnded }) => !hasEnded);
  }
}

/** Reads a request that holds a save. Returns the code of a refusal if it cannot be read. */
export const readSaveRequest = (bytes: Uint8Array, isPacked: boolean) =>
  run({ do: 'request', bytes, isPacked }) as Promise<SaveRequest | 'body' | 'tooLong'>;

/** One section of a stored save. */
export const readSection = (bytes: Uint8Array, name: string): Promise<unknown> =>
  run({ do: 'section', bytes, name });
