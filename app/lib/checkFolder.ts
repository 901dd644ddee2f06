/** Checks whether the player's folder can be used, before the first window opens. */

import { accessSync, constants, readdirSync, statfsSync } from 'node:fs';
import path from 'node:path';

const { R_OK, W_OK, X_OK } = constants;

/** Room for a save and for the browser's own files. */
const MIN_FREE_BYTES = 20e6;

/** Throws an error with the system's code, such as EACCES, EROFS or ENOSPC. */
export function checkFolder(folder: string): void {
  accessSync(folder, R_OK | W_OK | X_OK);
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const place = path.join(folder, entry.name);
    if (entry.isDirectory()) accessSync(place, R_OK | W_OK | X_OK);
    // A start with sudo leaves a config.json that only root may read. Files are replaced, so they may be read-only.
    else if (entry.isFile()) accessSync(place, R_OK);
  }
  const { bavail, bsize } = statfsSync(folder);
  if (bavail * bsize < MIN_FREE_BYTES) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
}
