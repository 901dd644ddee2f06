/** Writes the whole data folder: every maker's work under the names that the game asks for. */

import { linkSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { buildBeside } from './buildings';
import { paintedFolder } from './painted';

/**
 * Answers how many bytes lie in it. `progress` hears how much is painted, as a share. The folder before it stays until
 * the new one is whole: somebody may be playing from it.
 */
export async function writeFolder(folder: string, progress: (share: number) => void): Promise<number> {
  const fresh = `${folder}.new`;
  rmSync(fresh, { recursive: true, force: true });
  mkdirSync(fresh, { recursive: true });
  const store = path.join(path.dirname(folder), 'painted');
  const [built, painted] = await Promise.all([buildBeside(), paintedFolder(store, progress)]);
  for (const [name, bytes] of built) writeFileSync(path.join(fresh, name), bytes);
  for (const name of readdirSync(painted)) linkSync(path.join(painted, name), path.join(fresh, name));
  rmSync(folder, { recursive: true, force: true });
  renameSync(fresh, folder);
  return readdirSync(folder).reduce((sum, name) => sum + statSync(path.join(folder, name)).size, 0);
}
