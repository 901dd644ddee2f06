/** `config.json`: the shell's own settings. */

import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';

/** Unknown keys are preserved. */
export interface Config {
  kelth2Path?: unknown;
  /** The previously chosen folder. */
  kelth2Before?: unknown;
  kelth2InGame?: unknown;
  kelth2IngestClear?: unknown;
  updateCheck?: unknown;
  installAttempt?: unknown;
  lastPlayed?: unknown;
  launcherSeen?: unknown;
  /** The last positions of the windows. */
  gameWindow?: unknown;
  launcherWindow?: unknown;
  [unknown: string]: unknown;
}

/**
 * Stored instead of the path for the province included in this copy, because the path differs in each copy.
 */
const OWN_PROVINCE = 'province';

export class ConfigFile {
  readonly file: string;
  private readonly province: string | null;

  constructor(storageRoot: string, province: string | null = null) {
    this.file = path.join(storageRoot, 'config.json');
    this.province = province;
  }

  /** A missing, unreadable or damaged file counts as empty. */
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
      // Reported by the return value.
    }
    return { config: {}, state: 'damaged' };
  }

  /** Changes some keys of the current file; undefined removes a key. */
  change(changes: Config): void {
    try {
      const { config, state } = this.read();
      // The file exists and may become readable again, so it must not be replaced.
      if (state === 'unreadable') throw new Error('the file cannot be read just now');
      if (state === 'damaged') copyFileSync(this.file, `${this.file}.bad`);
      const next = { ...config, ...changes };
      for (const key of Object.keys(next)) if (next[key] === undefined) delete next[key];
      writeAtomic(this.file, JSON.stringify(next, null, 2));
    } catch (error) {
      console.warn(`[shell] config write failed: ${error instanceof Error ? error.message : error}`);
    }
  }

  /**
   * Saves the player's choice. From now on the page's stored copy of the old folder's data must be cleared.
   */
  saveKelth2Path(folder: string): void {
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
