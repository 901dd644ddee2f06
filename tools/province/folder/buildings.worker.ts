import { parentPort, workerData } from 'node:worker_threads';
import { type Crew, filesOf } from './buildings';

const files = filesOf(workerData as Crew);
parentPort?.postMessage(
  files,
  files.map(([, { buffer }]) => buffer),
);
