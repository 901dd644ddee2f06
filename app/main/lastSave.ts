/** The time of the last save in any slot. */

import { SAVE_INFO_PREFIX } from '../../src/core/shell';
import { createFileStorage } from '../lib/fileStorage';

function savedAt(text: string | null): number {
  try {
    return Number((JSON.parse(text ?? '') as { savedAt?: unknown }).savedAt) || 0;
  } catch {
    return 0;
  }
}

/** `onlineAt` is the time of the last save in the shared world, which has no slot, or 0. Null if there is no save. */
export function lastSavedAt(storageRoot: string, onlineAt: number): Date | null {
  const storage = createFileStorage(storageRoot);
  const keys = Array.from({ length: storage.length() }, (_, index) => storage.key(index) ?? '');
  const times = keys
    .filter((key) => key.startsWith(SAVE_INFO_PREFIX))
    .map((key) => savedAt(storage.getItem(key)));
  const newest = Math.max(onlineAt, ...times);
  return newest > 0 ? new Date(newest) : null;
}
