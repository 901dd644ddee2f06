/** Texture archives that scenes have added. Records that cannot be read get a fallback texture. */

import type { TextureArchive, TextureRecord } from '../../assets/records';

const MISSING: TextureRecord = {
  frames: [{ width: 64, height: 64, data: null, palette: null }],
  framesPerSecond: 0,
  worldWidth: 1,
  worldHeight: 1,
  glows: false,
};

export class Archives {
  readonly #archives = new Map<number, TextureArchive>();
  readonly #warned = new Set<string>();

  add(archive: TextureArchive): void {
    this.#archives.set(archive.archive, archive);
  }

  delete(archive: number): void {
    this.#archives.delete(archive);
  }

  has(archive: number): boolean {
    return this.#archives.has(archive);
  }

  hasRecord(archive: number, record: number): boolean {
    return record < (this.#archives.get(archive)?.recordCount ?? 0);
  }

  record(archive: number, record: number): TextureRecord {
    const known = this.#archives.get(archive);
    try {
      if (!known) throw new Error('its archive was never loaded');
      if (record >= known.recordCount) throw new Error(`the archive ends at ${known.recordCount - 1}`);
      const found = known.getRecord(record);
      if (found.frames.length > 0) return found;
      throw new Error('it has no picture');
    } catch (error) {
      const key = `${archive}_${record}`;
      if (!this.#warned.has(key)) {
        this.#warned.add(key);
        console.warn(`[renderer] texture ${key}:`, error instanceof Error ? error.message : error);
      }
      return MISSING;
    }
  }
}
