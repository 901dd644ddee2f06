/**
 * Stores results that take long to calculate, such as networks of roads or rivers, across sessions. If storing fails,
 * the result is null.
 */

export interface RoadNetworkStore {
  get(key: string): Promise<unknown>;
  set(key: string, value: unknown): Promise<unknown>;
  /**
   * Reads, changes and writes in one transaction. `change` must be synchronous; undefined or a promise leaves the value
   * unchanged.
   */
  update(key: string, change: (current: unknown) => unknown): Promise<unknown>;
}

export function roadNetworkStore(
  database: IDBFactory | null | undefined = globalThis.indexedDB,
  { db = 'corvelline-roads', store = 'networks' } = {},
): RoadNetworkStore | null {
  if (!database) return null;

  // Opens a new connection for each transaction, which `finish` closes again. Failures resolve to
  // null instead of rejecting, so callers need no error handling.
  const open = () =>
    new Promise<IDBDatabase | null>((resolve) => {
      try {
        const request = database.open(db, 1);
        request.onupgradeneeded = () => {
          if (!request.result.objectStoreNames.contains(store)) request.result.createObjectStore(store);
        };
        // Set when the request was blocked and the caller has already been given null. If the
        // database opens after that, nobody would close the connection, so it is closed here.
        let isLate = false;
        request.onsuccess = () => (isLate ? request.result.close() : resolve(request.result));
        request.onerror = () => resolve(null);
        request.onblocked = () => {
          isLate = true;
          resolve(null);
        };
      } catch {
        resolve(null);
      }
    });

  /** Runs a transaction. Resolves to the value passed to `keep`, after everything is written. */
  const transact = async (
    mode: IDBTransactionMode,
    work: (networks: IDBObjectStore, keep: (outcome: unknown) => void) => void,
  ): Promise<unknown> => {
    const opened = await open();
    if (!opened) return null;
    return new Promise((resolve) => {
      // May run twice, as a failed request raises an error and then aborts its transaction.
      // Closing again does nothing, and a promise keeps its first result.
      const finish = (outcome: unknown) => {
        opened.close();
        resolve(outcome ?? null);
      };
      try {
        const transaction = opened.transaction(store, mode);
        let outcome: unknown = null;
        // The success of a request does not mean that its data is written; the transaction can
        // still abort. So the outcome is held back until it completes.
        transaction.oncomplete = () => finish(outcome);
        transaction.onabort = () => finish(null);
        transaction.onerror = () => finish(null);
        work(transaction.objectStore(store), (value) => {
          outcome = value;
        });
      } catch {
        finish(null);
      }
    });
  };

  return {
    get: (key) =>
      transact('readonly', (networks, keep) => {
        const request = networks.get(key);
        request.onsuccess = () => keep(request.result);
      }),
    set: (key, value) =>
      transact('readwrite', (networks, keep) => {
        const request = networks.put(value, key);
        request.onsuccess = () => keep(request.result);
      }),
    update: (key, change) =>
      transact('readwrite', (networks, keep) => {
        const reading = networks.get(key);
        reading.onsuccess = () => {
          try {
            // A missing key reaches `change` as null, not undefined.
            const next = change(reading.result ?? null);
            // Returns without `keep`, so the answer is null and the old value stays. A promise
            // cannot be awaited here, as the transaction would complete in the meantime.
            if (next === undefined || next === null || isAwaitable(next)) return;
            networks.put(next, key);
            keep(next);
          } catch {
            // This callback runs long after the outer `try` has been left, so it needs its own.
            // Aborting leads to `onabort`, which resolves to null.
            networks.transaction.abort();
          }
        };
      }),
  };
}

function isAwaitable(value: unknown): boolean {
  return typeof value === 'object' && value !== null && 'then' in value;
}
