/** Writes files whole: whatever happens on the way, a reader finds the old content or the new one. */

import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** Other users of the machine have no business in here: a sign-in secret is among the preferences. */
const FOLDER_MODE = 0o700;
const FILE_MODE = 0o600;

export function makeFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: FOLDER_MODE });
}

/** The mark stands between the file's name and our process id; readers skip names that bear it. */
export function writeAtomic(file: string, content: string | Uint8Array, mark = '.~'): void {
  makeFolder(path.dirname(file));
  const temporary = `${file}${mark}${process.pid}`;
  try {
    const descriptor = openSync(temporary, 'w', FILE_MODE);
    try {
      writeFileSync(descriptor, content);
      // Without this a power cut could leave the new name with nothing behind it.
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
    renameSync(temporary, file);
  } catch (error) {
    // A full disk has no room for what nobody will read.
    rmSync(temporary, { force: true });
    throw error;
  }
}
