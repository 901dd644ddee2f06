/** Deletes the unpacked files of earlier versions once this one runs. */

import { readdirSync, rmSync } from 'node:fs';
import path from 'node:path';

/** The starters' names for their folders. Nothing else is deleted. */
const UNPACKED = /^(?:\d+\.\d+\.\d+-[0-9a-f]{8}|unpacking\.\w+)$/;

/** `own` is the folder of this copy. */
export function deleteEarlierCopies(own: string): void {
  const store = path.dirname(own);
  for (const name of readdirSync(store)) {
    if (!UNPACKED.test(name) || name === path.basename(own)) continue;
    try {
      rmSync(path.join(store, name), { recursive: true, force: true });
    } catch {
      // Some systems cannot delete files in use; a later start will.
    }
  }
}
