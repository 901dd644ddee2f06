/** Hands jobs to as many worker threads as the machine has processors. */

import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { Job } from './jobs';

/** Few enough to share the work evenly, enough that talking costs nothing. */
const JOBS_A_MESSAGE = 4;

/** The built module that every worker runs. */
export const WORKER_PROGRAM = new URL('./jobs.worker.mjs', import.meta.url);

/** Answers the results in the order of the jobs, whoever is done first. */
export async function runJobs(jobs: readonly Job[]): Promise<Uint8Array[]> {
  const results: Uint8Array[] = new Array(jobs.length);
  let next = 0;
  const work = (worker: Worker) =>
    new Promise<void>((resolve, reject) => {
      let start = 0;
      const send = () => {
        start = next;
        next = Math.min(jobs.length, next + JOBS_A_MESSAGE);
        if (start === next) resolve();
        else worker.postMessage(jobs.slice(start, next));
      };
      worker.on('error', reject);
      worker.on('message', (made: Uint8Array[]) => {
        for (const [index, bytes] of made.entries()) results[start + index] = bytes;
        send();
      });
      send();
    });
  const workers = Array.from(
    { length: Math.min(availableParallelism(), Math.ceil(jobs.length / JOBS_A_MESSAGE)) },
    () => new Worker(WORKER_PROGRAM),
  );
  try {
    await Promise.all(workers.map(work));
  } finally {
    await Promise.all(workers.map((worker) => worker.terminate()));
  }
  return results;
}
