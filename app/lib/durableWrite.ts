/** Files the player would miss are whole at every moment: written beside, flushed, then moved over the old one. */

import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeSync } from 'node:fs';

/** Writes the file whole or not at all. The suffix marks the temporary file, which readers ignore. */
export function writeDurably(file: string, data: string | Uint8Array, suffix = `~tmp${process.pid}`): void {
  const temporary = file + suffix;
  try {
    const handle = openSync(temporary, 'w', 0o600);
    try {
      const bytes = typeof data === 'string' ? Buffer.from(data, 'utf8') : data;
      for (let written = 0; written < bytes.length; ) {
        written += writeSync(handle, bytes, written, bytes.length - written);
      }
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
    renameSync(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
