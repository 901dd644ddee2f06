/** Hands jobs to as many worker threads as the machine has processors. */

import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { Job } from './jobs';

/** What every worker is given: they share the counter, and each takes the next job by itself. */
export interface Shift {
  readonly jobs: readonly Job[];
  readonly next: Int32Array<SharedArrayBuffer>;
}

/** The built module that every worker runs. */
export const WORKER_PROGRAM = new URL('./jobs.worker.mjs', import.meta.url);

/** Answers the results in the order of the jobs, whoever is done first. */
export async function runJobs(jobs: readonly Job[], onDone: () => void): Promise<readonly Uint8Array[]> {
  const results: Uint8Array[] = new Array(jobs.length);
  const workerData: Shift = { jobs, next: new Int32Array(new SharedArrayBuffer(4)) };
  const work = () =>
    new Promise<void>((resolve, reject) => {
      const worker = new Worker(WORKER_PROGRAM, { workerData });
      worker.on('message', ([at, made]: [number, Uint8Array]) => {
        results[at] = made;
        onDone();
      });
      worker.on('error', reject);
      worker.on('exit', () => resolve());
    });
  await Promise.all(Array.from({ length: Math.min(availableParallelism(), jobs.length) }, work));
  return results;
}
