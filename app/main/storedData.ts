/**
 * Clears the game page's stored copy of the data folder after another folder was chosen. The request stays in
 * the config until a page that reads the new folder has replaced the old one.
 */

import { DERIVED_STORE, GAME_DATABASE, KELTH2_STORE } from '../../src/core/shell';
import type { ShellWindow } from '../runtime/runtime';
import type { Shell } from './shell';

type Outcome = 'cleared' | 'empty' | 'failed';

/** Runs in the page, so it cannot use anything from this module. */
function clearInPage(database: string, wanted: readonly string[]): Promise<Outcome> {
  return new Promise((resolve) => {
    const opening = indexedDB.open(database);
    opening.onerror = () => resolve('failed');
    opening.onblocked = () => resolve('failed');
    opening.onupgradeneeded = () => {
      // There is no database yet. Aborted, because a database created here would lack its stores, and the
      // game would never add them.
      opening.onerror = () => resolve('empty');
      opening.transaction?.abort();
    };
    opening.onsuccess = () => {
      const db = opening.result;
      const stores = wanted.filter((name) => db.objectStoreNames.contains(name));
      const finish = (outcome: Outcome) => {
        db.close();
        resolve(outcome);
      };
      if (stores.length === 0) {
        finish('empty');
        return;
      }
      let records = 0;
      const transaction = db.transaction(stores, 'readwrite');
      for (const name of stores) {
        const store = transaction.objectStore(name);
        const count = store.count();
        count.onsuccess = () => {
          records += count.result;
        };
        store.clear();
      }
      transaction.oncomplete = () => finish(records > 0 ? 'cleared' : 'empty');
      transaction.onabort = () => finish('failed');
      transaction.onerror = () => finish('failed');
    };
  });
}

export async function clearStoredKelth2(page: ShellWindow): Promise<Outcome> {
  const names = [GAME_DATABASE, [KELTH2_STORE, DERIVED_STORE]];
  const call = `(${clearInPage})(${names.map((name) => JSON.stringify(name)).join(',')})`;
  try {
    return (await page.run(call)) as Outcome;
  } catch {
    return 'failed';
  }
}

/** Called after each load of a game window that serves a folder. */
export async function clearIngestIfPending(shell: Shell, page: ShellWindow): Promise<void> {
  if (shell.config.load().kelth2IngestClear !== true) return;
  const outcome = await clearStoredKelth2(page);
  if (outcome === 'failed' || page.isClosed) return;
  // A page that found the old copy uses it and may store more of it, so it is reloaded first.
  if (outcome === 'cleared' && !(await page.reload())) return;
  shell.config.change({ kelth2IngestClear: undefined });
}
