/**
 * The page's side of the file storage. The game reads preferences every frame, so reads use a cache in the
 * page. Writes block until the value is on the disk, and throw on failure.
 */

import type { BridgeStorage } from '../../src/core/shell';
import type { PagePort } from '../runtime/browser/pagePort';
import { type StorageSnapshot, staysOnDisk } from './snapshot';

export interface PageStorageOptions {
  /** Maximum age of the list of keys when its length is read, so that slots copied in by hand appear. */
  readonly scanTtlMs: number;
  /** Maximum age of a cached text before the files are checked again. */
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
  /** Counts writes: the result of a disk read that started before a write is discarded. */
  let writes = 0;

  function applySnapshot(fresh: StorageSnapshot): void {
    revision = fresh.revision;
    keys = [...fresh.keys];
    texts = new Map(Object.entries(fresh.values));
  }
  applySnapshot(snapshot);
  lookedAt = now();

  function applyAnswer(answer: string | null): void {
    if (answer !== null) applySnapshot(JSON.parse(answer) as StorageSnapshot);
    lookedAt = now();
  }

  /** Checks the files for changes made by hand, in the background, so that no frame waits for it. */
  async function refresh(): Promise<void> {
    looking = true;
    const before = writes;
    try {
      const answer = await port.askLater('snapshot', revision);
      if (writes === before) applyAnswer(answer);
    } catch {
      // The cached values remain valid.
    } finally {
      looking = false;
    }
  }

  function write(question: string, key: string, value: string): void {
    writes++;
    // The list of keys has changed, so the shell's last revision is outdated.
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
      if (now() - lookedAt >= scanTtlMs) applyAnswer(port.ask('snapshot', revision));
      return keys.length;
    },
    key: (index) => keys[index] ?? null,
    getItem(name) {
      const key = String(name);
      if (staysOnDisk(key)) return port.ask('get', key);
      if (!looking && now() - lookedAt >= readTtlMs) void refresh();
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
    saveEnds: () => JSON.parse(port.ask('saveEnds') ?? '{}') as Record<string, string>,
  };
}
