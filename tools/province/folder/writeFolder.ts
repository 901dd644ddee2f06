/** Writes the complete data folder, with the file names that the game expects. */

import { linkSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { cachedArt } from './artCache';
import { buildInParallel } from './buildings';

/**
 * Returns the size in bytes. `progress` gets the finished fraction. The old folder is replaced only when the new one is
 * complete, because a game may be using it.
 */
export async function writeFolder(folder: string, progress: (share: number) => void): Promise<number> {
  const fresh = `${folder}.new`;
  rmSync(fresh, { recursive: true, force: true });
  mkdirSync(fresh, { recursive: true });
  const store = path.join(path.dirname(folder), 'painted');
  const [built, painted] = await Promise.all([buildInParallel(), cachedArt(store, progress)]);
  for (const [name, bytes] of built) writeFileSync(path.join(fresh, name), bytes);
  for (const name of readdirSync(painted)) linkSync(path.join(painted, name), path.join(fresh, name));
  rmSync(folder, { recursive: true, force: true });
  renameSync(fresh, folder);
  return readdirSync(folder).reduce((sum, name) => sum + statSync(path.join(folder, name)).size, 0);
}
