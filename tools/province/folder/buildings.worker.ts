/*
 * Builds one group of files and hands their buffers over uncopied.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { type FileGroup, filesOf } from './buildings';

const files = filesOf(workerData as FileGroup);
parentPort?.postMessage(
  files,
  files.map(([, { buffer }]) => buffer),
);
