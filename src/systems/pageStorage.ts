/** The page's storage: the shell's files, or the browser's own storage where there is no shell. */

import type { BridgeStorage, CorvelShell } from '../core/shell';

declare global {
  interface Window {
    readonly corvelShell?: CorvelShell;
    /** Called by the shell as a gesture of the player's, so that the pointer may be locked again. */
    __corvelRelock?: () => void;
  }
}

/** What the saves, the settings and the preferences need of a storage. `setItem` throws when it fails. */
export type PageStorage = BridgeStorage;

function browserStorage(): PageStorage {
  return {
    length: () => localStorage.length,
    key: (index) => localStorage.key(index),
    getItem: (key) => localStorage.getItem(key),
    setItem: (key, value) => localStorage.setItem(key, value),
    removeItem: (key) => localStorage.removeItem(key),
  };
}

export function memoryStorage(entries: Iterable<readonly [string, string]> = []): PageStorage {
  const map = new Map(entries);
  return {
    length: () => map.size,
    key: (index) => [...map.keys()][index] ?? null,
    getItem: (key) => map.get(key) ?? null,
    setItem: (key, value) => void map.set(key, value),
    removeItem: (key) => void map.delete(key),
  };
}

/** Tests, workers and tools have no window: there everything is kept in memory. */
export const pageStorage: PageStorage =
  typeof window === 'undefined' ? memoryStorage() : (window.corvelShell?.storage ?? browserStorage());
