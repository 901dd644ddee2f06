/** The file storage in one piece, as a page takes it along at its start. */

import { SAVE_PREFIX, SAVE_SHOT_PREFIX } from '../../src/core/shell';

export interface StorageSnapshot {
  /** Names this content: who has it already is not sent it again. */
  readonly revision: string;
  readonly keys: readonly string[];
  /** The texts of all keys but those that stay on the disk. */
  readonly values: Readonly<Record<string, string>>;
}

/** Whole saves and pictures are long and seldom read: a page asks for them one at a time. */
export function staysOnDisk(key: string): boolean {
  return key.startsWith(SAVE_PREFIX) || key.startsWith(SAVE_SHOT_PREFIX);
}
