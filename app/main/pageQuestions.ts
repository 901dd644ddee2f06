/** Answers synchronous questions of the game page's bridge. */

import { createHash } from 'node:crypto';
import path from 'node:path';
import { UI_PREFS_KEY } from '../../src/core/shell';
import type { GameStart } from '../bridge/messages';
import { type StorageSnapshot, staysOnDisk } from '../bridge/snapshot';
import { createFileStorage, type FileStorage, SAVES_DIR } from '../lib/fileStorage';
import { applyGameLanguage } from './language';
import { gameLinks } from './links';
import type { Shell } from './shell';

/**
 * Lists every key, but leaves out the values of those that stay on disk. The page can thus tell
 * that such an entry exists and ask for its text with `get`.
 */
export function takeSnapshot(storage: FileStorage): StorageSnapshot {
  const keys = Array.from({ length: storage.length() }, (_, index) => storage.key(index) ?? '');
  const values: Record<string, string> = {};
  for (const key of keys) {
    const text = staysOnDisk(key) ? null : storage.getItem(key);
    if (text !== null) values[key] = text;
  }
  // The hash covers the key list and the included values. A new text under a key that stays on
  // disk therefore leaves the revision as it was, while adding or removing such a key changes it.
  const revision = createHash('sha1')
    .update(JSON.stringify([keys, values]))
    .digest('base64url');
  return { revision, keys, values };
}

/**
 * The returned function keeps one storage between questions and replaces it at each `start`.
 * Structured answers are JSON text; `set`, `remove` and `province` answer null once done, and an
 * unknown question throws.
 */
export function pageQuestions(shell: Shell): (question: string, key: string, value: string) => string | null {
  const { facts } = shell.runtime;
  let storage: FileStorage | null = null;
  return (question, key, value) => {
    // Each new document starts with a fresh read of the disk.
    if (question === 'start' || !storage) storage = createFileStorage(shell.storageRoot);
    switch (question) {
      case 'start': {
        const start: GameStart = {
          platform: facts.platform,
          versions: { app: shell.updates.gameVersion, [facts.engine.name]: facts.engine.version },
          savesPath: path.join(shell.storageRoot, SAVES_DIR),
          framesLifted: shell.frameSwitches.length > 0,
          province: shell.province !== null,
          links: gameLinks(shell.env),
          storage: takeSnapshot(storage),
        };
        return JSON.stringify(start);
      }
      case 'snapshot': {
        const snapshot = takeSnapshot(storage);
        // Here `key` carries the revision that the page already holds. If it equals the fresh one,
        // null saves sending all the values again.
        return snapshot.revision === key ? null : JSON.stringify(snapshot);
      }
      case 'get':
        return storage.getItem(key);
      case 'saveEnds':
        return JSON.stringify(storage.saveEnds());
      case 'set':
        storage.setItem(key, value);
        // Runs after the write, because it is given only the storage folder and the locale, not
        // the new value.
        if (key === UI_PREFS_KEY) applyGameLanguage(shell.storageRoot, facts.locale);
        return null;
      case 'remove':
        storage.removeItem(key);
        return null;
      case 'province':
        // Throws before anything is served or saved, so a copy without a province keeps its
        // current folder.
        if (shell.province === null) throw new Error('No province comes with this copy.');
        shell.served.serve(shell.province);
        shell.config.saveKelth2Path(shell.province);
        // The page deletes its copy itself.
        shell.config.change({ kelth2IngestClear: undefined });
        return null;
      default:
        throw new Error(`The shell knows no question "${question}".`);
    }
  };
}
