/** Distributes jobs to one worker thread per processor. */

import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { Job } from './jobs';

/** Worker data: the job list and a shared counter of the next job. */
export interface WorkerData {
  readonly jobs: readonly Job[];
  readonly next: Int32Array<SharedArrayBuffer>;
}

/** The built module that the workers run. */
export const WORKER_PROGRAM = new URL('./jobs.worker.mjs', import.meta.url);

/** Returns the results in the order of the jobs. */
export async function runJobs(jobs: readonly Job[], onDone: () => void): Promise<readonly Uint8Array[]> {
  const results: Uint8Array[] = new Array(jobs.length);
  const workerData: WorkerData = { jobs, next: new Int32Array(new SharedArrayBuffer(4)) };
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
