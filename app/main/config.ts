/** `config.json`: what the shell itself remembers between two starts. */

import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';

/** Keys that the shell does not know stay in the file. */
export interface Config {
  kelth2Path?: unknown;
  /** The folder chosen before that one. */
  kelth2Before?: unknown;
  kelth2InGame?: unknown;
  kelth2IngestClear?: unknown;
  updateCheck?: unknown;
  installAttempt?: unknown;
  lastPlayed?: unknown;
  launcherSeen?: unknown;
  /** Where the player left the game's window. */
  gameWindow?: unknown;
  [unknown: string]: unknown;
}

/** Stands for the province that comes with the game: its folder is another one in each copy. */
const OWN_PROVINCE = 'province';

export class ConfigFile {
  readonly file: string;
  private readonly province: string | null;

  constructor(storageRoot: string, province: string | null = null) {
    this.file = path.join(storageRoot, 'config.json');
    this.province = province;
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
      writeAtomic(this.file, JSON.stringify(next, null, 2));
    } catch (error) {
      console.warn(`[shell] config write failed: ${error instanceof Error ? error.message : error}`);
    }
  }

  /** The player's choice. The copy of the old folder's data that the page may hold is owed a clearing from now on. */
  keepKelth2Path(folder: string): void {
    const kelth2Path = folder === this.province ? OWN_PROVINCE : folder;
    const old = this.kelth2Path;
    const left = old !== null && old !== folder && old !== this.province;
    this.change({
      kelth2Path,
      kelth2IngestClear: true,
      kelth2InGame: undefined,
      ...(left ? { kelth2Before: old } : {}),
    });
  }

  get kelth2Before(): string | null {
    const folder = this.load().kelth2Before;
    return typeof folder === 'string' && folder !== '' ? folder : null;
  }

  get kelth2Path(): string | null {
    const folder = this.load().kelth2Path;
    if (folder === OWN_PROVINCE) return this.province;
    return typeof folder === 'string' && folder !== '' ? folder : null;
  }
}
