import { parentPort } from 'node:worker_threads';
import { type Job, runJob } from './jobs';

parentPort?.on('message', (jobs: readonly Job[]) => {
  const results = jobs.map(runJob);
  parentPort?.postMessage(
    results,
    results.map(({ buffer }) => buffer),
  );
});
