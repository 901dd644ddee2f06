/** Writes files atomically: a reader finds either the old content or the new one. */

import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** Only the owner may read them: the preferences contain a sign-in secret. */
const FOLDER_MODE = 0o700;
const FILE_MODE = 0o600;

export function makeFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: FOLDER_MODE });
}

/** The temporary file's name is the file's name, `mark` and the process id. Readers skip such names. */
export function writeAtomic(file: string, content: string | Uint8Array, mark = '.~'): void {
  makeFolder(path.dirname(file));
  const temporary = `${file}${mark}${process.pid}`;
  try {
    const descriptor = openSync(temporary, 'w', FILE_MODE);
    try {
      writeFileSync(descriptor, content);
      // Otherwise a power cut could leave an empty file under the new name.
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
    renameSync(temporary, file);
  } catch (error) {
    // Frees the space, because the disk may be full.
    rmSync(temporary, { force: true });
    throw error;
  }
}
