/*
 * Runs jobs until none is left and posts each result with its number.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { runJob } from './jobs';
import type { WorkerData } from './workerPool';

const { jobs, next } = workerData as WorkerData;
/**
 * Atomic, so no two threads take the same job.
 */
const take = () => Atomics.add(next, 0, 1);
for (let at = take(); at < jobs.length; at = take()) {
  const made = runJob(jobs[at]!);
  parentPort?.postMessage([at, made], [made.buffer]);
}
