/** The page's storage: the shell's files, or the browser's local storage without a shell. */

import type { BridgeStorage, CorvelShell } from '../core/shell';

declare global {
  interface Window {
    readonly corvelShell?: CorvelShell;
    /** Called by the shell as a user gesture, so that the pointer can be locked again. */
    __corvelRelock?: () => void;
  }
}

/** Storage for saves, settings and preferences. `setItem` throws if it fails. */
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

/** In tests, workers and tools without a window, everything is kept in memory. */
export const pageStorage: PageStorage =
  typeof window === 'undefined' ? memoryStorage() : (window.corvelShell?.storage ?? browserStorage());
