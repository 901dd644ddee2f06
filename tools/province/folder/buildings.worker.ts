import { parentPort } from 'node:worker_threads';
import { builtFiles } from './buildings';

const files = [...builtFiles()];
parentPort?.postMessage(
  files,
  files.map(([, { buffer }]) => buffer),
);
