/** A snapshot of the file storage, which a page receives when it starts. */

import { SAVE_PREFIX, SAVE_SHOT_PREFIX } from '../../src/core/shell';

export interface StorageSnapshot {
  /** Identifies the content: a page that already has it receives no new copy. */
  readonly revision: string;
  readonly keys: readonly string[];
  /** The texts of all keys that are not read one at a time. */
  readonly values: Readonly<Record<string, string>>;
}

/** Saves and screenshots are long and rarely needed, so the page requests them one at a time. */
export function staysOnDisk(key: string): boolean {
  return key.startsWith(SAVE_PREFIX) || key.startsWith(SAVE_SHOT_PREFIX);
}
