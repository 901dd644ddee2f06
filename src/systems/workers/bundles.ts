/** Client of the workers that read asset bundles. */

import type { BundleCalls, WantedPictures } from './bundleWorker';
import { WorkerPool } from './calls';

const WORKERS = 2;

let team: WorkerPool<BundleCalls> | null = null;
/** Started on first use, as most players have no bundles. */
const workers = () => {
  team ??= new WorkerPool(
    WORKERS,
    () => new Worker(new URL('./bundleWorker.ts', import.meta.url), { type: 'module' }),
  );
  return team;
};

export const readBundleContents = (file: Blob) => workers().ask('look', file);
export const decodeFromBundle = (wanted: WantedPictures) => workers().ask('decode', wanted);
