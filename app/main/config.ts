/** `config.json`: what the shell itself remembers between two starts. */

import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { writeWhole } from '../lib/wholeFile';

/** Keys that the shell does not know stay in the file. */
export interface Config {
  kelth2Path?: unknown;
  kelth2InGame?: unknown;
  kelth2IngestClear?: unknown;
  updateCheck?: unknown;
  installAttempt?: unknown;
  lastPlayed?: unknown;
  launcherSeen?: unknown;
  [unknown: string]: unknown;
}

const TMP_MARK = '.~';

export class ConfigFile {
  readonly file: string;

  constructor(storageRoot: string) {
    this.file = path.join(storageRoot, 'config.json');
  }

  /** An absent, unreadable or damaged file reads as empty. */
  load(): Config {
    return this.read().config;
  }

  private read(): { config: Config; state: 'whole' | 'absent' | 'damaged' | 'unreadable' } {
    let text: string;
    try {
      text = readFileSync(this.file, 'utf8');
    } catch {
      return { config: {}, state: existsSync(this.file) ? 'unreadable' : 'absent' };
    }
    try {
      const value: unknown = JSON.parse(text);
      if (value === null) return { config: {}, state: 'whole' };
      if (typeof value === 'object' && !Array.isArray(value))
        return { config: value as Config, state: 'whole' };
    } catch {
      // Said below.
    }
    return { config: {}, state: 'damaged' };
  }

  /** Changes some keys of the file as it stands now; undefined takes a key out. */
  change(changes: Config): void {
    try {
      const { config, state } = this.read();
      // It exists and will be readable again: a file of one key must not take its place.
      if (state === 'unreadable') throw new Error('the file cannot be read just now');
      if (state === 'damaged') copyFileSync(this.file, `${this.file}.bad`);
      const next = { ...config, ...changes };
      for (const key of Object.keys(next)) if (next[key] === undefined) delete next[key];
      writeWhole(this.file, JSON.stringify(next, null, 2), TMP_MARK);
    } catch (error) {
      console.warn(`[shell] config write failed: ${error instanceof Error ? error.message : error}`);
    }
  }

  /** The player's choice. The copy of the old folder's data that the page may hold is owed a clearing from now on. */
  keepKelth2Path(folder: string): void {
    this.change({ kelth2Path: folder, kelth2IngestClear: true, kelth2InGame: undefined });
  }

  get kelth2Path(): string | null {
    const folder = this.load().kelth2Path;
    return typeof folder === 'string' && folder !== '' ? folder : null;
  }
}
