/** What a downloaded file has unpacked of earlier versions goes, once this one runs. */

import { readdirSync, rmSync } from 'node:fs';
import path from 'node:path';

/** As the starters name their folders; nothing else beside them is touched. */
const UNPACKED = /^(?:\d+\.\d+\.\d+-[0-9a-f]{8}|unpacking\.\w+)$/;

/** `own` is where this copy was unpacked to. */
export function forgetEarlierCopies(own: string): void {
  const store = path.dirname(own);
  for (const name of readdirSync(store)) {
    if (!UNPACKED.test(name) || name === path.basename(own)) continue;
    try {
      rmSync(path.join(store, name), { recursive: true, force: true });
    } catch {
      // On some systems a file that is in use stays; a later start takes it.
    }
  }
}
