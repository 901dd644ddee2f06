/** The page's IndexedDB database: the data folder if no shell serves one, and packs. */

import { type IDBPDatabase, openDB } from 'idb';
import { DERIVED_STORE, GAME_DATABASE, KELTH2_STORE } from '../../core/shell';

/** The player's packs. They stay when the data folder changes. */
export const PACK_STORES = {
  music: 'music',
  sounds: 'sounds',
  textures: 'textures',
  mods: 'mods',
  tarnwick: 'tarnwick',
} as const;
/** The player's screenshots. */
const SCREENSHOTS_STORE = 'screenshots';
export type StoreName = typeof KELTH2_STORE | (typeof PACK_STORES)[keyof typeof PACK_STORES];

const ALL_STORES = [KELTH2_STORE, DERIVED_STORE, ...Object.values(PACK_STORES), SCREENSHOTS_STORE];
/** Increase it for every new store; existing stores are kept. */
const VERSION = 2;

let opened: Promise<IDBPDatabase> | null = null;

export function pageDatabase(): Promise<IDBPDatabase> {
  opened ??= openDB(GAME_DATABASE, VERSION, {
    upgrade(database) {
      for (const store of ALL_STORES) {
        if (!database.objectStoreNames.contains(store)) database.createObjectStore(store);
      }
    },
    // A newer build in another window needs to change the stores. Close the database; the next access opens it again.
    blocking(_current, _wanted, event) {
      (event.target as IDBDatabase).close();
      opened = null;
    },
    terminated() {
      opened = null;
    },
  }).catch((error: unknown) => {
    opened = null;
    throw error;
  });
  return opened;
}

/**
 * The stored value as a Blob, or null. Older builds stored raw bytes; these are replaced by a Blob. If that fails, for
 * instance because the disk is full, the value is still returned.
 */
export async function restoreAsBlob(store: StoreName, key: string): Promise<Blob | null> {
  const database = await pageDatabase();
  const value: unknown = await database.get(store, key);
  if (value === undefined || value === null) return null;
  if (value instanceof Blob) return value;
  const blob = new Blob([value as BlobPart]);
  try {
    await database.put(store, blob, key);
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    console.warn(`[tarn] ${key}: could not be re-stored as a Blob - ${reason}`);
  }
  return blob;
}
