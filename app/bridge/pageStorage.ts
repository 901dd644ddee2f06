/**
 * The page's half of the file storage. The game reads its preferences every frame, so they are answered from the
 * page's memory; a write waits until it is on the disk, and throws when it cannot get there.
 */

import type { BridgeStorage } from '../../src/core/shell';
import type { PagePort } from '../runtime/browser/pagePort';
import { type StorageSnapshot, staysOnDisk } from './snapshot';

export interface PageStorageOptions {
  /** How old the list of keys may be when it is counted: a slot copied in by hand then shows. */
  readonly scanTtlMs: number;
  /** How old a text may be before the page has the files looked at again. */
  readonly readTtlMs: number;
  readonly now: () => number;
}

const DEFAULTS: PageStorageOptions = { scanTtlMs: 2000, readTtlMs: 1000, now: () => performance.now() };

export function createPageStorage(
  port: PagePort,
  snapshot: StorageSnapshot,
  options: Partial<PageStorageOptions> = {},
): BridgeStorage {
  const { scanTtlMs, readTtlMs, now } = { ...DEFAULTS, ...options };
  let revision = '';
  let keys: string[] = [];
  let texts = new Map<string, string>();
  let lookedAt = 0;
  let looking = false;
  /** A look at the files that began before a write must not bring the old text back. */
  let writes = 0;

  function take(fresh: StorageSnapshot): void {
    revision = fresh.revision;
    keys = [...fresh.keys];
    texts = new Map(Object.entries(fresh.values));
  }
  take(snapshot);
  lookedAt = now();

  function takeAnswer(answer: string | null): void {
    if (answer !== null) take(JSON.parse(answer) as StorageSnapshot);
    lookedAt = now();
  }

  /** Files changed by hand are noticed a moment later; no frame ever waits for it. */
  async function lookAgain(): Promise<void> {
    looking = true;
    const before = writes;
    try {
      const answer = await port.askLater('snapshot', revision);
      if (writes === before) takeAnswer(answer);
    } catch {
      // The page keeps what it knows.
    } finally {
      looking = false;
    }
  }

  function write(question: string, key: string, value: string): void {
    writes++;
    // The list has changed, whatever the shell said of it before.
    revision = '';
    if (port.leaving) void port.askLater(question, key, value);
    else port.ask(question, key, value);
  }

  function note(key: string, text: string): void {
    if (!keys.includes(key)) keys.push(key);
    if (!staysOnDisk(key)) texts.set(key, text);
  }

  return {
    length() {
      if (now() - lookedAt >= scanTtlMs) takeAnswer(port.ask('snapshot', revision));
      return keys.length;
    },
    key: (index) => keys[index] ?? null,
    getItem(name) {
      const key = String(name);
      if (staysOnDisk(key)) return port.ask('get', key);
      if (!looking && now() - lookedAt >= readTtlMs) void lookAgain();
      return texts.get(key) ?? null;
    },
    setItem(name, value) {
      const key = String(name);
      const text = String(value);
      write('set', key, text);
      note(key, text);
    },
    async setItemLater(name, value) {
      const key = String(name);
      const text = String(value);
      await port.askLater('set', key, text);
      writes++;
      revision = '';
      note(key, text);
    },
    removeItem(name) {
      const key = String(name);
      write('remove', key, '');
      texts.delete(key);
      keys = keys.filter((other) => other !== key);
    },
  };
}
