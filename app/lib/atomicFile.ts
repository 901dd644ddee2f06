/** Writes files atomically: a reader finds either the old content or the new one. */

import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** Only the owner may read them: the preferences contain a sign-in secret. */
const FOLDER_MODE = 0o700;
const FILE_MODE = 0o600;

export function makeFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: FOLDER_MODE });
}

const IN_USE: readonly unknown[] = ['EPERM', 'EACCES', 'EBUSY'];
/** Milliseconds before each further attempt. */
const PAUSES_MS = [10, 20, 50, 100, 200, 400];

/**
 * Windows does not rename a file while another program has it open, and virus scanners open each new file for a moment:
 * then `rename` is called again.
 */
export function retryWhileInUse(rename: () => void, platform: string = process.platform): void {
  for (const pause of platform === 'win32' ? PAUSES_MS : []) {
    try {
      rename();
      return;
    } catch (error) {
      if (!IN_USE.includes((error as NodeJS.ErrnoException).code)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
  }
  rename();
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
    retryWhileInUse(() => renameSync(temporary, file));
  } catch (error) {
    // Frees the space, because the disk may be full.
    rmSync(temporary, { force: true });
    throw error;
  }
}
